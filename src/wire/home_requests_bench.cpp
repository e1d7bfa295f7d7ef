/*
 * Times the resolving of one request against a large generated home, from a short order for a
 * light to a target of 65536 letters. The index, the resolver and the query are made once before
 * the loop, so the time is that of Resolve alone.
 */
#include <benchmark/benchmark.h>

#include <memory>

#include "core/corpus_for_tests.h"
#include "home/house_for_tests.h"
#include "home/resolver.h"
#include "wire/home.h"

namespace kesp::wire {
namespace {

void UnderstandARequest(benchmark::State& state, const std::string& told) {
  const home::Settings settings;
  const people::Directory people = people::Directory::New({}).value();
  const auto index = std::make_shared<home::Index>(settings, HomeWords(), home::LargeHouse(2000));
  // The resolver asks this function for its index. It returns the one built above, so no loading
  // or refresh falls into the measurement.
  const home::Resolver resolver(settings, people, [&] { return index; });
  const core::Intent intent = core::Read(told);
  // The request comes from room_3, which matters for those that name no area, such as "das Licht".
  const core::DeviceQuery query = {.capability = intent.capability, .spans = intent.spans, .room = "room_3"};
  for (auto _ : state) benchmark::DoNotOptimize(resolver.Resolve(query));
}
BENCHMARK_CAPTURE(UnderstandARequest, light, "device.on | target das Licht")->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(UnderstandARequest, room, "device.on | target das Licht | area Büro 1")
    ->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(UnderstandARequest, device, "device.on | target die Stehlampe")->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(UnderstandARequest, device_there, "device.on | target die Stehlampe | area Büro 1")
    ->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(UnderstandARequest, unknown, "device.on | target der Springbrunnen")->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(UnderstandARequest, window, "query.device_state | target das Bürofenster | state zu")
    ->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(UnderstandARequest, of_64_KB, "device.on | target " + std::string(size_t{1} << 16, 'a'))
    ->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace kesp::wire

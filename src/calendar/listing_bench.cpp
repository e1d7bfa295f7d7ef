/*
 * Measures in wall-clock time how long ListAll takes with three sources that each sleep 200 ms:
 * about 200 ms when they are asked at once, about 600 when one waits for the other.
 */
#include <benchmark/benchmark.h>

#include "calendar/listing.h"
#include "calendar/source_for_tests.h"

namespace kesp::calendar {
namespace {

void AskThreeSourcesThatTake200Ms(benchmark::State& state) {
  const auto slow = std::make_shared<TestSource>("slow", [](const Context& ctx) -> Result<TestSource::Events> {
    TRY(Sleep(ctx, std::chrono::milliseconds(200)));
    return TestSource::Events();
  });
  const std::vector<std::shared_ptr<Source>> sources(3, slow);
  for (auto _ : state) {
    if (!ListAll({}, sources, {})) state.SkipWithError("the sources do not answer");
  }
}
BENCHMARK(AskThreeSourcesThatTake200Ms)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
}  // namespace kesp::calendar

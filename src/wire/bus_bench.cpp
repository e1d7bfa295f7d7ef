#include <ranges>

#include "base/log.h"
#include "base/measure_for_tests.h"
#include "base/text.h"
#include "bus/server_for_tests.h"
#include "wire/talk_for_tests.h"

namespace kesp::wire {
namespace {

enum class Bus { kNone, kThere, kHangs };

// What people wait for when somebody else listens.
void Sentence(benchmark::State& state, Bus bus) {
  const log::Capture quiet;
  const bus::ServerForTests server;
  Options options = ForTests({});
  if (bus != Bus::kNone) options.nats_url = server.Url();
  Talk talk(std::move(options));
  if (bus == Bus::kHangs) server.Hang();
  int said = 0;  // the same words would be a repeat, of which nobody is told
  MeasureEach(state, std::views::iota(0, 1500), [&](int) { talk.Say(Format("Notiz: Milch holen {}", ++said)); });
  server.GoOn();
}
BENCHMARK_CAPTURE(Sentence, without_nats, Bus::kNone)->Iterations(1);
BENCHMARK_CAPTURE(Sentence, with_nats, Bus::kThere)->Iterations(1);
BENCHMARK_CAPTURE(Sentence, while_nats_hangs, Bus::kHangs)->Iterations(1);

}  // namespace
}  // namespace kesp::wire

// What measuring adds to the times that it measures.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <string>
#include <vector>

#include "base/http/service_for_tests.h"
#include "eval/voice_turn.h"

namespace kesp::eval {
namespace {

// Must be the same wait that the server is told to keep, as it is subtracted from the measured
// times again.
constexpr std::chrono::milliseconds kDelay(20);

void TimeKnownDelays(benchmark::State& state) {
  // One JSON answer holds both a text and a card, so the handler needs to tell only speech from
  // the rest.
  http::TestService server([](const http::Request& request) -> http::Response {
    if (request.url.starts_with("/v1/speak")) return {.body = std::string(64'000, 'x')};
    return {.body = R"({"text": "Licht an", "card": {"spoken": "Licht ist an."}})"};
  });
  const VoiceDevice device({.url = server.url(),
                            .token = "token",
                            .language = "de",
                            .format = "wav",
                            .rate = 16000,
                            .samples = std::string(64'000, 'x'),
                            .recorded = {.rate = 16000, .channels = 1}});
  std::vector<double> added;
  for (auto _ : state) {
    for (const char* const path : {"/stt", "/text", "/speak"}) server.Fail(path, {.wait = kDelay});
    const Result<VoiceTurn> turn = device.Run({});
    if (!turn) return state.SkipWithError(turn.error().text().c_str());
    // These three times each contain one delay, so what is left of 21.5 ms is 1.5 ms.
    for (const Duration time : {turn->stt, turn->text, turn->first_byte}) {
      added.push_back(std::chrono::duration<double, std::milli>(time - kDelay).count());
    }
  }
  std::ranges::sort(added);
  // Fifty rounds of three times give 150 values, of which index 75 is the upper of the two in the
  // middle.
  state.counters["median_added_ms"] = added[added.size() / 2];
}
// The delays are spent waiting, which CPU time would hardly show.
BENCHMARK(TimeKnownDelays)->Iterations(50)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
}  // namespace kesp::eval

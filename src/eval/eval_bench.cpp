// How long a change waits for the gate.
#include <benchmark/benchmark.h>

#include <string_view>
#include <vector>

#include "base/file.h"
#include "base/text.h"
#include "eval/gate.h"
#include "eval/sets.h"
#include "eval/theatre.h"
#include "eval/trial.h"

namespace kesp::eval {
namespace {

constexpr size_t kCases = 500;  // of each language

// Everyday sentences; every fifth case has a dialogue before it, and as many have a home.
Set SetOf(std::string_view language) {
  Set set = {.name = std::string(language), .language = std::string(language)};
  const std::string text = file::Read(Format("testdata/sentences_{}.txt", language)).value();
  const std::vector<std::string_view> sentences = text::Split(text::Trim(text), "\n");
  // Places past the end start over from the first sentence, so a short file still fills all the
  // cases; it must hold at least one.
  const auto sentence = [&](size_t place) { return std::string(sentences[place % sentences.size()]); };
  for (size_t i = 0; i < kCases; ++i) {
    Case& test = set.cases.emplace_back(Case{.id = Format("{}", i),
                                             .mode = core::mode::kInteractive,
                                             .device = "phone",
                                             .speaker = kDefaultSpeaker,
                                             .recorded_at = Time(1'773'219'600),
                                             .text = sentence(i),
                                             .expect = {{.capability = "inbox", .status = core::status::kInbox}},
                                             .home = i % 5 == 1});
    // Case 0 comes after sentences 1 and 2, case 5 after 6 and 7. The cases with a home are 1, 6,
    // 11 and so on, so none has both.
    if (i % 5 == 0) test.setup = {.turns = {{.text = sentence(i + 1)}, {.text = sentence(i + 2)}}};
  }
  return set;
}

void PassGate(benchmark::State& state) {
  // Made before the loop, so reading the sentences is not timed.
  const std::vector<Set> sets = {SetOf("de"), SetOf("en")};
  for (auto _ : state) {
    // Opening the theatre is inside the loop and counts towards the time of each round.
    const Result<Theatre> theatre = OpenTheatre({.directory_path = "testdata/directory.json"}, "testdata/home.json");
    if (!theatre) return state.SkipWithError(theatre.error().text().c_str());
    Tasks tasks;
    // DoNotOptimize keeps the compiler from dropping a report that nobody reads.
    benchmark::DoNotOptimize(GateReport(RunTrials(tasks, sets, theatre->runner, {.is_gate = true}), true));
  }
  state.counters["cases"] = 2 * kCases;
}
// Real time, since the CPU time is by default that of the main thread and would leave out work
// done on others.
BENCHMARK(PassGate)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
}  // namespace kesp::eval

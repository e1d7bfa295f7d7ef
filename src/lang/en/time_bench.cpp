/*
 * Measures how long English time phrases take to parse, and to find in sentences and in long texts
 * that repeat one fragment. A fixed `now` keeps "tomorrow" the same day in every run.
 */
#include "lang/en/time.h"
#include "lang/requests/speed_for_tests.h"

namespace kesp::lang::en {
namespace {

const Time kNow = *ParseRfc3339("2026-03-11T10:00:00-04:00");

void Parse(benchmark::State& state) {
  requests::MeasureEach(state, "testdata/time_phrases_en.txt", [](std::string_view phrase) {
    benchmark::DoNotOptimize(ParseTime(phrase, kNow, core::TimeKind::kReminder, {}));
  });
}
BENCHMARK(Parse);

void Find(std::string_view utterance) {
  benchmark::DoNotOptimize(ExtractTime(utterance, kNow, core::TimeKind::kReminder, {}));
}

void Extract(benchmark::State& state) { requests::MeasureEach(state, "testdata/sentences_en.txt", Find); }
BENCHMARK(Extract);

// The text grows by whole parts before the loop starts, so building it is not timed and it may end
// slightly above 64 KB.
void ExtractFrom64KB(benchmark::State& state, std::string text, std::string_view part) {
  while (text.size() < 64 * 1024) text += part;
  for (auto _ : state) Find(text);
}
BENCHMARK_CAPTURE(ExtractFrom64KB, prepositions, "", "at ");
BENCHMARK_CAPTURE(ExtractFrom64KB, days, "", "on 3/4 ");
BENCHMARK_CAPTURE(ExtractFrom64KB, digits, "at ", "7");
BENCHMARK_CAPTURE(ExtractFrom64KB, one_word, "at at at at at at at at at ", "tomorrow");

}  // namespace
}  // namespace kesp::lang::en

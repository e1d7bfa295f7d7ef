/*
 * Times ParseTime on single phrases, and ExtractTime on sentences and on repetitive texts of 64
 * KB. One fixed moment serves them all, so a word like "morgen" means the same day in each run.
 */
#include "lang/de/time.h"
#include "lang/requests/speed_for_tests.h"

namespace kesp::lang::de {
namespace {

const Time kNow = *ParseRfc3339("2026-03-11T10:00:00+01:00");

void Parse(benchmark::State& state) {
  requests::MeasureEach(state, "testdata/time_phrases_de.txt", [](std::string_view phrase) {
    benchmark::DoNotOptimize(ParseTime(phrase, kNow, core::TimeKind::kReminder, {}));
  });
}
BENCHMARK(Parse);

void Find(std::string_view utterance) {
  benchmark::DoNotOptimize(ExtractTime(utterance, kNow, core::TimeKind::kReminder, {}));
}

void Extract(benchmark::State& state) { requests::MeasureEach(state, "testdata/sentences_de.txt", Find); }
BENCHMARK(Extract);

// The text grows by whole parts, before the timed loop: "um " ends at 65538 bytes, the first
// multiple of 3 that reaches 65536.
void ExtractFrom64KB(benchmark::State& state, std::string text, std::string_view part) {
  while (text.size() < 64 * 1024) text += part;
  for (auto _ : state) Find(text);
}
BENCHMARK_CAPTURE(ExtractFrom64KB, prepositions, "", "um ");
BENCHMARK_CAPTURE(ExtractFrom64KB, days, "", "am 1. ");
BENCHMARK_CAPTURE(ExtractFrom64KB, digits, "um ", "7");
// Nine triggers, then one unbroken word that fills the rest.
BENCHMARK_CAPTURE(ExtractFrom64KB, one_word, "um um um um um um um um um ", "morgen");

}  // namespace
}  // namespace kesp::lang::de

#include "lang/de/time.h"
#include "lang/requests/bench.h"

namespace kesp::lang::de {
namespace {

const Time kNow = *ParseRfc3339("2026-03-11T10:00:00+01:00");

void BM_Parse(benchmark::State& state) {
  requests::MeasureEach(state, KESP_TESTDATA "/time_phrases_de.txt", [](std::string_view phrase) {
    benchmark::DoNotOptimize(ParseTime(phrase, kNow, core::TimeKind::kReminder, {}));
  });
}
BENCHMARK(BM_Parse);

void Find(std::string_view utterance) {
  benchmark::DoNotOptimize(ExtractTime(utterance, kNow, core::TimeKind::kReminder, {}));
}

void BM_Extract(benchmark::State& state) { requests::MeasureEach(state, KESP_TESTDATA "/sentences_de.txt", Find); }
BENCHMARK(BM_Extract);

void BM_ExtractFrom64KB(benchmark::State& state, std::string text, std::string_view part) {
  while (text.size() < 64 * 1024) text += part;
  for (auto _ : state) Find(text);
}
BENCHMARK_CAPTURE(BM_ExtractFrom64KB, prepositions, "", "um ");
BENCHMARK_CAPTURE(BM_ExtractFrom64KB, days, "", "am 1. ");
BENCHMARK_CAPTURE(BM_ExtractFrom64KB, digits, "um ", "7");
BENCHMARK_CAPTURE(BM_ExtractFrom64KB, one_word, "um um um um um um um um um ", "morgen");

}  // namespace
}  // namespace kesp::lang::de

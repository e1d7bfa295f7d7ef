#include "lang/en/time.h"
#include "lang/requests/bench.h"

namespace kesp::lang::en {
namespace {

const Time kNow = *ParseRfc3339("2026-03-11T10:00:00-04:00");

void BM_Parse(benchmark::State& state) {
  requests::MeasureEach(state, KESP_TESTDATA "/time_phrases_en.txt", [](std::string_view phrase) {
    benchmark::DoNotOptimize(ParseTime(phrase, kNow, core::TimeKind::kReminder, {}));
  });
}
BENCHMARK(BM_Parse);

void Find(std::string_view utterance) {
  benchmark::DoNotOptimize(ExtractTime(utterance, kNow, core::TimeKind::kReminder, {}));
}

void BM_Extract(benchmark::State& state) { requests::MeasureEach(state, KESP_TESTDATA "/sentences_en.txt", Find); }
BENCHMARK(BM_Extract);

void BM_ExtractFrom64KB(benchmark::State& state, std::string text, std::string_view part) {
  while (text.size() < 64 * 1024) text += part;
  for (auto _ : state) Find(text);
}
BENCHMARK_CAPTURE(BM_ExtractFrom64KB, prepositions, "", "at ");
BENCHMARK_CAPTURE(BM_ExtractFrom64KB, days, "", "on 3/4 ");
BENCHMARK_CAPTURE(BM_ExtractFrom64KB, digits, "at ", "7");
BENCHMARK_CAPTURE(BM_ExtractFrom64KB, one_word, "at at at at at at at at at ", "tomorrow");

}  // namespace
}  // namespace kesp::lang::en

#include <benchmark/benchmark.h>

#include <string>

#include "lang/de/time.h"

namespace kesp::lang::de {
namespace {

const Time kNow = *ParseRfc3339("2026-03-11T10:00:00+01:00");

void BM_Parse(benchmark::State& state, std::string_view phrase, core::TimeKind kind) {
  for (auto _ : state) benchmark::DoNotOptimize(ParseTime(phrase, kNow, kind, {}));
}
BENCHMARK_CAPTURE(BM_Parse, reminder, "morgen um halb acht", core::TimeKind::kReminder);
BENCHMARK_CAPTURE(BM_Parse, deadline, "bis Ende nächster Woche", core::TimeKind::kDeadline);
BENCHMARK_CAPTURE(BM_Parse, appointment, "nächsten Freitag von 14 bis 16 Uhr", core::TimeKind::kAppointment);
BENCHMARK_CAPTURE(BM_Parse, series, "jeden zweiten Dienstag im Monat um 18 Uhr", core::TimeKind::kAppointment);
BENCHMARK_CAPTURE(BM_Parse, holiday, "am Dienstag nach Ostern", core::TimeKind::kReminder);

void BM_Extract(benchmark::State& state, const std::string& utterance) {
  for (auto _ : state) benchmark::DoNotOptimize(ExtractTime(utterance, kNow, core::TimeKind::kReminder, {}));
}
BENCHMARK_CAPTURE(BM_Extract, reminder, "erinnere mich morgen um 9 an den Müll");
BENCHMARK_CAPTURE(BM_Extract, appointment, "trag am Freitag um 15 Uhr einen Termin beim Zahnarzt in den Kalender ein");
BENCHMARK_CAPTURE(BM_Extract, no_time, "schreib Anna dass ich den Schlüssel an der Tür vergessen habe");

std::string Repeat(std::string_view part) {
  std::string text;
  while (text.size() < 64 * 1024) text += part;
  return text;
}

BENCHMARK_CAPTURE(BM_Extract, hostile_prepositions, Repeat("um "));
BENCHMARK_CAPTURE(BM_Extract, hostile_days, Repeat("am 1. "));
BENCHMARK_CAPTURE(BM_Extract, hostile_digits, "um " + Repeat("7"));
BENCHMARK_CAPTURE(BM_Extract, hostile_word, "um um um um um um um um um " + Repeat("morgen"));

}  // namespace
}  // namespace kesp::lang::de

#include <benchmark/benchmark.h>

#include <string>

#include "lang/en/time.h"

namespace kesp::lang::en {
namespace {

const Time kNow = *ParseRfc3339("2026-03-11T10:00:00-04:00");

void BM_Parse(benchmark::State& state, std::string_view phrase, core::TimeKind kind) {
  for (auto _ : state) benchmark::DoNotOptimize(ParseTime(phrase, kNow, kind, {}));
}
BENCHMARK_CAPTURE(BM_Parse, reminder, "tomorrow at half past seven", core::TimeKind::kReminder);
BENCHMARK_CAPTURE(BM_Parse, reminder_pm, "tomorrow at 5pm", core::TimeKind::kReminder);
BENCHMARK_CAPTURE(BM_Parse, deadline, "by the end of next week", core::TimeKind::kDeadline);
BENCHMARK_CAPTURE(BM_Parse, appointment, "next friday from 2 to 4pm", core::TimeKind::kAppointment);
BENCHMARK_CAPTURE(BM_Parse, series, "every second tuesday of the month at 6pm", core::TimeKind::kAppointment);
BENCHMARK_CAPTURE(BM_Parse, holiday, "the day after thanksgiving", core::TimeKind::kReminder);

void BM_Extract(benchmark::State& state, const std::string& utterance) {
  for (auto _ : state) benchmark::DoNotOptimize(ExtractTime(utterance, kNow, core::TimeKind::kReminder, {}));
}
BENCHMARK_CAPTURE(BM_Extract, reminder, "remind me to call the bank tomorrow at 9am");
BENCHMARK_CAPTURE(BM_Extract, appointment, "put an appointment with the dentist on friday at 3pm into the calendar");
BENCHMARK_CAPTURE(BM_Extract, no_time, "tell Anna that I forgot the key at the front door");

std::string Repeat(std::string_view part) {
  std::string text;
  while (text.size() < 64 * 1024) text += part;
  return text;
}

BENCHMARK_CAPTURE(BM_Extract, hostile_prepositions, Repeat("at "));
BENCHMARK_CAPTURE(BM_Extract, hostile_days, Repeat("on 3/4 "));
BENCHMARK_CAPTURE(BM_Extract, hostile_digits, "at " + Repeat("7"));
BENCHMARK_CAPTURE(BM_Extract, hostile_word, "at at at at at at at at at " + Repeat("tomorrow"));

}  // namespace
}  // namespace kesp::lang::en

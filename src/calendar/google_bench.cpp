/*
 * Times the listing of three calendars whose answers each come 200 ms late: about 200 ms in all if
 * they are asked side by side, about 600 if one after another.
 */
#include <benchmark/benchmark.h>

#include "calendar/google.h"
#include "calendar/google_for_tests.h"

namespace kesp::calendar {
namespace {

void AskThreeCalendarsThatTake200Ms(benchmark::State& state) {
  TestGoogle service;
  const google::Account account = service.account();
  Google calendar({.tokens = google::TokensOf(account), .calendars = {"a", "b", "c"}, .url = account.base_url});
  for (auto _ : state) {
    for (const char* path : {"/a/", "/b/", "/c/"}) {
      service.service().Fail(path, {.wait = std::chrono::milliseconds(200)});
    }
    if (!calendar.List({}, {})) state.SkipWithError("the calendars do not answer");
  }
}
// Real time counts, as waiting takes hardly any CPU time.
BENCHMARK(AskThreeCalendarsThatTake200Ms)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
}  // namespace kesp::calendar

/*
 * Measures how long a feed takes to list one month, from reading the file to the finished events.
 * Two made-up calendars of different sizes show how the time grows, and a third text of 16 MB
 * repeats one kind of line. ListOneMonth writes the text to a file once and then lists it over and
 * over.
 */
#include <benchmark/benchmark.h>

#include <string>

#include "base/file.h"
#include "base/temp_folder_for_tests.h"
#include "base/text.h"
#include "calendar/feed.h"

namespace kesp::calendar {
namespace {

// As the big calendar programs publish them: every tenth event is a series.
std::string Published(int events) {
  // The zone is defined in the feed itself, with its own rules for summer and winter time.
  std::string text =
      "BEGIN:VCALENDAR\r\nBEGIN:VTIMEZONE\r\nTZID:W. Europe Standard Time\r\n"
      "BEGIN:STANDARD\r\nDTSTART:16010101T030000\r\nTZOFFSETFROM:+0200\r\nTZOFFSETTO:+0100\r\n"
      "RRULE:FREQ=YEARLY;BYDAY=-1SU;BYMONTH=10\r\nEND:STANDARD\r\n"
      "BEGIN:DAYLIGHT\r\nDTSTART:16010101T020000\r\nTZOFFSETFROM:+0100\r\nTZOFFSETTO:+0200\r\n"
      "RRULE:FREQ=YEARLY;BYDAY=-1SU;BYMONTH=3\r\nEND:DAYLIGHT\r\nEND:VTIMEZONE\r\n";
  for (int i = 0; i < events; ++i) {
    // Half of the events name a zone that the feed does not define, the others the one defined
    // above.
    const char* zone = i % 2 == 0 ? "Europe/Berlin" : "W. Europe Standard Time";
    // Days end at 28, so that the date exists in every month. Event 76 falls on 20260521, within
    // the month that is listed; event 0 on 20160101.
    const std::string day = Format("{}{:02}{:02}", 2016 + i % 11, 1 + i % 12, 1 + i % 28);
    // The attendee's line is folded: a line break and a blank in the middle of the name, which the
    // reader has to join. The weekly series have no end, so those begun years before still reach
    // into the listed month.
    text += Format(
        "BEGIN:VEVENT\r\nDTSTART;TZID={0}:{1}T090000\r\nDTEND;TZID={0}:{1}T100000\r\nDTSTAMP:20260101T000000Z\r\n"
        "UID:{2}@example.org\r\nCREATED:20160101T000000Z\r\nLAST-MODIFIED:20260101T000000Z\r\nSEQUENCE:0\r\n"
        "ATTENDEE;CUTYPE=INDIVIDUAL;ROLE=REQ-PARTICIPANT;PARTSTAT=ACCEPTED;CN=Mia Be\r\n rg:mailto:mia@example.org\r\n"
        "SUMMARY:Besprechung {2}\\, Raum 4\r\nLOCATION:Hauptstraße 1\r\nSTATUS:CONFIRMED\r\nTRANSP:OPAQUE\r\n{3}"
        "END:VEVENT\r\n",
        zone, day, i, i % 10 == 0 ? "RRULE:FREQ=WEEKLY;BYDAY=MO,WE\r\n" : "");
  }
  return text + "END:VCALENDAR\r\n";
}

// 16 MB of one event's lines, of the kind that takes longest.
std::string Hostile() {
  std::string text = "BEGIN:VCALENDAR\nBEGIN:VEVENT\nDTSTART:20260504\n";
  while (text.size() < 16 << 20) text += "EXDATE:1\n";
  return text + "END:VEVENT\n";
}

void ListOneMonth(benchmark::State& state, const std::string& text) {
  const TempFolder folder;
  Feed feed({.url = folder.Path("feed.ics"), .zone = Zone::Load("Europe/Berlin").value()});
  // After SkipWithError the loop below does not run at all.
  if (!file::Replace(folder.Path("feed.ics"), text)) state.SkipWithError("the feed cannot be written");
  const core::Window may = {Time::At(CivilSecond(2026, 5, 1), Zone()), Time::At(CivilSecond(2026, 6, 1), Zone())};
  size_t events = 0;
  // Only the listing is timed; making the text and writing the file come before. A failed listing
  // shows as 0 events.
  for (auto _ : state) {
    const Result<std::vector<core::Event>> listed = feed.List({}, may);
    events = listed ? listed->size() : 0;
  }
  // Millions of bytes, so the 16 << 20 of the long text show as about 16.8.
  state.counters["MB"] = static_cast<double>(text.size()) / 1e6;
  state.counters["events"] = static_cast<double>(events);
}

BENCHMARK_CAPTURE(ListOneMonth, of_3000_events, Published(3000))->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(ListOneMonth, of_34000_events, Published(34'000))->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(ListOneMonth, of_hostile_lines, Hostile())->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace kesp::calendar

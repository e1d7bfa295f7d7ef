/*
 * Runs the Google client against a small service on the loopback and compares what comes back with
 * what the service holds. Each test opens a client through the fixture, puts events into the
 * service or has the client write them, and checks them as lines of text made by the Show
 * functions. Failures are lined up in advance with `Fail`, which picks a request by a word in it
 * and tells how it goes wrong. Counting the requests afterwards tells whether something was sent
 * twice or guests were notified.
 */
#include "calendar/google.h"

#include <gmock/gmock.h>

#include <string>

#include "calendar/google_for_tests.h"

namespace kesp::calendar {
namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::IsEmpty;

Time At(std::string_view text) { return ParseRfc3339(text).value(); }

// The event as people see it: "2026-05-04T09:00:00+02:00 – 10:00 Title".
std::string Show(const core::Event& event) {
  // An event may come without an end, and formatting an unset time would hide that.
  const std::string end = event.end.IsSet() ? Rfc3339(event.end) : "?";
  const std::string begin = Rfc3339(event.start);
  // The first ten characters are the date. The end of whole days is exclusive, so 2 May alone
  // reads "2026-05-02 to 2026-05-03".
  if (event.all_day) return Format("{} to {}: {}", begin.substr(0, 10), end.substr(0, 10), event.title);
  return Format("{} to {}: {}", begin, end, event.title);
}

// A failure turns into its text, so a test can compare events and errors in the same way.
std::string Show(const Result<core::Event>& event) { return event ? Show(*event) : event.error().text(); }

std::vector<std::string> Show(const Result<std::vector<core::Event>>& events) {
  // One line with the error stands for the whole list, which also proves that no events came with
  // it.
  if (!events) return {events.error().text()};
  std::vector<std::string> shown;
  for (const core::Event& event : *events) shown.push_back(Show(event));
  return shown;
}

class GoogleCalendar : public testing::Test {
 protected:
  // Zone and address are fixed here, so expected times are those of Berlin, +02:00 in May,
  // whatever the machine is set to. A limit of zero means the usual one.
  Google Open(std::vector<std::string> calendars = {"primary"}, Duration limit = {}) {
    const google::Account account = service_.account();
    return Google({.tokens = google::TokensOf(account),
                   .calendars = std::move(calendars),
                   .zone = berlin_,
                   .url = account.base_url,
                   .limit = limit});
  }

  void Add(std::string_view event, const std::string& calendar = "primary") {
    service_.Add(calendar, *json::Parse(event).value().Object());
  }

  long Count(std::string_view word) { return service_.service().Count(word); }

  const Zone berlin_ = Zone::Load("Europe/Berlin").value();
  const core::Window may_ = {At("2026-05-01T00:00:00+02:00"), At("2026-06-01T00:00:00+02:00")};
  // It has no end; the tests below expect the client to make it an hour long.
  const Draft dentist_ = {.title = "Zahnarzt", .start = At("2026-05-04T09:00:00+02:00")};
  TestGoogle service_;
};

TEST_F(GoogleCalendar, ShowsWhatTheUserIsGoingTo) {
  // Covers one rule with each guest: the user and the room are left out, names are trimmed, a
  // blank name gives way to the address, and an entry that says nothing is dropped. The start at
  // 08:00-04:00 is 14:00 in Berlin.
  Add(R"({"id":"a","summary":" Call ","start":{"dateTime":"2026-05-05T08:00:00-04:00"},
          "end":{"dateTime":"2026-05-05T09:30:00-04:00"},"location":"Zoom","guestsCanModify":true,
          "organizer":{"email":"mia@example.org"},
          "attendees":[{"self":true,"email":"me@example.org","responseStatus":"accepted"},{"displayName":" Mia Berg "},
                       {"displayName":" ","email":"ben@example.org"},{"resource":true,"displayName":"Raum 1"},{}]})");
  Add(R"({"id":"b","summary":"Urlaub","start":{"date":"2026-05-02"},"end":{"date":"2026-05-04"},
          "organizer":{"email":"mia@example.org"}})");
  // It ends on the day it starts, which the client has to stretch to one whole day.
  Add(R"({"id":"c","summary":"Feiertag","start":{"date":"2026-05-01"},"end":{"date":"2026-05-01"}})");
  Add(R"({"id":"d","summary":"Ohne Ende","start":{"dateTime":"2026-05-06T08:00:00Z"}})");
  // Each of these would show up as "odd" on 2 May if its last member were ignored. The service
  // itself leaves out only the cancelled one; the other five reach the client, those with a broken
  // start because they have no span to sort them out by.
  for (const char* odd : {R"("status":"cancelled")", R"("eventType":"workingLocation")",
                          R"("attendees":[{"self":true,"responseStatus":"declined"}])", R"("start":{"date":"soon"})",
                          R"("start":null)", R"("start":7)"}) {
    Add(Format(R"({{"summary":"odd","start":{{"date":"2026-05-02"}},"end":{{"date":"2026-05-03"}},{}}})", odd));
  }

  Google calendar = Open();
  const Result<std::vector<core::Event>> events = calendar.List({}, may_);
  EXPECT_THAT(Show(events), ElementsAre("2026-05-01 to 2026-05-02: Feiertag", "2026-05-02 to 2026-05-04: Urlaub",
                                        "2026-05-05T14:00:00+02:00 to 2026-05-05T15:30:00+02:00: Call",
                                        "2026-05-06T10:00:00+02:00 to ?: Ohne Ende"));
  const core::Event& call = events->at(2);
  EXPECT_THAT(call.attendees, ElementsAre("Mia Berg", "ben@example.org"));
  EXPECT_EQ(call.location + " " + call.source + " " + call.calendar + " " + call.id, "Zoom google primary a");
  // Someone else organizes this event, but guests may modify it; "Urlaub" has a foreign organizer
  // and no such permission, so it is read-only.
  EXPECT_FALSE(call.read_only);
  EXPECT_TRUE(events->at(1).read_only);
  EXPECT_EQ(events->at(1).organizer, "mia@example.org");
}

TEST_F(GoogleCalendar, ReadsAllCalendarsOrNone) {
  // All events start on the same day, so the last two places tell that equal starts keep the order
  // of the service and then that of the calendars.
  for (int i = 0; i < 600; ++i) {
    Add(Format(R"({{"summary":"{}","start":{{"date":"2026-05-02"}},"end":{{"date":"2026-05-03"}}}})", i));
  }
  Add(R"({"summary":"Chor","start":{"date":"2026-05-02"},"end":{"date":"2026-05-03"}})", "choir@example.org");
  Google calendar = Open({"primary", "choir@example.org"});
  const std::vector<std::string> all = Show(calendar.List({}, may_));
  ASSERT_EQ(all.size(), 601u);
  EXPECT_EQ(all[599] + ", " + all[600], "2026-05-02 to 2026-05-03: 599, 2026-05-02 to 2026-05-03: Chor");

  // The word is found only in requests for the second calendar. The 600 events of the first one
  // must not be returned as if they were all.
  service_.service().Fail("choir", http::Refusal(404));
  EXPECT_THAT(Show(calendar.List({}, may_)), ElementsAre("calendar: not_found (HTTP 404): no reason given"));
}

TEST_F(GoogleCalendar, EndsAListWithoutEnd) {
  // The empty word fits any request, and each entry serves one. With status 200 these are ordinary
  // pages that always name a next one, so only the client's own bound ends the loop, with an error
  // and not with a partial list.
  for (int i = 0; i < 10; ++i) service_.service().Fail("", http::Refusal(200, R"({"nextPageToken":"1"})"));
  Google calendar = Open();
  EXPECT_THAT(Show(calendar.List({}, may_)), ElementsAre("calendar: unavailable: more than 10 pages of events"));
}

TEST_F(GoogleCalendar, CreatesOneEventForAKey) {
  Google calendar = Open();
  const Result<core::Event> made = calendar.Create({}, "r1#0", dentist_);
  EXPECT_EQ(Show(made), "2026-05-04T09:00:00+02:00 to 2026-05-04T10:00:00+02:00: Zahnarzt");
  // The id comes from the key alone as far as the caller can tell. Should it ever come out
  // differently, a request repeated across that change would create a second event.
  EXPECT_EQ(made->id, "p8h843hp5jc1oni2jf19vg4d4euo0kh9");  // the same for ever
  // The service answers 409 to the id it already has; the client must return the event that is
  // there.
  EXPECT_EQ(calendar.Create({}, "r1#0", dentist_)->id, made->id);
  service_.service().Fail("POST", http::kCut);  // it is done all the same
  EXPECT_EQ(Show(calendar.Create({}, "r2#0", dentist_)), Show(made));
  // Four calls so far, counting the one cut off, but only two keys.
  EXPECT_EQ(service_.Events().size(), 2u);

  // The second call meets a 410, which counts as success: the event is gone, as was asked.
  EXPECT_TRUE(calendar.Delete({}, *made, false));
  EXPECT_TRUE(calendar.Delete({}, *made, false));
  // The deleted event still holds the id. It must be neither revived nor returned as if it had
  // just been made.
  EXPECT_EQ(Show(calendar.Create({}, "r1#0", dentist_)),
            "calendar: gone: the event of this request was deleted meanwhile");
  EXPECT_EQ(Show(calendar.Update({}, *made, {.title = "x"})), "calendar: gone (HTTP 410): Resource has been deleted");
  // The error has no HTTP status, unlike the one above: without an id the client does not ask the
  // service at all.
  EXPECT_EQ(Show(calendar.Update({}, {}, {.title = "x"})), "calendar: not_found: event without id");
}

TEST_F(GoogleCalendar, WritesAllThatADraftSays) {
  Google calendar = Open({"primary", "family@example.org"});
  const Draft choir = {.calendar = "family@example.org",
                       .title = "Chor",
                       .start = At("2026-05-05T19:30:00.5+02:00"),
                       .end = At("2026-05-05T21:00:00+02:00"),
                       .location = "Aula",
                       .attendees = {"mia@example.org"},
                       .rrule = "FREQ=WEEKLY"};
  ASSERT_TRUE(calendar.Create({}, "a", choir));
  json::Object stored = service_.Events("family@example.org").at(0);
  // These come from the key or from the service, not from the draft.
  for (const char* member : {"id", "organizer", "status"}) stored.Remove(member);
  // The half second of the start is dropped, the rule gets its "RRULE:" in front, and both times
  // name their zone, without which the service refuses an event that repeats.
  EXPECT_EQ(json::Write(json::Value(stored)),
            R"({"attendees":[{"email":"mia@example.org"}],)"
            R"("end":{"dateTime":"2026-05-05T21:00:00+02:00","timeZone":"Europe/Berlin"},"location":"Aula",)"
            R"("recurrence":["RRULE:FREQ=WEEKLY"],)"
            R"("start":{"dateTime":"2026-05-05T19:30:00+02:00","timeZone":"Europe/Berlin"},"summary":"Chor"})");
  EXPECT_EQ(Count("sendUpdates=all"), 1);
}

// Google keeps each member of a time that a change leaves out.
TEST_F(GoogleCalendar, MovesBetweenHoursAndWholeDays) {
  Google calendar = Open();
  const core::Event event = calendar.Create({}, "a", dentist_).value();
  // The steps build on each other in the service, yet each is called with `event` as it was first
  // created. So a change of the title must not send the old times along, or the second step would
  // move the event back to 4 May. In the first step one day follows from the missing end; in the
  // third 23:59 is rounded up to the next midnight, 10 May.
  const std::pair<Change, std::string> steps[] = {
      {{.start = At("2026-05-07T00:00:00Z"), .all_day = true}, "2026-05-07 to 2026-05-08: Zahnarzt"},
      {{.title = "Urlaub"}, "2026-05-07 to 2026-05-08: Urlaub"},
      {{.start = At("2026-05-09T00:00:00+02:00"), .end = At("2026-05-09T23:59:00+02:00"), .all_day = true},
       "2026-05-09 to 2026-05-10: Urlaub"},
      {{.start = At("2026-05-08T14:00:00+02:00"), .end = At("2026-05-08T14:30:00+02:00"), .notify = true},
       "2026-05-08T14:00:00+02:00 to 2026-05-08T14:30:00+02:00: Urlaub"},
  };
  for (const auto& [change, moved] : steps) EXPECT_EQ(Show(calendar.Update({}, event, change)), moved);
  // Only the last step asks for it.
  EXPECT_EQ(Count("sendUpdates=all"), 1);

  service_.service().Fail("PATCH", http::kCut);  // it is done all the same
  // The stored event lasts half an hour by now, but the end comes an hour after the new start, as
  // in the `event` that was passed in.
  EXPECT_EQ(Show(calendar.Update({}, event, {.start = dentist_.start})),
            "2026-05-04T09:00:00+02:00 to 2026-05-04T10:00:00+02:00: Urlaub");
}

// Who is told that it failed says it again: the event would move twice, or be there twice.
TEST_F(GoogleCalendar, SeesWhatWasDoneWithoutAnAnswer) {
  Google calendar = Open();
  // The service does the work but its answer never arrives, so the client has to look for the
  // event itself.
  service_.service().Fail("POST", http::kMute);
  const Result<core::Event> event = calendar.Create({}, "a", dentist_);
  EXPECT_EQ(Show(event), "2026-05-04T09:00:00+02:00 to 2026-05-04T10:00:00+02:00: Zahnarzt");

  // Status 200 alone proves nothing: the reply must hold an event, and none was made here.
  service_.service().Fail("POST", http::Refusal(200, "<html>Bitte anmelden</html>"));  // from a network in between
  const Result<core::Event> lost = calendar.Create({}, "b", dentist_);
  EXPECT_EQ(Show(lost), "calendar: unavailable (HTTP 200): reply not understood");
  EXPECT_FALSE(capability::IsFinal(lost.error())) << "it comes with the next attempt";

  const Change later = {.start = dentist_.start + 1h};
  // It starts when the event already does. A client that compared only the starts would take this
  // change for done, although the end is still the old one.
  const Change longer = {.start = dentist_.start, .end = dentist_.start + 2h};
  for (const Change& change : {later, longer}) {
    // Here the change is not carried out, and the client must say so after looking.
    service_.service().Fail("PATCH", http::kHangUp);
    EXPECT_TRUE(Show(calendar.Update({}, *event, change)).starts_with("calendar: unavailable: "));
  }
  service_.service().Fail("PATCH", http::kMute);
  EXPECT_EQ(Show(calendar.Update({}, *event, later)),
            "2026-05-04T10:00:00+02:00 to 2026-05-04T11:00:00+02:00: Zahnarzt");

  // Nothing was deleted, so this must fail; the next one is deleted without an answer and must
  // succeed.
  service_.service().Fail("DELETE", http::kHangUp);
  EXPECT_FALSE(calendar.Delete({}, *event, true));
  service_.service().Fail("DELETE", http::kMute);
  EXPECT_TRUE(calendar.Delete({}, *event, true));
  // Two creations, three changes and two deletions make seven: each write was sent just once, and
  // its outcome was found out by reading.
  EXPECT_EQ(Count("POST") + Count("PATCH") + Count("DELETE"), 7);
}

}  // namespace
}  // namespace kesp::calendar

/*
 * Runs the calendar target against an in-memory provider and checks both what it returns and what
 * reached the provider. Do() sends an action to ExecuteEvent, while Titles() reads May back
 * through Query. One Memory stands behind both ways: writes go to it directly, reads come through
 * a cache that keeps them for an hour, so a stale cache shows up as a wrong list. The last test
 * swaps in a provider whose calls fail, to see which errors count as final.
 */
#include "calendar/target.h"

#include <gmock/gmock.h>

#include "base/tasks.h"
#include "base/text.h"
#include "calendar/cache.h"
#include "calendar/memory.h"

namespace kesp::calendar {
namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::IsEmpty;

Time At(std::string_view text) { return ParseRfc3339(text).value(); }

// Without an end the field is still there, but empty. The target must take that for no end and
// give the event an hour: 20:00 becomes 20:00 to 21:00.
core::Params Starting(std::string_view start, std::string_view end = "") {
  return {{"title", "Kino"}, {"time", json::Object{{"start", start}, {"end", end}}}};
}

class CalendarTarget : public testing::Test {
 protected:
  // "2026-05-04T20:00:00+02:00 to 2026-05-04T21:00:00+02:00: Kino", or the error.
  static std::string Show(const Result<core::Event>& event) {
    // Events and errors both become one text, so a table of cases can hold either in the same
    // column.
    if (!event) return event.error().text();
    return Format("{} to {}: {}", Rfc3339(event->start), Rfc3339(event->end), event->title);
  }

  // The default key is the same for each call. As a key creates one event only, a test that wants
  // a second one has to pass another key, such as "r2".
  Result<core::Event> Do(std::string capability, core::Params params, std::string_view key = "r1#0") {
    return target_.ExecuteEvent({}, key, {.capability = std::move(capability), .params = std::move(params)});
  }

  // What stands in the calendar in May.
  std::vector<std::string> Titles(core::Params params = {}) {
    // Set after the caller's params, so the window is May whatever a test passes. An event moved
    // to July drops out of it.
    params.Set("from", "2026-05-01T00:00:00+02:00");
    params.Set("to", "2026-06-01T00:00:00+02:00");
    return target_.Query({}, {.capability = "query.calendar", .params = std::move(params)}).value();
  }

  const Zone berlin_ = Zone::Load("Europe/Berlin").value();
  // Shared by the source and the provider below, so that what is written can be read back, and
  // Writes() tells what arrived.
  const std::shared_ptr<Memory> memory_ = std::make_shared<Memory>();
  // An hour is far longer than a test runs: a write shows up in Titles() only if the target drops
  // what the cache holds.
  Target::Options options_ = {.sources = {std::make_shared<Cached>(memory_, 1h)},
                              .provider = memory_,
                              .calendars = {{.id = "primary", .name = "Privat"},
                                            {.id = "w@x", .name = "Arbeit", .aliases = {"Arbeits", "Büro"}}},
                              .address = [](const std::string& id) { return id == "anna" ? "anna@example.org" : ""; },
                              .zone = berlin_};
  // Gets its own copy of the options. A later change to options_ does not reach it, so a test that
  // needs other settings builds another Target.
  Target target_{options_};
};

TEST_F(CalendarTarget, CreatesEventsAsLongAsTheyLast) {
  // In order: an hour where no end is given; the end as given; a whole day from midnight to
  // midnight, with "text" as the title; an empty title that gives way to "content"; and no time at
  // all. The fourth spans the change to summer time on 29 March, so its start has +01:00 and its
  // end +02:00.
  const std::pair<core::Params, std::string> cases[] = {
      {Starting("2026-05-04T20:00:00+02:00"), "2026-05-04T20:00:00+02:00 to 2026-05-04T21:00:00+02:00: Kino"},
      {Starting("2026-05-04T20:00:00+02:00", "2026-05-04T23:00:00+02:00"),
       "2026-05-04T20:00:00+02:00 to 2026-05-04T23:00:00+02:00: Kino"},
      {{{"text", "Urlaub"}, {"time", json::Object{{"date", "2026-05-04"}}}},
       "2026-05-04T00:00:00+02:00 to 2026-05-05T00:00:00+02:00: Urlaub"},
      {{{"title", ""},
        {"content", "Ostern"},
        {"time", json::Object{{"date", "2026-03-27"}, {"end", "2026-03-31T00:00:00+02:00"}}}},
       "2026-03-27T00:00:00+01:00 to 2026-03-31T00:00:00+02:00: Ostern"},
      {{{"title", "Kino"}}, "calendar: bad_request: event without a time"},
  };
  // The expected text is the key as well. It differs from case to case, so no creation is taken
  // for a repeat of the one before.
  for (const auto& [params, event] : cases) EXPECT_EQ(Show(Do("event.create", params, event)), event);
}

TEST_F(CalendarTarget, FindsTheCalendarThatIsNamed) {
  // Words that name no calendar lead to "primary". "Arbeitskalender" is found by the alias
  // "Arbeits", and "Buerokalender" by "Büro", so "ue" has to match "ü". A name that fits nothing
  // is an error and must not fall back to "primary", or the event would land in the wrong
  // calendar.
  const std::pair<std::string, std::string> cases[] = {
      {"", "primary"},
      {"im Kalender", "primary"},
      {"im Arbeitskalender", "w@x"},
      {"Arbeits Kalender", "w@x"},
      {"in my work calendar", ""},
      {"in den Buerokalender", "w@x"},
  };
  for (const auto& [said, calendar] : cases) {
    core::Params params = Starting("2026-05-04T20:00:00+02:00");
    params.Set("calendar", said);
    const Result<core::Event> event = Do("event.create", params, said);
    EXPECT_EQ(event ? event->calendar : "", calendar) << said;
    // The error repeats the words as they were said, not the form they were compared in.
    if (!event) EXPECT_EQ(event.error().text(), "calendar: no_calendar: no calendar named " + said);
  }
}

TEST_F(CalendarTarget, InvitesOnlyWhomItCan) {
  core::Params params = Starting("2026-05-04T20:00:00+02:00");
  // The empty name and the number are passed over, and only "anna" is looked up.
  params.Set("invite", json::Array{"anna", "", 7});
  EXPECT_THAT(Do("event.create", params)->attendees, ElementsAre("anna@example.org"));
  // One name without an address refuses the whole event, "anna" included. The single write at the
  // end shows that this happens before the provider is called.
  params.Set("invite", json::Array{"anna", "ben"});
  EXPECT_EQ(Show(Do("event.create", params, "r2")), "calendar: bad_request: no e-mail address for ben");
  EXPECT_THAT(memory_->Writes(), ElementsAre("create mem-1"));
}

TEST_F(CalendarTarget, ShowsAWriteAtOnce) {
  // This first look fills the cache. Without it the next one would read afresh anyway and prove
  // nothing about the write.
  EXPECT_THAT(Titles(), IsEmpty());
  const core::Event cinema = Do("event.create", Starting("2026-05-04T20:00:00+02:00")).value();
  EXPECT_THAT(Titles(), ElementsAre("Kino"));

  // Only a start is given, so the move below has to keep the length of an hour.
  core::Params params = Starting("2026-07-04T20:00:00+02:00");
  EXPECT_EQ(Show(Do("event.move", params)), "calendar: not_found: no event id");
  params.Set("event_id", cinema.id);
  params.Set("notify", true);
  EXPECT_EQ(Show(Do("event.move", params)), "2026-07-04T20:00:00+02:00 to 2026-07-04T21:00:00+02:00: Kino");
  EXPECT_THAT(Titles(), IsEmpty());
  params.Remove("time");
  EXPECT_EQ(Show(Do("event.move", params)), "calendar: bad_request: move without a new time");

  // Neither call passes "notify". The writes below show the difference: both delete the event, but
  // a cancellation tells the others and a deletion does not.
  EXPECT_TRUE(Do("event.cancel", {{"event_id", cinema.id}}));
  // Needs a key of its own, as the default one already stands for mem-1.
  const core::Event second = Do("event.create", Starting("2026-05-04T20:00:00+02:00"), "r2").value();
  EXPECT_TRUE(Do("event.delete", {{"event_id", second.id}}));
  // The two moves that failed left no trace here.
  EXPECT_THAT(memory_->Writes(), ElementsAre("create mem-1", "update mem-1 notify", "delete mem-1 notify",
                                             "create mem-2", "delete mem-2"));
  EXPECT_EQ(Show(Do("query.free_time", {})), "calendar: bad_request: calendar cannot query.free_time");
}

TEST_F(CalendarTarget, CreatesOneEventForAKey) {
  Tasks tasks;
  for (int i = 0; i < 8; ++i) {
    // All eight share the default key. Each has to succeed, also those that come too late to
    // create anything, and one event remains.
    tasks.Go("create", [this](const Context&) { EXPECT_TRUE(Do("event.create", Starting("2026-05-04T20:00:00Z"))); });
  }
  tasks.Join();
  EXPECT_THAT(Titles(), ElementsAre("Kino"));
}

TEST_F(CalendarTarget, OnlySeemsToWriteOnADryRun) {
  options_.dry_run = true;
  Target dry(options_);
  core::Params params = Starting("2026-05-04T20:00:00+02:00");
  // No event "a" stands in the memory. The move and the cancellation succeed all the same, so a
  // dry run must not depend on finding the event.
  params.Set("event_id", "a");
  params.Set("resolved", "Kino");
  for (const char* capability : {"event.create", "event.move"}) {
    EXPECT_EQ(Show(dry.ExecuteEvent({}, "r1", {.capability = capability, .params = params})),
              "2026-05-04T20:00:00+02:00 to 2026-05-04T21:00:00+02:00: Kino");
  }
  EXPECT_TRUE(dry.ExecuteEvent({}, "r1", {.capability = "event.cancel", .params = params}));
  EXPECT_THAT(memory_->Writes(), IsEmpty());
}

TEST_F(CalendarTarget, AnswersWithinItsWindow) {
  for (const char* title : {"Kundentermin", "Zahnarzt", "Kunde Weber"}) {
    // Goes straight to the memory, past the target. It has to happen before the first Titles(),
    // whose reading the cache may keep.
    memory_->Add({.title = title, .start = At("2026-05-04T20:00:00+02:00")});
  }
  EXPECT_THAT(Titles(), ElementsAre("Kundentermin", "Zahnarzt", "Kunde Weber"));
  // "Kundentermin" and "Kunde Weber" count as customers by the default Customers, "Zahnarzt" does
  // not.
  EXPECT_THAT(Titles({{"filter", "customer"}}), ElementsAre("Kundentermin", "Kunde Weber"));
  EXPECT_THAT(Titles({{"filter", "customer"}, {"limit", 1}}), ElementsAre("Kundentermin"));
  EXPECT_EQ(target_.QueryEvents({}, {}).error().text(), "calendar: no time window");
}

// Nobody may find a moved event at another place an hour later, when the queue tries again.
TEST_F(CalendarTarget, LetsOnlyCreationsBeTriedAgain) {
  // Fails in two ways: with a kind and an HTTP status where it is busy, and with a plain error on
  // Delete.
  class Broken final : public Provider {
   public:
    std::string Name() const override { return "broken"; }
    // Claims all abilities, so that no failure below can be put down to a missing one.
    capability::CalendarCaps Caps() const override { return {true, true, true, true}; }
    Result<std::vector<core::Event>> List(const Context&, const core::Window&) override { return Busy(); }
    Result<core::Event> Create(const Context&, std::string_view, const Draft&) override { return Busy(); }
    Result<core::Event> Update(const Context&, const core::Event&, const Change&) override { return Busy(); }
    Result<> Delete(const Context&, const core::Event&, bool) override { return Error("no line"); }

   private:
    static Error Busy() { return Failed("rate_limited", "busy", false, 429); }
  };
  Target target({.sources = {}, .provider = std::make_shared<Broken>(), .zone = berlin_});
  core::Params params = Starting("2026-05-04T20:00:00+02:00");
  params.Set("event_id", "a");
  const auto fail = [&](std::string capability) {
    return target.ExecuteEvent({}, "r1", {.capability = std::move(capability), .params = params}).error();
  };
  // The provider's error is the same for the creation and the move. That one is final and the
  // other is not is therefore the target's doing.
  EXPECT_FALSE(capability::IsFinal(fail("event.create")));
  EXPECT_TRUE(capability::IsFinal(fail("event.move")));
  EXPECT_EQ(fail("event.move").text(), "calendar: rate_limited (HTTP 429): busy");
  EXPECT_TRUE(capability::IsFinal(fail("event.delete")));
  // The plain error brings no kind of its own and is reported as "unavailable".
  EXPECT_EQ(capability::FailureKind(fail("event.delete")), "unavailable");

  // The action has no time either, yet the answer is "read_only": the missing provider is noticed
  // before the params are looked at.
  Target none({.sources = {}, .zone = berlin_});
  EXPECT_EQ(capability::FailureKind(none.ExecuteEvent({}, "r1", {.capability = "event.create"}).error()), "read_only");
}

}  // namespace
}  // namespace kesp::calendar

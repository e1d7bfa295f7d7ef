/*
 * Checks the German and English wording for timers and alarms: what they are called, what is said
 * when they ring, and how an action on them is confirmed, queried or refused. Small builders place
 * the items relative to kWednesday, ten o'clock on 11 March 2026, so remaining times and words
 * such as "tomorrow" come out fixed. With packs items into parameters and After wraps those in a
 * finished action, while Of is used where a test needs another status. The tables then pair an
 * action with its German and its English text, in that order. The item constants are shared
 * between tests, so a test that needs another state changes a copy.
 */
#include "clock/item.h"
#include "lang/speech/speech_for_tests.h"

namespace kesp::lang::speech {
namespace {

using namespace std::chrono_literals;
using clock::Item;
using core::Params;
using core::status::kClarify;
using core::status::kDiscarded;
using core::status::kError;
using core::status::kInbox;
using core::status::kRejected;

// The total length and the time left are independent: Timer(5min, 3min) is a five minute timer
// that ends three minutes after kWednesday. With 0s left it ends exactly at kWednesday, but its
// state is still running.
Item Timer(Duration length, Duration left, std::string name = "") {
  return {.kind = clock::kind::kTimer,
          .name = std::move(name),
          .duration = length,
          .end = kWednesday + left,
          .state = clock::state::kRunning};
}

// Takes the item by value, so a shared constant such as kPizza can be passed in and stays running
// for the other tests.
Item Paused(Item timer) {
  // Must come before end is cleared, since it is computed from it. For kPizza this gives 9 minutes
  // and 40 seconds, which from here on is held in remaining alone.
  timer.remaining = timer.end - kWednesday;
  timer.end = Time();
  timer.state = clock::state::kPaused;
  return timer;
}

// An empty rrule makes an alarm that rings once. The time goes into both end and at; a snoozed
// alarm differs from this by having only end moved.
Item Alarm(std::string_view time, std::string rrule = "", std::string name = "") {
  // The text has to be valid RFC 3339 with an offset, as value() is taken without a check.
  const Time at = ParseRfc3339(time).value();
  return {.kind = clock::kind::kAlarm,
          .name = std::move(name),
          .end = at,
          .at = at,
          .rrule = std::move(rrule),
          .state = clock::state::kRunning};
}

// Length and time left differ on purpose: a sentence with 5 minutes speaks of duration, one with 3
// minutes of the time left.
const Item kFiveMinutes = Timer(5min, 3min);
const Item kPizza = Timer(10min, 9min + 40s, "Pizza");
const Item kTomorrow = Alarm("2026-03-12T07:00:00+01:00");
// The time is the next ring, Thursday 12 March, while the rule carries the repetition. Sentences
// may use either one: "on weekdays" comes from the rule, "tomorrow" from the time.
const Item kOnWorkdays = Alarm("2026-03-12T06:45:00+01:00", "FREQ=WEEKLY;BYDAY=MO,TU,WE,TH,FR");
// Saturday of the same week, so it is called by its weekday, where 20 March in the tests below is
// called by its date.
const Item kSport = Alarm("2026-03-14T07:05:00+01:00", "", "Sport");

// Extra parameters such as a name or a kind come in through more, which is taken by value and
// filled up here.
Params With(std::string_view operation, const std::vector<Item>& items, Params more = {}) {
  json::Array list;
  for (const Item& item : items) list.push_back(json::ToValue(item));
  more.Set("op", operation);
  more.Set("items", std::move(list));
  // Taken from the list itself, so the count and the items agree. An empty list gives 0, the case
  // where nothing matched.
  more.Set("found", static_cast<int64_t>(items.size()));
  return more;
}

// The operation is used twice: "cancel" becomes the capability "clock.cancel" and also the
// parameter "op".
core::Action After(std::string_view operation, const std::vector<Item>& items, Params more = {}) {
  return Done(Format("clock.{}", operation), With(operation, items, std::move(more)));
}

TEST(Clock, WhatOneIsCalled) {
  Item snoozed = kOnWorkdays;
  snoozed.snoozed = true;
  // Moves only end, nine minutes past ten. The label must then say 10:09 today, although the rule
  // still says 6:45 on workdays.
  snoozed.end = kWednesday + 9min;
  const struct {
    Item item;
    std::string_view german;
    std::string_view english;
  } cases[] = {
      {kPizza, "Pizza-Timer", "the Pizza timer"},
      {Timer(1min, 1min), "Timer über eine Minute", "the 1 minute timer"},
      {Timer(30s, 30s), "Timer über 30 Sekunden", "the 30 second timer"},
      {Timer(90s, 90s), "Timer über eine Minute und 30 Sekunden", "the 1:30 timer"},
      {Timer(2h, 2h), "Timer über 2 Stunden", "the 2 hour timer"},
      {Timer(90min, 0s), "Timer über eine Stunde und 30 Minuten", "the 1 hour and 30 minutes timer"},
      {Timer(3661s, 0s), "Timer über eine Stunde, eine Minute und eine Sekunde",
       "the 1 hour, 1 minute and 1 second timer"},
      {kSport, "Wecker „Sport“", "the Sport alarm"},
      {kTomorrow, "Wecker morgen 7 Uhr", "the alarm at 7 AM tomorrow"},
      {Alarm("2026-03-14T07:05:00+01:00"), "Wecker Samstag 7:05", "the alarm at 7:05 AM on Saturday"},
      {kOnWorkdays, "Wecker werktags um 6:45", "the alarm at 6:45 AM on weekdays"},
      {snoozed, "Wecker heute 10:09", "the alarm at 10:09 AM today"},
      {Alarm("2026-03-12T07:00:00+01:00", "FREQ=DAILY"), "Wecker täglich um 7 Uhr", "the alarm at 7 AM every day"},
      {Alarm("2026-03-14T09:00:00+01:00", "FREQ=WEEKLY;BYDAY=SU,SA"), "Wecker am Wochenende um 9 Uhr",
       "the alarm at 9 AM on weekends"},
      {Alarm("2026-03-16T09:00:00+01:00", "FREQ=WEEKLY;BYDAY=TH,MO"), "Wecker montags und donnerstags um 9 Uhr",
       "the alarm at 9 AM on Mondays and Thursdays"},
      // It repeats on the weekday of its time in the user's zone.
      {Alarm("2026-03-12T23:30:00Z", "FREQ=WEEKLY"), "Wecker freitags um 0:30", "the alarm at 12:30 AM on Fridays"},
  };
  // Labels are asked for with kWednesday as the current time, which is what makes 12 March
  // "tomorrow". Timers are named by their length, so those with 0s left still get a full label.
  // The order of days in BYDAY does not matter: "TH,MO" is spoken as Mondays and Thursdays.
  for (const auto& [item, german, english] : cases) {
    EXPECT_EQ(InLanguage(true).ClockLabel(item, kWednesday), german);
    EXPECT_EQ(InLanguage(false).ClockLabel(item, kWednesday), english);
  }
}

TEST(Clock, WhatIsSaidWhenItRings) {
  const struct {
    Item item;
    std::string_view german;
    std::string_view english;
  } cases[] = {
      // Set for 9:45, and it is ten o'clock.
      {Alarm("2026-03-11T09:45:00+01:00"), "Dein Wecker klingelt – es ist 10 Uhr.", "Your alarm – it's 10 AM."},
      {kSport, "Wecker „Sport“ – es ist 10 Uhr.", "Your Sport alarm – it's 10 AM."},
      {kPizza, "Der Pizza-Timer ist abgelaufen.", "Your Pizza timer is done."},
      {kFiveMinutes, "Dein Timer über 5 Minuten ist abgelaufen.", "Your 5 minute timer is done."},
  };
  // The timers here are still running with time left. RingText goes by kind, name and length and
  // does not look at whether the item has really ended.
  for (const auto& [item, german, english] : cases) {
    EXPECT_EQ(InLanguage(true).RingText(item), german);
    EXPECT_EQ(InLanguage(false).RingText(item), english);
  }
}

TEST(Clock, SetAndChanged) {
  // Rounding depends on the length: 9 minutes and 40 seconds are spoken in full, 12 minutes and 30
  // seconds become 13 minutes. A snooze is given in seconds, so 540 is spoken as 9 minutes.
  // Stopping a repeating alarm also tells its next ring, which an alarm without a rule does not
  // have.
  ExpectSaid({
      {After("timer", {Timer(1h, 1h)}), "Eine Stunde, läuft.", "1 hour, starting now."},
      {After("timer", {kPizza}), "Pizza-Timer, 10 Minuten, läuft.", "Pizza timer, 10 minutes, starting now."},
      {After("alarm", {kTomorrow}), "Wecker für morgen 7 Uhr gestellt.", "Your alarm is set for 7 AM tomorrow."},
      {After("alarm", {kSport}), "Wecker „Sport“ für Samstag 7:05 gestellt.",
       "Your Sport alarm is set for 7:05 AM on Saturday."},
      {After("alarm", {kOnWorkdays}), "Wecker werktags um 6:45 gestellt.",
       "Your alarm is set for 6:45 AM on weekdays."},
      {After("change", {kFiveMinutes}), "Timer über 5 Minuten neu gestartet: 5 Minuten.",
       "Okay, 5 minutes, starting now."},
      {After("alarm", {Alarm("2026-03-20T07:00:00+01:00")}), "Wecker für den 20. März 7 Uhr gestellt.",
       "Your alarm is set for 7 AM on March 20."},
      {After("change", {kTomorrow}), "Wecker auf morgen 7 Uhr umgestellt.", "Your alarm is now set for 7 AM tomorrow."},
      {After("cancel", {Alarm("2026-03-20T07:00:00+01:00")}), "Wecker am 20. März 7 Uhr gelöscht.",
       "The alarm at 7 AM on March 20 is canceled."},
      {After("pause", {Paused(kPizza)}), "Timer pausiert, noch 9 Minuten und 40 Sekunden.",
       "Paused, 9 minutes and 40 seconds left."},
      {After("resume", {Timer(1h, 12min + 30s)}), "Timer läuft weiter, noch 13 Minuten.", "Resumed, 13 minutes left."},
      {After("snooze", {kTomorrow}, {{"snooze_s", 540}}), "Okay, noch 9 Minuten.", "Okay, snoozing for 9 minutes."},
      {After("stop", {kPizza}), "Timer aus.", "Timer off."},
      {After("stop", {kTomorrow}), "Wecker aus.", "Alarm off."},
      {After("stop", {kOnWorkdays}), "Wecker aus. Der nächste klingelt morgen 6:45.",
       "Alarm off. The next one is at 6:45 AM tomorrow."},
      {After("cancel", {kTomorrow}), "Wecker morgen 7 Uhr gelöscht.", "The alarm at 7 AM tomorrow is canceled."},
      {After("cancel", {kPizza}), "Pizza-Timer gestoppt.", "The Pizza timer is canceled."},
  });
}

TEST(Clock, SeveralAtOnce) {
  // Builds a cancel that matched several items and did not go through; the status decides whether
  // the user is told to choose or is asked to confirm.
  const auto all = [](std::string_view status, const std::vector<Item>& items, Params more = {}) {
    return Of("clock.cancel", status, With("cancel", items, std::move(more)), "several match");
  };
  ExpectSaid({
      {After("cancel", {kPizza, kFiveMinutes}), "Alle 2 Timer gelöscht.", "All 2 timers canceled."},
      {After("cancel", {kTomorrow, kSport}), "Alle 2 Wecker gelöscht.", "All 2 alarms canceled."},
      {After("cancel", {kPizza, kSport}), "Alle 2 Timer und Wecker gelöscht.", "All 2 timers and alarms canceled."},
      {all(kRejected, {kTomorrow, kSport}), "Du hast mehrere Wecker – sag mir, welchen.",
       "You have several alarms – tell me which one."},
  });
  // The number and the kinds normally follow from the items. Without items they come from "found"
  // and "kind", and with neither the general question is asked.
  ExpectAsked({
      {all(kClarify, {kTomorrow, kSport}), "Alle 2 Wecker löschen?", "Cancel all 2 alarms?"},
      {all(kClarify, {kPizza, kSport}), "Alle 2 Timer und Wecker löschen?", "Cancel all 2 timers and alarms?"},
      {Of("clock.cancel", kClarify, {{"found", 3}, {"kind", "alarm"}}), "Alle 3 Wecker löschen?",
       "Cancel all 3 alarms?"},
      {Of("clock.cancel", kClarify), "Soll ich das so machen?", "Should I go ahead?"},
  });
}

TEST(Clock, WhatIsRunning) {
  Item done = kFiveMinutes;
  // Only the state changes, and end still lies three minutes ahead. The expected "done" therefore
  // shows that the state wins over the time left.
  done.state = clock::state::kRinging;
  // In a mixed answer timers come before alarms, whatever their order in the list: kTomorrow is
  // passed first and spoken last.
  ExpectSaid({
      {After("query", {kFiveMinutes}), "Noch 3 Minuten.", "3 minutes left."},
      {After("query", {Paused(kFiveMinutes)}), "Pausiert, noch 3 Minuten.",
       "The 5 minute timer is paused with 3 minutes left."},
      {After("query", {done}), "Ist abgelaufen.", "The 5 minute timer is done."},
      {After("query", {kPizza}), "Pizza-Timer: noch 9 Minuten und 40 Sekunden.",
       "The Pizza timer has 9 minutes and 40 seconds left."},
      {After("query", {kTomorrow}), "Dein Wecker klingelt morgen 7 Uhr.", "You have an alarm at 7 AM tomorrow."},
      {After("query", {kSport}), "Dein Wecker „Sport“ klingelt Samstag 7:05.",
       "You have an alarm Sport at 7:05 AM on Saturday."},
      {After("query", {kTomorrow, kFiveMinutes, Paused(Timer(1h, 30min, "Brot"))}),
       "2 Timer: Timer über 5 Minuten: noch 3 Minuten; Brot-Timer: pausiert, noch 30 Minuten. Ein Wecker: morgen 7 "
       "Uhr.",
       "2 timers: the 5 minute timer has 3 minutes left; the Brot timer is paused with 30 minutes left. You have one "
       "alarm: at 7 AM tomorrow."},
      {After("query", {kTomorrow, kSport}), "2 Wecker: morgen 7 Uhr und „Sport“ Samstag 7:05.",
       "You have 2 alarms: at 7 AM tomorrow and Sport at 7:05 AM on Saturday."},
  });
}

TEST(Clock, NothingThere) {
  // With no items, the sentence is built from what was searched for. A name without a kind, as
  // with "Eier", is spoken of as a timer, and a "when" limits the answer to that time.
  ExpectSaid({
      {After("stop", {}), "Gerade klingelt nichts.", "Nothing is ringing."},
      {After("pause", {}, {{"kind", "timer"}}), "Es läuft kein Timer.", "No timer is running."},
      {After("pause", {}, {{"kind", "timer"}, {"name", "Pizza"}}), "Es läuft kein Pizza-Timer.",
       "No Pizza timer is running."},
      {After("cancel", {}, {{"kind", "alarm"}, {"name", "Sport"}}), "Ich finde keinen Wecker „Sport“.",
       "I can't find a Sport alarm."},
      {After("query", {}, {{"name", "Eier"}}), "Ich finde keinen Eier-Timer.", "I can't find an Eier timer."},
      {After("query", {}, {{"kind", "alarm"}}), "Du hast keinen Wecker gestellt.", "You don't have any alarms set."},
      {After("query", {}, {{"kind", "alarm"}, {"when", "morgen"}}), "Dann klingelt kein Wecker.",
       "No alarm rings then."},
      {After("query", {}, {{"kind", "timer"}}), "Gerade läuft kein Timer.", "No timers are running."},
      {After("query", {}), "Du hast keine Timer und keine Wecker.", "You don't have any timers or alarms."},
  });
}

TEST(Clock, NotDone) {
  // The reason is the only thing that varies between these refusals, so it alone selects the
  // sentence.
  const auto refused = [](std::string_view reason) { return Of("clock.alarm", kRejected, {}, reason); };
  const std::string_view no_clock = "Timer und Wecker kann ich hier nicht stellen.";
  const std::string_view no_clock_english = "I can't set timers or alarms here.";
  ExpectSaid({
      {refused("duration not understood"), "Ich hab keine Dauer verstanden.", "I didn't catch how long."},
      {refused("time missing"), "Ich hab keine Uhrzeit verstanden.", "I didn't catch the time."},
      {refused("time is in the past"), "Die Zeit ist schon vorbei.", "That time has already passed."},
      {refused("timers not configured"), no_clock, no_clock_english},
      {refused(""), no_clock, no_clock_english},

      // After a "no", or kept for later, an action tells nothing but that.
      {Of("clock.cancel", kDiscarded), "Okay, verworfen.", "Okay, cancelled."},
      {Of("clock.query", kInbox), "Hab ich in den Eingangskorb gelegt.", "I put that in your inbox."},
      {Of("clock.alarm", kError), "Das hat nicht geklappt.", "That didn't work."},
      {Of("clock.cancel", kClarify, With("cancel", {kPizza, kSport})), "", ""},
  });
}

}  // namespace
}  // namespace kesp::lang::speech

/*
 * Plays whole conversations against a real clock whose time the tests set by hand. The fixture
 * puts `Clocks` into the road of a `House`; `Expect` moves the time, speaks in a room and compares
 * the spoken answer. What one line sets is still there for the next, so the order of lines within
 * a test matters. The later tests leave the table and look at reasons, ids and the active items,
 * also when the disk takes no more.
 */
#include "pipeline/clock/clocks.h"

#include <gtest/gtest.h>

#include "base/log.h"
#include "base/temp_folder_for_tests.h"
#include "pipeline/road/house_for_tests.h"

namespace kesp::pipeline {
namespace {

// By the clocks of Berlin, where 11 March 2026 is a Wednesday.
Time At(std::string_view reading) {
  // The "Z" is there for the parser. Only the reading is taken from the result and then placed in
  // Berlin, so "22:00" is ten in the evening there and not in UTC.
  return Time::At(ParseRfc3339(std::string(reading) + ":00Z").value().Reading(), kBerlin);
}

// Where and when somebody says what, and what kesp answers. An empty room or time is that of the line before.
struct Line {
  // The time is a reading for `At`, without seconds.
  const char* time;
  const char* room;
  const char* said;
  // Empty where nothing is said in return.
  const char* answer;
};

class ClocksTest : public testing::Test {
 protected:
  ClocksTest() { house_.road().Add(std::make_unique<Clocks>(*clock_, reminders_)); }

  // Lets ring on the way what is due.
  void GoTo(const Time& time) {
    // Stops at each time the clock names as its next, so that an alarm for 7:00 rings at 7:00 even
    // when the test goes straight to 7:05. The last `Tick` lets the clock catch up with the target
    // itself.
    for (Time next = clock_->Tick(); next.IsSet() && next <= time; next = clock_->Tick()) house_.now = next;
    house_.now = time;
    clock_->Tick();
  }

  core::Card Say(const std::string& room, std::string_view text, const std::string& language,
                 const core::Mode& mode = core::mode::kInteractive) {
    core::Request request = house_.Request(text);
    // The room stands in for the device, so another room is another device to `Clocks`.
    request.device = room;
    request.language = language;
    request.mode = mode;
    return house_.Handle(request);
  }

  void Expect(const std::vector<Line>& dialogue, const std::string& language = "de") {
    // Dialogues that name no room take place in the kitchen.
    std::string room = "kitchen";
    for (const auto& [time, there, said, answer] : dialogue) {
      // The time moves before the words are spoken, so a line at 7:30 finds the alarm of 7:30
      // ringing.
      if (*time != '\0') GoTo(At(time));
      if (*there != '\0') room = there;
      // A wrong answer does not end the dialogue. Later lines may then fail as a consequence, so
      // the first failure is the one to read.
      EXPECT_EQ(Say(room, said, language).spoken, answer) << time << " " << room << ": " << said;
    }
  }

  // The order matters: the clock reads `house_.now` and keeps its files in `folder_`, so both are
  // declared before it, as `journal_` is before `reminders_`.
  House house_;
  const TempFolder folder_;
  const std::unique_ptr<clock::Clock> clock_ =
      clock::Clock::Open({.folder = file::FolderLock::Take(folder_.path()).value(),
                          .zone = kBerlin,
                          .now = [this] { return house_.now; }})
          .value();
  capture::Journal journal_{"journal"};
  clock::Reminders reminders_{journal_, {}};
};

TEST_F(ClocksTest, WakePeople) {
  // The second "um fünf" must not add an alarm, or "Stell den Wecker auf 6 Uhr 30" would have two
  // to choose from and ask. The snoozes add up as well: 7:30 and five minutes is 7:35, so it rings
  // at 7:36; nine more from there is 7:45, so it rings at 7:46.
  Expect({
      {"2026-03-11T22:00", "", "Weck mich um 5", "Wecker für morgen 5 Uhr gestellt."},
      {"", "", "Weck mich um fünf!", "Wecker für morgen 5 Uhr gestellt."},
      {"", "", "Stell den Wecker auf 6 Uhr 30", "Wecker auf morgen 6:30 umgestellt."},
      {"", "", "Stell den Wecker eine Stunde später", "Wecker auf morgen 7:30 umgestellt."},
      {"", "", "Weck mich in einer halben Stunde", "Wecker für heute 22:30 gestellt."},
      {"", "", "Lösch den Wecker von heute", "Wecker heute 22:30 gelöscht."},
      {"2026-03-12T07:30", "", "Noch fünf Minuten", "Okay, noch 5 Minuten."},
      {"2026-03-12T07:36", "", "Schlummern", "Okay, noch 9 Minuten."},
      {"2026-03-12T07:46", "", "Abbrechen", "Wecker aus."},
      {"", "", "Ich bin wach", "Gerade klingelt nichts."},
      {"", "", "Stell einen Wecker", "Für wann?"},
      {"", "", "um acht", "Wecker für heute 8 Uhr gestellt."},
      {"", "", "Weck mich jeden ersten Montag im Monat um 6", "Diese Wiederholung kann ich beim Wecker noch nicht."},
  });
}

// "Werktags um 6:45" goes on, whatever happens to one of its mornings.
TEST_F(ClocksTest, ASeriesOutlivesAWordAboutOneRing) {
  // On Friday the moved ring of 8:15 is snoozed and then stopped, and the series is back at 7:00
  // on Monday. Saturday is not one of its days, so 9:30 becomes an alarm of its own, and stopping
  // that one names no next ring.
  Expect({
      {"2026-03-11T10:00", "", "Weck mich jeden Werktag um 7", "Wecker werktags um 7 Uhr gestellt."},
      {"", "", "Hab ich einen Wecker für Freitag?", "Dein Wecker klingelt werktags um 7 Uhr."},
      {"", "", "Lösch den Wecker für morgen", "Wecker aus. Der nächste klingelt übermorgen 7 Uhr."},
      {"", "", "Hab ich einen Wecker für morgen?", "Dann klingelt kein Wecker."},
      {"", "", "Lösch den Wecker für Dienstag", "Das hat nicht geklappt."},
      {"2026-03-12T22:00", "", "Stell den Wecker auf morgen 8 Uhr 15", "Wecker auf morgen 8:15 umgestellt."},
      {"2026-03-13T08:15", "", "Schlummern", "Okay, noch 9 Minuten."},
      {"2026-03-13T08:20", "", "Mach den Wecker aus", "Wecker aus. Der nächste klingelt Montag 7 Uhr."},
      {"", "", "Stell den Wecker auf Samstag 9 Uhr 30", "Wecker für morgen 9:30 gestellt."},
      {"2026-03-14T09:30", "", "Ich bin wach", "Wecker aus."},
      {"2026-03-16T07:01", "", "Stell den Wecker auf morgen 6 Uhr 30", "Wecker auf morgen 6:30 umgestellt."},
      {"2026-03-17T06:31", "", "Wecker aus", "Wecker aus. Der nächste klingelt morgen 7 Uhr."},
      {"2026-03-17T20:00", "", "Stell den Wecker auf werktags 7 Uhr 15", "Wecker auf werktags um 7:15 umgestellt."},
      // It was not heard, and is silent again.
      {"2026-03-18T07:19", "", "Wecker aus", "Wecker aus. Der nächste klingelt morgen 7:15."},
      // Whoever is up early means this morning.
      {"2026-03-19T07:00", "", "Mach den Wecker aus", "Wecker aus. Der nächste klingelt morgen 7:15."},
      {"", "", "Wecker aus!", "Wecker aus. Der nächste klingelt morgen 7:15."},
      {"2026-03-19T20:00", "", "Lösch den Wecker um 7 Uhr 15", "Wecker werktags um 7:15 gelöscht."},
  });
}

TEST_F(ClocksTest, TakeBackWhatWasChanged) {
  // The first undo brings back a skipped ring, the second a deleted series. That one comes at
  // 7:01, after the ring of 7:00, so nothing rings today any more. The timer set at 7:01 for two
  // minutes would have ended at 7:03, and at 7:04 it cannot be brought back.
  Expect({
      {"2026-03-11T22:00", "", "Weck mich jeden Werktag um 7", "Wecker werktags um 7 Uhr gestellt."},
      {"", "", "Lösch den Wecker für morgen", "Wecker aus. Der nächste klingelt übermorgen 7 Uhr."},
      {"", "", "Rückgängig", "Okay, Wecker werktags um 7 Uhr ist wieder gestellt."},
      {"", "", "Hab ich einen Wecker für morgen?", "Dein Wecker klingelt werktags um 7 Uhr."},
      // What would have rung meanwhile is over.
      {"2026-03-12T06:55", "", "Lösch den Wecker", "Wecker werktags um 7 Uhr gelöscht."},
      {"2026-03-12T07:01", "", "Rückgängig", "Okay, Wecker werktags um 7 Uhr ist wieder gestellt."},
      {"", "", "Hab ich einen Wecker für heute?", "Dann klingelt kein Wecker."},
      {"", "", "Stell einen Timer auf 2 Minuten", "2 Minuten, läuft."},
      {"", "", "Stopp den Timer", "Timer über 2 Minuten gestoppt."},
      {"2026-03-12T07:04", "", "Rückgängig", "Das hat nicht geklappt."},
  });
}

// People set a second alarm because they sleep through the first.
TEST_F(ClocksTest, NobodyLosesTheNextAlarmHalfAsleep) {
  // At 7:05 the alarm of 7:00 has gone silent unheard, so "Wecker aus" is about that one although
  // 8:00 is near. At 8:05 the stopped alarm is meant again, because the next is not due until
  // tomorrow. In the last lines the kitchen's word must leave the children's alarm ringing, or
  // their "Stopp" would find nothing to silence.
  Expect({
      {"2026-03-11T22:00", "", "Weck mich um 7", "Wecker für morgen 7 Uhr gestellt."},
      {"", "", "Weck mich um 8", "Wecker für morgen 8 Uhr gestellt."},
      {"", "", "Weck mich übermorgen um 6", "Wecker für übermorgen 6 Uhr gestellt."},
      {"2026-03-12T07:05", "", "Wecker aus", "Wecker aus."},
      {"2026-03-12T08:00", "", "Schlummern", "Okay, noch 9 Minuten."},
      {"", "", "Wecker aus", "Wecker aus."},
      {"2026-03-12T08:05", "", "Wecker aus", "Wecker aus."},
      {"", "", "Welche Wecker habe ich?", "Dein Wecker klingelt morgen 6 Uhr."},
      // Who has stopped the first one is awake.
      {"", "", "Weck mich um 9", "Wecker für heute 9 Uhr gestellt."},
      {"", "", "Weck mich um 10", "Wecker für heute 10 Uhr gestellt."},
      {"2026-03-12T09:00", "", "Stopp", "Wecker aus."},
      {"", "", "Wecker aus", "Welchen meinst du: Wecker heute 10 Uhr oder Wecker morgen 6 Uhr?"},
      {"", "", "Den um zehn", "Wecker heute 10 Uhr gelöscht."},
      // Nor do the children lose theirs.
      {"2026-03-13T05:55", "kids", "Weck mich um 6 Uhr 5", "Wecker für heute 6:05 gestellt."},
      {"2026-03-13T06:05", "kitchen", "Wecker aus", "Wecker aus."},
      {"", "kids", "Stopp", "Wecker aus."},
  });
}

TEST_F(ClocksTest, KnowWhoseAlarmIsMeant) {
  // At 22:05 the living room has a ringing timer and no alarm, so "Wecker aus" stops the timer.
  // The alarm for 7:45 is new because the one in the bedroom is not this room's. In the morning
  // "Wecker aus" from the living room reaches the alarm ringing in the bedroom, and the one for
  // 8:00 stays set.
  Expect({
      {"2026-03-11T22:00", "bedroom", "Weck mich um 6 Uhr 45", "Wecker für morgen 6:45 gestellt."},
      {"", "living", "Stell einen Timer auf 5 Minuten", "5 Minuten, läuft."},
      {"", "", "Hab ich einen Wecker gestellt?", "Dein Wecker klingelt morgen 6:45."},
      {"2026-03-11T22:05", "", "Wecker aus", "Timer aus."},
      {"", "", "Stell den Wecker auf 7 Uhr 45", "Wecker für morgen 7:45 gestellt."},
      {"", "kitchen", "Mach den Wecker aus", "Welchen meinst du: Wecker morgen 6:45 oder Wecker morgen 7:45?"},
      {"", "", "Den zweiten", "Wecker morgen 7:45 gelöscht."},
      {"", "", "Ändere den Wecker auf 7 Uhr", "Wecker auf morgen 7 Uhr umgestellt."},
      // "Stopp" is for what rings in this room, an alarm's own words are also for the next one.
      {"2026-03-12T07:00", "living", "Stopp", ""},
      {"", "", "Weck mich um 8", "Wecker für heute 8 Uhr gestellt."},
      {"", "", "Wecker aus", "Wecker aus."},
      {"", "", "Wann klingelt mein Wecker?", "Dein Wecker klingelt heute 8 Uhr."},
  });
}

TEST_F(ClocksTest, CountDown) {
  // The pizza timer has run two of its twelve minutes when it is paused, and the 58 minutes until
  // it goes on do not count. Five more on the ten that are left make 15. A timer named by a length
  // that does not exist must not fall back on the others, and "Alle beide" as an answer still
  // needs a yes before both are gone.
  Expect({
      {"2026-03-11T18:00", "", "Stell einen Timer auf 10 Minuten", "10 Minuten, läuft."},
      {"", "", "Pizzatimer 12 Minuten", "Pizza-Timer, 12 Minuten, läuft."},
      {"", "", "Stopp den Timer", "Welchen meinst du: Timer über 10 Minuten oder Pizza-Timer?"},
      {"", "", "den ersten", "Timer über 10 Minuten gestoppt."},
      {"2026-03-11T18:02", "", "Halt den Timer an", "Timer pausiert, noch 10 Minuten."},
      {"2026-03-11T19:00", "", "Timer weiter", "Timer läuft weiter, noch 10 Minuten."},
      {"", "", "Mach den Timer 5 Minuten länger", "Pizza-Timer neu gestartet: 15 Minuten."},
      {"", "", "Stell einen Timer", "Für wie lange?"},
      {"", "", "zehn Minuten", "10 Minuten, läuft."},
      {"", "", "Lösch alle Timer", "Alle 2 Timer löschen?"},
      {"", "", "Nein", "Okay, verworfen."},
      {"", "", "Lösch alle Timer", "Alle 2 Timer löschen?"},
      {"", "", "Ja", "Alle 2 Timer gelöscht."},
      {"", "", "Wie lange noch?", "Gerade läuft kein Timer."},
      {"", "", "Eieruhr 5 Minuten", "5 Minuten, läuft."},
      {"", "", "Timer 10 Minuten", "10 Minuten, läuft."},
      {"", "", "Stopp den 20-Minuten-Timer", "Ich finde keinen 20-Minuten-Timer."},
      {"", "", "Timer 20 Minuten", "20 Minuten, läuft."},
      {"", "", "Stopp den 20-Minuten-Timer", "Timer über 20 Minuten gestoppt."},
      {"", "", "Timer aus", "Welchen meinst du: Timer über 5 Minuten oder Timer über 10 Minuten?"},
      {"", "", "Alle beide", "Alle 2 Timer löschen?"},
      {"", "", "Ja", "Alle 2 Timer gelöscht."},
  });
}

TEST_F(ClocksTest, SpeakEnglish) {
  // The same paths in another language: five minutes from 6:30 let the alarm ring again at 6:35,
  // so at 6:36 there is something to stop. The pasta timer has not run at all when two minutes are
  // added, so eight become ten.
  Expect(
      {
          {"2026-03-11T22:00", "", "Wake me up at 7", "Your alarm is set for 7 AM tomorrow."},
          {"", "", "Move my alarm half an hour earlier", "Your alarm is now set for 6:30 AM tomorrow."},
          {"2026-03-12T06:30", "", "5 more minutes", "Okay, snoozing for 5 minutes."},
          {"2026-03-12T06:36", "", "Stop it", "Alarm off."},
          {"", "", "Set a pasta timer for 8 minutes", "Pasta timer, 8 minutes, starting now."},
          {"", "", "Add 2 minutes to the timer", "Okay, 10 minutes, starting now."},
          {"", "", "Cancel the pasta timer", "The pasta timer is canceled."},
      },
      "en-US");
}

TEST_F(ClocksTest, AskNobodyWhoCannotAnswer) {
  // With nobody to answer, a question turns into a refusal with a reason, and deleting several
  // goes ahead without a yes. The second case needs two timers, which the calls in between set.
  const auto told = [this](std::string_view text) { return Say("watch", text, "de", core::mode::kOneWay); };
  EXPECT_EQ(told("Stell einen Timer").actions[0].reason, "duration missing");
  told("Stell einen Timer auf 5 Minuten");
  told("Stell einen Timer auf 10 Minuten");
  EXPECT_EQ(told("Stopp den Timer").actions[0].reason, "several match");
  EXPECT_EQ(told("Lösch alle Timer").spoken, "Alle 2 Timer gelöscht.");
}

// A recording that waited in the queue, and a request that comes twice.
TEST_F(ClocksTest, TakeRequestsThatComeLate) {
  core::Request request = house_.Request("Weck mich in 10 Minuten");
  // Ten minutes after a recording from an hour ago is fifty minutes in the past.
  request.recorded_at = house_.now - std::chrono::hours(1);
  EXPECT_EQ(house_.Handle(request).spoken, "Die Zeit ist schon vorbei.");
  Say("kitchen", "Weck mich um 12", "de");
  request = house_.Request("Verschieb den Wecker auf 9 Uhr 30");
  // 9:30 still lay ahead when this was recorded and has passed by now. The refusal must leave the
  // alarm at 12:00, which the check on `end` shows.
  request.recorded_at = house_.now - std::chrono::hours(1);
  EXPECT_EQ(house_.Handle(request).spoken, "Die Zeit ist schon vorbei.");
  EXPECT_EQ(clock_->Active().front().end, At("2026-03-11T12:00"));

  const Context ctx = Context().With(house_.Request("")).With(core::Session());
  // The same command is handled twice and so has the same key. A timer is used because the
  // comparison of equal alarms would not catch it; the same id shows that no second timer was
  // added.
  const Command command = house_.road().Begin(ctx, Read("clock.timer | duration 5 Minuten"));
  const std::string first = house_.road().Handle(command).action.target_id;
  EXPECT_EQ(house_.road().Handle(command).action.target_id, first);
}

TEST_F(ClocksTest, SilenceOnAFullDisk) {
  Say("kitchen", "Stell einen Timer auf 5 Minuten", "de");
  // Lets the timer ring, so that "Stopp" has something to silence.
  GoTo(house_.now + std::chrono::minutes(5));
  {
    const log::Capture quiet;
    // From here to the end of the block files cannot grow beyond this limit, so the change cannot
    // be stored.
    const FileSizeLimit full(1);
    EXPECT_EQ(Say("kitchen", "Stopp", "de").spoken, "Das hat nicht geklappt.");
  }
  // The answer reports the failure, yet the timer is no longer active: silence does not wait for
  // the disk.
  EXPECT_TRUE(clock_->Active().empty());
}

TEST_F(ClocksTest, PromiseNoAlarmThatARestartWouldLose) {
  const log::Capture quiet;
  // The same words every time, so the repeated calls run into the check for an equal alarm in
  // `Add`.
  const auto set = [this] { return Say("kitchen", "Weck mich um 12", "de").spoken; };
  {
    const FileSizeLimit full(1);
    EXPECT_EQ(set(), "Das hat nicht geklappt.");
    // The second try must fail like the first. An alarm that is known but not stored would be lost
    // with a restart, and a yes would hide that.
    EXPECT_EQ(set(), "Das hat nicht geklappt.");
  }
  EXPECT_EQ(set(), "Wecker für heute 12 Uhr gestellt.");
  // Three calls leave one alarm: the failed tries have not piled up beside the one that was
  // stored.
  EXPECT_EQ(clock_->Active().size(), 1u);
}

}  // namespace
}  // namespace kesp::pipeline

/*
 * Checks ClockCommand with English sentences, most of them grouped by the result they share. Each
 * case gives one expected line and the sentences that must lead to it; the local Expect sends
 * every sentence through ClockCommand, and core::Told puts the answer into the same written form.
 * A line starts with the intent's name, followed by its values between bars. The line "-" collects
 * sentences that must give no intent, often close neighbours of accepted ones, so that they mark
 * where understanding ends.
 */
#include "lang/en/timers.h"

#include "core/corpus_for_tests.h"

namespace kesp::lang::en {
namespace {

// Passes the cases on to core::Expect with ClockCommand as the function under test. In the
// expected lines here the values stand in alphabetical order by name, with +self_correction at the
// end; a new case should keep to that.
void Expect(const std::vector<core::Case>& cases) {
  core::Expect([](std::string_view sentence) { return core::Told(ClockCommand(sentence)); }, cases);
}

// A duration stays as it was spoken, so "10 minute", "10 minutes" and "five minutes" are three
// different results. "a timer" may come without a duration, but "the timer" needs one and then
// carries "definite true". Two durations in one sentence, a negation or 25 hours give none.
TEST(EnglishClockCommand, SetsTimers) {
  Expect({
      {"clock.timer", {"Set a timer", "start a new timer please"}},
      {"clock.timer | duration 10 minutes",
       {"Set a timer for 10 minutes", "timer 10 minutes", "a timer for 10 minutes now!",
        "Hey, can you please set a timer for 10 minutes, thanks."}},
      {"clock.timer | duration 10 minute", {"set a 10 minute timer"}},
      {"clock.timer | duration five minutes", {"set a timer for five minutes"}},
      {"clock.timer | definite true | duration 5 minutes", {"set the timer to 5 minutes"}},
      {"clock.timer | duration 10 minutes | name pasta",
       {"set a timer called pasta for 10 minutes", "set a timer for 10 minutes for the pasta",
        "set a pasta timer for 10 minutes", "timer for the pasta, 10 minutes"}},
      {"-",
       {"set the timer", "start the timer", "timer", "pasta timer", "set a timer to blue", "set a timer and an alarm",
        "set a timer for 25 hours", "don't set a timer for 5 minutes", "set a 10 minute timer for 5 minutes"}},
  });
}

// "wake me up at 7 am" keeps its "at" in the time, while "set an alarm for 7 am" and "alarm at 7
// am" give the bare "7 am". A new time for "my alarm" is clock.change, not a second alarm; without
// "my", "change alarm to 8 am" gives none. "on weekdays" and "Monday through Friday" both become
// "every weekday".
TEST(EnglishClockCommand, SetsAlarms) {
  Expect({
      {"clock.alarm | time at 7 am", {"wake me up at 7 am", "Wake me at 7 a.m. please"}},
      {"clock.alarm | time seven", {"Set an alarm for seven"}},
      {"clock.alarm | time ten to seven in the morning", {"set an alarm for ten to seven in the morning"}},
      {"clock.alarm | time on december 24 at 8", {"wake me up on December 24 at 8"}},
      {"clock.alarm | time 7 am", {"set an alarm for 7 am", "alarm at 7 am"}},
      {"clock.alarm | time every weekday at 7",
       {"set an alarm on weekdays at 7", "wake me up Monday through Friday at 7"}},
      {"clock.alarm | time every morning at 7", {"wake me up every morning at 7"}},
      {"clock.alarm | time tomorrow at 7", {"set an alarm for tomorrow at 7"}},
      {"clock.alarm | time 7 am every weekday", {"set a recurring alarm for 7 am on weekdays"}},
      {"clock.alarm | name gym | time 6 am", {"set a gym alarm for 6 am", "set an alarm called gym for 6 am"}},
      {"clock.change | kind alarm | time 8 am", {"change my alarm to 8 am"}},
      {"clock.change | duration 5 minutes | kind timer | name pasta", {"change my pasta timer to 5 minutes"}},
      {"-", {"alarm", "set a 7 am alarm", "wake me when it rains", "change alarm to 8 am"}},
  });
}

// A shift stays in words, as in "back an hour" or "add 5 minutes": ClockCommand does not work out
// the new time. It needs both something to shift and an amount, so a new alarm "an hour later" and
// a timer made just "longer" give none.
TEST(EnglishClockCommand, MakesThemLaterAndLonger) {
  Expect({
      {"clock.alarm | definite true | time half an hour earlier", {"Make the alarm half an hour earlier"}},
      {"clock.change | kind alarm | time back an hour", {"Push my alarm back an hour"}},
      {"clock.change | duration add 5 minutes | kind timer", {"Add 5 minutes to the timer"}},
      {"-", {"Set an alarm an hour later", "Make the timer longer"}},
  });
}

// The corrected value replaces the first one, and +self_correction is added. The correction has to
// be complete in itself: "no wait, fifteen" lacks its unit, and none is borrowed from "10
// minutes".
TEST(EnglishClockCommand, HearsCorrections) {
  Expect({
      {"clock.timer | duration 15 minutes | +self_correction",
       {"set a timer for 10 minutes, no wait, 15 minutes", "set a timer for 10 minutes no make that 15 minutes",
        "timer for 10 minutes – I mean for 15 minutes"}},
      {"clock.alarm | time 8 am | +self_correction", {"set an alarm for 7 am, no, 8 am"}},
      {"-", {"set a timer for 10 minutes, no wait, fifteen"}},
  });
}

// The verb decides the mode: "stop", "turn off" and "dismiss" give stop, "cancel" and "delete"
// give delete. "all", "both" and "every" set "all true", but "two timers" gives none. The words
// before "alarm" can be its time, whereas those before "timer" are its name, even in "twenty five
// minute timer". "don't wake me" deletes an alarm, while "don't stop the alarm" must do nothing.
TEST(EnglishClockCommand, CancelsWhatIsMeant) {
  Expect({
      {"clock.cancel | kind alarm | mode stop",
       {"stop the alarm", "turn off the alarm", "turn the alarm off right now", "alarm off", "dismiss alarm",
        "stop the alarm now, please"}},
      {"clock.cancel | kind alarm | mode delete", {"cancel the alarm", "the alarm, cancel"}},
      {"clock.cancel | all true | kind timer | mode delete",
       {"cancel all my timers", "delete both timers", "cancel every timer", "clear all of my timers"}},
      {"clock.cancel | kind timer | mode delete | name pasta", {"cancel the pasta timer"}},
      {"clock.cancel | kind alarm | mode delete | time at 7 am", {"cancel the alarm at 7 am", "don’t wake me at 7 am"}},
      {"clock.cancel | kind alarm | mode delete | time saturday", {"Delete the Saturday alarm"}},
      {"clock.cancel | kind alarm | mode delete | time 7 am", {"Cancel the 7 am alarm"}},
      {"clock.cancel | kind alarm | mode delete | time 9 o'clock", {"Delete my 9 o'clock alarm"}},
      {"clock.cancel | kind timer | mode delete | name twenty-five-minute", {"Cancel the twenty five minute timer"}},
      {"clock.cancel | kind alarm | mode delete | time tomorrow",
       {"I don't need an alarm tomorrow", "No alarm tomorrow", "Tomorrow I don't need the alarm"}},
      {"clock.cancel | kind alarm | mode delete | time tomorrow", {"delete my alarm for tomorrow"}},
      {"-",
       {"cancel two timers", "Tomorrow no alarm works", "don't stop the alarm", "do not cancel the timer",
        "turn the alarm", "cancel the next alarm", "cancel the alarm for Anna"}},
  });
}

// No kind is given, as both intents concern timers only and the same words about an alarm give
// none. "again" makes the difference in "start the timer again": without it, SetsTimers expects no
// intent.
TEST(EnglishClockCommand, PausesAndResumesTimersAlone) {
  Expect({
      {"clock.pause", {"pause the timer", "timer pause", "hold my timer please"}},
      {"clock.pause | name pasta", {"pause the pasta timer"}},
      {"clock.resume", {"resume the timer", "start the timer again", "unpause timer"}},
      {"-", {"pause the alarm", "resume the alarm", "restart the timer"}},
  });
}

TEST(EnglishClockCommand, AnswersQuestionsAndTheRinging) {
  Expect({
      {"clock.query | kind timer",
       {"how much time is left?", "how long is left on the timer", "what timers are running", "show me all my timers",
        "show me timers"}},
      {"clock.query | kind timer | name pasta", {"how long is left on the pasta timer"}},
      {"clock.query | kind alarm",
       {"when is my next alarm", "is my alarm set?", "what time does my alarm go off", "do I have any alarms set"}},
      {"clock.query | kind alarm | time tomorrow",
       {"do I have an alarm for tomorrow?", "what alarms are set for tomorrow", "when does my alarm ring tomorrow"}},
      {"clock.stop", {"I'm up", "okay I’m up!", "im awake"}},
      {"clock.snooze", {"snooze", "a few more minutes", "just a few more minutes", "snooze the alarm"}},
      {"clock.snooze | duration 5 minutes",
       {"5 more minutes", "give me 5 more minutes", "5 more", "snooze for 5 minutes"}},
      {"-", {"snooze for a while", "tell me more", "do I have an alarm for Anna", "call Anna", ""}},
  });
}

// Reminders can be asked for, cancelled and changed here, but not created: "Remind me to call mum"
// and "Set a reminder" give none. Cancelling one carries no mode, unlike alarms and timers.
TEST(EnglishClockCommand, SpeaksOfReminders) {
  Expect({
      {"clock.query | kind reminder",
       {"What reminders do I have?", "What are my reminders?", "Do I have any reminders?", "When is my next reminder?",
        "What do I need to remember?"}},
      {"clock.query | kind reminder | time tomorrow", {"Do I have any reminders for tomorrow?"}},
      {"clock.cancel | kind reminder", {"Forget the reminder", "Delete that reminder"}},
      {"clock.cancel | all true | kind reminder", {"Cancel all my reminders"}},
      {"clock.cancel | kind reminder | name call mum",
       {"Cancel the reminder to call mum", "Stop reminding me to call mum", "Don't remind me to call mum anymore"}},
      {"clock.cancel | kind reminder | name dentist", {"Delete my dentist reminder"}},
      {"clock.change | kind reminder | name call mum | time nine", {"Move the reminder to call mum to nine"}},
      {"-", {"Remind me to call mum", "Set a reminder", "Remember that the key is outside"}},
  });
}

// The two sentences differ only in "set": seventeen words are understood, eighteen are not. The
// accepted one also shows that the parts of a duration are kept as spoken and not added up.
TEST(EnglishClockCommand, RefusesLongUtterances) {
  Expect({
      {"clock.timer | duration 1 hour and 2 minutes and 3 seconds and 4 seconds and 5 seconds",
       {"a timer for 1 hour and 2 minutes and 3 seconds and 4 seconds and 5 seconds"}},
      {"-", {"set a timer for 1 hour and 2 minutes and 3 seconds and 4 seconds and 5 seconds"}},
  });
}

}  // namespace
}  // namespace kesp::lang::en

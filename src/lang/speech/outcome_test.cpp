/*
 * Checks the sentences spoken about an action, in German and English: what was done, what was not,
 * what somebody else now has in hand, and what is asked before a message goes out. Each row pairs
 * an action with its German and then its English sentence, and an empty pair means that nothing is
 * said. The tables go to ExpectSaid, or to ExpectAsked for the questions. Dates are fixed while
 * the expected words are relative to them, so the rows hold only with March 11, 2026 as the
 * current day.
 */
#include "lang/speech/speech_for_tests.h"

namespace kesp::lang::speech {
namespace {

using core::Params;
using core::status::kDiscarded;
using core::status::kDraft;
using core::status::kError;
using core::status::kHandedOver;
using core::status::kInbox;
using core::status::kRejected;

// Expected as "morgen" and "tomorrow". It has a "date" and no clock time, so no hour may be spoken
// with it.
const json::Object kTomorrow{{"date", "2026-03-12"}};
// Two days ahead the languages part: German says "übermorgen", English names the weekday,
// "Friday".
const json::Object kFriday{{"date", "2026-03-13"}};
// A "start" with clock time and offset instead of a bare "date": 15:00 at +01:00 is spoken as "15
// Uhr" and "3 PM".
const json::Object kTomorrowAtThree{{"start", "2026-03-12T15:00:00+01:00"}};

TEST(Outcome, WhatIsDone) {
  // For calc, German repeats the expression if there is one and otherwise says "Das sind 20.";
  // English gives the result alone both times. The second route is spelled out field by field
  // because it also needs a target_id: with "push:7" the sentence says that the link is on the
  // phone.
  ExpectSaid({
      {Done("system.help"), "Ich kann dir Termine, To-dos und Erinnerungen sagen, Geräte schalten oder etwas notieren.",
       "I can tell you your calendar, to-dos and reminders, switch devices or take a note."},
      {Done("system.stop"), "", ""},
      {Done("calc", {{"expression", "25% von 80"}, {"result", "20"}}), "25 Prozent von 80 sind 20.", "That's 20."},
      {Done("calc", {{"result", "20"}}), "Das sind 20.", "That's 20."},
      {Done("nav.route", {{"destination", "Hamburg"}}), "Hier ist die Route zu Hamburg.",
       "Here are the directions to Hamburg."},
      {{.capability = "nav.route",
        .params = {{"destination", "Hamburg"}},
        .status = core::status::kDone,
        .target_id = "push:7"},
       "Route zu Hamburg: Der Link ist auf deinem Handy.",
       "Directions to Hamburg: the link is on your phone."},

      {Done("todo.create"), "Notiert.", "Got it."},
      {Done("todo.create", {{"person", "anna"}, {"time", kTomorrow}}), "Notiert, bis morgen.", "Got it, due tomorrow."},
      {Done("todo.create", {{"person", "mama"}, {"time", kFriday}}), "To-do für Mama bis übermorgen angelegt.",
       "To-do for Mama due Friday created."},
      {Done("reminder.create", {{"time", kTomorrowAtThree}}), "Ich erinnere dich morgen um 15 Uhr.",
       "I'll remind you tomorrow at 3 PM."},
      {Done("reminder.create", {{"person", "mama"}}), "Ich erinnere Mama.", "I'll remind Mama."},
      {Done("message.send", {{"person", "mama"}, {"channel", "mail"}}), "Nachricht an Mama per Mail geschickt.",
       "Message sent to Mama via email."},
      {Done("message.send"), "Nachricht geschickt.", "Message sent."},
  });
}

// A repetition that already tells the day replaces the date: daily at 8 or on Mondays at 10 needs
// none. Every 2 weeks does not tell which week, so the first day is said before it. The year is
// spoken only when it is not the current one: "May 3" for 2026, but "May 3, 2027".
TEST(Outcome, WhatIsRepeatedOrFarAway) {
  // Builds a "time" from a start and its repetition. An empty rrule must count as none: the last
  // row passes "" and expects the date and hour alone.
  const auto at = [](std::string_view start, std::string_view rrule) {
    return Params{{"time", json::Object{{"start", start}, {"rrule", rrule}}}};
  };
  // A repeated whole day: with "date" in place of "start" no hour is said, and the yearly rule
  // follows the first day.
  const json::Object birthday{{"date", "2026-05-03"}, {"rrule", "FREQ=YEARLY"}};
  // The end of a rule is spoken too, COUNT=4 as "4 times" and UNTIL as a day. UNTIL is in UTC:
  // 21:59:59 on May 31 is 23:59:59 at +02:00, so the day is still May 31. With BYMONTHDAY=1,22 the
  // days come from the rule, and the start on April 1 is not said besides.
  ExpectSaid({
      {Done("reminder.create", at("2026-03-12T08:00:00+01:00", "FREQ=DAILY")), "Ich erinnere dich täglich um 8 Uhr.",
       "I'll remind you every day at 8 AM."},
      {Done("event.create", at("2026-03-16T10:00:00+01:00", "FREQ=WEEKLY;BYDAY=MO")),
       "Termin montags um 10 Uhr eingetragen.", "Added to your calendar on Mondays at 10 AM."},
      {Done("reminder.create", at("2026-03-12T08:00:00+01:00", "FREQ=WEEKLY;INTERVAL=2")),
       "Ich erinnere dich morgen um 8 Uhr und dann alle 2 Wochen.",
       "I'll remind you tomorrow at 8 AM and then every 2 weeks."},
      {Done("reminder.create", at("2026-04-01T08:00:00+02:00", "FREQ=MONTHLY;INTERVAL=2;BYMONTHDAY=1,22;COUNT=4")),
       "Ich erinnere dich am 1. und 22. alle 2 Monate um 8 Uhr, 4-mal.",
       "I'll remind you on the 1st and 22nd every 2 months at 8 AM, 4 times."},
      {Done("reminder.create", at("2026-03-12T08:00:00+01:00", "FREQ=DAILY;UNTIL=20260531T215959Z")),
       "Ich erinnere dich täglich um 8 Uhr, bis 31. Mai.", "I'll remind you every day at 8 AM, until May 31."},
      {Done("event.create", {{"time", birthday}}), "Termin am 3. Mai und dann jedes Jahr eingetragen.",
       "Added to your calendar on May 3 and then every year."},

      {Done("reminder.create", at("2027-05-03T08:00:00+02:00", "")), "Ich erinnere dich am 3. Mai 2027 um 8 Uhr.",
       "I'll remind you on May 3, 2027 at 8 AM."},
  });
}

TEST(Outcome, CapturesOfOwnKinds) {
  ExpectSaid({
      {Done("capture.dream", {{"kind", "dream"}, {"time", kTomorrow}}), "Traum notiert.", "Dream noted."},
      {Done("capture.bill", {{"kind", "bill"}}), "Erledigt!", "Done!"},
      {Done("capture.bill", {{"kind", "bill"}, {"time", kFriday}}), "Erledigt, fällig übermorgen.",
       "Done, due Friday."},
      {Done("todo.create", {{"kind", "bill"}, {"time", kFriday}}), "Erledigt, fällig übermorgen.", "Done, due Friday."},
      {Done("todo.create", {{"kind", "unknown"}}), "Notiert.", "Got it."},
  });
}

// Only an assumption of relevant certainty is spoken, worded by its slot: a time as "Für Freitag,
// 15 Uhr.", a person as "Für Mama." A repetition chosen as the time, "FREQ=DAILY", stays unspoken
// even when it is relevant.
TEST(Outcome, AssumptionsThatMatter) {
  const auto assumed = [](std::string slot, std::string chosen, std::string_view certainty) {
    // This capability says nothing of its own, as the silent rows show, so whatever is heard comes
    // from the assumptions.
    core::Action action = Done("capture.plain");
    // The minor assumption stands first in every row and must not be heard. Code that looked at
    // the first entry only, or ignored the certainty, would fail here.
    action.assumptions = {{.slot = "person", .chosen = "nobody", .certainty = core::certainty::kMinor},
                          {.slot = std::move(slot), .chosen = std::move(chosen), .certainty = std::string(certainty)}};
    return action;
  };
  // The chosen time is plain text, with or without an hour, and that changes how the day is told:
  // "2026-03-13 15:00" needs only the weekday, while the bare date becomes "Freitag, den 13." and
  // "Friday, March 13".
  ExpectSaid({
      {assumed("time", "2026-03-13 15:00", core::certainty::kRelevant), "Für Freitag, 15 Uhr.", "For Friday, 3 PM."},
      {assumed("time", "2026-03-13", core::certainty::kRelevant), "Für Freitag, den 13.", "For Friday, March 13."},
      {assumed("time", "FREQ=DAILY", core::certainty::kRelevant), "", ""},
      {assumed("person", "mama", core::certainty::kRelevant), "Für Mama.", "For Mama."},
      {assumed("person", "mama", core::certainty::kMinor), "", ""},
  });
}

// Here the time is in the action itself and the assumption only decides whether it is spoken. If
// relevant, the sentence has "heute um 20 Uhr"; if minor, the whole time is dropped, the day along
// with the hour.
TEST(Outcome, AnHourThatNobodyWantsToHearOf) {
  // Eight in the evening of the current day, hence "heute" and "today".
  const json::Object at = {{"type", "point"}, {"start", "2026-03-11T20:00:00+01:00"}};
  core::Action reminder = Done("reminder.create", {{"time", at}});
  // Changes the one captured reminder but returns a copy, so each row keeps its own certainty
  // although both calls work on the same object.
  const auto assumed = [&](std::string_view certainty) {
    // The assignment replaces the whole list, so nothing stays from the call before. No value is
    // chosen here, only an alternative is given, and neither sentence may mention it.
    reminder.assumptions = {
        {.slot = "time", .certainty = std::string(certainty), .alternatives = {"2026-03-12 08:00"}}};
    return reminder;
  };
  ExpectSaid({
      {assumed(core::certainty::kRelevant), "Ich erinnere dich heute um 20 Uhr.", "I'll remind you today at 8 PM."},
      {assumed(core::certainty::kMinor), "Ich erinnere dich.", "I'll remind you."},
  });
}

// For discarded actions the start of the reason decides: "fragment:" is told, "noise:" is silent,
// and so is "V12:". With "one_way" set, both fragment and noise are spoken and add that nothing
// was saved. After an error, technical reasons such as "no confirmation from agent" are kept back,
// whereas "Nummer unbekannt." is read out, untranslated in English too.
TEST(Outcome, WhatIsNotDone) {
  // Retry is a field of the action and not a parameter, so this row is prepared ahead of the
  // table. It turns the bare failure into one that announces another attempt.
  core::Action retried = Of("todo.create", kError);
  retried.retry = true;
  // A message draft without a channel explains that sending is not possible yet; with "sms" it
  // only says that the draft is there. A missing channel is told first, and its German article
  // follows the network: "kein Telegram", but "keine SMS".
  ExpectSaid({
      {Of("todo.create", kDraft, {{"dry_run", true}, {"agent", "coder"}}), "Testmodus: Das würde ich an Coder geben.",
       "Test mode: I would hand this to Coder."},
      {Of("message.send", kDraft, {{"person", "mama"}}),
       "Ich kann noch nichts verschicken. Die Nachricht an Mama liegt als Entwurf bereit.",
       "I can't send messages yet. Your message to Mama is saved as a draft."},
      {Of("message.send", kDraft, {{"person", "mama"}, {"channel", "sms"}}),
       "Die Nachricht an Mama liegt als Entwurf bereit.", "Your message to Mama is saved as a draft."},
      {Of("message.send", kDraft, {{"person", "mama"}, {"channel", "sms"}, {"channel_missing", "telegram"}}),
       "Für Mama ist kein Telegram hinterlegt. Die Nachricht an Mama liegt als Entwurf bereit.",
       "Mama has no Telegram on file. Your message to Mama is saved as a draft."},
      {Of("message.send", kRejected, {{"person", "mama"}, {"channel_missing", "sms"}}),
       "Für Mama ist keine SMS hinterlegt.", "Mama has no SMS on file."},
      {Of("todo.create", kRejected), "Das mache ich so nicht.", "I can't do that here."},

      {Of("list.add", kError, {{"failure", "disk_full"}}), "Das hat nicht geklappt, mein Speicher ist voll.",
       "That didn't work, my disk is full."},
      {retried, "Das hat nicht geklappt. Ich hab's gespeichert und versuche es nochmal.",
       "That didn't work. I saved it and will try again."},
      {Of("message.send", kError, {{"person", "mama"}, {"via", "zededa"}}, "no confirmation from agent"),
       "Die Nachricht an Mama ist nicht rausgegangen.", "Your message to Mama was not sent."},
      {Of("message.send", kError, {{"person", "mama"}, {"via", "zededa"}}, "agent failed: connection refused"),
       "Die Nachricht an Mama ist nicht rausgegangen.", "Your message to Mama was not sent."},
      {Of("message.send", kError, {{"person", "mama"}, {"via", "zededa"}}, "Nummer unbekannt."),
       "Die Nachricht an Mama ist nicht rausgegangen: Nummer unbekannt.",
       "Your message to Mama was not sent: Nummer unbekannt."},

      {Of("todo.complete", kError, {{"title", "Müll"}, {"failure", "not_found"}}),
       "„Müll“ finde ich nicht unter den offenen To-dos.", "I can't find \"Müll\" among the open to-dos."},

      {Of("inbox", kInbox), "Hab ich in den Eingangskorb gelegt.", "I put that in your inbox."},
      {Of("inbox", kInbox, {}, "answer failed: timeout"),
       "Das kann ich gerade nicht beantworten. Ich hab's in den Eingangskorb gelegt.",
       "I can't answer that right now. I put it in your inbox."},

      {Of("agent.delegate", kInbox, {{"agent", "zededa"}, {"failure", "unreachable"}}),
       "Zededa ist gerade nicht erreichbar. Ich hab's gespeichert.", "Zededa can't be reached right now. I saved it."},

      {Of("todo.create", kDiscarded), "Okay, verworfen.", "Okay, cancelled."},
      {Of("inbox", kDiscarded), "", ""},
      {Of("none", kDiscarded, {}, "V12: negated command"), "", ""},
      {Of("none", kDiscarded, {}, "fragment: short"), "Da kam nur ein Satzteil an.", "I only caught part of that."},
      {Of("none", kDiscarded, {{"one_way", true}}, "fragment: short"), "Nur ein Satzteil – nicht gespeichert.",
       "Only part of a sentence – not saved."},
      {Of("none", kDiscarded, {}, "noise: filler"), "", ""},
      {Of("none", kDiscarded, {{"one_way", true}}, "noise: filler"), "Nichts Verständliches – nicht gespeichert.",
       "Nothing I could understand – not saved."},
  });
}

// The name of who has the work comes from "via" for a message and from "agent" for a delegation.
// Without it, a message still names a default messenger, while a delegation says only "Ich geb das
// weiter." An interim notice is just "Moment, ich frag Coder." and does not announce a later
// report.
TEST(Outcome, WorkOfOthers) {
  ExpectSaid({
      {Of("message.send", kHandedOver, {{"person", "mama"}, {"via", "telegram"}}),
       "Die Nachricht an Mama ist bei Telegram. Ich sag Bescheid, sobald sie raus ist.",
       "Telegram has your message to Mama. I'll let you know once it's sent."},
      {Of("message.send", kHandedOver), "Die Nachricht ist bei Zededa. Ich sag Bescheid, sobald sie raus ist.",
       "Zededa has your message. I'll let you know once it's sent."},
      {Of("agent.delegate", kHandedOver, {{"agent", "coder"}, {"interim", true}}), "Moment, ich frag Coder.",
       "One moment, asking Coder."},
      {Of("agent.delegate", kHandedOver, {{"agent", "coder"}}), "Ich geb das an Coder. Ich sag Bescheid.",
       "I'm handing that to Coder. I'll let you know."},
      {Of("agent.delegate", kHandedOver), "Ich geb das weiter. Ich sag Bescheid.",
       "I'm handing that off. I'll let you know."},
  });
}

// The question repeats recipient, text and, if given, the channel. A missing channel becomes a
// sentence of its own before it. With an empty text there is nothing to quote, and the general
// question is asked, without even the recipient.
TEST(Outcome, BeforeAMessageIsSent) {
  const auto message = [](Params more) {
    core::Action action = Of("message.send", core::status::kClarify, {{"person", "mama"}, {"text", "Bin da"}});
    // Set after the common parameters, so a row can replace them: {"text", ""} overrides "Bin da",
    // which is how the last row gets its empty message.
    for (const auto& [key, value] : more.values()) action.params.Set(key, value);
    return action;
  };
  // In the English question the text stays as it was written; only the quotation marks change,
  // from „…“ to “…”.
  ExpectAsked({
      {message({}), "An Mama: „Bin da“. Abschicken?", "To Mama: “Bin da”. Send it?"},
      {message({{"channel", "mail"}}), "Per Mail an Mama: „Bin da“. Abschicken?",
       "Via email to Mama: “Bin da”. Send it?"},
      {message({{"channel", "sms"}, {"channel_missing", "whatsapp"}}),
       "Für Mama ist kein WhatsApp hinterlegt. Per SMS an Mama: „Bin da“. Abschicken?",
       "Mama has no WhatsApp on file. Via SMS to Mama: “Bin da”. Send it?"},
      {message({{"text", ""}}), "Soll ich das so machen?", "Should I go ahead?"},
  });
}

}  // namespace
}  // namespace kesp::lang::speech

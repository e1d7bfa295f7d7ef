/*
 * Holds what becomes of calls that a model understood against whole utterances, in German and in
 * English. Each case gives the utterance, the intents as the model has them and what must be left
 * after the checks. Together they cover the four outcomes: the call is made, becomes a to-do, goes
 * into another intent or is filed.
 */
#include "pipeline/verify/calls.h"

#include "pipeline/verify/household_for_tests.h"

namespace kesp::pipeline::verify {
namespace {

// Repeats the rule and the reason with which LicensedCall demotes a call, so both must change
// together.
const std::string kNotAskedFor = "inbox inbox: V03: call not asked for";

// A birthday "heute" must not put the call off: WithoutReason ends the clause at the comma before
// "sie", so no time is found in it. "Jetzt" is skipped before the verb is looked for.
TEST(Calls, AreMadeWhenAskedForNow) {
  for (const std::string_view utterance :
       {"Dann ruf mal Anna an", "Jetzt verbinde mich mit Anna", "Ich möchte mit Anna telefonieren",
        "Kannst du bitte Anna anrufen?", "Mir ist langweilig, ruf Anna an", "Ruf Anna an, sie hat heute Geburtstag",
        "Kannst du mich mit Anna verbinden?"}) {
    ExpectVerified(true, {{utterance, {"call.start | person Anna"}, {"call.start | person Anna"}}});
  }
  // The light order beside it does no harm, because the clause of the call itself opens with the
  // call verb.
  ExpectVerified(false, {{"Turn off the lights and give Anna a call",
                          {"device.off | target the lights", "call.start | person Anna"},
                          {"device.off | target the lights", "call.start | person Anna"}}});
}

TEST(Calls, ForLaterAreTodos) {
  // Three utterances without a time end in this same to-do: the lead "Ich will noch", the bare
  // infinitive and the dictated "Aufgabe:" each keep the call from being made.
  const std::string call = "todo.create | title Anna anrufen";
  // "morgen" is understood and moves to the time. "Wenn ich zu Hause bin" is not, so the title is
  // stretched back to hold it. Beside a light order that condition counts for the call too, and
  // the call is filed, since a to-do of its own clause would lose it.
  ExpectVerified(
      true, {{"Ich muss morgen Anna anrufen",
              {"call.start | person Anna"},
              {"todo.create | time morgen | title Anna anrufen"}},
             {"Kannst du morgen bei Anna anrufen?",
              {"call.start | person Anna"},
              {"todo.create | time morgen | title bei Anna anrufen"}},
             {"Ruf morgen Anna an", {"call.start | person Anna"}, {"todo.create | time morgen | title Ruf Anna an"}},
             {"Ich will noch Anna anrufen", {"call.start | person Anna"}, {call}},
             {"Anna anrufen", {"call.start | person Anna"}, {call}},
             {"Aufgabe: Anna anrufen", {"call.start | person Anna"}, {call}},
             {"Wenn ich zu Hause bin, ruf Anna an",
              {"call.start | person Anna"},
              {"todo.create | title Wenn ich zu Hause bin, ruf Anna an"}},
             {"Wenn ich zu Hause bin, mach das Licht an und ruf Anna an",
              {"device.on | target das Licht", "call.start | person Anna"},
              {kNotAskedFor, "inbox inbox: V65: device order under a condition"}},
             {"Mach das Licht aus und ruf morgen Anna an",
              {"device.off | target das Licht", "call.start | person Anna"},
              {"device.off | target das Licht", "todo.create | time morgen | title ruf Anna an"}}});
}

// The mark decides under "Aufgabe:". Behind a comma the call is still in the dictated sentence and
// becomes a second to-do; behind a full stop it is a command of its own. In the first case the
// title grows only up to the comma, so "das ist wichtig" stays out.
TEST(Calls, BelongToWhatIsNotedDown) {
  ExpectVerified(true, {{"Ich muss Milch kaufen und Anna anrufen, das ist wichtig",
                         {"todo.create | title Milch kaufen", "call.start | person Anna"},
                         {"todo.create | title Milch kaufen und Anna anrufen"}},
                        {"Aufgabe: Milch kaufen, ruf Anna an",
                         {"todo.create | title Milch kaufen", "call.start | person Anna"},
                         {"todo.create | title Milch kaufen", "todo.create | title ruf Anna an"}},
                        {"Aufgabe: Milch kaufen. Ruf Anna an.",
                         {"todo.create | title Milch kaufen", "call.start | person Anna"},
                         {"todo.create | title Milch kaufen", "call.start | person Anna"}},
                        {"Notiz: Anna anrufen wegen der Party",
                         {"note.create | content Anna anrufen wegen der Party", "call.start | person Anna"},
                         {"note.create | content Anna anrufen wegen der Party"}}});
  // English "call" could be a command here. It joins the title because "to" stands before "buy
  // milk" and no mark parts the two clauses; with a full stop between them the call is made.
  ExpectVerified(false, {{"Remind me to buy milk and call Anna",
                          {"reminder.create | title buy milk", "call.start | person Anna"},
                          {"reminder.create | title buy milk and call Anna"}},
                         {"Remind me to buy milk. Now call Anna.",
                          {"reminder.create | title buy milk", "call.start | person Anna"},
                          {"reminder.create | title buy milk", "call.start | person Anna"}}});
}

// The event's own words already hold Anna here, so the call is dropped as a part of it.
TEST(Calls, AreNounsToo) {
  ExpectVerified(true, {{"Verschieb den Call mit Anna auf Montag",
                         {"event.move | event den Call mit Anna | time Montag", "call.start | person Anna"},
                         {"event.move | event den Call mit Anna | time Montag"}}});
  // No event holds Anna yet. Going back from her name, RecastNoun finds "the" before "call" and
  // makes "the call with Anna" a second event with the capability of the first.
  ExpectVerified(false, {{"Cancel the meeting with Bob and the call with Anna",
                          {"event.cancel | event the meeting with Bob", "call.start | person Anna"},
                          {"event.cancel | event the meeting with Bob", "event.cancel | event the call with Anna"}}});
}

}  // namespace
}  // namespace kesp::pipeline::verify

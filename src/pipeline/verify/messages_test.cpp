/*
 * Feeds utterances and the intents a model might have taken from them through the checks and
 * compares what comes out. A row holds the utterance, the intents going in and those expected out,
 * each written as its capability followed by its slots. An expected "+unsure:" with a code means
 * that the intent was kept but doubted, and an empty last list that nothing is left.
 * ExpectVerified serves where the plain household is enough, while InChats calls GuardContent
 * itself because it needs a background that finds emojis and accounts.
 */
#include "pipeline/verify/messages.h"

#include <gmock/gmock.h>

#include "pipeline/verify/household_for_tests.h"

namespace kesp::pipeline::verify {
namespace {

// Covers both directions: a message made where the model saw none or something else, and
// utterances that look like one but must stay as they are.
TEST(Messages, AreMadeOfWhatPlainlyIsOne) {
  // "Sag Oma gute Besserung" has nothing between name and text and is doubted with V04, while the
  // comma in "Sag Oma, wir kommen" removes that doubt. In the Milch row the message takes the
  // place of list.add only, and device.off survives. "Sag … ab" cancels and "auf die Gästeliste"
  // fills a list, so a name behind "Sag" or "Schreib" is not enough. "mir" and two joined
  // recipients give no message either.
  ExpectVerified(true,
                 {{"Sag Oma gute Besserung", {}, {"message.send | person Oma | text gute Besserung | +unsure:V04"}},
                  {"Sag Oma, wir kommen", {}, {"message.send | person Oma | text wir kommen"}},
                  {"Erzähl Max nichts davon", {}, {}},
                  {"Sag Anna, wir brauchen Milch, und mach das Licht aus",
                   {"list.add | title Milch", "device.off | target das Licht"},
                   {"message.send | person Anna | text wir brauchen Milch", "device.off | target das Licht"}},
                  {"Mach das Licht aus und schreib Anna: kauf Milch",
                   {"device.off | target das Licht"},
                   {"device.off | target das Licht", "message.send | person Anna | text kauf Milch"}},
                  {"Sag Anna morgen ab", {}, {}},
                  {"Sag Anna für morgen ab",
                   {"event.cancel | event Anna | time morgen"},
                   {"event.cancel | event Anna | time morgen"}},
                  {"Schreib Anna auf die Gästeliste",
                   {"list.add | list Gästeliste | title Anna"},
                   {"list.add | list Gästeliste | title Anna"}},
                  {"Sag mir gute Nacht", {}, {}},
                  {"Schreib Anna und Peter gute Nacht", {}, {}}});
  // "know" makes the difference between letting Anna in and telling her something. For Tom the
  // to-do is replaced and the "to" stays out of the text. The last row joins message and command
  // by a bare "and" with nothing understood, and no message is made.
  ExpectVerified(false, {{"Let Anna in", {}, {}},
                         {"Let Anna know dinner is ready", {}, {"message.send | person Anna | text dinner is ready"}},
                         {"Tell Tom to buy milk",
                          {"todo.create | person Tom | title buy milk"},
                          {"message.send | person Tom | text buy milk"}},
                         {"Tell Anna dinner is ready and turn off the lights", {}, {}}});
}

// The name behind the message's verb decides, not just any name in the utterance.
TEST(Messages, GoToTheirRecipient) {
  // In "Schreib Anna, Peter kommt" Peter belongs to the text, although the model took him for the
  // recipient. "nein, Peter" corrects the recipient because a person follows, with or without a
  // repeated verb. "nein, Montag" names nobody and so remains text. Without a recipient the
  // message is kept, but doubted with V01.
  ExpectVerified(
      true,
      {{"Schreib Anna, Peter kommt",
        {"message.send | person Peter | text kommt"},
        {"message.send | person Anna | text Peter kommt"}},
       {"Schreib Anna, nein, Peter: gute Nacht",
        {"message.send | person Anna | text gute Nacht"},
        {"message.send | person Peter | text gute Nacht"}},
       {"Schreib Anna, nein, schreib Peter gute Nacht",
        {"message.send | person Anna | text gute Nacht"},
        {"message.send | person Peter | text gute Nacht"}},
       {"Schreib Anna, nein, Montag",
        {"message.send | person Anna | text nein, Montag"},
        {"message.send | person Anna | text nein, Montag"}},
       {"Schick eine Nachricht an Frau Huber: gute Nacht",
        {"message.send | text gute Nacht"},
        {"message.send | person Frau Huber | text gute Nacht"}},
       {"Schreib gute Nacht", {"message.send | text gute Nacht"}, {"message.send | text gute Nacht | +unsure:V01"}}});
  // A "no" right behind the recipient can open the text itself. "my wife" is kept as it was
  // spoken, not turned into a name.
  ExpectVerified(false, {{"Text Anna, no, I'm still at work",
                          {"message.send | text no, I'm still at work"},
                          {"message.send | person Anna | text no, I'm still at work"}},
                         {"Text my wife good night",
                          {"message.send | text good night"},
                          {"message.send | person my wife | text good night"}}});
}

TEST(Messages, OfSeveralEachGoesToItsOwnRecipient) {
  // Both messages come in for Anna. The second text stands behind "schreib Max", so it goes to
  // Max, even though the text itself names Anna. In the second row both share one text, and each
  // must keep its own recipient.
  ExpectVerified(
      true, {{"Frag Anna, was sie braucht, und schreib Max: Anna kommt",
              {"message.send | person Anna | text was sie braucht", "message.send | person Anna | text Anna kommt"},
              {"message.send | person Anna | text was sie braucht", "message.send | person Max | text Anna kommt"}},
             {"Schreib Anna und schreib Peter: das Essen ist fertig",
              {"message.send | person Anna | text das Essen ist fertig",
               "message.send | person Peter | text das Essen ist fertig"},
              {"message.send | person Anna | text das Essen ist fertig",
               "message.send | person Peter | text das Essen ist fertig"}}});
}

TEST(Messages, SayWhatWasDictated) {
  // Has no text, so in the rows that use it the expected text can only come from the utterance.
  const std::string_view to_anna = "message.send | person Anna";
  // The text starts behind recipient, filler and channel: "per WhatsApp" moves to its own slot and
  // leaves "gute Nacht". Behind a colon it runs past a full stop to the end, as in "Ich komme.
  // Bring Brot mit." Where the understood text is just the command "Schreib Anna", nothing remains
  // and V01 is set. "reported" holds the words without "dass", also where the text keeps it.
  ExpectVerified(
      true,
      {{"Schreib Anna bitte Milch mitbringen", {to_anna}, {"message.send | person Anna | text bitte Milch mitbringen"}},
       {"Schreib Anna: kurz vor acht", {to_anna}, {"message.send | person Anna | text kurz vor acht"}},
       {"Teil Anna bitte mit, wir kommen", {to_anna}, {"message.send | person Anna | text wir kommen"}},
       {"Schreib Anna per WhatsApp: gute Nacht",
        {"message.send | person Anna | text Anna per WhatsApp: gute Nacht"},
        {"message.send | channel per WhatsApp | person Anna | text gute Nacht"}},
       {"Schreib Anna: Ich komme. Bring Brot mit.",
        {to_anna},
        {"message.send | person Anna | text Ich komme. Bring Brot mit."}},
       {"Schreib Anna",
        {"message.send | person Anna | text Schreib Anna"},
        {"message.send | person Anna | +unsure:V01"}},
       {"Antworte Anna, dass es nicht geht",
        {"message.send | person Anna | text es nicht geht"},
        {"message.send | clause dass | person Anna | reported es nicht geht | text es nicht geht"}},
       {"Sag Anna, dass ich komme, und mach das Licht aus",
        {"message.send | person Anna | text dass ich komme, und mach das Licht aus", "device.off | target das Licht"},
        {"message.send | clause dass | person Anna | reported ich komme | text dass ich komme",
         "device.off | target das Licht"}}});
}

TEST(Messages, EndBeforeTheNextCommand) {
  // The understood text swallowed the second command. It is cut before the "und" that leads to
  // "ruf Oma an" or "stell den Wecker", and the intent of that command is left alone.
  ExpectVerified(
      true,
      {{"Sag Max, dass das Essen fertig ist und ruf Oma an",
        {"message.send | person Max | text dass das Essen fertig ist und ruf Oma an", "call.start | person Oma"},
        {"message.send | clause dass | person Max | reported das Essen fertig ist | text dass das Essen fertig ist",
         "call.start | person Oma"}},
       {"Sag Anna gute Nacht und stell den Wecker auf sieben",
        {"message.send | person Anna | text gute Nacht und stell den Wecker auf sieben", "clock.alarm | time sieben"},
        {"message.send | person Anna | text gute Nacht", "clock.alarm | time sieben"}}});
  // Here no intent was understood for turning off the lights. The text is left whole, and the
  // message is doubted instead of cut.
  ExpectVerified(false, {{"Tell Anna I'm late and turn off the lights",
                          {"message.send | person Anna | text I'm late and turn off the lights"},
                          {"message.send | person Anna | text I'm late and turn off the lights | +unsure:V01"}}});
}

TEST(Messages, CommandNothingByTheirText) {
  // In the first row call and to-do have their words only inside the dictated text and are
  // dropped. In the second "Milch" stands in the text as well, but "setz sie auf die Liste" refers
  // to it from outside, so list.add must survive.
  ExpectVerified(true, {{"Schreib Anna: ruf Oma an und kauf Milch",
                         {"message.send | person Anna | text ruf Oma an und kauf Milch", "call.start | person Oma",
                          "todo.create | title kauf Milch"},
                         {"message.send | person Anna | text ruf Oma an und kauf Milch"}},
                        {"Sag Anna, wir brauchen Milch, und setz sie auf die Liste",
                         {"message.send | person Anna | text wir brauchen Milch", "list.add | title Milch"},
                         {"message.send | person Anna | text wir brauchen Milch", "list.add | title Milch"}}});
}

TEST(Messages, CorrectionsReplaceWhatWasSaidRightBefore) {
  // Only what stands right before the "nein" is replaced. In "Milch, nein, Butter, nein, Milch
  // kaufen" the milk survives because it is said again after the last correction. In "Milch und
  // Brot, nein, Butter" the bread is corrected, not the milk. "nein, um 10" replaces a time and
  // must cost neither of the two events.
  ExpectVerified(
      true,
      {{"Milch kaufen, nein, Butter kaufen",
        {"todo.create | title Milch kaufen", "todo.create | title Butter kaufen"},
        {"todo.create | title Butter kaufen"}},
       {"Den Salat, ich meine, den Salat mit Feta bestellen",
        {"todo.create | title Den Salat", "todo.create | title den Salat mit Feta bestellen"},
        {"todo.create | title den Salat mit Feta bestellen"}},
       {"Milch, nein, Butter, nein, Milch kaufen",
        {"todo.create | title Milch", "todo.create | title Butter"},
        {"todo.create | title Milch"}},
       {"Setz Milch und Brot, nein, Butter auf die Liste",
        {"list.add | title Milch", "list.add | title Butter"},
        {"list.add | title Milch", "list.add | title Butter"}},
       {"Sag Anna gute Nacht, nein, sag Peter gute Nacht",
        {"message.send | person Anna | text gute Nacht", "message.send | person Peter | text gute Nacht"},
        {"message.send | person Peter | text gute Nacht"}},
       {"Termin mit Max um 8 und Termin mit Peter um 9, nein, um 10",
        {"event.create | time um 8 | title Termin mit Max", "event.create | time um 10 | title Termin mit Peter"},
        {"event.create | time um 8 | title Termin mit Max", "event.create | time um 10 | title Termin mit Peter"}}});
}

TEST(Messages, ANoIsNoCorrection) {
  // Serves as input and as expectation, since nothing may change: "no" is what Bob is told, even
  // though another "tell" follows it as it would in a correction.
  const std::vector<std::string_view> right = {"message.send | person Bob | text no",
                                               "message.send | person Tom | text yes"};
  ExpectVerified(false, {{"Tell Bob no, tell Tom yes", right, {right.begin(), right.end()}}});
}

// What comes of messages in a household with chats, where "einem Herz" is an emoji and "privat" an account.
std::vector<std::string> InChats(std::string_view utterance, const std::vector<core::Intent>& understood) {
  const Household household(true);
  const core::Request request = household.Request(utterance);
  Background background = household.BackgroundOf(request);
  // The answer depends on the end of the text alone. The first utterance below ends in "bis dann"
  // and would give nothing as a whole, so the slots expected there need a call with Anna's part by
  // itself.
  background.message_via = [](std::string_view text) {
    std::map<std::string, std::string> via;
    if (text.ends_with("einem Herz")) via = {{"emoji", "einem Herz"}, {"identity", "privat"}};
    return via;
  };
  core::Trace trace;
  std::vector<std::string> told;
  for (const core::Intent& intent : GuardContent({.intents = understood}, background, trace).understanding.intents) {
    told.push_back(core::Told(intent));
  }
  return told;
}

TEST(Messages, TakeAccountAndEmojiFromTheWordsAroundThem) {
  // What becomes a slot leaves the text: ", mit einem Herz" is cut off and "privat" is taken from
  // before the colon. Peter's message must get neither of the two.
  EXPECT_THAT(InChats("Schreib Anna privat: Gute Nacht, mit einem Herz, und sag Peter: bis dann",
                      {core::Read("message.send | person Anna | text Gute Nacht, mit einem Herz"),
                       core::Read("message.send | person Peter | text bis dann")}),
              testing::ElementsAre("message.send | emoji einem Herz | identity privat | person Anna | text Gute Nacht",
                                   "message.send | person Peter | text bis dann"));
  // No emoji is found for this reaction, so the message stays unchanged but is doubted with V31.
  EXPECT_THAT(InChats("Reagier auf Annas Nachricht", {core::Read("message.send | person Anna | text Nachricht")}),
              testing::ElementsAre("message.send | person Anna | text Nachricht | +unsure:V31"));
}

}  // namespace
}  // namespace kesp::pipeline::verify

/*
 * Tables of utterances, each listed under the result it must give, for the readers of answers and
 * for the functions that cut text. The question matters as much as the utterance: the same words
 * are checked against questions that want a yes, offer choices, ask for a slot or go on with a
 * list. Many rows guard the border between two results, so a new word in the lists may move one of
 * them.
 */
#include "pipeline/words/answer.h"

#include "core/corpus_for_tests.h"
#include "pipeline/words/lexicon_for_tests.h"

namespace kesp::pipeline::words {
namespace {

// The question is copied, since callers pass temporaries; the lexicon is held by reference and
// must live on. The names stand in the order of the values of Answer, because the value is the
// index.
std::function<std::string(std::string_view)> Reading(const core::Question& question, const Lexicon& lexicon) {
  return [question, &lexicon](std::string_view text) {
    constexpr const char* kTold[] = {"-", "yes", "no", "unclear"};
    return std::string(kTold[static_cast<size_t>(ReadAnswer(text, question, lexicon))]);
  };
}

TEST(Answers, YesAndNo) {
  // Nothing but a yes or a no is wanted here. That is why "Danke" and "Weiter" are unclear instead
  // of being passed on, and why "Lösch es" is a no: deleting was not the question.
  core::Expect(Reading({.text = "Soll ich die Rechnung begleichen?"}, German()),
               {{"yes",
                 {"Ja.", "Ja, danke.", "Ja, schick ab.", "Schick es ab", "Ja klar, mach das bitte", "Äh, ja", "Gern",
                  "Okay, passt so", "Naja, ok", "Begleichen", "Ja, begleich sie", "Yes please", "Ja, kannst du machen",
                  "Warum nicht", "Hey kesp, ja", "Klingt gut", "Lass es so"}},
                {"no",
                 {"Nein, danke.", "Nö", "Nicht abschicken", "Schick es nicht ab", "Lieber nicht", "Ja nein, lass mal",
                  "Bitte noch nicht", "Auf keinen Fall", "Nicht nötig", "Muss nicht sein", "Nicht begleichen",
                  "Nein, warte", "Danke, das reicht", "Weiß ich noch nicht", "Lösch es", "Schon gut", "Halt, nein!"}},
                {"unclear",
                 {"Ja, ruf sie an", "Ja, aber erst morgen", "Ja, später", "Ist das richtig?", "Ist das gut", "Ja?",
                  "Danke", "Vielleicht", "Weiter", "Alles gut"}},
                {"-",
                 {"", "Na ja", "Hm", "Ja, Moment", "Morgen", "Um 8", "Nein, schreib ihr morgen", "Anna kommt nicht",
                  "Okay, wie wird das Wetter?"}}});
  core::Expect(Reading({.text = "Send it?"}, English()),
               {{"yes", {"Yes, send it.", "Sure, go ahead", "Of course!", "Yes please"}},
                {"no", {"No thanks", "Don’t send it", "Not now", "Never mind", "Actually, forget it"}},
                {"unclear", {"Yes, call her", "Thank you", "It's okay"}},
                {"-", {"Call her", "Hold on"}}});
}

// Whoever says yes often says again what to.
TEST(Answers, RepeatTheQuestion) {
  core::Expect(Reading({.text = "Mama anrufen?"}, German()),
               {{"yes", {"Ruf sie an", "Ja, Mama"}}, {"no", {"Ruf sie nicht an"}}});
  // What is quoted is not part of the question's own words. If it were, "nicht" would be a
  // repeated word, and the refusal must hold all the same.
  core::Expect(Reading({.text = "„Nicht vergessen“ löschen?"}, German()), {{"no", {"Ja, nicht löschen", "Nicht"}}});
  // Calling her name, or a word from the message, must not send it; just the words behind the
  // quotation count.
  core::Expect(Reading({.text = "An Mira: „Komm runter.“ Senden?"}, German()),
               {{"yes", {"Senden", "Ja, send es"}}, {"-", {"Mira!", "An", "Komm"}}});
  // "Turn" and "off" are repeated words, "on" is not. It remains as something more behind the yes,
  // which makes the answer unclear.
  core::Expect(Reading({.text = "Should I really turn off all 8 lights?"}, English()),
               {{"yes", {"Yes, turn them off"}}, {"unclear", {"Yes, turn them on"}}});
  core::Expect(Reading({.text = "Soll ich die Haustür aufschließen?"}, German()),
               {{"yes", {"Ja, schließ auf", "Mach auf"}}, {"unclear", {"Ja, schließ ab"}}});
  core::Expect(
      Reading({.text = "Den Termin löschen?"}, German()),
      {{"yes", {"Löschen", "Ja, lösch ihn"}}, {"no", {"Nein, der bleibt", "Behalte ihn", "Danke, das war's"}}});
  // "Cancel" alone stops the whole matter, though the question contains it. A yes has to come
  // before it to make it an agreement.
  core::Expect(Reading({.text = "Cancel all 3 alarms?"}, English()),
               {{"yes", {"Yes, cancel them"}}, {"no", {"Cancel", "No, don't cancel them", "No, keep them"}}});
}

TEST(Answers, ANameIsAYesForItselfAlone) {
  core::Question question{.slot = "person", .choices = {{"Lena", "p1"}}, .text = "Meinst du Lena?"};
  EXPECT_EQ(ReadAnswer("Lena", question, German()), Answer::kYes);
  // With two choices a name is no longer a yes, and neither is a yes beside it: both are left for
  // whoever picks the choice.
  question = {.slot = "person", .choices = {{"Anna", "p2"}, {"Lena", "p1"}}, .text = "Meinst du Anna oder Lena?"};
  EXPECT_EQ(ReadAnswer("Lena", question, German()), Answer::kOther);
  EXPECT_EQ(ReadAnswer("Ja, Lena", question, German()), Answer::kOther) << "it picks her";
  // The slot wants a time and there is no single choice to confirm, so the "Ja" must not swallow
  // or blur what follows.
  EXPECT_EQ(ReadAnswer("Ja, um drei", {.slot = "time", .text = "Wann?"}, German()), Answer::kOther);
}

TEST(Answers, WhileAListGoesOn) {
  core::Question question{.text = "Soll ich weiterlesen?", .intent = {.capability = "system.next"}};
  core::Expect(Reading(question, German()),
               {{"yes", {"Ja", "Weiter", "Ja, weiter bitte", "Die nächste"}}, {"no", {"Nein", "Nicht weiter"}}});
  // In a list of mails "Die nächste" may mean a mail, so it stops counting as a wish to go on.
  question.action.capability = "query.mail";
  EXPECT_EQ(ReadAnswer("Die nächste", question, German()), Answer::kOther) << "one of them is asked for";
}

TEST(Answers, ToNothing) {
  const auto told = [](std::string_view text) -> std::string {
    // Waiting is asked about first: "Ja, einen Augenblick bitte" would pass as an answer, too,
    // because of its "Ja". "No, wait" is no wait, since the no rules that out.
    return AsksToWait(text, German()) ? "wait" : AnswersOnly(text, German()) ? "answer" : "-";
  };
  // "Falsch" and "Doch nicht" are refusals, but do not begin with a word that corrects, so they
  // are not taken for mere answers. "Nachricht senden" has to stay a command even though "senden"
  // is a yes elsewhere.
  core::Expect(told, {{"wait", {"Moment mal", "Äh, warte kurz", "Ja, einen Augenblick bitte", "Hang on a sec"}},
                      {"answer", {"Ja bitte", "Weiter", "Nein danke", "No, wait"}},
                      {"-",
                       {"Termin machen", "Nachricht senden", "Lösch das", "Falsch", "Doch nicht", "Danke",
                        "Warte auf mich", "Eine Minute"}}});
}

TEST(Answers, PutRight) {
  // The last two rows change nothing: a comma with no word behind it leaves no correction to take,
  // and a no at the very start is kept.
  core::Expect([](std::string_view text) { return std::string(Corrected(text)); },
               {{"den zweiten",
                 {"Den ersten, nein, den zweiten", "Eins, nee quatsch, den zweiten", "Nicht den ersten, den zweiten",
                  "Nicht den ersten sondern den zweiten"}},
                {"", {""}},
                {"Nicht den ersten,", {"Nicht den ersten,"}},
                {"Nein, Anna", {"Nein, Anna"}}});
  // German keeps its "dass", whereas "that" behind "text him" is dropped. The last row holds
  // orders and plain sentences that name no wording.
  core::Expect(
      [](std::string_view text) { return std::string(Dictated(text)); },
      {{"dass ich komme", {"Schreib ihr, dass ich komme", "Sag dass ich komme", "Schreib bitte: dass ich komme"}},
       {"I'm late", {"Tell her I'm late", "text him that I'm late"}},
       {"", {"Sag ihr bitte Bescheid", "Schreib mir zurück", "Ich komme", "Text me later"}}});
}

TEST(Answers, WhatTheyFillASlotWith) {
  const auto filled = [](std::string_view slot) {
    return [slot](std::string_view text) { return Filling(text, slot, German()); };
  };
  core::Expect(filled("person"), {{"Kathrin", {"Äh, Kathrin bitte", "Kathrin.", "Ja, Kathrin", "Kathrin, danke"}},
                                  {"Jo", {"Äh, an Jo"}}});
  core::Expect(filled("duration"), {{"10 Minuten", {"Für 10 Minuten, bitte.", "Auf 10 Minuten"}}});
  // "Für" stays for a time, but goes for a duration. In the last row the correction is applied
  // before the sounds are taken out, so Monday is gone and "um drei" remains.
  core::Expect(filled("time"),
               {{"für morgen", {"für morgen"}},
                {"50 %", {"50 %"}},
                {"Freitag um drei", {"Äh, Freitag, ähm, um drei bitte", "Montag, nein, Freitag um drei"}}});
  // The exclamation mark stays, while full stops and commas at the end go. A title of nothing but
  // "Bitte." is kept as it was said.
  core::Expect([](std::string_view text) { return Title(text, German()); },
               {{"Brot kaufen", {"Ähm, Brot kaufen bitte.", "Brot kaufen"}},
                {"die Wäsche", {"An die Wäsche"}},
                {"do the laundry", {"to do the laundry, please"}},
                {"An Oma denken!", {"An Oma denken!"}},
                {"Bitte.", {"Bitte."}}});
  // Just the article goes: "im" is not among the words dropped before an area.
  core::Expect(filled("area"), {{"im Keller", {"Das im Keller"}}});
}

}  // namespace
}  // namespace kesp::pipeline::words

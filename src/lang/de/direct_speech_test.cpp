/*
 * Checks that a reported German clause comes back as the sentence to say to the reader, and that
 * nothing comes back where its words leave room for doubt. A clause such as "dass ich später
 * komme" is split at its first blank and handed to Direct with a recipient and a flag for "du"; no
 * result is shown as "-". The tables put one wanted sentence before the clauses that must give it,
 * so a row that begins with "-" collects refusals. Some checks call Direct themselves, for
 * instance where the opening has two words or the flag is off.
 */
#include <gtest/gtest.h>

#include "core/corpus_for_tests.h"
#include "lang/de/speech.h"

namespace kesp::lang::de {
namespace {

// "dass ich später komme", said to somebody who is close.
std::string SaidTo(std::string_view recipient, std::string_view clause) {
  const size_t blank = clause.find(' ');
  // A clause without a blank, such as "dass", goes in twice: find gives npos, npos + 1 is 0, and
  // both calls of substr return the whole clause instead of throwing.
  return Direct(clause.substr(0, blank), clause.substr(blank + 1), recipient, true).value_or("-");
}

// The tables call a function of one argument, so the recipient is fixed here; SaidTo serves the
// tests in which it matters who reads.
std::string Said(std::string_view clause) { return SaidTo("", clause); }

// Only the finite verb moves: of "schwimmen gehen wollen" the last word goes behind "wir", and the
// other two stay at the end. Capitals, doubled blanks, "daß" and closing marks such as "?! ." must
// not change the result. The last dot of "3.3." belongs to the date and is not doubled at the end
// of the sentence, and the dot of "Dr." ends nothing.
TEST(GermanDirectSpeech, TheVerbFollowsTheFirstPart) {
  core::Expect(Said, {
                         {"Ich komme später.",
                          {"dass ich später komme", "daß Ich später komme.", "DASS ich  später komme ?! ."}},
                         {"Ich bin um 18:30 Uhr da.", {"dass ich um 18:30 Uhr da bin"}},
                         {"Der Elternabend ist am 3. März.", {"dass der Elternabend am 3. März ist"}},
                         {"Ich komme am 3.3.", {"dass ich am 3.3. komme"}},
                         {"Wir treffen uns um acht.", {"dass wir uns um acht treffen"}},
                         {"Ich habe meinen Schlüssel vergessen.", {"dass ich meinen Schlüssel vergessen habe"}},
                         {"Ich muss heute länger arbeiten.", {"dass ich heute länger arbeiten muss"}},
                         {"Wir wollen schwimmen gehen.", {"dass wir schwimmen gehen wollen"}},
                         {"Der Vertrag muss heute noch unterschrieben werden.",
                          {"dass der Vertrag heute noch unterschrieben werden muss"}},
                         {"Das Wasser wird morgen abgestellt.", {"dass das Wasser morgen abgestellt wird"}},
                         {"Der Techniker meldet sich.", {"dass der Techniker sich meldet"}},
                         {"Frau Dr. Schmidt ruft zurück.", {"dass Frau Dr. Schmidt zurückruft"}},
                         {"Unser alter Hund ist gestorben.", {"dass unser alter Hund gestorben ist"}},
                         {"Morgen kommt der Techniker.", {"dass morgen der Techniker kommt"}},
                         {"Heute Abend ist Elternabend.", {"dass heute Abend Elternabend ist"}},
                         {"Anna kommt Montag.", {"dass Anna Montag kommt"}},
                         {"Es gibt keine Milch mehr.", {"dass es keine Milch mehr gibt"}},
                         {"Keiner ist da.", {"dass keiner da ist"}},
                     });
}

// "abhole" comes apart into "hole", which goes behind "ich", and "ab", which stays last; "umarme"
// and "überweise" move whole. "umfahre" gives nothing because its "um" may stay or leave,
// depending on the meaning. "abends" only looks like a verb: it begins with "ab", but "ends" is
// none.
TEST(GermanDirectSpeech, ParticlesLeaveTheirVerbs) {
  core::Expect(Said, {
                         {"Ich hole die Kinder ab.", {"dass ich die Kinder abhole"}},
                         {"Ich komme gleich runter.", {"dass ich gleich runterkomme"}},
                         {"Wir ziehen im März um.", {"dass wir im März umziehen"}},
                         {"Ich umarme alle.", {"dass ich alle umarme"}},
                         {"Ich überweise das Geld.", {"dass ich das Geld überweise"}},
                         {"Ich bereite die Präsentation vor.", {"dass ich die Präsentation vorbereite"}},
                         {"Ich habe die Präsentation vorbereitet.", {"dass ich die Präsentation vorbereitet habe"}},
                         {"Es tut mir leid.", {"dass es mir leidtut", "dass es mir leid tut"}},
                         {"-", {"dass ich den Stau umfahre", "dass wir uns abends"}},
                     });
}

// What stands before the verb must be one part of the clause, no more and no less.
TEST(GermanDirectSpeech, TheFirstPartIsCertain) {
  // "Lisa Klavier" and "Anna Berg" look alike, a name and a capital word, so both are refused
  // rather than risk "Lisa Klavier spielt." A day is no surname, which is why "Anna Montag kommt"
  // passes in the first test. "die Kinder mit dem Bus" may be one part or two, and "heute kommt"
  // has no subject at all.
  core::Expect(Said, {
                         {"Der Zug hat Verspätung.", {"dass der Zug Verspätung hat"}},
                         {"Meine Frau bringt Kuchen mit.", {"dass meine Frau Kuchen mitbringt"}},
                         {"Das neue Auto ist da.", {"dass das neue Auto da ist"}},
                         {"Das klappt Freitag.", {"dass das Freitag klappt"}},
                         {"Alle haben Hunger.", {"dass alle Hunger haben"}},
                         {"Die Kinder sind im Bett.", {"dass die Kinder im Bett sind"}},
                         {"Der Preis ist zu hoch.", {"dass der Preis zu hoch ist"}},
                         {"Die Nudeln sind in zehn Minuten fertig.", {"dass die Nudeln in zehn Minuten fertig sind"}},
                         {"Samstag passt.", {"dass Samstag passt"}},
                         {"-",
                          {"dass Lisa Klavier spielt", "dass Anna Berg später kommt", "dass Anna und Max kommen",
                           "dass der Mann mit dem Hut kommt", "dass die Kinder mit dem Bus kommen",
                           "dass die Mutter von Max krank ist", "dass der Geburtstag meiner Mutter morgen ist",
                           "dass das Fenster im Bad offen ist", "dass der heute Geburtstag hat",
                           "dass das Anna schon macht", "dass das Frau Müller hat", "dass es Oma schon weiß",
                           "dass das auto kaputt ist", "dass die katze Anna gehört", "dass im Kühlschrank Essen steht",
                           "dass heute kommt", "dass Montag bis Freitag Schule ist"}},
                     });
}

// Each clause gets its own verb moved, and a comma is put before "aber" but not before "und". In
// "Brot und Milch" the "und" joins two things, not two clauses. A finite verb that is not the last
// word of its clause, as in "dass wir müssen sparen", gives nothing.
TEST(GermanDirectSpeech, SeveralClauses) {
  core::Expect(Said, {
                         {"Ich komme und wir essen.", {"dass ich komme und wir essen"}},
                         {"Ich komme, aber wir bleiben nicht lange.", {"dass ich komme aber wir nicht lange bleiben"}},
                         {"Ich bringe Brot und Milch mit.", {"dass ich Brot und Milch mitbringe"}},
                         {"-",
                          {"dass wir einkaufen und die Kinder abholen", "dass ich einkaufe und Anna kocht",
                           "dass ich komme Und wir essen", "dass ich im Stau stehe und später komme",
                           "dass ich komme, wenn ich kann", "dass ich komme. Bis gleich",
                           // said without a pause
                           "dass ich mich melde sobald ich da bin", "dass Anna meint das Essen schmeckt",
                           "dass wir hoffen die Kinder kommen", "dass wir vergessen haben Brot zu kaufen",
                           "dass wir das hätten machen müssen", "dass wir uns treffen um sieben",
                           "dass ich fahre alleine", "dass ich komme später", "dass wir fahren nicht warten",
                           "dass wir kommen dann essen", "dass wir müssen sparen", "dass wir haben vergessen",
                           "ob er glaubt es regnet", "ob er kommt und Brot mitbringt"}},
                     });
}

// The verb goes first, and "er" or "sie" becomes "du" when it may be the reader. The rows from
// "Hältst" to "Arbeitest" cover the ways to make the form after "du": "hält" gains "st", "isst"
// stays, "arbeitet" swaps its last "t" for "st". Other words that point back to the reader, such
// as "sich" or "sein", are refused, for they would have to change as well.
TEST(GermanDirectSpeech, Questions) {
  core::Expect(Said, {
                         {"Kommt der Techniker morgen vorbei?", {"ob der Techniker morgen vorbeikommt"}},
                         {"Kommst du morgen?", {"ob sie morgen kommt", "ob er morgen kommt?"}},
                         {"Kannst du bitte Brot mitbringen?", {"ob er bitte Brot mitbringen kann"}},
                         {"Könntest du mich vom Bahnhof abholen?", {"ob er mich vom Bahnhof abholen könnte"}},
                         {"Hältst du den Termin?", {"ob er den Termin hält"}},
                         {"Trittst du heute auf?", {"ob sie heute auftritt"}},
                         {"Rätst du mir zu?", {"ob er mir zurät"}},
                         {"Lädst du mich ein?", {"ob sie mich einlädt"}},
                         {"Isst du Fisch?", {"ob sie Fisch isst"}},
                         {"Arbeitest du heute?", {"ob er heute arbeitet"}},
                         {"Soll ich kommen?", {"ob ich kommen soll", "ob Ich kommen soll"}},
                         {"Kommen Anna und Max?", {"ob Anna und Max kommen"}},
                         {"Ist noch Milch da?", {"ob noch Milch da ist"}},
                         {"-",
                          {"ob er kommt oder nicht", "ob er sich meldet", "ob sie kommen", "ob du kommst",
                           "ob Sie kommen", "ob Sie kommt", "ob ob er kommt", "ob ihr kommt", "ob er sein Auto braucht",
                           "ob er sein neues Auto mitbringt", "ob ich ihn abholen soll", "ob es ihm gut geht",
                           "ob ihre Mutter kommt", "ob er weiß wo der Schlüssel ist"}},
                     });
  EXPECT_FALSE(Direct("ob", "sie morgen kommt", "", false));  // nobody to say "du" to
  // A noun as subject needs no "du", so the flag does not matter here.
  EXPECT_EQ(Direct("ob", "der Techniker kommt", "", false), "Kommt der Techniker?");
}

// "Frag Mama, ob er schon da ist" does not ask her whether she is there.
TEST(GermanDirectSpeech, WhoReadsItDecidesWhoIsMeant) {
  // One clause and what it must become for each of three readers. A question about somebody who
  // may be the reader is put to the reader; a statement of that kind is refused, since nobody
  // needs to be told "Er hat Fieber." about himself.
  const struct {
    std::string_view clause;
    std::string_view to_mama;
    std::string_view to_papa;
    // "Kim" does not tell a man from a woman, so "er" and "sie" both may mean the reader: both
    // questions turn to "du", and both statements about the fever give nothing.
    std::string_view to_kim;
  } cases[] = {
      {"ob er schon da ist", "Ist er schon da?", "Bist du schon da?", "Bist du schon da?"},
      {"ob sie schon schläft", "Schläfst du schon?", "Schläft sie schon?", "Schläfst du schon?"},
      {"ob ich ihn abholen soll", "Soll ich ihn abholen?", "-", "-"},
      {"ob Sie kommt", "-", "-", "-"},
      {"dass er Fieber hat", "Er hat Fieber.", "-", "-"},
      {"dass sie Fieber hat", "-", "Sie hat Fieber.", "-"},
      {"dass ich ihr helfe", "-", "-", "-"},
  };
  for (const auto& [clause, to_mama, to_papa, to_kim] : cases) {
    EXPECT_EQ(SaidTo("Mama", clause), to_mama);
    EXPECT_EQ(SaidTo("meinen Papa", clause), to_papa);
    EXPECT_EQ(SaidTo("Kim", clause), to_kim);
  }
  // Each of these is a woman, so "er" is somebody else. "Frau" outweighs the man's name "Simon",
  // "Mama" outweighs "Lukas", and "der" before "Anna" is the dative.
  for (const std::string_view woman : {"Frau Simon", "Lukas Mama", "ihr", "der Anna"}) {
    EXPECT_EQ(SaidTo(woman, "ob er kommt"), "Kommt er?") << woman;
  }
  // The reverse: the noun decides and not the "ihr" or "Annas" before it, and "Herrn" outweighs
  // "Anna".
  for (const std::string_view man : {"ihr Bruder", "Annas Mann", "ihr Chef", "Herrn Anna"}) {
    EXPECT_EQ(SaidTo(man, "ob er kommt"), "Kommst du?") << man;
  }
}

// As an object, "sie" becomes "dich" only with words of affection: "dass ich sie abhole" may well
// be about another woman and gives nothing.
TEST(GermanDirectSpeech, AffectionIsForTheReader) {
  core::Expect([](std::string_view clause) { return SaidTo("meiner Frau", clause); },
               {
                   {"Ich hab dich lieb.", {"dass ich sie lieb hab", "dass ich sie liebhab"}},
                   {"Ich liebe dich.", {"dass ich sie liebe"}},
                   {"Ich vermisse dich sehr.", {"dass ich sie sehr vermisse"}},
                   {"Ich bin stolz auf dich.", {"dass ich stolz auf sie bin"}},
                   {"-", {"dass ich sie habe", "dass ich sie abhole", "dass ich ihre Mutter vermisse"}},
               });
  EXPECT_EQ(SaidTo("Papa", "dass ich sie vermisse"), "-");  // somebody else
  // Without "du" there is no "dich" either.
  EXPECT_FALSE(Direct("dass", "ich sie vermisse", "Frau Berg", false));
}

// A duty of the reader turns into a request: "soll" gives "Kannst du ...?" and "muss" gives "Du
// musst ...". It makes no difference whether the duty stands in the opening or at the end of a
// "dass" clause.
TEST(GermanDirectSpeech, WhatTheReaderIsToDo) {
  EXPECT_EQ(Direct("sie soll", "das Licht ausmachen.", "Mama", true), "Kannst du das Licht ausmachen?");
  EXPECT_EQ(Direct("er muss", "mich anrufen", "Papa", true), "Du musst mich anrufen.");
  EXPECT_EQ(SaidTo("Mama", "dass sie mich anrufen soll"), "Kannst du mich anrufen?");
  // "er" cannot be Mama, so this stays a statement about him.
  EXPECT_EQ(Direct("er soll", "mich anrufen", "Mama", true), "Er soll mich anrufen.");
  // Commas inside a list are kept, and the request takes the form with "Bitte". The comma in the
  // last check begins another clause, which is refused.
  EXPECT_EQ(Direct("sie soll", "Milch, Brot und Eier mitbringen", "Mama", true),
            "Bitte Milch, Brot und Eier mitbringen.");
  EXPECT_FALSE(Direct("sie soll", "anrufen, wenn sie kann", "Mama", true));
}

// The first table mixes wrong openings, clauses without a verb or subject, odd marks and a broken
// character: \xC3 begins a character of two bytes, but a blank follows.
TEST(GermanDirectSpeech, NothingForWhatIsNoClause) {
  core::Expect(Said, {{"-",
                       {"dass sie morgen kommt", "dass ich dich liebe", "dass ich Ihr Paket habe", "dass ich's schaffe",
                        "dass Achtung: ich komme", "dass ich „gleich“ komme", "weil ich komme", "dass komme",
                        "dass dass ich komme", "dass ich", "dass", "dass ...", "dass ich \xC3 komme",
                        "dass und und und", "dass ich komme und"}}});
  // Very long input must end in no result too, and a crash or an endless run would show here. The
  // parts repeat whole clauses, verbs, dots, a letter of two bytes, and a byte that UTF-8 never
  // uses.
  for (const std::string_view part : {"wir kommen und ", "holen ", ". ", "ß", "\xFF"}) {
    std::string text;
    while (text.size() < 100'000) text += part;
    EXPECT_FALSE(Direct("dass", text, "", true)) << part;
  }
}

}  // namespace
}  // namespace kesp::lang::de

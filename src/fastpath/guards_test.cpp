/*
 * Runs the guards through the whole matcher, with a small language made up for the purpose. Each
 * case pairs an expected verdict with utterances that must get it, and the accepted ones stand
 * beside the refused ones to mark the limits of a guard. Both larger tests compile the language
 * anew and turn each report into one string: the form that matched, or the guard and its reason.
 */
#include "fastpath/guards.h"

#include <gtest/gtest.h>

#include "core/corpus_for_tests.h"
#include "fastpath/matcher.h"

namespace kesp::fastpath {
namespace {

const Language kLanguage = {
    .code = "xx",
    .lexicon = {.corrections = {"nee"},
                .correction_phrases = {"ich meine"},
                .hedges = {"vielleicht"},
                .hedge_phrases = {"oder so"},
                .negations = {"nicht", "kein"},
                .courtesies = {"bitte"},
                .question_words = {"wann"},
                .question_verbs = {"hast"},
                .imperatives = {"ruf"},
                .intent_words = {"termin"},
                .conjunctions = {"und"},
                .conditions = {"wenn", "wann"},
                .calculations = {"wie viel"},
                .day_words = {"montag", "dienstag"},
                .clock_words = {"um", "halb"},
                .dangling_ends = {"am"},
                .particles = {{"sag", {"ab"}}},
                .max_words = 10,
                .polite_prefixes = {"kannst du"}},
    .slot_kinds = {{.name = "tt", .punctuation = true, .content = Content::kTitle},
                   {.name = "text", .punctuation = true, .content = Content::kMessage},
                   {.name = "content", .punctuation = true, .content = Content::kFree},
                   {.name = "event", .punctuation = true, .commands = true},
                   {.name = "time", .max = 1},
                   {.name = "_", .punctuation = true}},
    .templates =
        {{.id = "search", .capability = "query.search", .group = Group::kQuery, .patterns = {"wann ist {event}"}},
         {.id = "todo",
          .capability = "todo.create",
          .patterns = {"aufgabe für {time} : {tt}", "aufgabe {tt}", "kein {tt}", "hast du {tt}"},
          .time_slot = "tt"},
         {.id = "task", .capability = "todo.create", .patterns = {"liste {tt}"}, .capture = true, .time_slot = "tt"},
         {.id = "tell", .capability = "message.send", .patterns = {"sag anna {text}"}},
         {.id = "note",
          .capability = "note.create",
          .patterns = {"notiz {content}", "{content} notiz"},
          .capture = true},
         {.id = "cancel", .capability = "event.cancel", .patterns = {"sag {event} ab", "nimm {_}"}}},
};

// Covers single utterances, in which a sign of doubt leads to a refusal unless it stands where it
// does no harm.
TEST(Guards, RefuseWhatMayMeanSomethingElse) {
  const auto matcher = Matcher::Compile(kLanguage, {});
  // Has to be an ASSERT: the lambda below dereferences the matcher.
  ASSERT_TRUE(matcher) << matcher.error().text();
  const auto judged = [&](std::string_view text) {
    const Report report = (*matcher)->Match(text, "", {}).report;
    // " C01" shows that the report holds a dictation; a short one-sentence command to a capture
    // template goes without it.
    return report.matched ? report.form + (report.dictation ? " C01" : "") : report.guard + " " + report.reason;
  };
  // The pairs sit close to the limits. "Aufgabe a b c d e, f g h i." has exactly the 10 words
  // allowed, the one ending in "j" has 11. In "Milch und Brot Käse ruf" the verb is the third
  // token behind "und", one too far to be found. "Aufgabe Montag um halb 8" holds one day and one
  // clock and so passes.
  core::Expect(
      judged,
      {
          {"G02 self-correction word „Nee“", {"Aufgabe Milch, Nee Brot", "Sag Anna bis Montag, Nee Dienstag"}},
          {"G02 self-correction „ich meine“", {"Aufgabe Milch ich meine Brot"}},
          {"G06 uncertainty word „vielleicht“", {"Aufgabe vielleicht Milch"}},
          {"G06 uncertainty „oder so“", {"Aufgabe Milch oder so"}},
          {"note", {"Notiz nee, ich meine vielleicht Brot oder so", "Notiz Milch und ruf an", "Notiz hole Brot am"}},

          {"G07 negation in the command „Kein“", {"Kein Brot kaufen"}},
          {"G07 negation in the command „nicht“", {"Nimm das nicht"}},
          {"G07 negation opens the title „nicht“", {"Aufgabe nicht rauchen", "Aufgabe bitte nicht rauchen"}},
          {"todo", {"Aufgabe Milch nicht vergessen", "Aufgabe Milch bitte nicht vergessen"}},

          {"G03 second intent after „und“: „ruf“", {"Aufgabe Milch und ruf an", "Sag das Treffen und ruf Anna an ab"}},
          {"G03 second intent after „,“: „Termin“", {"Aufgabe Milch, neuer Termin"}},
          {"G03 second intent after „und“: „Termin“", {"Notiz Milch und Termin"}},
          {"todo", {"Aufgabe Milch und Brot Käse ruf"}},

          {"G04 question mark outside a message body", {"Aufgabe Milch?"}},
          {"G04 starts like a question „Hast“", {"Hast du Brot"}},
          {"tell", {"Sag Anna kommst du?"}},
          {"todo", {"Kannst du Aufgabe Milch?"}},
          {"search", {"Wann ist Montag?"}},
          {"G14 conditional trigger „wenn“", {"Aufgabe Milch wenn leer", "Wann ist das wenn es geht"}},
          {"tell", {"Sag Anna ich rufe an wenn es geht"}},

          {"G05 verb bracket „Sag … ab“", {"Sag Anna das Treffen ab"}},
          {"cancel", {"Sag das Treffen ab"}},
          {"G09 ends with a dangling word „am“", {"Aufgabe Treffen am", "Sag Anna ich komme am."}},
          {"G15 calculation request „wie viel“", {"Sag Anna wie viel das ist"}},

          {"G08 more than one time expression",
           {"Aufgabe Montag Milch Dienstag", "Aufgabe um 8 Milch um 9", "Aufgabe vom 3. bis 12. fasten"}},
          {"todo", {"Aufgabe Montag um halb 8", "Aufgabe für Freitag: Montag und Dienstag planen"}},

          {"G10 too many words for the fast path", {"Aufgabe a b c d e f g h i j"}},
          {"G11 more than one sentence", {"Aufgabe Milch. Brot."}},
          {"todo", {"Aufgabe a b c d e, f g h i.", "Aufgabe Milch.,"}},
      });
}

// Shows where the line runs between the first sentence, which is judged like any other command,
// and the later ones, of which only the opening counts.
TEST(Guards, JudgeDictationsByTheirFirstSentence) {
  const auto matcher = Matcher::Compile(kLanguage, {});
  ASSERT_TRUE(matcher) << matcher.error().text();
  const auto judged = [&](std::string_view text) {
    const Report report = (*matcher)->Match(text, "", {}).report;
    return report.matched ? report.form + (report.dictation ? " C01" : "") : report.guard + " " + report.reason;
  };
  // Eleven words pass as a note though the limit is 10. "Vielleicht" is refused in the first
  // sentence of a list and accepted in a later one. The chained command is found in the third
  // sentence, too, so not just the second is read.
  core::Expect(
      judged,
      {
          {"note C01", {"Notiz Milch. Und Brot.", "Notiz a b c d e f g h i j", "Notiz Milch. Vielleicht. Nicht am"}},
          {"task C01", {"Liste Milch. Vielleicht nicht? Wenn es geht."}},
          {"task", {"Liste Milch."}},
          {"G06 uncertainty word „vielleicht“", {"Liste vielleicht Milch. Brot."}},
          {"G03 chained command after the dictation „Und ruf“", {"Notiz Milch. Und ruf an."}},
          {"G03 chained command after the dictation „Und Termin“", {"Liste Milch. Brot. Und neuer Termin."}},
          {"G02 dictated sentence opens with a self-correction „Nee“", {"Notiz Milch. Nee, Brot."}},
          {"G02 dictated sentence opens with a self-correction „ich meine“", {"Notiz Milch. Ich meine Brot."}},
          {"G11 more than one sentence", {"Milch. Brot notiz"}},  // what stands first is not dictated
      });
}

TEST(Guards, HaveACatalogue) {
  // An ASSERT, because front() and back() must not be called on an empty catalogue.
  ASSERT_EQ(GuardCatalogue().size(), 15);
  EXPECT_EQ(GuardCatalogue().front().id, "G01");
  EXPECT_EQ(GuardCatalogue().back().id, "G15");
}

}  // namespace
}  // namespace kesp::fastpath

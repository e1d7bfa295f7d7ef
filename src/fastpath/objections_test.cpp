/*
 * Runs German sentences through a matcher compiled from a small made-up language and checks
 * whether the template that fits keeps the sentence or its objection holds it back. The language
 * brings its own lexicon, slot kinds and four templates, each with a different objection, so no
 * real language data is needed. A sentence that goes through is compared by capability and
 * captures, a refused one by the code of its guard. Near twins stand side by side, so an objection
 * that becomes stricter or laxer shows up.
 */
#include "fastpath/objections.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "core/corpus_for_tests.h"
#include "fastpath/matcher.h"

namespace kesp::fastpath {
namespace {

// The comparison gives 0 or 1 as the offset: a leading "meine" is skipped, so "meine Frau" passes
// although its first word is small. Elsewhere one small word fails the run, which keeps "ihm" out
// of the slot and leaves it to {person=ihm}.
bool IsPerson(Tokens run) {
  return !run.HasPunctuation() && std::ranges::all_of(run.subspan(run.size() > 1 && run.front().norm == "meine"),
                                                      [](const Token& token) { return token.capitalized; });
}

// `{tt=treffen {tt}}` captures one name twice: the inner slot notes "mit Anna", then the outer
// capture ends and overwrites it with "Treffen mit Anna", so the title keeps its first word.
// "Schreib Anna, Peter und Max: …" fails the pattern with the colon, since a person holds no
// comma; the other one takes Anna alone and leaves the rest as text for UnclearRecipient.
const Language kLanguage = {
    .code = "xx",
    .lexicon = {.conjunctions = {"und"},
                .delete_verbs = {"streich"},
                .cancelled = {"absagen"},
                .event_words = {"treffen"},
                .being = {"werden"},
                .day_words = {"morgen"},
                .clock_words = {"um"},
                .time_words = {"jetzt", "minuten"},
                .numbers = {"acht"},
                .hour_words = {"uhr"},
                .no_content = {"bitte"}},
    .slot_kinds = {{.name = "person", .max = 3, .check = IsPerson},
                   {.name = "text", .punctuation = true, .content = Content::kMessage},
                   {.name = "tt", .punctuation = true, .content = Content::kTitle},
                   {.name = "target1", .max = 4},
                   {.name = "area", .max = 4}},
    .templates = {{.id = "tell",
                   .capability = "message.send",
                   .patterns = {"schreib {person} : {text}", "schreib ({person}|{person=ihm}) [per mail] [,] {text}"},
                   .objection = UnclearRecipient},
                  {.id = "switch",
                   .capability = "device.on",
                   .patterns = {"schalte {target1} [im {area}] ein"},
                   .objection = TimedSwitching},
                  {.id = "event",
                   .capability = "event.create",
                   .patterns = {"{tt=treffen {tt}}", "trag {tt} ein"},
                   .time_slot = "tt",
                   .objection = NoNewEvent},
                  {.id = "task",
                   .capability = "todo.create",
                   .patterns = {"{person} muss {tt}"},
                   .time_slot = "tt",
                   .objection = NoTask}},
};

TEST(Objections, HoldBackWhatATemplateMisreads) {
  const auto matcher = Matcher::Compile(kLanguage, {});
  ASSERT_TRUE(matcher) << matcher.error().text();
  // Gives one string for either outcome, so that the table can hold intents and guards alike. The
  // intent is read only after a match.
  const auto judged = [&](std::string_view text) {
    const auto [understanding, report] = (*matcher)->Match(text, "", {});
    return report.matched ? core::Told(understanding.intents.front()) : report.guard;
  };
  // "Lampe 2" is a device, but "Lampe 8 Uhr" holds a time. In "Milch muss gekauft werden" the
  // capital lets "Milch" pass as a person, so the template fits and NoTask has to refuse it.
  core::Expect(
      judged,
      {
          {"message.send | person Anna Berg | text ich komme", {"Schreib Anna Berg: ich komme"}},
          {"message.send | person Anna | text ich komme", {"Schreib Anna ich komme", "Schreib Anna, ich komme"}},
          {"message.send | person Anna | text Essen ist fertig",
           {"Schreib Anna, Essen ist fertig", "Schreib Anna per Mail Essen ist fertig"}},
          {"message.send | person Anna | text Peter, Max: ja", {"Schreib Anna: Peter, Max: ja"}},
          {"message.send | person Anna | text Milch und Brot kaufen", {"Schreib Anna, Milch und Brot kaufen"}},
          {"message.send | person ihm | text Essen ist fertig", {"Schreib ihm Essen ist fertig"}},
          {"G12",
           {"Schreib Frau Berg ich komme", "Schreib Anna, Peter und Max: Party um 8", "Schreib Anna und Peter: Party",
            "Schreib Anna und Peter ich komme", "Schreib Anna, Peter und Max, wir feiern",
            "Schreib Anna, meine Frau und Max: Party"}},

          {"device.on | target Lampe 2", {"Schalte Lampe 2 ein"}},
          {"device.on | area Flur | target Licht", {"Schalte Licht im Flur ein"}},
          {"G08",
           {"Schalte Lampe um 7 ein", "Schalte Lampe morgen ein", "Schalte Licht jetzt ein", "Schalte Lampe 8 Uhr ein",
            "Schalte Lampe acht Uhr ein", "Schalte Licht im Flur 5 Minuten ein"}},

          {"event.create | time_and_title Treffen mit Anna", {"Treffen mit Anna"}},
          {"event.create | time_and_title Paket absagen", {"Trag Paket absagen ein"}},
          {"G12", {"Treffen bitte", "Trag Treffen bitte ein"}},
          {"G13", {"Treffen mit Anna absagen", "Treffen morgen, ja, streich das"}},

          {"todo.create | person Anna | time_and_title Milch kaufen", {"Anna muss Milch kaufen"}},
          {"G12", {"Milch muss gekauft werden"}},
      });
}

}  // namespace
}  // namespace kesp::fastpath

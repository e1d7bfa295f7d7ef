/*
 * Checks that sentences with a configured keyword start the right capture, and that a keyword
 * which already means something is refused. The German templates are compiled together with the
 * kinds below and the German time extractor, so the tests cover the way from a sentence to its
 * capability and slots. Each expected line names the capability first and then the slots, in the
 * form that Told writes.
 */
#include <gmock/gmock.h>

#include "fastpath/matcher_for_tests.h"
#include "fastpath/time_extractor_for_tests.h"
#include "lang/de/fast_path.h"
#include "lang/de/time.h"

namespace kesp::lang::de {
namespace {

using fastpath::CaptureKind;
using fastpath::Matcher;

// The flags go with the slots that the tests expect: the diary takes free content, a repair a due
// time, a to-do also a person, and a film only a title. "Liebes Tagebuch" covers a keyword of two
// words that contains another one.
const std::vector<CaptureKind> kKinds = {
    {.id = "note.create", .capability = "note.create", .keywords = {"Merker"}, .content = true, .builtin = true},
    {.id = "todo.create",
     .capability = "todo.create",
     .keywords = {"Hausarbeit", "Aufgabe"},
     .due = true,
     .person = true,
     .builtin = true},
    {.id = "diary", .capability = "capture.diary", .keywords = {"Tagebuch", "Liebes Tagebuch"}, .content = true},
    {.id = "repair", .capability = "capture.repair", .keywords = {"Reparatur"}, .due = true},
    {.id = "films", .capability = "capture.films", .keywords = {"Filmtipp"}},
    {.id = "drugstore", .capability = "list.add", .keywords = {"Drogerie"}, .allow = {"Drogerie"}},
};

// A kind without a due time keeps day words in its title: "Morgen stirbt nie" stays whole for the
// films, while "Waschmaschine bis Freitag" is split for the repairs. "-" stands for no match: the
// last question only mentions a keyword.
TEST(GermanOwnKeywords, StartCaptures) {
  const fastpath::TimeExtractorForTests<ExtractTime> time;
  const auto matcher = Matcher::Compile(FastPath(), {.time = &time, .capture_kinds = kKinds});
  ASSERT_TRUE(matcher) << matcher.error().text();
  core::Expect(
      [&](std::string_view text) { return Told((*matcher)->Match(text, "", {})); },
      {
          {"note.create | content Milch ist alle", {"Merker: Milch ist alle", "Merker Milch ist alle"}},
          {"capture.diary | content heute war ein guter Tag",
           {"Tagebuch: heute war ein guter Tag", "Liebes Tagebuch, heute war ein guter Tag",
            "Schreib in mein Tagebuch: heute war ein guter Tag", "Trag mal ins Tagebuch ein: heute war ein guter Tag",
            "Als Tagebuch speichern: heute war ein guter Tag"}},
          {"todo.create | title Fenster putzen",
           {"Hausarbeit Fenster putzen", "Leg eine neue Hausarbeit an: Fenster putzen", "Aufgabe: Fenster putzen"}},
          {"todo.create | person Anna | title Fenster putzen", {"Hausarbeit für Anna: Fenster putzen"}},
          {"todo.create | person mich | title Fenster putzen", {"Mach mir eine Hausarbeit für mich: Fenster putzen"}},
          {"capture.repair | time bis Freitag | title Waschmaschine",
           {"Reparatur bis Freitag: Waschmaschine", "Neue Reparatur: Waschmaschine bis Freitag"}},
          {"capture.films | title Morgen stirbt nie", {"Filmtipp: Morgen stirbt nie"}},
          {"list.add | title Zahnpasta", {"Drogerie: Zahnpasta"}},
          {"-", {"Wo liegt das Tagebuch"}},
      });
}

// Each reason is compared as a part of the message, so the text around it may change without
// breaking the test.
TEST(GermanOwnKeywords, MustMeanNothingYet) {
  using Cases = std::pair<std::string_view, std::string_view>[];
  for (const auto& [keyword, reason] : Cases{
           {"Codex Liste", "starts with the name of an agent (codex)"},
           {"Termin Auto", "collides with the built-in template"},
           {"Leselampe", "collides with the built-in template"},
           {"Gestern", "starts with the day word \"gestern\""},
           {"Gut Holz", "starts with the very common word \"gut\""},
       }) {
    EXPECT_THAT(fastpath::KeywordError(FastPath(), keyword), testing::HasSubstr(reason));
  }
}

}  // namespace
}  // namespace kesp::lang::de

/*
 * Checks own capture keywords from the outside, by compiling a matcher for the tiny language "xx"
 * with various kinds. Most cases go through Refused and compare the full error text, so a changed
 * message or a changed order of checks shows up here. The last test lets the compiled matcher read
 * sentences and compares the form and the intent that come out.
 */
#include "fastpath/keywords.h"

#include <gtest/gtest.h>

#include "core/corpus_for_tests.h"
#include "fastpath/matcher.h"

namespace kesp::fastpath {
namespace {

// Lets the device slot take any word that ends in "lampe", so the slot accepts words that no list
// names. Looking at the front is enough, since the slot holds one token and a run is never empty.
bool IsLamp(Tokens run) { return run.front().norm.ends_with("lampe"); }

// Some entries overlap on purpose of the order of checks: "wann" is a question word and begins a
// template, and "neu" is both a negation and a common word. The probe " an" completes the pattern
// "{device} an".
const Language kLanguage = {
    .code = "xx",
    .lexicon = {.negations = {"nicht", "neu"}, .question_words = {"wann"}, .title_leading = {"das"}},
    .rules = {{"agent", "claude code | claude|a,b"}},
    .slot_kinds = {{.name = "content", .punctuation = true, .content = Content::kFree},
                   {.name = "tt", .content = Content::kTitle},
                   {.name = "person", .max = 1},
                   {.name = "device", .max = 1, .check = IsLamp}},
    .templates = {{.id = "note", .capability = "note.create", .patterns = {"(notiz|wann) {content}"}},
                  {.id = "switch", .capability = "device.on", .patterns = {"{device} an"}}},
    .capture_forms = {.content = {"<capkw> [:] {content}"},
                      .person = {"<capkw> für {person} {tt}"},
                      .due = {"<capkw> bis {time=morgen} {tt}"},
                      .title = {"<capkw> [:] {tt}"},
                      .probes = {" an"},
                      .common_words = {"neu", "gut"}},
};

// Has a name of two words, names of one word, and one without any word, which must block nothing.
const std::vector<Reserved> kReserved = {
    {"Anna Berg", "person Anna Berg"}, {"Einkauf", "list Einkauf"}, {"Max", "person Max"}, {"?", "nobody"}};

// The error that the keywords give, each a kind of its own; empty for none.
std::string Refused(const std::vector<CaptureKind>& kinds) {
  // Compiling runs the whole check, so the text may come from any step of it, not only from the
  // keywords.
  const auto matcher = Matcher::Compile(kLanguage, {.capture_kinds = kinds, .reserved = kReserved});
  return matcher ? "" : matcher.error().text();
}

TEST(OwnKeywords, AreRefusedWhereTheyMayMeanSomethingElse) {
  // The accepted cases mark the limits: two characters are enough, the first word of a two-word
  // name is free, and "Notiz" does harm only at the beginning. The refused ones follow roughly the
  // order in which the checks run.
  for (const auto& [keyword, reason] : std::vector<std::pair<std::string, std::string>>{
           {"Fahrtenbuch", ""},
           {"Öl", ""},
           {"Anna", ""},
           {"Schlechte Notiz", ""},
           {"Fahrten, Buch", ": only words, no punctuation"},
           {"8:30", ": only words, no punctuation"},
           {"", ": only words, no punctuation"},
           {"Ö", " is too short"},
           {"Claude", " is the name of an agent (claude)"},
           {"Claude Liste", " starts with the name of an agent (claude)"},
           {"anna berg", " is the name of person Anna Berg in the directory"},
           {"Max Liste", " is the name of person Max in the directory"},
           {"Wann", " starts with the question word \"wann\""},
           {"Notiz Auto", " collides with the built-in template note (note.create), which starts with \"notiz\""},
           {"Neu Auto", " starts with the negation \"neu\""},
           {"Das Auto", " starts with the article \"das\""},
           {"Gut", " is a very common word"},
           {"Gut Auto", " starts with the very common word \"gut\""},
           {"leselampe", " collides with the built-in template switch: \"Leselampe an\" already means something else"},
       }) {
    // The message quotes the keyword as it was configured, even where it was compared in
    // normalized form.
    const std::string message = reason.empty() ? "" : "capture keyword \"" + keyword + "\" (xx, k)" + reason;
    EXPECT_EQ(Refused({{.id = "k", .capability = "capture.k", .keywords = {keyword}}}), message);
  }
}

TEST(OwnKeywords, BelongToOneKind) {
  const CaptureKind trips = {.id = "trips", .capability = "capture.trips", .keywords = {"Fahrt", "fahrt"}};
  // Covers both repetitions at once: "Fahrt" and "fahrt" within a kind, and the kind itself given
  // twice.
  EXPECT_EQ(Refused({trips, trips}), "");
  EXPECT_EQ(Refused({trips, {.id = "b", .keywords = {"FAHRT"}}}),
            "capture keyword \"FAHRT\" (xx, b) is also a keyword of trips");
  // The longer keyword is configured first, which a check made while adding the shorter one's
  // successors would miss.
  EXPECT_EQ(Refused({{.id = "b", .keywords = {"Fahrt Auto"}}, trips}),
            "capture keyword \"Fahrt\" (xx, trips) starts the keyword \"Fahrt Auto\" of b");
  EXPECT_EQ(Refused({trips, {.id = "b"}}), "capture keywords (xx): b has no keywords");
}

TEST(OwnKeywords, MayHaveNamesAndWordsOfTheirOwnCapability) {
  // The allowed name is written in lower case to show that it is normalized like the reserved one.
  EXPECT_EQ(Refused({{.id = "k", .capability = "list.add", .keywords = {"Einkauf"}, .allow = {"einkauf"}}}), "");
  // Exempt because "notiz" begins a template of the same capability.
  EXPECT_EQ(Refused({{.id = "k", .capability = "note.create", .keywords = {"Notiz"}, .builtin = true}}), "");
  // Takes another way than "Notiz": the template opens with a slot, so no first word is found, and
  // the probe "Leselampe an" is let through for its capability.
  EXPECT_EQ(Refused({{.id = "k", .capability = "device.on", .keywords = {"Leselampe"}, .builtin = true}}), "");
}

TEST(OwnKeywords, NeedFormsOfTheLanguage) {
  const std::vector<CaptureKind> kinds = {{.id = "k", .keywords = {"Fahrt"}}};
  Language language = kLanguage;
  // The capture forms are still there, so the rule is the only thing wrong.
  language.rules.emplace_back("capkw", "a");
  const auto defined = Matcher::Compile(language, {.capture_kinds = kinds});
  ASSERT_FALSE(defined);
  EXPECT_EQ(defined.error().text(), "capture keywords: language pack xx defines the rule <capkw> itself");
  // The offending rule stays in place, which shows that missing forms are reported before it.
  language.capture_forms = {};
  const auto without = Matcher::Compile(language, {.capture_kinds = kinds});
  ASSERT_FALSE(without);
  EXPECT_EQ(without.error().text(), "capture keywords: language pack xx does not support own keywords");
}

// Each kind uses other forms: trips take free text, chores a person or a day, films a title alone.
// Hence "bis morgen" is a time for chores but part of the title for films. A keyword that is not
// at the beginning starts nothing: "Notiz Fahrt" remains a note.
TEST(OwnKeywords, StartCaptures) {
  const auto matcher = Matcher::Compile(
      kLanguage,
      {.capture_kinds = {
           {.id = "trips",
            .capability = "capture.trips",
            .keywords = {"Fahrt", "Fahrt Auto"},
            .content = true,
            .features = {"kind:trips"}},
           {.id = "chores", .capability = "todo.create", .keywords = {"Haushalt"}, .due = true, .person = true},
           {.id = "films", .capability = "capture.films", .keywords = {"Film"}}}});
  // Has to stop the test on failure, since the matcher is dereferenced below.
  ASSERT_TRUE(matcher) << matcher.error().text();
  core::Expect(
      [&](std::string_view text) {
        const Outcome outcome = (*matcher)->Match(text, "", {});
        // A refusal shows as "-" and its guard, so it cannot be mistaken for a form.
        if (!outcome.report.matched) return "-" + outcome.report.guard;
        return outcome.report.form + " -> " + core::Told(outcome.understanding.intents.front());
      },
      {
          {"custom.trips -> capture.trips | content 20 Kilometer | +kind:trips",
           {"Fahrt: 20 Kilometer", "Fahrt Auto 20 Kilometer"}},
          {"custom.chores -> todo.create | person Anna | time_and_title Fenster putzen",
           {"Haushalt für Anna Fenster putzen"}},
          {"custom.chores -> todo.create | time morgen | title Fenster putzen", {"Haushalt bis morgen Fenster putzen"}},
          {"custom.films -> capture.films | title bis morgen Fenster", {"Film bis morgen Fenster"}},
          {"note -> note.create | content Fahrt", {"Notiz Fahrt"}},
      });
}

}  // namespace
}  // namespace kesp::fastpath

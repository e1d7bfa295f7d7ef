/*
 * Compiles a small made-up language into matchers and checks what they decide for whole
 * utterances. An Outcome becomes one line of text through Told, and core::Expect holds it against
 * tables that pair the expected line with the utterances that should give it. The tests share the
 * constant kLanguage and vary what goes in beside it: the time extractor, the names of a rule, the
 * context, or a broken pattern in a copy. A change to the templates, their order or the limits of
 * kLanguage therefore shows in several tables at once.
 */
#include "fastpath/matcher.h"

#include <gtest/gtest.h>

#include "base/text.h"
#include "core/corpus_for_tests.h"

namespace kesp::fastpath {
namespace {

// "um" and one word, wherever it stands.
class AtHour final : public TimeExtractor {
 public:
  // The search is for lower-case "um " in the text as it is handed in, and the kind of time and
  // the reference play no part, so the tests do not depend on a clock.
  std::optional<Phrase> FindTime(std::string_view text, core::TimeKind, const Time&) const override {
    const size_t start = text.find("um ");
    if (start == text.npos) return std::nullopt;
    // The phrase ends at the first space after the word behind "um ". In "um 8 Müll" the start is
    // 0, the space found from 3 on is at 4, and the phrase is "um 8". With no further space, find
    // gives npos, which std::min cuts down to the end of the text.
    return Phrase{.start = start, .end = std::min(text.find(' ', start + 3), text.size())};
  }
};

// Stands for an objection that a language brings itself. It uses the result of Find unchecked,
// which holds because both patterns of "note" have {content}. The comparison is with the
// normalized word, so "Spinnen" is caught as well.
std::optional<Refusal> NoSpiders(const Taken& taken) {
  if (taken.Find("content")->run.front().norm != "spinnen") return std::nullopt;
  return Refusal{"G12", "spiders"};
}

// The templates overlap on purpose. "item" takes two words at most, so "Kauf Milch und Brot" slips
// past "buy" and reaches "buy anything", whose slot has no such limit. "what" and "stop" stand
// late in the list, yet their groups are tried before the ordinary commands, so "kauf was" is a
// query and no purchase of "was". With max_words at 6, the seven words of "kauf a b c d e f" are
// one too many.
const Language kLanguage = {
    .code = "xx",
    .lexicon = {.corrections = {"nee"},
                .hedges = {"vielleicht"},
                .delete_verbs = {"lösche"},
                .max_words = 6,
                .trailing_fillers = {"danke"}},
    .rules = {{"agent", "claude"}},
    .slot_kinds = {{.name = "content", .punctuation = true, .content = Content::kFree},
                   {.name = "item", .max = 2, .content = Content::kTitle},
                   {.name = "rt", .content = Content::kTitle}},
    .templates =
        {{.id = "ask", .capability = "agent.send", .patterns = {"frag {name=<agent>} {item}"}},
         {.id = "note",
          .capability = "note.create",
          .patterns = {"notiz : {content}", "notiz {content}"},
          .capture = true,
          .objection = NoSpiders},
         {.id = "remind",
          .capability = "reminder.create",
          .patterns = {"erinnere mich {rt}"},
          .time_slot = "rt",
          .time_kind = core::TimeKind::kReminder,
          .time_decides = true},
         {.id = "buy", .capability = "list.add", .patterns = {"kauf {item}"}},
         {.id = "buy anything", .capability = "todo.create", .patterns = {"kauf {rt}"}},
         {.id = "what", .capability = "query.list", .group = Group::kQuery, .patterns = {"kauf was"}},
         {.id = "stop", .capability = "system.stop", .group = Group::kSystem, .patterns = {"stopp", "lösche das"}},
         {.id = "second",
          .capability = "system.pick",
          .group = Group::kSystem,
          .patterns = {"die {item}"},
          .needs_context = true}},
};

// The template, the intent or the guard, and the reason.
std::string Told(const Outcome& outcome) {
  // These two checks run for each utterance that is told: a match has exactly one intent and a
  // real path, and a refusal has neither.
  const auto& [understanding, report] = outcome;
  EXPECT_EQ(report.matched, understanding.intents.size() == 1);
  EXPECT_EQ(report.matched, understanding.path != core::path::kNone);
  // The form is there for a refusal by a template too, so "buy -> G06" tells which one refused.
  // With neither form nor guard the line begins with "; " and the reason.
  std::string told = report.form.empty() ? "" : report.form + " -> ";
  told += report.matched ? understanding.path + " " + core::Told(understanding.intents.front()) : report.guard;
  return told + (report.reason.empty() ? "" : "; " + report.reason);
}

TEST(Matcher, LetsTheFirstTemplateDecide) {
  // Declared before the matcher, which needs it for as long as it lives; locals are destroyed in
  // reverse order.
  const AtHour time;
  const auto matcher = Matcher::Compile(kLanguage, {.time = &time});
  ASSERT_TRUE(matcher) << matcher.error().text();
  core::Expect(
      [&](std::string_view text) { return Told((*matcher)->Match(text, "", {})); },
      {
          {"stop -> system system.stop", {"Stopp!", "lösche das", "Stopp, danke"}},
          {"what -> fastpath query.list", {"kauf was"}},
          {"buy -> fastpath list.add | item Milch", {"Kauf Milch."}},
          {"buy anything -> fastpath todo.create | rt Milch und Brot", {"Kauf Milch und Brot"}},
          {"remind -> fastpath reminder.create | time um 8 | title Müll", {"Erinnere mich um 8 Müll"}},
          {"remind -> fastpath todo.create | title Müll", {"Erinnere mich Müll"}},
          {"note -> fastpath note.create | content Milch kaufen", {"Notiz: Milch kaufen"}},
          {"note -> fastpath note.create | content danke", {"Notiz: danke"}},
          {"note -> fastpath note.create | content Milch. Und Brot. | +capture; "
           "C01 capture command: G11 lifted (more than one sentence)",
           {"Notiz: Milch. Und Brot."}},
          {"note -> fastpath note.create | content a b c d e f | +capture; "
           "C01 capture command: G10 lifted (too many words for the fast path)",
           {"Notiz: a b c d e f"}},
          {"G01; empty utterance", {"", " ?! ", ",", "\xFF"}},
          {"G01; single word without system intent", {"Notiz", "… Notiz"}},
          {"G09; starts with an ellipsis (cut-off recording)", {"… kauf Milch"}},
          {"G13; delete verbs are never executed on the fast path", {"Notiz: lösche alles"}},
          {"G10; too many words for the fast path", {"kauf a b c d e f", "a b c d e f g"}},
          {"buy -> G06; uncertainty word „vielleicht“", {"Kauf vielleicht Milch"}},  // although "buy anything" fits too
          {"note -> G12; spiders", {"Notiz: Spinnen jagen"}},
          {"; no template matched", {"die zweite", "guten Tag"}},
          {"G02; no template; self-correction word „Nee“", {"Nee guten Tag"}},
      });
  // The same words find no template in the table above, where the context is empty, because
  // "second" needs an open dialogue.
  EXPECT_EQ(Told((*matcher)->Match("die zweite", "list", {})), "second -> system system.pick | item zweite");
}

TEST(Matcher, TakesTheLongestName) {
  const auto matcher = Matcher::Compile(
      kLanguage, {.names = {{"agent", {"Codex", "Claude", "Claude Code", "a|b", "?", "(x"}}, {"unknown", {}}}});
  ASSERT_TRUE(matcher) << matcher.error().text();
  // Names come out in lower case and longest first. Pattern signs lose their meaning: "a|b" is one
  // name of two words instead of two alternatives, "(x" keeps its x, and "?" leaves nothing and is
  // dropped. Names for "unknown", a rule that the language does not have, do no harm.
  EXPECT_EQ((*matcher)->Rule("agent"), "claude code|claude|codex|a b|x");
  // Longest first is a preference and no commitment: in "Frag Claude Code" the long name would
  // leave nothing for {item}, so the shorter one is taken and "Code" becomes the item.
  core::Expect([&](std::string_view text) { return Told((*matcher)->Match(text, "", {})); },
               {{"ask -> fastpath agent.send | item Tests | name Claude Code", {"Frag Claude Code Tests"}},
                {"ask -> fastpath agent.send | item Code | name Claude", {"Frag Claude Code"}},
                {"ask -> fastpath agent.send | item Tests | name a b", {"Frag a b Tests"}}});
}

TEST(Matcher, TellsWhichTemplatesBeginWithAWord) {
  const auto matcher = Matcher::Compile(kLanguage, {});
  ASSERT_TRUE(matcher) << matcher.error().text();
  const auto beginning = [&](std::string_view word) {
    std::vector<std::string> ids;
    for (const Template* form : (*matcher)->BeginningWith(word)) ids.push_back(form->id);
    return text::Join(ids, ", ");
  };
  // "what" comes first although it is written after the other two, since queries go before
  // ordinary commands.
  EXPECT_EQ(beginning("kauf"), "what, buy, buy anything");
  EXPECT_EQ(beginning("milch"), "");
}

TEST(Matcher, NamesTheTemplateThatIsWrong) {
  // A copy, because the other tests use kLanguage unchanged.
  Language language = kLanguage;
  language.templates[0].patterns.push_back("(frag");
  const auto matcher = Matcher::Compile(language, {});
  ASSERT_FALSE(matcher);
  // The pattern "(frag" has five characters, so 5 is the place just behind its end, where the
  // bracket should have been closed.
  EXPECT_EQ(matcher.error().text(), "template ask: pattern \"(frag\": expected ')' at 5");
}

}  // namespace
}  // namespace kesp::fastpath

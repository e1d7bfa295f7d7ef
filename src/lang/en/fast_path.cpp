/*
 * Puts together the description of English from which the matcher is compiled. Spelling, the
 * general rules and the feedback pattern are defined here; the lexicon, templates, slot kinds,
 * word sets and everything about devices come from the functions declared in fast_path_parts.h.
 * FastPath joins the general and the device parts once and hands out the same object from then on.
 */
#include "lang/en/fast_path.h"

#include "base/expression.h"
#include "fastpath/meanings.h"
#include "lang/en/fast_path_parts.h"
#include "lang/en/words.h"

namespace kesp::lang::en {
namespace {

using fastpath::Joined;

fastpath::Spelling Spelling() {
  return {
      .words =
          {
              {"im", "i'm"},
              {"cant", "can't"},
              {"dont", "don't"},
              {"okay", "ok"},
              {"whats", "what's"},
              {"to-do", "todo"},
              {"to-doo", "todo"},
              {"to-dos", "todos"},
          },
      .straight_apostrophes = true,
      .merges =
          {
              {"to do", "todo"},
              {"to dos", "todos"},
              {"never mind", "nevermind"},
              {"a m", "am"},
              {"p m", "pm"},
              {"task manager", "task-manager"},
              {"task force", "task-force"},
              {"todo app", "todo-app"},
          },
      .abbreviations = {"mr", "mrs", "ms", "dr", "st", "jr", "sr", "e.g", "i.e", "approx", "a.m", "p.m", "inc", "co"},
      .punctuation = {{"colon", ":"}},
  };
}

// Rules may use one another, as "via" does with <chan>. The weekdays in "capday" come from
// kWeekdays, so they need no second list here.
std::vector<std::pair<std::string_view, std::string>> Rules() {
  return {
      {"todo", "todo|task"},
      {"art", "a|an"},
      {"todoverb", "add|create|make|put|set up|write down|jot down|new"},
      {"self", "me|us"},
      {"visit", "dentist|doctor|hairdresser|vet"},
      {"eventword", "meeting|appointment|event|standup|stand-up|interview|demo"},
      {"eventany", "meeting|appointment|call|event|standup|stand-up|interview|demo|lunch|dinner"},
      {"msgverb", "text|message|write|send"},
      {"sayverb", "tell|ask|text|message|write"},
      {"greeting",
       "good morning|good night|good luck|happy birthday|merry christmas|get well soon|i love you|thanks|thank you"},
      {"asking", "what time|how long|how much|when|why|what|who|how|where"},
      {"people", "{_name} [, {_name}] [,] and {_name}"},
      {"please", "please"},
      {"cal", "calendar|schedule"},
      {"chan", "whatsapp|element|matrix|email|e-mail|mail|signal|telegram|sms"},
      {"via", "via {channel}|(on|over|by|through) {channel=(<chan>)}"},
      {"capday", "today|tonight|tomorrow|" + fastpath::Alternatives(kWeekdays) + "|next week|this week|the weekend"},
      {"capnext", "next|this"},

      // Names that a home may replace; the longer one comes first.
      {"agent", "zededa"},
      {"coder", "claude code|cloud code|claude|codex"},
  };
}

// Matches only at the start, after an optional "no" or "nope", and lets anything follow. The
// closing word boundary refuses "feedbacks". Both kinds of apostrophe are in the pattern, so it
// does not depend on Spelling.
bool Feedback(std::string_view text) {
  static const Expression kFeedback(
      R"((?i)^\s*(?:(?:no|nope)[,.]?\s+)?(?:)"
      R"(that(?:'s|’s|\s+is|\s+was)\s+(?:wrong|not\s+(?:right|correct|what\s+i\s+(?:meant|said|wanted))))"
      R"(|(?:you\s+got|you\s+did)\s+(?:that|it)\s+wrong)"
      R"(|you\s+misunderstood(?:\s+me)?)"
      R"(|improve\s+yourself)"
      R"(|optimi[sz]e\s+yourself)"
      R"(|suggestion\s+for\s+(?:you|kesp))"
      R"(|learn\s+from\s+(?:that|this))"
      R"(|wrong\s+(?:answer|again))"
      R"(|feedback)\b)");
  return kFeedback.In(text);
}

}  // namespace

const fastpath::Language& FastPath() {
  // WithMeanings wraps the joined templates, so those for devices pass through it as well.
  static const fastpath::Language kLanguage = {
      .code = "en",
      .spelling = Spelling(),
      .lexicon = Lexicon(),
      .word_sets = Joined(WordSets(), DeviceWordSets()),
      .rules = Joined(Rules(), DeviceRules()),
      .slot_kinds = Joined(SlotKinds(), DeviceSlotKinds()),
      .templates = fastpath::WithMeanings(Joined(Templates(), DeviceTemplates())),
      .capture_forms = CaptureForms(),
      .feedback = Feedback,
  };
  return kLanguage;
}

}  // namespace kesp::lang::en

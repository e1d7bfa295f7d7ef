/*
 * Rewrites indirect sentences as plain commands with three patterns that must fit the whole text.
 */
#include "lang/en/polite.h"

#include "base/expression.h"
#include "base/text.h"

namespace kesp::lang::en {

std::string PlainCommand(std::string_view text) {
  static const Expression kForget(
      R"((?i)^\s*(?:please\s+)?(?:don['’]?t|do\s+not)\s+forget\s+(?P<what>(?:to|about)\s.+)$)");
  // The time is required: "tell me in an hour to call Anna" becomes "Remind me in an hour to call
  // Anna".
  static const Expression kTell(R"((?i)^\s*(?:please\s+)?tell\s+me\s+(?P<what>(?:in|at)\s.+\s(?:to|that)\s.+)$)");
  static const Expression kNeverMind(R"((?i)^\s*actually[,\s]+(?P<what>never\s*mind|forget\s+(?:it|that))[\s.!]*$)");
  // Returned without "actually" and closing punctuation: "Actually, never mind." gives "never
  // mind".
  if (const std::optional<Match> match = kNeverMind.Find(text)) return std::string((*match)["what"]);
  for (const Expression* const form : {&kForget, &kTell}) {
    if (const std::optional<Match> match = form->Find(text)) return Format("Remind me {}", (*match)["what"]);
  }
  return "";
}

}  // namespace kesp::lang::en

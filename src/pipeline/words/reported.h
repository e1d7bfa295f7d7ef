// Messages that are dictated in reported speech, and must reach their recipient in direct speech: "Sag Anna, dass ich
// später komme" sends "Ich komme später".
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "core/intent.h"
#include "core/ports/phrases.h"
#include "pipeline/words/lexicon.h"

namespace kesp::pipeline::words {

struct ReportedClause {
  std::string word;  // that opens it: "dass", "whether"
  std::string content;
};

// The clause that a message text begins with; nothing when it begins with another word.
std::optional<ReportedClause> LeadingClause(std::string_view text, const Lexicon& lexicon);

struct Wording {
  std::string text;
  bool unsure = false;  // the clause could not be turned, and only lost its first word
};

// What a "message.send" really sends when `text` was dictated. Its spans "clause", "reported" and "person" count where
// they are set. `informal` is how the recipient is addressed.
Wording InDirectSpeech(const core::Intent& message, std::string_view text, bool informal, const Lexicon& lexicon,
                       const core::ReportedSpeech& language);

// Whether a person of this class is addressed informally.
bool IsInformal(std::string_view person_class);

}  // namespace kesp::pipeline::words

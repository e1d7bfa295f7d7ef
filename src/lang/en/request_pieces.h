// Pieces of expressions that several recognisers of English requests share.
#pragma once

#include <string>

#include "lang/en/words.h"
#include "lang/requests/expressions.h"
#include "lang/requests/names.h"

namespace kesp::lang::en {

// Who corrects himself is not understood by rules.
inline const std::string kCorrection = R"((?i)\b(?:sorry|correction|never\s*mind|)" +
                                       requests::AnyPhrase(kCorrectionPhrases) +
                                       R"()\b|,\s*(?:no|actually|wait)(?:\s*,|\s+(?:to|don't)\b))";

// Neither is who asks for something else too. What stands behind a colon is dictated.
inline const std::string kSecondCommand =
    R"((?i)^[^:]*\b(?:and|then)\s+(?:then\s+)?(?:(?:cancel|delete|forward|remind)\b|)"
    R"((?:call|tell|ask|text|email)\s+(?-i:\p{Lu})))";

inline const std::string kAnyWeekday = requests::AnyPhrase(kWeekdays);

inline const std::string kMail = "(?:e-?)?mail";

// A time is no name, and neither are those who talk. Weekdays are surnames too: "Mr. Friday".
inline requests::NameWords NameWords(requests::Filter& filter) {
  return {
      .no_names = filter.Add({R"((?i)\b(?:today|tomorrow|yesterday|tonight|last|week|month|year|)"
                              R"(no|not|or|actually|cc|in\s+(?:german|english))\b|^(?:you|i|we|to)\b)",
                              R"((?i)(?:^|\b(?:on|this|next)\s+))" + kAnyWeekday + R"(\b)"}),
      .followers = {"please", "yet", "now", "already", "again", "out", "loud", "aloud"},
      .anybody = {"anybody", "anyone", "somebody", "someone"},
  };
}

}  // namespace kesp::lang::en

// Pieces of expressions that several recognisers of English requests share.
#pragma once

#include <string>

#include "lang/requests/names.h"

namespace kesp::lang::en {

// Who corrects himself is not understood by rules.
inline const std::string kCorrection =
    R"((?i)\b(?:no\s+wait|scratch\s+that|i\s+mean|sorry|correction|or\s+(?:better|rather)|)"
    R"(never\s*mind|forget\s+it)\b|,\s*(?:no|actually|wait)(?:\s*,|\s+(?:to|don't)\b))";

// Neither is who asks for something else too. What stands behind a colon is dictated.
inline const std::string kSecondCommand =
    R"((?i)^[^:]*\b(?:and|then)\s+(?:then\s+)?(?:(?:cancel|delete|forward|remind)\b|)"
    R"((?:call|tell|ask|text|email)\s+(?-i:\p{Lu})))";

inline const std::string kWeekday = "(?:monday|tuesday|wednesday|thursday|friday|saturday|sunday)";

inline const std::string kMail = "(?:e-?)?mail";

// A time is no name, and neither are those who talk. Weekdays are surnames too: "Mr. Friday".
inline requests::NameWords NameWords(requests::Filter& filter) {
  return {
      .no_names = filter.Add({R"((?i)\b(?:today|tomorrow|yesterday|tonight|last|week|month|year|)"
                              R"(no|not|or|actually|cc|in\s+(?:german|english))\b|^(?:you|i|we|to)\b)",
                              R"((?i)(?:^|\b(?:on|this|next)\s+))" + kWeekday + R"(\b)"}),
      .followers = {"please", "yet", "now", "already", "again", "out", "loud", "aloud"},
  };
}

}  // namespace kesp::lang::en

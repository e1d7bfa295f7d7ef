// Pieces of expressions that several recognisers of English requests share.
#pragma once

#include <string>

#include "lang/requests/names.h"

namespace kesp::lang::en {

// Who corrects himself is not understood by rules.
inline const std::string kCorrection = R"((?i)\b(?:no\s+wait|scratch\s+that|i\s+mean|sorry|correction)\b|,\s*no\s*,)";

inline const std::string kWeekday = "(?:monday|tuesday|wednesday|thursday|friday|saturday|sunday)";

inline const std::string kMail = "(?:e-?)?mail";

// A time is no name, and neither are those who talk. Weekdays are surnames too: "Mr. Friday".
inline requests::NameWords NameWords(requests::Filter& filter) {
  return {
      .no_names = filter.Add({R"((?i)\b(?:today|yesterday|tonight|last|week|month|year)\b|^(?:you|i|we)\b)",
                              R"((?i)(?:^|\b(?:on|this|next)\s+))" + kWeekday + R"(\b)"}),
      .followers = {"please", "yet", "now", "already", "again", "out", "loud", "aloud"},
  };
}

}  // namespace kesp::lang::en

// Pieces of expressions that several recognisers of English requests share.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace kesp::lang::en {

// Who corrects himself is not understood by rules.
inline const std::string kCorrection = R"((?i)\b(?:no\s+wait|scratch\s+that|i\s+mean|sorry|correction)\b|,\s*no\s*,)";

// Words of time, which no name holds.
inline const std::string kRecent = R"((?i)\b(?:today|yesterday|tonight|last|week|month|year|)"
                                   R"(monday|tuesday|wednesday|thursday|friday|saturday|sunday)\b)";

// No part of the name before them.
inline const std::vector<std::string_view> kAfterNames = {"please", "yet", "now",  "already",
                                                          "again",  "out", "loud", "aloud"};

}  // namespace kesp::lang::en

// Pieces of expressions that several recognisers of German requests share.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace kesp::lang::de {

// Who corrects himself is not understood by rules.
inline const std::string kCorrection = R"((?i)\b(?:nein|nee|äh|ähm|quatsch|sorry|korrektur|ich\s+meine)\b)";

// Words of time, which no name holds.
inline const std::string kRecent =
    R"((?i)\b(?:zuletzt|(?:vor)?letzte[mnrs]?|eben|gerade|vorhin|heute|(?:vor)?gestern|woche|monat|jahr|)"
    R"(montag|dienstag|mittwoch|donnerstag|freitag|samstag|sonntag|gleich|nachher|morgen)\b)";

// No part of the name before them.
inline const std::vector<std::string_view> kAfterNames = {"bekommen", "erhalten", "gekriegt", "bitte",
                                                          "mal",      "noch",     "schon",    "jetzt"};

inline const std::string kMail = "(?:e-?)?mail";
inline const std::string kMailsOrPost = "(?:(?:e-?)?mails?|post)";

}  // namespace kesp::lang::de

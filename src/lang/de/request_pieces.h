// Pieces of expressions that several recognisers of German requests share.
#pragma once

#include <string>

#include "lang/requests/names.h"

namespace kesp::lang::de {

// Who corrects himself is not understood by rules.
inline const std::string kCorrection = R"((?i)\b(?:nein|nee|äh|ähm|quatsch|sorry|korrektur|ich\s+meine)\b)";

inline const std::string kWeekday = "(?:montag|dienstag|mittwoch|donnerstag|freitag|samstag|sonntag)";

inline const std::string kMail = "(?:e-?)?mail";
inline const std::string kMailsOrPost = "(?:(?:e-?)?mails?|post)";

// A time is no name. Weekdays are surnames too: "Anna Freitag".
inline requests::NameWords NameWords(requests::Filter& filter) {
  return {
      .no_names = filter.Add({R"((?i)\b(?:zuletzt|(?:vor)?letzte[mnrs]?|eben|gerade|vorhin|heute|(?:vor)?gestern|)"
                              R"(gleich|nachher|morgen|woche|monat|jahr)\b)",
                              R"((?i)(?:^|\b(?:am|diese[nr]|bis)\s+))" + kWeekday + R"(\b)"}),
      .followers = {"bekommen", "erhalten", "gekriegt", "gekommen", "da", "bitte", "mal", "noch", "schon", "jetzt"},
  };
}

}  // namespace kesp::lang::de

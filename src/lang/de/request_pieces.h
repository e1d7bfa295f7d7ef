// Pieces of expressions that several recognisers of German requests share.
#pragma once

#include <string>

#include "lang/de/words.h"
#include "lang/requests/expressions.h"
#include "lang/requests/names.h"

namespace kesp::lang::de {

// Who corrects himself is not understood by rules.
inline const std::string kCorrection = R"((?i)\b(?:ach\s+doch|)" + requests::AnyPhrase(kCorrections) + "|" +
                                       requests::AnyPhrase(kCorrectionPhrases) + R"()\b)";

// Neither is who asks for something else too. What stands behind a colon is dictated.
inline const std::string kSecondCommand =
    R"((?i)^[^:]*\b(?:und|dann)\s+(?:dann\s+)?(?:antwort|)" + requests::AnyPhrase(kServiceVerbs) + R"()\b)";

inline const std::string kAnyWeekday = requests::AnyPhrase(kWeekdays);

inline const std::string kMail = "(?:e-?)?mail";
inline const std::string kMailsOrPost = "(?:(?:e-?)?mails?|post)";

// A time is no name. Weekdays are surnames too: "Anna Freitag".
inline requests::NameWords NameWords(requests::Filter& filter) {
  return {
      .no_names =
          filter.Add({R"((?i)\S\s+(?:das|die|den|eine?n?|meine?n?|unsere?n?|vor)(?:\s|$))",
                      R"((?i)\b(?:zuletzt|(?:vor)?letzte[mnrs]?|eben|gerade|vorhin|heute|(?:vor)?gestern|)"
                      R"(gleich|nachher|morgen|woche|monat|jahr|nicht|oder|wegen|cc|auf\s+(?:deutsch|englisch))\b)",
                      R"((?i)(?:^|\b(?:am|diese[nr]|bis)\s+))" + kAnyWeekday + R"(\b)"}),
      .followers = {"bekommen", "erhalten", "gekriegt", "gekommen", "da", "bitte", "mal", "noch", "schon", "jetzt"},
      .anybody = {"jemand", "irgendjemand", "irgendwer", "wer"},
  };
}

}  // namespace kesp::lang::de

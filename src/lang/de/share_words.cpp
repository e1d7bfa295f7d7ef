/*
 * Recognises requests to send the last thing said or found to the speaker's own phone, as a
 * command or as a question with the verb at its end.
 */
#include "lang/de/requests.h"

namespace kesp::lang::de {

requests::Phrases ShareWords(requests::Filter& filter) {
  // Literals without a comma between them form one expression. Each is anchored at both ends, so
  // "Schick das an Anna" does not match.
  return filter.Add({
      R"((?i)^(?:kannst\s+du\s+|könntest\s+du\s+)?(?:schick|schicke|sende|leg|pack)\s+(?:mir\s+)?(?:bitte\s+)?)"
      R"((?:mal\s+)?(?:das|es|die|sie|den|diese[ns]?|)"
      R"(die\s+(?:adresse|antwort|nummer|telefonnummer|infos?|informationen?|zusammenfassung)|das\s+ergebnis)\s+)"
      R"((?:bitte\s+)?(?:mal\s+)?(?:aufs|auf\s+(?:mein|das)|an\s+mein|)"
      R"(als\s+(?:nachricht|push|benachrichtigung)\s+(?:aufs|auf\s+mein))\s+)"
      R"((?:handy|telefon|smartphone|iphone)\s*[.!?]?$)",
      R"((?i)^(?:kannst\s+du\s+|könntest\s+du\s+)(?:mir\s+)?(?:das|es|die|sie|die\s+(?:adresse|antwort|nummer))\s+)"
      R"((?:bitte\s+)?(?:mal\s+)?(?:aufs|auf\s+mein)\s+(?:handy|telefon|smartphone)\s+)"
      R"((?:schicken|senden|legen)\s*\??$)",
      R"((?i)^(?:schick|schicke|sende)\s+(?:das|es)\s+(?:bitte\s+)?an\s+mich\s*[.!]?$)",
      R"((?i)^(?:schick|schicke|sende)\s+mir\s+(?:das|es)(?:\s+bitte)?(?:\s+mal)?(?:\s+(?:zu|rüber))?\s*[.!]?$)",
  });
}

}  // namespace kesp::lang::de

/*
 * Builds the German phrase table for shopping lists: what takes things off a list, empties it,
 * asks about it or says that something has run out. Small pattern pieces are joined by plain
 * string concatenation, so where a piece keeps its spaces and groups decides whether the joined
 * pattern works. What was caught comes out under two group names, t for the things and l for the
 * list. The finished patterns are handed to the filter passed in.
 */
#include "lang/de/request_pieces.h"
#include "lang/de/requests.h"

namespace kesp::lang::de {
namespace {

using requests::kQuestionEnd;
using requests::kRequestEnd;

// Each filler word takes its own trailing space, so the piece may match nothing; whatever is put
// before it must already have ended in a space.
const std::string kAsides = R"((?:(?:bitte|mal|doch|noch|nur|schon|wieder|jetzt)\s+)*)";
// The article stays outside t, so "das Brot" gives "Brot". The match is lazy: in "Nimm das Brot
// bitte von der Einkaufsliste runter" it stops before "bitte", which kAsides then takes; a greedy
// one would keep "bitte" in the title. Commas are let through so that "Brot, Eier und Salz" stays
// one catch.
const std::string kThing = R"((?:(?:der|die|das|den)\s+)?(?P<t>[^.:;!?]{2,80}?))";
// Ends without a space, unlike kAsides, so the patterns below add \s+ themselves.
const std::string kOffThe = R"((?:(?:von|auf|aus)\s+(?:der|meiner|unserer)))";

// "Zwei Liter Milch, einen Bund Dill und frisches Brot": nothing stands behind the last noun.
const std::string kNouns = R"((?P<t>(?-i:[\p{L}\d][\p{L}\d ,.-]{0,80}\p{Lu}[\p{L}-]+|\p{Lu}[\p{L}-]+)))";

// "Streich die To-do-Liste" is about no list of things.
const std::string kAnyTodos = R"((?i)\b(?:to-?\s?do|aufgaben))";

}  // namespace

requests::ListWords ListWords(requests::Filter& filter) {
  // take_off lets the list be called just "Liste", while clear wants at least one letter or hyphen
  // before that word, so "Lösch die Liste" matches none of its patterns. In no_things the article
  // pattern looks at what follows the noun: "einen Babysitter" ends there and is caught, "einen
  // Bund Dill" goes on with a capital and is not. "Wir sind alle" would pass for a noun that has
  // run out, hence the entry for "wir sind".
  return {
      .refused = filter.Add({kCorrection, kSecondCommand, kAnyTodos,
                             R"((?i)\b(?:nicht|nichts|keine?[mnr]?|nie|vielleicht|wenn|falls|sobald)\b)"}),
      .take_off = filter.Add(
          {R"((?i)^(?:streich|lösch|entfern|nimm|hak)e?\s+)" + kAsides + kThing + R"(\s+)" + kAsides + kOffThe +
               R"(\s+(?P<l>[\p{L}-]*liste)(?:\s+(?:wieder\s+)?(?:runter|raus|weg|ab))?)" + R"((?:\s+bitte)?)" +
               kRequestEnd,
           R"((?i)^)" + kThing + R"(\s+)" + kOffThe +
               R"(\s+(?P<l>[\p{L}-]*liste)\s+(?:streichen|löschen|nehmen|entfernen|runternehmen))" + kRequestEnd}),
      .bought = filter.Add({R"((?i)^(?:(?:der|die|das)\s+)?(?P<t>[\p{L}-]+(?:\s+[\p{L}-]+)?)\s+(?:ist|sind)\s+)"
                            R"((?:(?:schon|jetzt|bereits)\s+)*(?:ein)?gekauft)" +
                            kRequestEnd}),
      .clear = filter.Add(
          {R"((?i)^(?:lösch|leer)e?\s+)" + kAsides + R"((?:die|meine|unsere|alles\s+)" + kOffThe +
               R"()\s+(?:ganze\s+|komplette\s+)?(?P<l>[\p{L}-]+liste)(?:\s+bitte)?)" + kRequestEnd,
           R"((?i)^mache?\s+)" + kAsides + R"((?:die|meine|unsere)\s+(?P<l>[\p{L}-]+liste)\s+leer)" + kRequestEnd,
           R"((?i)^(?:(?:die|meine|unsere)\s+)?(?P<l>[\p{L}-]+liste)\s+(?:löschen|leeren|leer\s*machen))" +
               kRequestEnd}),
      .everything = {"alles", "alle sachen"},
      .pronouns = {"das", "den", "die", "es", "ihn", "sie"},
      .to_buy = filter.Add({R"((?i)^(?:und\s+)?was\s+(?:müssen\s+wir|muss\s+ich)\s+)"
                            R"((?:(?:heute|morgen|noch|alles|denn|eigentlich|so)\s+)*(?:einkaufen|kaufen|besorgen))" +
                            kQuestionEnd}),
      .on_list =
          filter.Add({R"((?i)^(?:(?:die|unsere|meine)\s+)?(?P<l>einkaufs(?:liste|zettel))(?:\s+bitte)?)" + kRequestEnd,
                      R"((?i)^(?:steht|stehen|ist|sind|haben\s+wir|hab\s+ich)\s+)" + kThing +
                          R"(\s+(?:schon\s+|noch\s+)?auf\s+(?:der|meiner|unserer|dem)\s+(?P<l>[\p{L}-]*liste|)" +
                          R"(einkaufszettel)(?:\s+drauf)?)" + kQuestionEnd,
                      R"((?i)^was\s+(?:ist|haben\s+wir)\s+(?:noch\s+|alles\s+|so\s+)*auf\s+)"
                      R"((?:der|meiner|unserer|dem)\s+(?P<l>[\p{L}-]*liste|einkaufszettel))" +
                          kQuestionEnd}),
      .missing =
          filter.Add({R"((?i)^wir\s+brauchen\s+)" + kAsides + kNouns + kRequestEnd,
                      R"((?i)^wir\s+haben\s+)" + kAsides + R"(keine?n?\s+)" + kNouns + R"(\s+mehr)" + kRequestEnd,
                      R"((?i)^(?:(?:der|die|das|unsere?)\s+)?)" + kNouns +
                          R"(\s+(?:ist|sind)\s+(?:(?:schon|fast|wieder|jetzt|bald|gleich)\s+)*alle)" + kRequestEnd}),
      // "Einen Babysitter" has an article and no amount.
      .no_things = filter.Add(
          {kSecondCommand, R"((?i)^(?:wir|ihr|sie|wer)\s+sind\b)",
           R"((?i)^wir\s+brauchen\s.*\b(?:keine?[nmr]?|nichts?)\b)",
           R"((?-i:\b[Ee]ine?[nmr]?\s+(?:[a-zäöüß]+\s+)*\p{Lu}[\p{L}-]+\s*(?:$|[,.!]|\s[a-zäöüß])))",
           R"((?i)\s(?:am|an|auf|bei|bis|damit|das|dass|dem|den|der|dich|die|euch|für|gleich|heute|im|in|jetzt|mit|)"
           R"(morgen|nach|ob|oder|ohne|um|uns|vom|von|vor|weil|wenn|wie|zu|zum|zur)\s)",
           R"((?i)\b(?:akku|alles|ferien|freunde|geduld|geld|glück|gäste|handwerker|hilfe|ideen?|internet|kinder|leute|)"
           R"(licht|luft|lust|mama|mehr\s+\pL+|minuten?|oma|opa|papa|pausen?|personal|plan|platz|regen|ruhe|sonne|)"
           R"(strom|stunden?|tage?|termine?|urlaub|wochen?|zeit)\b)"}),
      .shopping = "Einkaufsliste",
  };
}

}  // namespace kesp::lang::de

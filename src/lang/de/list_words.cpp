#include "lang/de/request_pieces.h"
#include "lang/de/requests.h"

namespace kesp::lang::de {
namespace {

using requests::kEnd;
using requests::kQuestionEnd;
using requests::kRequestEnd;

const std::string kAsides = R"((?:(?:bitte|mal|doch|noch|schon|wieder|jetzt)\s+)*)";
const std::string kThing = R"((?:(?:der|die|das|den)\s+)?(?P<t>[^.:;!?]{2,80}?))";
const std::string kOffThe = R"((?:(?:von|auf|aus)\s+(?:der|meiner|unserer)))";

// "Streich die To-do-Liste" is about no list of things.
const std::string kAnyTodos = R"((?i)\b(?:to-?\s?do|aufgaben))";

}  // namespace

requests::ListWords ListWords(requests::Filter& filter) {
  return {
      .refused = filter.Add({kCorrection, kSecondCommand, kAnyTodos,
                             R"((?i)\b(?:nicht|nichts|keine?[mnr]?|nie|vielleicht|wenn|falls|sobald)\b)"}),
      .take_off =
          filter.Add({R"((?i)^(?:streich|lösch|entfern|nimm|hak)e?\s+)" + kAsides + kThing + R"(\s+)" + kAsides +
                      kOffThe + R"(\s+(?P<l>[\p{L}-]*liste)(?:\s+(?:wieder\s+)?(?:runter|raus|weg|ab))?)" +
                      R"((?:\s+bitte)?)" + kRequestEnd}),
      .bought = filter.Add({R"((?i)^(?:(?:der|die|das)\s+)?(?P<t>[\p{L}-]+(?:\s+[\p{L}-]+)?)\s+(?:ist|sind)\s+)"
                            R"((?:(?:schon|jetzt|bereits)\s+)*(?:ein)?gekauft)" +
                            kRequestEnd}),
      .clear = filter.Add(
          {R"((?i)^(?:lösch|leer)e?\s+)" + kAsides + R"((?:die|meine|unsere|alles\s+)" + kOffThe +
               R"()\s+(?:ganze\s+|komplette\s+)?(?P<l>[\p{L}-]+liste)(?:\s+bitte)?)" + kRequestEnd,
           R"((?i)^mache?\s+)" + kAsides + R"((?:die|meine|unsere)\s+(?P<l>[\p{L}-]+liste)\s+leer)" + kRequestEnd}),
      .to_buy = filter.Add({R"((?i)^(?:und\s+)?was\s+(?:müssen\s+wir|muss\s+ich)\s+)"
                            R"((?:(?:heute|morgen|noch|alles|denn|eigentlich|so)\s+)*(?:einkaufen|kaufen|besorgen))" +
                            kQuestionEnd}),
      .shopping = "Einkaufsliste",
  };
}

}  // namespace kesp::lang::de

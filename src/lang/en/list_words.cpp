#include "lang/en/request_pieces.h"
#include "lang/en/requests.h"

namespace kesp::lang::en {
namespace {

using requests::kQuestionEnd;
using requests::kRequestEnd;

const std::string kStart = R"((?i)^(?:(?:can|could)\s+you\s+|please\s+)*)";
const std::string kThing = R"((?:the\s+)?(?P<t>[^.:;!?]{2,80}?))";
const std::string kThe = R"((?:the|my|our)\s+)";
const std::string kName = R"([\p{L}-]+(?:\s+[\p{L}-]+)?\s+list)";
const std::string kPleaseEnd = R"((?:\s+please)?\s*[.!?]?$)";

// "Clear the to-do list" is about no list of things.
const std::string kAnyTodos = R"((?i)\b(?:to-?\s?do|task))";

}  // namespace

requests::ListWords ListWords(requests::Filter& filter) {
  return {
      .refused =
          filter.Add({kCorrection, kSecondCommand, kAnyTodos, R"((?i)\b(?:not|no|don't|never|maybe|if|when|once)\b)"}),
      .take_off = filter.Add({kStart + R"((?:take|remove|delete|cross|strike|tick|check)\s+(?:off\s+)?)" + kThing +
                              R"(\s+(?:off(?:\s+of)?|from)\s+)" + kThe + "(?P<l>" + kName + "|list)" + kPleaseEnd}),
      .bought =
          filter.Add({R"((?i)^(?:the\s+)?(?P<t>[\p{L}-]+(?:\s+[\p{L}-]+)?)\s+(?:is|are|has\s+been|have\s+been)\s+)"
                      R"((?:already\s+)?bought)" +
                      kRequestEnd}),
      .clear = filter.Add({kStart + R"((?:clear|empty|delete|erase)\s+(?:everything\s+(?:on|from|off)\s+)?)" + kThe +
                           R"((?:whole\s+|entire\s+)?(?P<l>)" + kName + ")" + kPleaseEnd}),
      .to_buy = filter.Add({R"((?i)^(?:and\s+)?what\s+(?:else\s+)?do\s+(?:we|i)\s+(?:still\s+)?(?:need|have)\s+to\s+)"
                            R"((?:buy|shop\s+for|get\s+(?:from|at)\s+the\s+(?:store|shop|supermarket))(?:\s+today)?)" +
                            kQuestionEnd}),
      .shopping = "shopping list",
  };
}

}  // namespace kesp::lang::en

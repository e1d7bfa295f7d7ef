/*
 * Builds the patterns that recognise English requests about shopping and other lists: striking a
 * thing, saying it was bought, clearing a list, asking what is on it and saying what has run out.
 * Small regex pieces are glued into whole sentences, which ListWords registers in the caller's
 * filter. The named group t catches the things and l the list.
 */
#include "lang/en/request_pieces.h"
#include "lang/en/requests.h"

namespace kesp::lang::en {
namespace {

using requests::kQuestionEnd;
using requests::kRequestEnd;

// Any run of "can you", "could you" and "please" may come first, or nothing at all. It carries the
// (?i) and the ^, so it belongs at the very front of a pattern.
const std::string kStart = R"((?i)^(?:(?:can|could)\s+you\s+|please\s+)*)";
// Lazy, so it stops at the first "off" or "from" that lets the rest match. "the" stays outside t:
// "the milk" gives "milk".
const std::string kThing = R"((?:the\s+)?(?P<t>[^.:;!?]{2,80}?))";
const std::string kThe = R"((?:the|my|our)\s+)";
// One or two words before "list"; a bare "list" doesn't match, so patterns that accept it add it
// themselves.
const std::string kName = R"([\p{L}-]+(?:\s+[\p{L}-]+)?\s+list)";
const std::string kPleaseEnd = R"((?:\s+please)?\s*[.!?]?$)";

// "Two pints of milk, eggs and bread"
const std::string kNoun = R"([\p{L}\d-]+(?:\s+[\p{L}\d-]+){0,3}?)";
// In "milk, bread and two cans of beans" the first noun is "milk", the comma part repeats for
// "bread", and the part after "and" takes the last four words, the most a noun may have. All of it
// lands in t.
const std::string kNouns = "(?P<t>" + kNoun + R"((?:,\s+)" + kNoun + R"()*(?:,?\s+and\s+)" + kNoun + ")?)";

// "Clear the to-do list" is about no list of things.
const std::string kAnyTodos = R"((?i)\b(?:to-?\s?do|task))";

}  // namespace

// The returned words belong to the filter passed in, so sentences must be read through that same
// filter, as the test does.
requests::ListWords ListWords(requests::Filter& filter) {
  // The clear pattern needs a named list, so "Clear the list" doesn't match, while take_off also
  // accepts a bare "list". "Take everything off the shopping list" fits take_off, and the word
  // lists in everything let it count as clearing. The missing patterns are broad: "We need help"
  // fits them too, which is why no_things lists words that are nothing to buy.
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
      .everything = {"all", "all of it", "all of them", "everything"},
      .pronouns = {"it", "that", "them", "this"},
      .to_buy = filter.Add({R"((?i)^(?:and\s+)?what\s+(?:else\s+)?do\s+(?:we|i)\s+(?:still\s+)?(?:need|have)\s+to\s+)"
                            R"((?:buy|shop\s+for|get\s+(?:from|at)\s+the\s+(?:store|shop|supermarket))(?:\s+today)?)" +
                            kQuestionEnd}),
      .on_list =
          filter.Add({R"((?i)^(?:(?:the|our|my)\s+)?(?P<l>(?:shopping|grocery)\s+list)(?:\s+please)?)" + kRequestEnd,
                      R"((?i)^(?:is|are|do\s+we\s+have|have\s+we\s+got)\s+)" + kThing + R"(\s+(?:already\s+)?on\s+)" +
                          kThe + "(?P<l>" + kName + "|list)" + kQuestionEnd}),
      .missing =
          filter.Add({R"((?i)^we(?:\s+are|'re|’re)\s+(?:(?:all|almost|nearly|running)\s+)*(?:out\s+of|low\s+on)\s+)" +
                          kNouns + kRequestEnd,
                      R"((?i)^we\s+(?:also\s+|still\s+)?need\s+(?:some\s+)?(?:more\s+)?)" + kNouns + kRequestEnd}),
      .no_things = filter.Add(
          {kSecondCommand,
           R"((?i)\b(?:an?|air|break|control|each|energy|everyone|friends|guests|he|help|her|here|him|hours?|)"
           R"(ideas?|internet|it|kids|less|light|luck|minutes?|money|nothing|options?|patience|people|plans?|)"
           R"(power|quiet|rain|rest|set|sleep|space|start|stop|sun|switch|that|the|their|them|there|this|time|to|town|)"
           R"(turn|us|vacation|)"
           R"(weeks?|you|your)\b)"}),
      .shopping = "shopping list",
  };
}

}  // namespace kesp::lang::en

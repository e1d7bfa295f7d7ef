/*
 * Checks the intents that were made of an utterance and removes those that do not fit what was
 * asked. IsBacked judges one intent by its capability; DropUnbacked first drops single intents and
 * then empties the list when none of the rest is backed. The order counts, as the second step
 * judges only what the first has left. Both steps leave a note in the trace, and an emptied list
 * marks the understanding as out of scope.
 */
#include "pipeline/road/backed.h"

#include <algorithm>
#include <string_view>
#include <vector>

#include "base/contains.h"
#include "facts/calculator.h"
#include "pipeline/words/sentence.h"
#include "pipeline/words/slots.h"

namespace kesp::pipeline {
namespace {

bool IsSum(const core::Request& request, const core::Intent& intent) {
  // The whole utterance gets a second chance, so a badly filled slot does no harm as long as the
  // words themselves can be worked out.
  return facts::Eval(words::Said(intent, "expression"), request.language) ||
         facts::Eval(request.text, request.language);
}

bool AsksForTime(const core::Request& request, const core::Intent& intent) {
  constexpr std::string_view kClock[] = {"", "date", "time"};  // the days until Easter are no matter of the clock
  return !Contains(kClock, words::Said(intent, "what")) ||
         std::ranges::any_of(words::Tokens(request.text), words::IsTimeWord, &words::Token::word);
}

}  // namespace

bool IsBacked(const Parts& parts, const core::Request& request, const core::Intent& intent) {
  if (intent.capability == "calc") return IsSum(request, intent);
  if (intent.capability == "query.time") return AsksForTime(request, intent);
  if (intent.capability != "query.device_state") return true;
  const std::optional<core::DeviceValue> devices = parts.DevicesOf(intent, request);
  // Only "not_found" speaks against the intent; any other error, or no value at all, leaves it
  // backed.
  return !devices || devices->error != "not_found";
}

void DropUnbacked(const Parts& parts, const core::Request& request, bool is_question, bool can_answer,
                  core::Understanding& understanding, core::Trace& trace) {
  constexpr std::string_view kCaptures[] = {"idea.create", "note.create", "todo.create"};
  std::vector<core::Intent>& intents = understanding.intents;
  // With nothing to drop, `out_of_scope` stays as it came.
  if (intents.empty()) return;
  const words::Phrases& todo_words = (*parts.LanguageOf(request).words)["verify:todo_query"];
  std::erase_if(intents, [&](const core::Intent& intent) {
    const std::string_view capability = intent.capability;
    const char* finding = nullptr;
    if (is_question && Contains(kCaptures, capability)) finding = "V57:capture of a question dropped";
    if (can_answer && capability == "query.todos" && !todo_words.In(request.text)) {
      finding = "V59:query.todos without a to-do word dropped";
    }
    if (finding != nullptr) trace.checks.emplace_back(finding);
    return finding != nullptr;
  });
  const auto steers = [](const core::Intent& intent) { return intent.capability.starts_with("system."); };
  const auto is_backed = [&](const core::Intent& intent) {
    return !steers(intent) && IsBacked(parts, request, intent);
  };
  // System intents back nothing, but a list of them alone is left as it is: one system intent
  // beside a sum without numbers goes with it. An empty list counts as all system, so `front()`
  // below has an intent to name.
  if (can_answer && std::ranges::none_of(intents, is_backed) && !std::ranges::all_of(intents, steers)) {
    trace.checks.push_back(Format("V25:{} answered instead", intents.front().capability));
    intents.clear();
  }
  understanding.out_of_scope = intents.empty();
}

}  // namespace kesp::pipeline

#include "pipeline/road/another_thing.h"

#include <algorithm>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/contains.h"
#include "base/expression.h"
#include "base/language.h"
#include "pipeline/road/behind.h"
#include "pipeline/road/just_done.h"

namespace kesp::pipeline {
namespace {

// "Butter" of "Und noch Butter", "im Bad" of "Im Bad auch" and of "Im Bad". Empty where nothing goes on.
std::string Besides(std::string_view utterance) {
  static const Expression kForms[] = {
      Expression(R"((?i)^\s*(?:(?:ach|oh|ähm?|ja)[, ]+)*(?:und|and|plus|auch|noch|also|außerdem)[, ]+)"
                 R"((?:(?:dann|auch|noch|bitte|gleich|ja|ähm?|then|also|some)[, ]+)*(?P<what>.+?))"
                 R"((?:[, ]+(?:auch|noch|bitte|too|as\s+well|please))*\s*[.!]*\s*$)"),
      Expression(R"((?i)^\s*(?P<what>.+?)[, ]+(?:auch|too|as\s+well)(?:[, ]+(?:noch|bitte|please))*\s*[.!]*\s*$)"),
      Expression(R"((?i)^\s*(?P<what>(?:im|in\s+der|am|auf\s+der|in\s+the)\s+\S+(?:\s+\S+)?)\s*[.!]*\s*$)")};
  for (const Expression& form : kForms) {
    if (const std::optional<Match> match = form.Find(utterance)) return std::string((*match)["what"]);
  }
  return "";
}

// "Lösch ihn wieder", "Sag ihn ab", "Streich das von der Liste"
bool TakesAway(std::string_view utterance) {
  static const Expression kAway(
      R"((?i)^\s*(?:(?:lösche?|streiche?|entferne?)\s+(?:das|es|ihn|sie|den|die)(?:\s+(?:bitte|wieder|doch))*)"
      R"((?:\s+raus)?|)"
      R"((?:nimm|sage?|streiche?)\s+(?:das|es|ihn|sie|den|die)(?:\s+(?:bitte|wieder|doch))*)"
      R"(\s+(?:ab|raus|runter|weg|von\s+der\s+\pL*liste(?:\s+runter)?)|)"
      R"(vergiss\s+(?:das|es)(?:\s+(?:bitte|wieder|doch))*|)"
      R"((?:cancel|delete|remove|scrap)\s+(?:it|that|them)(?:\s+(?:again|please))*|)"
      R"(take\s+(?:it|that|them)\s+off(?:\s+(?:the\s+)?(?:\pL+\s+)?list)?)\s*[.!]*\s*$)");
  return kAway.In(utterance);
}

// What was not there before.
bool IsNew(const core::Action& action) {
  constexpr std::string_view kMaking[] = {"clock.alarm", "clock.timer", "event.create",    "idea.create",
                                          "list.add",    "note.create", "reminder.create", "todo.create"};
  return Contains(kMaking, action.capability);
}

std::vector<core::Intent> Meant(const Behind& behind) {
  if (TakesAway(behind.request.text) && std::ranges::all_of(behind.done, IsNew)) return {{.capability = kUndo}};
  if (std::vector<core::Intent> meant = OnThatList(behind); !meant.empty()) return meant;
  if (behind.request.text.contains('?')) return {};
  for (auto* const about : {AboutList, AboutDevice, AboutReminder, AboutTodo, AboutClock}) {
    std::vector<core::Intent> meant = about(behind);
    if (meant.empty()) continue;
    const bool speaks_for_itself = !behind.ByRules(behind.request.text).empty();
    return speaks_for_itself ? std::vector<core::Intent>() : meant;
  }
  return {};
}

}  // namespace

bool Behind::is_english() const { return IsEnglish(request.language); }

std::vector<core::Intent> Behind::ByRules(std::string_view text) const {
  core::FastPath::Outcome outcome = language.rules->Match(text, {.reference = request.recorded_at});
  return outcome.understanding ? std::move(outcome.understanding->intents) : std::vector<core::Intent>();
}

std::optional<core::Understanding> AnotherThing(const Road& road, const Context& ctx) {
  const store::Cards::CardPtr last = JustDone(road.parts(), ctx);
  const core::Request& request = *ctx.Get<core::Request>();
  if (last == nullptr) return std::nullopt;
  Behind behind{.road = road,
                .ctx = ctx,
                .request = request,
                .language = road.parts().LanguageOf(request),
                .done = last->actions,
                .command = last->trace->understood->intents.back()};
  std::erase_if(behind.done, [](const core::Action& action) { return action.capability == kUndo; });
  if (behind.done.empty()) return std::nullopt;
  behind.said = Instead(request.text, *behind.language.words);
  behind.instead = !behind.said.empty();
  if (!behind.instead) behind.said = Besides(request.text);

  std::vector<core::Intent> meant = Meant(behind);
  if (meant.empty()) return std::nullopt;
  return core::Understanding{.intents = std::move(meant), .path = core::path::kFastPath};
}

}  // namespace kesp::pipeline

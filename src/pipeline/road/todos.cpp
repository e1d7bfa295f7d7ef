/*
 * Finds the open to-do that an utterance means. NameList corrects the intent when a "list" is
 * really the to-dos. FindTodo then queries the target for the open ones, narrows them with
 * Mentioning, and either sets the full title or asks which one is meant.
 */
#include "pipeline/road/todos.h"

#include <algorithm>
#include <utility>

#include "base/contains.h"
#include "base/text.h"
#include "pipeline/words/choice.h"
#include "pipeline/words/slots.h"

namespace kesp::pipeline {
namespace {

// A title may have a "|" of its own.
std::string_view TitleOf(std::string_view todo) {
  const size_t end = todo.rfind('|');
  if (end == todo.npos) return text::Trim(todo);
  const std::string_view due = todo.substr(end + 1);
  return text::Trim(due.empty() || ParseDay(due) ? todo.substr(0, end) : todo);
}

// Short tokens are dropped, but numbers stay, as "7" may be all that tells two titles apart.
bool SaysNothing(std::string_view token) {
  return words::IsFiller(token) || (text::CountCharacters(token) <= 2 && !text::IsNumber(token));
}

}  // namespace

void NameList(core::Intent& intent, const words::Lexicon& words) {
  constexpr std::string_view kAnyList[] = {"liste", "list"};
  constexpr std::string_view kOfLists[] = {"list.add", "list.remove", "query.list"};
  const bool asks = intent.capability == "query.list";
  if (!Contains(kOfLists, intent.capability)) return;
  if (Contains(kAnyList, text::Lower(words::Said(intent, "list")))) intent.spans.erase("list");
  if (!words["verify:todo_noun"].Is(words::Said(intent, "list"))) return;
  intent.capability = asks ? "query.todos" : "todo.create";
  intent.spans.erase("list");
}

// Each telling word must occur in the title; the due day is not searched. A topic of nothing but
// fillers leaves no tokens, and then all to-dos are kept.
std::vector<std::string> Mentioning(std::vector<std::string> todos, std::string_view topic) {
  std::vector<std::string> tokens = words::AnswerTokens(topic);
  std::erase_if(tokens, SaysNothing);
  std::erase_if(todos, [&](std::string_view todo) {
    const std::vector<std::string> title = words::AnswerTokens(TitleOf(todo));
    return !std::ranges::all_of(tokens, [&](std::string_view token) { return words::Mentions(title, token); });
  });
  return todos;
}

// Without a title, a querier or an answer to the query, the action stays as it was and nothing is
// asked. The same goes when no to-do fits.
std::optional<Reply> FindTodo(Command& command, const capability::Registry& targets) {
  core::Action& action = command.action;
  const std::string said = action.params.Text("title");
  const std::shared_ptr<capability::Target> target = targets.For("query.todos");
  auto* const querier = dynamic_cast<capability::Querier*>(target.get());
  if (said.empty() || querier == nullptr) return std::nullopt;
  Result<std::vector<std::string>> open = querier->Query(command.ctx, {.capability = "query.todos"});
  if (!open) return std::nullopt;

  std::vector<std::string> titles;
  for (const std::string& todo : Mentioning(*std::move(open), said)) {
    std::string title(TitleOf(todo));
    // A title said in full wins over longer ones that contain it: "Brot kaufen" does not ask about
    // "Brot kaufen und schneiden".
    if (text::EqualIgnoringCase(title, said)) {
      titles = {std::move(title)};
      break;
    }
    // Equal titles count once, since a choice between them would tell the user nothing.
    if (!Contains(titles, title)) titles.push_back(std::move(title));
  }
  if (titles.size() == 1) action.params.Set("title", titles.front());
  if (titles.size() < 2) return std::nullopt;

  core::Question question{.slot = "title"};
  for (const std::string& title : titles) question.choices.push_back({.label = title, .value = title});
  action.certainty = core::certainty::kAmbiguous;
  action.reason = Format("{} open to-dos match", titles.size());
  action.params.Set("candidates", json::Array(titles.begin(), titles.end()));
  return Ask(command, std::move(question));
}

}  // namespace kesp::pipeline

/*
 * Keeps actions in memory in the order they arrive and answers queries from them. Execute appends
 * an item and notes its id under the key, so that a repeated key gives the first id again. Query
 * and QueryEvents turn the action into a Question and filter the items with it; events come out
 * sorted by start. DefaultMocks makes one mock for each group and binds it to the capabilities of
 * that group. One mutex guards items and ids together, as they must agree.
 */
#include "capability/mock.h"

#include <algorithm>
#include <initializer_list>
#include <string_view>

#include "base/contains.h"
#include "base/text.h"
#include "capability/stored.h"

namespace kesp::capability {
namespace {

struct Group {
  std::string_view mock;
  std::initializer_list<std::string_view> capabilities;
};
constexpr Group kGroups[] = {
    {"todo", {"todo.create", "todo.complete", "reminder.create", "query.todos"}},
    {"calendar",
     {"event.create", "event.move", "event.cancel", "event.delete", "query.calendar", "query.event_search",
      "query.free_time"}},
    {"messages", {"message.send"}},
    {"notes", {"idea.create", "note.create"}},
    {"lists", {"list.add", "query.list"}},
    {"agent", {"agent.delegate"}},
    {"feedback", {"feedback"}},
};

}  // namespace

Result<std::string> Mock::Execute(const Context&, std::string_view key, const core::Action& action) {
  const std::unique_lock lock(mutex_);
  // The key alone decides: a repeat gets the old id even with another action, and a repeated
  // completion does not look for an open to-do again.
  if (const auto known = ids_.find(key); known != ids_.end()) return known->second;
  // Items are never removed, so the size plus one is a fresh number: after two items comes 3. A
  // completion uses up a number too, though it answers with the id of the to-do.
  const std::string next = Format("{}-{}", name_, items_.size() + 1);
  // When no to-do matches, TRY returns before anything is stored, so the same key can still
  // succeed later.
  const std::string id = TRY(action.capability == "todo.complete" ? Complete(action) : next);
  items_.emplace_back(id, std::string(key), action);
  ids_.emplace(key, id);
  return id;
}

// Of several to-dos with one title the oldest.
Result<std::string> Mock::Complete(const core::Action& action) {
  std::vector<std::string> titles;
  std::vector<Item*> todos;
  for (Item& item : items_) {
    std::string title = text::Lower(AnswerLine(item.action.capability, item.action.params));
    // With two open to-dos "Milch" the second is skipped here, so FindTitle sees one match and not
    // two. Once the first is done, the next completion reaches the second.
    if (item.done || item.action.capability != "todo.create" || Contains(titles, title)) continue;
    titles.push_back(std::move(title));
    // Grows in step with `titles`, so a place in one is a place in the other. The pointers hold
    // because `items_` does not grow before Complete returns.
    todos.push_back(&item);
  }
  const size_t place = TRY(Wrap(name_, FindTitle(titles, action.params.Text("title"), "to-do")));
  todos[place]->done = true;
  return todos[place]->id;
}

std::vector<Trait> Mock::Traits() const {
  return {"assignable", "due", "reminder", "recurrence", "duration", "attendees", "body", "complete", "query"};
}

Result<std::vector<std::string>> Mock::Query(const Context&, const core::Action& action) {
  const Question question(action);
  std::vector<std::string> lines;
  const std::unique_lock lock(mutex_);
  for (const auto& [id, key, stored, done] : items_) {
    if (done || !question.IsAnsweredBy(stored.capability, stored.params.Text("person"))) continue;
    if (question.IsAbout(stored.params)) lines.push_back(AnswerLine(stored.capability, stored.params));
  }
  return lines;
}

Result<std::vector<core::Event>> Mock::QueryEvents(const Context&, const core::Action& action) {
  const Question question(action);
  std::vector<core::Event> events;
  const std::unique_lock lock(mutex_);
  for (const Item& item : items_) {
    const core::Params& stored = item.action.params;
    if (question.IsAnsweredBy(item.action.capability, "") && question.IsAbout(stored)) {
      events.push_back(question.EventOf(stored));
    }
  }
  // Stable, so events with the same start stay in the order of arrival.
  std::ranges::stable_sort(events, {}, &core::Event::start);
  return events;
}

std::vector<Mock::Item> Mock::Items() const {
  const std::unique_lock lock(mutex_);
  return items_;
}

Mocks DefaultMocks(Registry& registry) {
  Mocks mocks;
  for (const Group& group : kGroups) {
    const auto mock = std::make_shared<Mock>(std::string(group.mock));
    for (const std::string_view capability : group.capabilities) registry.Bind(std::string(capability), mock);
    mocks.emplace(group.mock, mock);
  }
  return mocks;
}

}  // namespace kesp::capability

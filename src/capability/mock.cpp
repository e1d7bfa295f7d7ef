#include "capability/mock.h"

#include <initializer_list>
#include <string_view>

#include "base/text.h"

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
  if (const auto known = ids_.find(key); known != ids_.end()) return known->second;
  const Item& item = items_.emplace_back(Format("{}-{}", name_, items_.size() + 1), std::string(key), action);
  ids_.emplace(key, item.id);
  return item.id;
}

std::vector<Trait> Mock::Traits() const {
  return {"assignable", "due", "reminder", "recurrence", "duration", "attendees", "body", "complete", "query"};
}

Result<std::vector<std::string>> Mock::Query(const Context&, const core::Action& action) {
  const Question question(action);
  std::vector<std::string> lines;
  const std::unique_lock lock(mutex_);
  for (const auto& [id, key, stored] : items_) {
    if (question.IsAnsweredBy(stored.capability, stored.params.Text("person"))) {
      lines.push_back(AnswerLine(stored.capability, stored.params));
    }
  }
  return lines;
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

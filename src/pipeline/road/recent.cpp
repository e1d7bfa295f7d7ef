#include "pipeline/road/recent.h"

#include "base/text.h"

namespace kesp::pipeline {
namespace {

constexpr size_t kMostActions = 5;

std::vector<store::LogEntry> Within(const Parts& parts, const core::Request& request, Duration window) {
  return parts.cards.Recent(request.speaker, request.device, request.recorded_at - window);
}

}  // namespace

std::vector<std::string> RecentPeople(const Parts& parts, const core::Request& request) {
  std::vector<std::string> people;
  for (const store::LogEntry& entry : Within(parts, request, parts.windows.pronoun)) {
    std::string person = entry.action.params.Text("person");
    if (!person.empty() && person != request.speaker) people.push_back(std::move(person));
  }
  return people;
}

std::vector<std::string> RecentActions(const Parts& parts, const core::Request& request) {
  std::vector<std::string> actions;
  for (const store::LogEntry& entry : Within(parts, request, parts.windows.recent)) {
    if (actions.size() == kMostActions) break;
    actions.push_back(text::OneLine(entry.action.capability + " " + entry.action.params.Text("title")));
  }
  return actions;
}

}  // namespace kesp::pipeline

#include "pipeline/road/recent.h"

#include <utility>

#include "base/text.h"

namespace kesp::pipeline {
namespace {

constexpr size_t kMostActions = 5;
constexpr size_t kMostEntries = 50;  // among which somebody is sought whom a pronoun means
constexpr int64_t kMostCards = 200;  // of all devices

std::vector<store::LogPtr> Within(const Parts& parts, const core::Request& request, Duration window) {
  return parts.cards.Recent(request.speaker, request.device, request.recorded_at - window, kMostEntries);
}

}  // namespace

std::vector<std::string> RecentPeople(const Parts& parts, const core::Request& request, const core::Session& session) {
  std::vector<std::string> people;
  const core::Writer* writer = session.writer.get();
  if (writer != nullptr && writer->at < request.recorded_at - parts.windows.pronoun) writer = nullptr;
  for (const store::LogPtr& entry : Within(parts, request, parts.windows.pronoun)) {
    std::string person = entry->action.params.Text("person");
    if (person.empty() || person == request.speaker) continue;
    if (writer != nullptr && writer->at > entry->at) people.push_back(std::exchange(writer, nullptr)->person);
    people.push_back(std::move(person));
  }
  if (writer != nullptr) people.push_back(writer->person);
  return people;
}

std::vector<std::string> RecentActions(const Parts& parts, const core::Request& request) {
  std::vector<std::string> actions;
  for (const store::LogPtr& entry : Within(parts, request, parts.windows.recent)) {
    if (actions.size() == kMostActions) break;
    actions.push_back(text::OneLine(entry->action.capability + " " + entry->action.params.Text("title")));
  }
  return actions;
}

std::vector<store::Cards::CardPtr> RecentCards(const Parts& parts, const core::Request& request, const Time& since) {
  std::vector<store::Cards::CardPtr> cards = parts.cards.RecentCards(kMostCards);
  std::erase_if(cards, [&](const store::Cards::CardPtr& card) {
    const bool is_own = request.speaker.empty() ? card->device == request.device : card->speaker == request.speaker;
    return !is_own || card->recorded_at < since;
  });
  return cards;
}

}  // namespace kesp::pipeline

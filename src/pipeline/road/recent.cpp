/*
 * Looks back through the action log and the stored cards for what concerns the speaker of a
 * request. People are gathered from the message last heard, the session's last card and the log,
 * then sorted by time and cut off at the pronoun window. Actions come from the log alone, and
 * cards are filtered from the latest of all devices.
 */
#include "pipeline/road/recent.h"

#include <algorithm>
#include <functional>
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

// The id of whom the action was about, or the name of somebody whom nobody knows; empty for neither.
std::string Named(const core::Action& action) {
  // The order is a preference: the first parameter with a text wins, so an id in "person" goes
  // before a mere name.
  constexpr const char* kParams[] = {"person", "person_name", "from_name", "spoken"};
  for (const char* const param : kParams) {
    if (std::string named = action.params.Text(param); !named.empty()) return named;
  }
  return "";
}

}  // namespace

std::vector<std::string> RecentPeople(const Parts& parts, const core::Request& request, const core::Session& session) {
  std::vector<std::pair<Time, std::string>> spoken_of;
  if (session.writer != nullptr) spoken_of.emplace_back(session.writer->at, session.writer->person);
  const auto add = [&](const Time& at, const core::Action& action) {
    std::string person = Named(action);
    // Speakers who name themselves are left out, as a pronoun would hardly mean them.
    if (!person.empty() && person != request.speaker) spoken_of.emplace_back(at, std::move(person));
  };
  const store::Cards::CardPtr last = session.last_card.empty() ? nullptr : parts.cards.Card(session.last_card);
  // The session's last card may belong to somebody else, whose people must not leak in.
  if (last != nullptr && last->speaker == request.speaker) {
    for (const core::Action& action : last->actions) add(last->recorded_at, action);
  }
  for (const store::LogPtr& entry : Within(parts, request, parts.windows.pronoun)) add(entry->at, entry->action);

  // Stable, so at equal times the writer stays before the last card, and that before the log.
  std::ranges::stable_sort(spoken_of, std::greater(), &std::pair<Time, std::string>::first);
  std::vector<std::string> people;
  for (auto& [at, person] : spoken_of) {
    if (at >= request.recorded_at - parts.windows.pronoun) people.push_back(std::move(person));
  }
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
  // The limit applies before this filter, so a busy house may leave fewer own cards than there
  // are.
  std::erase_if(cards, [&](const store::Cards::CardPtr& card) {
    const bool is_own = request.speaker.empty() ? card->device == request.device : card->speaker == request.speaker;
    return !is_own || card->recorded_at < since;
  });
  return cards;
}

}  // namespace kesp::pipeline

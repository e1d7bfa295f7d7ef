/*
 * Finds out which messages a selection means. Select filters the endpoints of the book, has
 * SelectIn look into each fitting chat, several at a time, and then sorts and trims the picks.
 * SelectIn fetches the latest messages of one chat and keeps the places of those that pass every
 * condition, while ScopeOf settles the scope for both. The picks point into the book, so the book
 * must live as long as they are used.
 */
#include "messaging/select.h"

#include <algorithm>
#include <functional>
#include <optional>
#include <string_view>
#include <utility>

#include "base/contains.h"
#include "base/each_of.h"

namespace kesp::messaging {
namespace {

constexpr Duration kPatience = std::chrono::seconds(5);  // with networks that hang; what is known comes at once
constexpr size_t kAtOnce = 8;                            // chats, so that one that hangs hides no others
constexpr Duration kRecent = std::chrono::hours(24);

constexpr std::string_view kScopes[] = {"all", "latest", "recent", "unread"};

std::string_view ScopeOf(const Selection& selection) {
  if (!selection.message.empty()) return "all";
  // An unknown scope counts as "new" and gives no error.
  return Contains(kScopes, selection.scope) ? selection.scope : std::string_view("new");
}

bool HasUnreadOnly(const Endpoint& endpoint, const Selection& selection) {
  const std::string_view scope = ScopeOf(selection);
  // With such access even the scope "all", or a message named by its id, gives unread ones alone.
  return endpoint.access == "unread" || scope == "new" || scope == "unread";
}

bool Fits(const Endpoint& endpoint, const Selection& selection) {
  if (!selection.chat.empty() && selection.chat != endpoint.chat) return false;
  // Somebody may have written in any group.
  if (!selection.name.empty() && !endpoint.group) return false;
  // A group passes for any person; SelectIn then looks at who wrote each message.
  if (!selection.person.empty() && selection.person != endpoint.person && !endpoint.group) return false;
  return selection.way.Fits(endpoint);
}

Time TimeOf(const Pick& pick) {
  // An encrypted chat has nothing chosen, so the time of its endpoint has to do.
  return pick.chosen.empty() ? pick.endpoint->last_at : pick.messages[pick.chosen.back()].at;
}

size_t MostChats(const Selection& selection) {
  const std::string_view scope = ScopeOf(selection);
  // The latest of a person or name stands in one chat; without either, each chat gives its own
  // latest.
  if (scope == "latest" && !(selection.person.empty() && selection.name.empty())) return 1;
  return scope == "recent" ? 2 : SIZE_MAX;
}

}  // namespace

Result<std::vector<Pick>> Selector::Select(const Context& ctx, const Book& book, const Selection& selection) const {
  const Context patient = ctx.Within(kPatience);
  std::vector<const Endpoint*> fitting;
  for (const Endpoint& endpoint : book.endpoints()) {
    if (Fits(endpoint, selection)) fitting.push_back(&endpoint);
  }
  std::vector<Pick> picks;
  std::optional<Error> failure;
  for (Result<Pick>&pick : EachOf<Pick>(patient, fitting.size(), kAtOnce, [&](const Context& life, size_t place) {
         return SelectIn(life, book, *fitting[place], selection);
       })) {
    if (!pick) {
      failure = std::move(pick).error();
    } else if (!pick->chosen.empty() || pick->hidden > 0) {
      picks.push_back(*std::move(pick));
    }
  }
  // Asks ctx and not patient: chats that ran out of the five seconds are merely left out, but a
  // request that is itself over gets an error and no partial answer.
  TRY(ctx.Alive());
  if (picks.empty() && failure) return Failed("unavailable", failure->text());

  std::ranges::stable_sort(picks, std::greater(), TimeOf);
  picks.erase(picks.begin() + static_cast<ptrdiff_t>(std::min(picks.size(), MostChats(selection))), picks.end());
  return picks;
}

Result<Pick> Selector::SelectIn(const Context& ctx, const Book& book, const Endpoint& endpoint,
                                const Selection& selection) const {
  Pick pick{.endpoint = &endpoint};
  const std::string_view scope = ScopeOf(selection);
  if (endpoint.encrypted) {
    // Nobody can tell who wrote what, or which message is which.
    const bool is_meant = selection.message.empty() && selection.name.empty() &&
                          (selection.person.empty() || selection.person == endpoint.person);
    // Only the scope "new" is silent about what was announced before; the others tell the number
    // again.
    if (is_meant && !(scope == "new" && hearing_.IsAnnounced(endpoint))) pick.hidden = endpoint.unread;
    return pick;
  }
  const bool unread_only = HasUnreadOnly(endpoint, selection);
  // Saves a request: where only unread messages count and there are none, the empty list chooses
  // nothing anyway.
  if (endpoint.unread > 0 || !unread_only) {
    std::vector<Message> latest = TRY(provider_.Messages(ctx, endpoint.chat, kMessages));
    pick.messages = std::move(latest);
  }
  const std::vector<bool> heard = hearing_.Of(endpoint.chat, pick.messages);
  for (size_t i = 0; i < pick.messages.size(); ++i) {
    const Message& message = pick.messages[i];
    if (message.own || message.forgotten || (unread_only && !message.unread)) continue;
    if (!selection.message.empty() && message.id != selection.message) continue;
    if (scope == "new" && heard[i]) continue;
    if (!selection.person.empty() && !book.IsFrom(selection.person, endpoint, message)) continue;
    if (!selection.name.empty() && !book.IsShownAs(selection.name, endpoint, message)) continue;
    pick.chosen.push_back(i);
  }
  if (pick.chosen.empty()) return pick;
  const size_t last = pick.chosen.back();
  if (scope == "latest") pick.chosen = {last};
  if (scope == "recent") {  // whatever the user has answered since
    // With the last one at 35 h, one at 12 h stays (23 h apart) and one at 10 h goes (25 h).
    std::erase_if(pick.chosen, [&](size_t i) { return pick.messages[last].at - pick.messages[i].at > kRecent; });
  }
  return pick;
}

}  // namespace kesp::messaging

/*
 * Decides which messages count as read out, from keys kept for each chat and, for the time before
 * the start, from the stored cursor. Of seeds a chat's keys from that cursor once. Count sets
 * aside messages that are merely counted, and Add takes them over when the read-out begins as
 * foretold.
 */
#include "messaging/hearing.h"

#include <algorithm>
#include <iterator>
#include <optional>
#include <utility>

namespace kesp::messaging {
namespace {

// "$1 unreadable" and "$1" are different keys, so a message is new again once decrypted.
std::string KeyOf(const Message& message) {
  return message.undecryptable.empty() ? message.id : message.id + " unreadable";
}

}  // namespace

std::vector<bool> Hearing::Of(const std::string& chat, const std::vector<Message>& messages) {
  const std::scoped_lock lock(mutex_);
  Chat& known = chats_[chat];
  // Set even for an empty list: messages turning up later are then not measured against the
  // cursor.
  const bool is_first = !std::exchange(known.was_asked_for, true);
  if (const std::optional<Cursor> cursor = is_first ? state_.ReadOut(chat) : std::nullopt) {
    for (const Message& message : messages) {
      const bool was_heard = message.at <= cursor->at || message.id == cursor->message;
      if (was_heard) known.heard.insert(KeyOf(message));
    }
  }
  std::vector<bool> were(messages.size());
  if (known.heard.empty()) return were;
  for (size_t i = 0; i < messages.size(); ++i) were[i] = known.heard.contains(KeyOf(messages[i]));
  return were;
}

bool Hearing::IsAnnounced(const Endpoint& endpoint) const {
  const std::scoped_lock lock(mutex_);
  const auto known = chats_.find(endpoint.chat);
  if (known != chats_.end() && endpoint.last_at <= known->second.announced) return true;
  const std::optional<Cursor> cursor = state_.ReadOut(endpoint.chat);
  return cursor && endpoint.last_at <= cursor->at;
}

void Hearing::Count(const std::string& chat, const Message& first, const std::vector<Message>& counted) {
  const std::scoped_lock lock(mutex_);
  Chat& known = chats_[chat];
  known.first = KeyOf(first);
  known.counted.clear();
  std::ranges::transform(counted, std::back_inserter(known.counted), KeyOf);
}

void Hearing::Add(const Group& group) {
  const std::scoped_lock lock(mutex_);
  Chat& known = chats_[group.endpoint.chat];
  // The maximum keeps an older group from setting the time back.
  if (group.hidden > 0) known.announced = std::max(known.announced, group.endpoint.last_at);
  for (const Item& item : group.items) known.heard.insert(KeyOf(item.message));
  // A group beginning elsewhere leaves the counted ones unheard.
  if (!group.items.empty() && KeyOf(group.items[0].message) == known.first) {
    known.heard.insert(known.counted.begin(), known.counted.end());
  }
}

}  // namespace kesp::messaging

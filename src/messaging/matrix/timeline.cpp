/*
 * Holds the latest events of one room in order and works out which messages the user has not read.
 * Add gives each message an entry; reactions, edits, redactions and state stay as items without
 * one, since their ids still tell what is known and how far the user has read. Later edits,
 * redactions and keys change entries in place. What is unread is worked out afresh on each request
 * from items, receipts and the homeserver's count. After Skip, WantsHistory tells whether Complete
 * should get the room's history.
 */
#include "messaging/matrix/timeline.h"

#include <algorithm>
#include <chrono>
#include <iterator>
#include <optional>
#include <utility>

namespace kesp::messaging::matrix {
namespace {

constexpr ptrdiff_t kMostMessages = 50;
// May not be less than kMostMessages, or Shorten could find no item to erase.
constexpr size_t kMostItems = 200;
constexpr Duration kApart = std::chrono::minutes(1);  // that another clock may be ahead

constexpr std::string_view kSealed = "m.room.encrypted";
// In the order of receipts_, as TakeReceipts uses one index for both.
constexpr std::string_view kReceipts[] = {"m.read", "m.read.private"};

// Whether something that happened is a message.
constexpr auto kIsMessage = [](const auto& item) { return item.entry != nullptr; };

}  // namespace

void Timeline::Add(const Event& event, Author author, const Time& now) {
  // A known event leaves has_gap_ set, so the gap is noted at the next new one.
  if (event.id.empty() || Knows(event.id)) return;
  // A new name or picture of the user's is told to all rooms at once, whether or not they have looked there.
  const bool is_user = author.is_user && !event.state_key;
  std::unique_ptr<Entry> entry = Take(event, author, now);
  items_.push_back(
      {.id = event.id, .is_user = is_user, .follows_gap = std::exchange(has_gap_, false), .entry = std::move(entry)});
  Shorten();
}

// Gives the message that an event brings. Others may change earlier ones.
std::unique_ptr<Timeline::Entry> Timeline::Take(const Event& event, Author author, const Time& now) {
  if (event.type == "m.room.redaction" && !event.opened) {  // the homeserver has checked who may do that
    // Newer room versions name the event in the content, older ones beside it. Only the entry
    // goes: the item stays, so the event is still known.
    const std::string& inside = event.content["redacts"].TextOrEmpty();
    if (Item* const item = Find(inside.empty() ? event.redacts : inside)) item->entry = nullptr;
    return nullptr;
  }
  if (event.state_key || !author.is_heard || IsTakenBack(event)) return nullptr;
  if (const std::optional<Edit> edit = ReadEdit(event)) {
    Change(event, *edit);
    return nullptr;
  }
  const Time sent = TimeOf(event);
  // A clock that runs ahead must not push last_at_ into the future, as it never goes back. At
  // 12:00:00, a message sent at 12:00:40 keeps its time, but one sent at 12:05:00 gets 12:00:00.
  const Time at = sent > now + kApart ? now : sent;
  std::unique_ptr<Entry> entry = Read(event);
  if (entry || event.type == kSealed) last_at_ = std::max(last_at_, at);  // nobody may have looked inside
  if (!entry) return nullptr;
  entry->message.own = author.is_user;
  entry->message.at = at;
  return entry;
}

bool Timeline::WantsHistory() const {
  // Finds the latest gap. If anything from there on is read, all before it is read too, and
  // history would add nothing unread. Otherwise the counts decide: with 5 at the homeserver and 3
  // here, history is wanted.
  const auto gap = std::ranges::find(items_.rbegin(), items_.rend(), true, &Item::follows_gap);
  if (gap == items_.rend()) return false;
  if (std::ranges::none_of(items_, kIsMessage)) return true;
  const auto is_read = [this](const Item& item) { return IsReadUpTo(item); };
  return std::none_of(items_.rbegin(), std::next(gap), is_read) && homeservers_count_ > CountUnread();
}

void Timeline::Complete(Timeline history) {
  const auto is_there = [&history](const Item& item) { return history.Knows(item.id); };
  // No item before this place is in the history, so the index still holds after the erasure. With
  // a, c, d here and b, c in the history, the place is 1, a and d remain, and the result is a, b,
  // c, d.
  const ptrdiff_t place = std::ranges::find_if(items_, is_there) - items_.begin();
  std::erase_if(items_, is_there);
  items_.insert(items_.begin() + place, std::move_iterator(history.items_.begin()),
                std::move_iterator(history.items_.end()));
  for (Item& item : items_) item.follows_gap = false;
  last_at_ = std::max(last_at_, history.last_at_);
  Shorten();
}

std::vector<const Event*> Timeline::Waiting(const std::set<std::string, std::less<>>& sessions) const {
  // The pointers lead into the entries, so they end when an entry is resolved, forgotten or
  // dropped.
  std::vector<const Event*> waiting;
  for (const Item& item : items_) {
    const Event* const event = item.entry ? item.entry->event.get() : nullptr;
    if (event != nullptr && sessions.contains(event->session)) waiting.push_back(event);
  }
  return waiting;
}

void Timeline::Resolve(const Event& event) {
  Item* const item = Find(event.id);
  if (item == nullptr || item->entry->event == nullptr) return;
  std::unique_ptr<Entry> read = Read(event);
  if (read) return Replace(*item->entry, std::move(*read));
  // What was inside is no message after all, so it may no longer count as unread.
  item->entry = nullptr;
  if (const std::optional<Edit> edit = ReadEdit(event)) Change(event, *edit);
}

void Timeline::TakeReceipts(const json::Value& content, std::string_view user) {
  for (const auto& [event, kinds] : content.ObjectOrEmpty()) {
    for (size_t i = 0; i < receipts_.size(); ++i) {
      const json::Value& receipt = kinds[kReceipts[i]][user];
      const int64_t* const at = receipt["ts"].Int();
      const std::string& thread = receipt["thread_id"].TextOrEmpty();
      const bool is_of_all = thread.empty() || thread == "main";
      // A receipt for a single thread says nothing about the rest of the room. An older one does
      // not move the mark back.
      if (is_of_all && at != nullptr && *at >= receipts_.at(i).at) receipts_.at(i) = {.event = event, .at = *at};
    }
  }
}

void Timeline::ForgetRead() {
  const std::vector<bool> unread = Unread();
  for (size_t i = 0; i < items_.size(); ++i) {
    if (unread[i] || !items_[i].entry || items_[i].entry->message.forgotten) continue;
    Entry& entry = *items_[i].entry;
    Message& message = entry.message;
    // Text, keys and the waiting event go, so a later key no longer opens the message. Sender,
    // time and sealed stay, as Change and Unread need them.
    entry = {.message = {.id = std::move(message.id),
                         .sender = std::move(message.sender),
                         .own = message.own,
                         .at = message.at,
                         .kind = std::move(message.kind),
                         .thread = std::move(message.thread),
                         .forgotten = true,
                         .undecryptable = std::move(message.undecryptable)},
             .sealed = entry.sealed};
  }
}

std::vector<Message> Timeline::Messages() const {
  const std::vector<bool> unread = Unread();
  std::vector<Message> messages;
  for (size_t i = 0; i < items_.size(); ++i) {
    if (items_[i].entry) messages.emplace_back(items_[i].entry->message).unread = unread[i];
  }
  return messages;
}

int64_t Timeline::CountUnread() const { return std::ranges::count(Unread(), true); }

json::Value Timeline::KeysOf(std::string_view message) const {
  const auto item = std::ranges::find(items_, message, &Item::id);
  return item == items_.end() || !item->entry ? json::Value() : item->entry->keys;
}

std::unique_ptr<Timeline::Entry> Timeline::Read(const Event& event) {
  std::optional<Message> message = ReadMessage(event);
  const bool is_closed = event.type == kSealed && !event.unreadable.empty();
  if (is_closed) {
    message = {.id = event.id, .sender = event.sender, .kind = "undecryptable", .undecryptable = event.unreadable};
  }
  if (!message) return nullptr;
  // The event is kept only if it names a session, by which Waiting finds it.
  return std::make_unique<Entry>(
      Entry{.message = *std::move(message),
            .keys = KeysOfAttachment(event.content),
            .sealed = event.opened || event.type == kSealed,
            .event = is_closed && !event.session.empty() ? std::make_unique<const Event>(event) : nullptr});
}

// When a message came, and from whom, stays.
void Timeline::Replace(Entry& entry, Entry read) {
  read.message.own = entry.message.own;
  read.message.at = entry.message.at;
  entry = std::move(read);
}

// Everybody changes their own messages alone, and nobody encrypted ones in the clear.
void Timeline::Change(const Event& event, const Edit& edit) {
  const Item* const item = Find(edit.message);
  if (item == nullptr) return;
  Entry& entry = *item->entry;
  if (entry.message.sender != event.sender || (entry.sealed && !event.opened)) return;
  // Read takes the new content for the original message, under its id. The result has sealed from
  // the edit: once an encrypted edit has changed a clear message, clear edits no longer do.
  const std::unique_ptr<Entry> read = Read({.type = "m.room.message",
                                            .sender = event.sender,
                                            .id = edit.message,
                                            .content = edit.content,
                                            .opened = event.opened});
  if (!read) return;
  read->message.thread = entry.message.thread;
  read->message.reply_to = entry.message.reply_to;
  read->message.edited = true;
  Replace(entry, std::move(*read));
}

void Timeline::Shorten() {
  // With 51 messages, the oldest loses its entry but stays as an item. With 201 items, at least
  // 151 hold no message, and the oldest of these is erased.
  for (ptrdiff_t count = std::ranges::count_if(items_, kIsMessage); count > kMostMessages; --count) {
    std::ranges::find_if(items_, kIsMessage)->entry = nullptr;
  }
  while (items_.size() > kMostItems) items_.erase(std::ranges::find_if_not(items_, kIsMessage));
}

bool Timeline::Knows(std::string_view id) const { return std::ranges::find(items_, id, &Item::id) != items_.end(); }

// Null for none.
Timeline::Item* Timeline::Find(std::string_view message) {
  const auto item = std::ranges::find(items_, message, &Item::id);
  return item == items_.end() || !item->entry ? nullptr : &*item;
}

bool Timeline::IsReadUpTo(const Item& item) const {
  // Add lets in no empty id, so a mark that is not set yet matches no item.
  return item.is_user || item.id == read_ || std::ranges::count(receipts_, item.id, &Receipt::event) > 0;
}

bool Timeline::KnowsWhatIsRead() const {
  return std::ranges::any_of(items_, [this](const Item& item) { return IsReadUpTo(item); });
}

// The user has read up to what they did last or marked as read. Where that is not among what is known, the time tells,
// or else how many the homeserver counts.
std::vector<bool> Timeline::Unread() const {
  const Receipt& receipt = std::ranges::max(receipts_, {}, &Receipt::at);
  const bool has_time = receipt.at > 0 && !Knows(receipt.event);
  const Time read_at = has_time ? Time(0) + Times(std::chrono::milliseconds(1), receipt.at) : Time();
  // Without any sign of reading, the homeserver's count is the limit: if it is 2 and five messages
  // are known, only the newest two are unread. Items without a message do not use it up, as most
  // is tested last.
  int64_t most = has_time || KnowsWhatIsRead() ? std::ssize(items_) : homeservers_count_;

  std::vector<bool> unread(items_.size());
  for (size_t i = items_.size(); i-- > 0 && !IsReadUpTo(items_[i]);) {
    const Entry* const entry = items_[i].entry.get();
    unread[i] = entry != nullptr && entry->message.at > read_at && most-- > 0;
  }
  return unread;
}

}  // namespace kesp::messaging::matrix

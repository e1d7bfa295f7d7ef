/*
 * Plays chat networks from a list of chats in memory. The constructor and Receive pass messages
 * through Store, which fills in what is missing, keeps a chat ordered by time and recounts its
 * unread messages. One mutex guards the chats and what was sent, another the function that Watch
 * sets, and Receive does not hold both at once.
 */
#include "messaging/memory.h"

#include <algorithm>
#include <chrono>
#include <iterator>
#include <utility>

#include "base/file.h"
#include "base/json_fields.h"
#include "base/text.h"

namespace kesp::messaging {
namespace {

struct Fixture {
  std::vector<FixtureChat> chats;
};
JSON_FIELDS(Fixture, Field("chats", &Fixture::chats))

void CountUnread(FixtureChat& chat) {
  if (chat.messages.empty()) return;  // the file says how many there are
  // The user's own messages do not count, even if the file marks them unread.
  chat.chat.unread = std::ranges::count_if(
      chat.messages, [](const FixtureMessage& entry) { return entry.message.unread && !entry.message.own; });
}

}  // namespace

JSON_FIELDS(FixtureMessage,
            Inline(&FixtureMessage::message),
            Field("seconds", &FixtureMessage::seconds, kOmitEmpty))

JSON_FIELDS(FixtureChat,
            Inline(&FixtureChat::chat),
            Field("messages", &FixtureChat::messages, kOmitEmpty),
            Field("send_fail", &FixtureChat::send_fail, kOmitEmpty))

Result<std::shared_ptr<Memory>> Memory::Load(const std::string& path, Now now) {
  const std::string text = TRY(file::Read(path));
  Fixture fixture = TRY(Wrap("messaging fixture " + path, json::Read<Fixture>(text)));
  return std::make_shared<Memory>(std::move(fixture.chats), std::move(now));
}

Memory::Memory(std::vector<FixtureChat> chats, Now now) : now_(std::move(now)), chats_(std::move(chats)) {
  // Messages are taken out and stored again one by one, so the file may list them in any order. No
  // lock is needed, as nobody else has the object yet.
  for (FixtureChat& chat : chats_) {
    for (FixtureMessage& message : std::exchange(chat.messages, {})) Store(chat, std::move(message));
  }
}

void Memory::Receive(FixtureMessage message) {
  {
    // Released before the function runs, which may ask for chats or messages and so take this
    // mutex.
    const std::unique_lock lock(mutex_);
    if (FixtureChat* const chat = Find(message.message.chat)) Store(*chat, std::move(message));
  }
  // Held during the call, so once Watch returns, the former function no longer runs. The function
  // must not call Receive or Watch itself, as one thread cannot take this mutex twice.
  const std::unique_lock lock(watch_mutex_);
  if (changed_) changed_();
}

std::vector<Outgoing> Memory::Sent() const {
  const std::unique_lock lock(mutex_);
  return sent_;
}

Result<std::vector<Chat>> Memory::Chats(const Context&) {
  const std::unique_lock lock(mutex_);
  std::vector<Chat> chats;
  std::ranges::transform(chats_, std::back_inserter(chats), &FixtureChat::chat);
  return chats;
}

Result<std::vector<Message>> Memory::Messages(const Context&, const std::string& chat, size_t limit) {
  const std::unique_lock lock(mutex_);
  std::vector<Message> messages;
  const FixtureChat* const found = Find(chat);
  // An unknown chat gives an empty list here, while Send fails for it.
  if (found == nullptr) return messages;
  const size_t count = std::min(limit, found->messages.size());
  messages.reserve(count);
  // The latest ones, still oldest first: with a limit of 2 and five messages, the fourth and the
  // fifth.
  const auto start = found->messages.end() - static_cast<ptrdiff_t>(count);
  std::transform(start, found->messages.end(), std::back_inserter(messages),
                 [](const FixtureMessage& entry) { return entry.message; });
  return messages;
}

Result<std::string> Memory::Media(const Context&, const Message& message) {
  if (message.media.empty()) return Failed("not_found", "no media");
  return "media:" + message.media;
}

Result<std::string> Memory::Send(const Context&, const Outgoing& outgoing) {
  const std::unique_lock lock(mutex_);
  // A repeated key gives the first id back and sends nothing again. Failures are not recorded, so
  // the same key may be tried again after one.
  if (const auto known = ids_.find(outgoing.key); known != ids_.end()) return known->second;
  FixtureChat* const chat = Find(outgoing.chat);
  if (chat == nullptr) return Failed("not_found", "no chat " + outgoing.chat);
  if (chat->chat.encrypted && !chat->chat.e2ee) return Failed("encrypted", "encrypted chat");
  if (!chat->send_fail.empty()) return Failed(chat->send_fail, "fixture failure");

  sent_.push_back(outgoing);
  // sent_ only grows, so its size makes each id unique: a text and then a reaction get $sent1 and
  // $react2.
  const std::string id = Format("${}{}", outgoing.emoji.empty() ? "sent" : "react", sent_.size());
  ids_.emplace(outgoing.key, id);
  if (outgoing.emoji.empty()) {
    chat->messages.push_back({.message = {.id = id,
                                          .chat = outgoing.chat,
                                          .own = true,
                                          .at = now_(),
                                          .kind = "text",
                                          .text = outgoing.text,
                                          .thread = outgoing.thread,
                                          .reply_to = outgoing.reply_to}});
  }
  return id;
}

Result<> Memory::MarkRead(const Context&, const std::string& chat, const std::string& message) {
  const std::unique_lock lock(mutex_);
  FixtureChat* const found = Find(chat);
  if (found == nullptr) return {};
  for (FixtureMessage& entry : found->messages) {
    entry.message.unread = false;
    // All messages up to this one become read. If the id is not found, the loop runs to the end
    // and marks the whole chat.
    if (entry.message.id == message) break;
  }
  CountUnread(*found);
  return {};
}

void Memory::Watch(std::function<void()> changed) {
  const std::unique_lock lock(watch_mutex_);
  changed_ = std::move(changed);
}

FixtureChat* Memory::Find(const std::string& chat) {
  const auto found = std::ranges::find(chats_, chat, [](const FixtureChat& entry) { return entry.chat.id; });
  return found == chats_.end() ? nullptr : &*found;
}

void Memory::Store(FixtureChat& chat, FixtureMessage message) {
  Message& stored = message.message;
  stored.chat = chat.chat.id;
  if (stored.kind.empty()) stored.kind = "text";
  if (message.seconds > 0) stored.duration = std::chrono::seconds(message.seconds);
  chat.chat.last_at = std::max(chat.chat.last_at, stored.at);
  const auto at = [](const FixtureMessage& entry) { return entry.message.at; };
  // Goes behind messages of the same time, which thus stay in the order they came. std::move is
  // only a cast here, so stored.at can still be read in the same call.
  chat.messages.insert(std::ranges::upper_bound(chat.messages, stored.at, {}, at), std::move(message));
  CountUnread(chat);
}

}  // namespace kesp::messaging

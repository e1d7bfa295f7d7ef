// Chat networks that a file plays, for trying things out. What is sent stays in memory.
#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "base/time.h"
#include "messaging/provider.h"

namespace kesp::messaging {

struct FixtureMessage {
  Message message;
  int64_t seconds = 0;  // of what can be heard, in place of its duration
};
const json::Table& JsonTable(const FixtureMessage*);

struct FixtureChat {
  Chat chat;
  std::vector<FixtureMessage> messages = {};
  std::string send_fail = {};  // the kind of the error with which all that is sent there fails
};
const json::Table& JsonTable(const FixtureChat*);

class Memory final : public Provider {
 public:
  // Reads a JSON object with the list "chats".
  static Result<std::shared_ptr<Memory>> Load(const std::string& path, Now now = SystemNow);

  explicit Memory(std::vector<FixtureChat> chats, Now now = SystemNow);

  // Lets a message come in, into the chat that it names.
  void Receive(FixtureMessage message);

  // What was sent so far, reactions included.
  std::vector<Outgoing> Sent() const;

  Result<std::vector<Chat>> Chats(const Context& ctx) override;
  Result<std::vector<Message>> Messages(const Context& ctx, const std::string& chat, size_t limit) override;
  Result<std::string> Media(const Context& ctx, const Message& message) override;
  Result<std::string> Send(const Context& ctx, const Outgoing& outgoing) override;
  Result<> MarkRead(const Context& ctx, const std::string& chat, const std::string& message) override;
  void Watch(std::function<void()> changed) override;

 private:
  // Both with the mutex held.
  FixtureChat* Find(const std::string& chat);
  void Store(FixtureChat& chat, FixtureMessage message);

  const Now now_;

  std::mutex watch_mutex_;  // held while the function runs, which may call this again
  std::function<void()> changed_;

  mutable std::mutex mutex_;        // guards what stands below
  std::vector<FixtureChat> chats_;  // their messages oldest first
  std::vector<Outgoing> sent_;
  std::map<std::string, std::string> ids_;  // of what was sent, by its key
};

}  // namespace kesp::messaging

// The chats of all accounts that the messaging file names.
#pragma once

#include <atomic>
#include <chrono>
#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

#include "base/context.h"
#include "base/tasks.h"
#include "base/time.h"
#include "messaging/config.h"
#include "messaging/matrix/bridges.h"
#include "messaging/matrix/follower.h"
#include "messaging/provider.h"

namespace kesp::messaging::matrix {

class Networks final : public Provider {
 public:
  struct Options {
    std::string folder = {};  // for the stores of the accounts' devices that name none; empty for none
    bool encryption = true;   // no: the accounts are only looked at, without their devices
    Now now = SystemNow;
  };

  // Reads the tokens of the accounts. Nobody is asked for anything before the start.
  static Result<std::shared_ptr<Networks>> Open(const Config& config, Options options);

  // Begins to follow the accounts, in these tasks, which end before this goes. The first listing waits for them, but no
  // longer than `patience`. Later calls do nothing.
  void Start(Tasks& tasks, Duration patience = std::chrono::seconds(5));

  // Waits until the chats of all accounts are known, but for those of accounts that cannot be followed before somebody
  // logs in anew. An error when there are none at all.
  Result<> Ready(const Context& ctx) const;

  // In the order of the configuration.
  const std::vector<std::unique_ptr<Follower>>& followers() const { return followers_; }

  Result<std::vector<Chat>> Chats(const Context& ctx) override;
  Result<std::vector<Message>> Messages(const Context& ctx, const std::string& chat, size_t limit) override;
  Result<std::string> Media(const Context& ctx, const Message& message) override;
  Result<std::string> Send(const Context& ctx, const Outgoing& outgoing) override;
  Result<> MarkRead(const Context& ctx, const std::string& chat, const std::string& message) override;
  void Watch(std::function<void()> changed) override;

 private:
  // Where a chat is.
  struct Place {
    Follower& follower;
    std::string room;
    bool encrypted = false;  // as the homeserver says
  };

  Networks(const Config& config, Now now) : bridges_(config), now_(std::move(now)) {}

  Result<Place> Find(const std::string& chat) const;
  Result<> AskForHistory(const Context& ctx, const Place& place) const;
  void Tell();

  const Bridges bridges_;
  const Now now_;
  std::vector<std::unique_ptr<Follower>> followers_;
  std::atomic<bool> has_started_ = false;
  std::atomic<Duration> patience_{};  // of the next listing

  std::mutex watch_mutex_;  // held while the function runs
  std::function<void()> changed_;
};

}  // namespace kesp::messaging::matrix

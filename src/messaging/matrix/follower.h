// Follows one account on its homeserver.
#pragma once

#include <condition_variable>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "base/context.h"
#include "base/tasks.h"
#include "base/time.h"
#include "messaging/config.h"
#include "messaging/matrix/bridges.h"
#include "messaging/matrix/client.h"
#include "messaging/matrix/e2ee/device.h"
#include "messaging/matrix/rooms.h"
#include "messaging/matrix/scope.h"

namespace kesp::messaging::matrix {

// An error of an account's device, with a kind unless the call was cancelled.
Error OfEncryption(const Error& error);

// Beside the account's own stream of news runs a second one where the account has a scope: it finds out which rooms lie
// there, and the first one asks for these alone. Neither goes on where it was before a start.
//
// All operations may run at once from any thread.
class Follower final {
 public:
  struct Options {
    messaging::Account account;
    std::vector<std::string> scope_rooms;  // what the configuration makes of the account's scope
    std::vector<std::string> scope_contacts;
    std::string token;
    std::string store;                   // of its device in encrypted rooms; empty to leave the device alone
    const Bridges& bridges;              // outlives it
    std::function<void()> changed = {};  // something came in; called from a thread of the follower
    Now now = SystemNow;
    Tasks::Pause pause = Sleep;  // after failures, and between two looks at the scope
  };

  explicit Follower(Options options);

  // Begins in these tasks, which end before the follower goes.
  void Start(Tasks& tasks);

  const messaging::Account& account() const { return options_.account; }
  const std::string& store() const { return options_.store; }
  const Client& client() const { return client_; }

  // Waits until the rooms are known, or until the account cannot be followed before somebody logs in anew.
  Result<> Ready(const Context& ctx) const;
  bool IsReady() const;

  // What keeps it from following now; none while it does.
  std::optional<Error> Trouble() const;

  // Null without encryption, and until it is open.
  std::shared_ptr<e2ee::Device> GetDevice() const;

  // What `look` finds in the rooms, or changes in them. It waits for nobody.
  auto Look(auto look) {
    const std::unique_lock lock(mutex_);
    return look(rooms_);
  }

 private:
  struct Place;

  // With a position the homeserver drops the keys that it has sent until then: only who takes them in may name one.
  bool HasDevice() const { return !options_.store.empty(); }
  bool OnlyLooks() const { return account().e2ee && !HasDevice(); }

  void Follow(const Context& ctx);
  bool OpenDevice(const Context& ctx);
  Result<> Ask(const Context& ctx, Place& place);
  Result<Answer> Fetch(const Context& ctx, Place& place) const;
  Result<> TakeIn(Answer answer);

  void Discover(const Context& ctx);
  Result<std::set<std::string>> NamedRooms(const Context& ctx) const;
  void See(const Scope& scope);
  std::optional<bool> IsInScope(const std::string& room) const;

  void Repeat(const Context& ctx, const std::string& stream, const std::function<Result<>()>& step);
  void SetTrouble(std::optional<Error> trouble);

  const Options options_;
  const Client client_;

  mutable std::mutex mutex_;  // guards what stands below
  mutable std::condition_variable_any changed_;
  Rooms rooms_;
  std::optional<std::set<std::string>> scope_;  // none without one, and until it is known
  std::shared_ptr<Cancellation> asking_;        // of the rooms; ends when the scope becomes another
  std::shared_ptr<e2ee::Device> device_;
  std::optional<Error> trouble_;
  bool ready_ = false;
};

}  // namespace kesp::messaging::matrix

// The user's mail: what is new, who the user is there, and what leaves.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/context.h"
#include "base/tasks.h"
#include "base/time.h"
#include "base/zone.h"
#include "mail/config.h"
#include "mail/message.h"
#include "mail/outbox.h"
#include "mail/outgoing.h"
#include "mail/provider.h"
#include "mail/state.h"
#include "models/role.h"
#include "people/directory.h"

namespace kesp::mail {

// What an overview lists. Automatic mails stand apart, unless their senders were asked for.
struct Overview {
  std::vector<Message> personal;  // newest first
  std::vector<Message> automatic;
  int64_t estimate = 0;  // how many there are in all
};

// All operations may run at once from any thread. `account` is an id of the mail file.
class Service final {
 public:
  struct Options {
    Config config;
    std::shared_ptr<Provider> provider;
    const people::Directory& people;                 // outlives the service
    Tasks& tasks;                                    // for mails whose request has gone; they may outlive the service
    std::shared_ptr<const models::Role> model = {};  // null without one
    std::string state_path = {};                     // in memory alone when empty
    Zone zone = Zone::Local();
    Now now = SystemNow;
  };

  explicit Service(Options options);

  const Config& config() const { return options_.config; }
  Provider& provider() const { return *options_.provider; }
  const people::Directory& people() const { return options_.people; }
  const models::Role* model() const { return options_.model.get(); }
  const Zone& zone() const { return options_.zone; }
  Time now() const { return options_.now().In(options_.zone); }

  // The caller's context, for the calls of one operation to a mailbox.
  Context Patient(const Context& ctx) const;

  // `mode` is "new", "unread", "latest" or "recent"; the last one needs senders.
  Result<Overview> List(const Context& ctx, const std::string& account, std::string_view mode,
                        const std::vector<std::string>& senders) const;

  Result<Found> Search(const Context& ctx, const std::string& account, const Query& query) const;

  // One mail of a thread; none when it is not there any more.
  Result<std::optional<Message>> Get(const Context& ctx, const std::string& account, const std::string& thread,
                                     const std::string& message) const;

  // These were read aloud, and are not new any more.
  Result<> Heard(const Context& ctx, const std::string& account, const std::vector<std::string>& messages) const;

  // Who the account is when it writes; fails only when its address is not known.
  Result<Address> From(const Context& ctx, const std::string& account) const;
  std::string Signature(const Context& ctx, const std::string& account) const;  // empty for none

  // Whether the address is the user's own.
  bool IsOwn(const Context& ctx, const std::string& account, std::string_view address) const;

  // The only way out: once a key, which is never empty. Others with that key wait for its outcome, and the mail leaves
  // even when the caller does. A draft stays one.
  Result<Sent> Deliver(const Context& ctx, const std::string& key, const Outgoing& mail, bool draft) const;

 private:
  // Who the mailbox says the account is; asked once.
  Result<Sender> SenderOf(const Context& ctx, const std::string& account) const;

  const Options options_;
  const std::shared_ptr<State> state_;
  const std::shared_ptr<Outbox> outbox_;

  mutable std::mutex mutex_;  // guards `senders_`
  mutable std::map<std::string, Sender> senders_;
};

}  // namespace kesp::mail

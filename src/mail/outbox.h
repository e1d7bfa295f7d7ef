// How a mail leaves: once, also when the mailbox takes it and its answer gets lost, or the program ends before it
// comes.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <utility>

#include "base/context.h"
#include "base/keyed_mutex.h"
#include "base/time.h"
#include "mail/outgoing.h"
#include "mail/provider.h"
#include "mail/state.h"

namespace kesp::mail {

// All operations may run at once from any thread.
class Outbox final {
 public:
  Outbox(std::shared_ptr<Provider> provider, std::shared_ptr<State> state, Now now)
      : provider_(std::move(provider)), state_(std::move(state)), now_(std::move(now)) {}

  // Sends the mail or makes it a draft, once a key: what came of it the first time is given again.
  Result<Sent> Deliver(const Context& ctx, const std::string& key, const Outgoing& mail, bool draft);

 private:
  Result<Sent> Send(const Context& ctx, const std::string& key, const Outgoing& mail);
  Result<std::optional<Sent>> FindSent(const Context& ctx, const Outgoing& mail, const Time& since) const;

  const std::shared_ptr<Provider> provider_;
  const std::shared_ptr<State> state_;
  const Now now_;

  KeyedMutex delivering_;  // by key
};

}  // namespace kesp::mail

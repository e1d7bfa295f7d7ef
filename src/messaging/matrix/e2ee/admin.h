// The user looks after the devices of their accounts from a terminal. While kesp runs it holds them, and does there at
// a socket what it is asked.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "base/context.h"
#include "base/http/stream.h"
#include "messaging/matrix/e2ee/device.h"
#include "messaging/matrix/e2ee/verification.h"
#include "messaging/matrix/follower.h"

namespace kesp::messaging::matrix::e2ee {

struct Order {
  std::string command;   // "status", "verify" or "reset"
  std::string account;   // its name; empty for every one, where there may be several
  bool request = false;  // to verify: kesp asks the user's other sessions, and waits for none to ask
};

// Who gave the order, in this process or at the other end of a socket.
class Caller : public Prompt {
 public:
  virtual void Show(const std::vector<Status>& devices) = 0;

  // This device can be verified now.
  virtual void Begin(const std::string& device, const std::string& fingerprint) = 0;
};

using Accounts = std::vector<std::unique_ptr<Follower>>;

// Carries an order out on accounts that are followed. Devices that are still opening get a minute.
Result<> Administer(const Context& ctx, const Accounts& accounts, const Order& order, Caller& caller);

// Does that for all who connect to the path, which only this user can, until the context ends.
Result<> ServeAdmin(const Context& ctx, const Accounts& accounts, const std::string& path);

// Has an order carried out by the kesp at the other end.
Result<> AskServer(http::Stream& server, const Order& order, Caller& caller);

}  // namespace kesp::messaging::matrix::e2ee

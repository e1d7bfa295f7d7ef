// Messages that an agent sends on a network in the user's name.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "core/grades.h"

namespace kesp::core {

// How a message to a network goes.
struct Route {
  std::string channel;
  std::string agent;    // serves the channel
  std::string name;     // of the recipient
  std::string handle;   // of the recipient on that network
  std::string missing;  // what is missing to send; empty when nothing is
};

class Channels {
 public:
  virtual ~Channels() = default;

  // The way to a recipient; nothing when no channel serves the network.
  virtual std::optional<Route> Find(std::string_view network, std::string_view recipient) const = 0;

  // What the channel's agent is told for one message. It answers "SENT" with an id, or "FAILED" with a reason.
  virtual std::string Instruction(const Route& route, std::string_view recipient, std::string_view message) const = 0;

  // The least level of a message that goes through a channel.
  virtual MessageLevel MinLevel() const = 0;
};

}  // namespace kesp::core

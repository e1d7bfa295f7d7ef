// Messages that an agent sends on a network in the user's name. All of it may be called from many requests at once.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "core/grades.h"

namespace kesp::core {

// How a message to somebody goes.
struct Route {
  std::string channel;  // empty when there is no way at all
  std::string agent;    // serves the channel
  std::string name;     // of the recipient
  std::string handle;   // of the recipient on that channel
  std::string missing;  // the channel asked for, when the recipient lacks it: the route is then their usual one
};

class Channels {
 public:
  virtual ~Channels() = default;

  // The way to a person of the directory, given by id, over the channel asked for; an empty one leaves the choice.
  // Nothing when nobody has this id, when the channel is not served, or when there is none to choose.
  virtual std::optional<Route> Find(std::string_view person, std::string_view channel) const = 0;

  // What the route's agent is told for one message, which it knows by the id of its task: told twice, it sends once.
  // It answers "SENT" with an id, or "FAILED" with a reason.
  virtual std::string Instruction(const Route& route, std::string_view message, std::string_view task) const = 0;

  // The least level of a message that goes through a channel.
  virtual MessageLevel MinLevel() const = 0;
};

}  // namespace kesp::core

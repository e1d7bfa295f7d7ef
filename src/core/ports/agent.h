// An outside agent that takes texts and answers them, now or later.
#pragma once

#include <string>
#include <string_view>

#include "base/context.h"
#include "core/request.h"

namespace kesp::core {

struct AgentOptions {
  Duration wait{};          // for an answer in this call; 0 leaves it for later
  bool autonomous = false;  // may act without asking back
  std::string speaker;
  std::string device;
  std::string origin;  // the device or room, as told to the agent
  bool voice = false;  // the answer will be read aloud, so it should be short
  Request from;
  bool quiet = false;  // an answer that comes later is not wanted
};

struct AgentReply {
  std::string text;
  bool question = false;  // the text asks back
  bool pending = false;   // the answer will come later
};

// The payload of a failed call when only its answer was lost: the agent has the text, and may be at it.
struct AnswerLost : Error::Detail {};

class Agent {
 public:
  virtual ~Agent() = default;

  virtual std::string Name() const = 0;

  // Sends a text into a conversation; an empty one starts anew. Waits for `options.wait` and the context at most. May
  // be called from many requests at once.
  virtual Result<AgentReply> Send(const Context& ctx, std::string_view conversation, std::string_view text,
                                  const AgentOptions& options) = 0;
};

}  // namespace kesp::core

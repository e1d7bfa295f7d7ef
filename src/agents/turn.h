// One message to an outside agent, and its one answer.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "base/context.h"
#include "base/json.h"

namespace kesp::bus {
class Nats;
}

namespace kesp::agents {

struct Turn {
  std::string conversation;  // by which the agent keeps what was said before
  std::string input;
  std::string instructions = {};  // how it is to answer
  std::string model = {};
};
const json::Table& JsonTable(const Turn*);

// The way to an agent. May be called from many requests at once; waits as long as the context allows. An answer is
// never empty. Errors carry the payloads of the context, of the bus (bus/nats.h) and of HTTP (base/http/client.h), and
// core::AnswerLost.
class Transport {
 public:
  virtual ~Transport() = default;
  virtual Result<std::string> Ask(const Context& ctx, const Turn& turn) const = 0;
};

// Whether the address is one of the bus: "nats:SUBJECT".
bool IsOnBus(std::string_view address);

// The way to the agent `name` at such an address. Fails for an address without a subject, and without a bus, which
// outlives the transport.
Result<std::unique_ptr<Transport>> OverBus(std::string name, const std::string& address, bus::Nats* bus);

// An agent that a web server answers for.
struct Server {
  std::string name;  // of the agent
  std::string url;
  std::string key;
  std::string conversation_header;
};

std::unique_ptr<Transport> OverHttp(Server server);

}  // namespace kesp::agents

// Ways to the bridge of a coding agent.
#pragma once

#include <memory>
#include <string>

#include "agents/coder/provider.h"
#include "agents/turn.h"

namespace kesp::agents::coder {

struct Server {
  std::string url;
  std::string key;
  std::string authorities = {};  // PEM file of those whose certificates count; the system's when empty
};

std::unique_ptr<Provider> OverHttp(Server server);

// Each call is a turn of its own, whose texts are JSON.
std::unique_ptr<Provider> OverBus(std::unique_ptr<const Transport> transport);

}  // namespace kesp::agents::coder

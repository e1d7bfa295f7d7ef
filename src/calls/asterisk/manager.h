// Calls through the manager interface of an Asterisk server, each in a conversation of its own.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>

#include "calls/dialer.h"

namespace kesp::calls::asterisk {

struct ManagerConfig {
  std::string host;
  uint16_t port = 0;  // 5038 when zero
  std::string user;
  std::string secret_file;
  std::string own_channel;  // the user's phone
  std::string context;      // of the dial plan, for numbers
  std::string caller_id;
  std::map<std::string, std::string> variables;  // of each call's channel
  std::string announce_context;                  // for texts that are read out; none are when it is empty
  int64_t timeout_ms = 0;                        // of a conversation; 5 s when zero
  int64_t ring_ms = 0;                           // for which the user's phone rings; 30 s when zero
};
const json::Table& JsonTable(const ManagerConfig*);

Result<std::shared_ptr<Dialer>> MakeManager(ManagerConfig config);

}  // namespace kesp::calls::asterisk

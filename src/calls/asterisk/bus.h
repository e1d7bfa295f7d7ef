// Calls through a service on NATS that talks to the Asterisk server itself.
#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "calls/dialer.h"

namespace kesp::calls::asterisk {

struct BusConfig {
  std::string url;
  std::string user;
  std::string password_file;
  std::string creds;
  std::string tls_cert;
  std::string tls_key;
  std::string tls_ca;
  std::string subject = "asterisk.calls.commands.originate";
  std::string originator;  // who calls, for the service
  std::string caller_id;
  int64_t timeout_ms = 0;        // for an answer; 5 s when zero
  std::string announce_subject;  // for texts that are read out; none are when it is empty
};
const json::Table& JsonTable(const BusConfig*);

// Connects with the first call.
Result<std::shared_ptr<Dialer>> MakeBus(BusConfig config);

}  // namespace kesp::calls::asterisk

// The file that names a coding agent's bridge.
#pragma once

#include <chrono>
#include <string>
#include <vector>

#include "agents/coder/provider.h"
#include "base/duration_text.h"

namespace kesp::agents::coder {

// Who hears of sessions without having asked.
struct Notify {
  bool proactive = false;
  std::vector<State> states;  // those that ask for the user when empty
  std::string quiet_hours;
  DurationText poll = std::chrono::seconds(30);  // between two looks at the sessions
  std::string push;                              // "ntfy", or "device" for the one below
  std::string device;
};
const json::Table& JsonTable(const Notify*);

struct Config {
  // Reads and checks the file.
  static Result<Config> Load(const std::string& path);

  std::string name;      // as spoken; "Claude" when empty
  std::string url;       // of a web server, "nats:" and a subject, or "file:" and the path of a fixture
  std::string key_file;  // of a web server
  std::string ca_file;
  DurationText timeout = std::chrono::seconds(3);
  std::string request;                  // "linear": work becomes issues there
  std::vector<ListedProject> projects;  // more aliases for them
  Notify notify;
};
const json::Table& JsonTable(const Config*);

}  // namespace kesp::agents::coder

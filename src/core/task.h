// Work handed to an outside agent, tracked until it has finished.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "base/json.h"
#include "base/time.h"
#include "core/request.h"

namespace kesp::core {

using TaskStatus = std::string;
namespace task_status {
inline constexpr char kRunning[] = "running";  // the agent works on it
inline constexpr char kWaiting[] = "waiting";  // the agent asked back and waits for the user
inline constexpr char kDone[] = "done";
inline constexpr char kFailed[] = "failed";
inline constexpr char kSilent[] = "silent";  // the agent did not answer; nobody waits any more
inline constexpr char kCancelled[] = "cancelled";
}  // namespace task_status

struct Task {
  std::string id;  // the request's id, "-" and `action`
  std::string name;
  std::string agent;
  std::string conversation;  // the key used with the agent: "kesp-" and the id
  std::string speaker;
  std::string device;
  std::string request;  // the text of the request
  TaskStatus status;
  std::string last_message;  // the latest word from or about the agent
  Time created;
  Time updated;
  std::string kind;  // "delegate", or "message" for one sent through a channel
  Time deadline;     // when to ask for the status, or to give up after asking
  bool asked = false;
  std::optional<Request> from;  // for notices in its language and to its device
  std::string request_id;       // also the id of the card
  int64_t action = 0;           // place of the task's action in that card
  std::string person;           // messages: the recipient's id in the directory
  std::string channel;
};
const json::Table& JsonTable(const Task*);

// Whether the agent or the user still has something to do.
bool IsOpen(const Task& task);

// Whether nothing more will come. A task of an unknown status is neither open nor finished.
bool IsFinished(const Task& task);

}  // namespace kesp::core

// What devices are told after their cards: each answer waits until its device asks for it.
#pragma once

#include <mutex>
#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"
#include "base/time.h"
#include "core/request.h"

namespace kesp::api {

struct LateAnswer {
  Time at;
  std::string device;  // may be one behind a device, as in "hall:kitchen"
  std::string speaker;
  core::Origin origin;
  std::string text;
};
const json::Table& JsonTable(const LateAnswer*);

// In memory only: the newest 1000, for a day. All operations may run at once from any thread.
class LateAnswers final {
 public:
  void Add(LateAnswer answer);

  // Those for the device and the devices behind it, oldest first. They are gone then.
  std::vector<LateAnswer> Take(std::string_view device);

 private:
  std::mutex mutex_;  // guards what stands below
  std::vector<LateAnswer> answers_;
};

}  // namespace kesp::api

// What devices are told after their cards: each answer waits until its device asks for it.
#pragma once

#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"
#include "base/time.h"
#include "core/request.h"
#include "store/lines.h"

namespace kesp::api {

struct LateAnswer {
  Time at;
  std::string device;  // may be one behind a device, as in "hall:kitchen"
  std::string speaker;
  core::Origin origin;
  std::string text;
};
const json::Table& JsonTable(const LateAnswer*);

// Holds the newest 1000, for a day. All operations may run at once from any thread.
class LateAnswers final {
 public:
  // Begins with what waits in the folder's file "late.jsonl", and keeps all there from now on. Before any other call.
  Result<> Open(const file::FolderLock& folder);

  // It is on the disk when this returns, where there is one that takes it.
  void Add(LateAnswer answer);

  // Those for the device and the devices behind it, oldest first. They are gone then.
  std::vector<LateAnswer> Take(std::string_view device);

 private:
  void Save();

  std::optional<store::Lines> file_;  // none: in memory only
  std::mutex saving_;                 // guards the file; taken before `mutex_`

  std::mutex mutex_;  // guards what stands below, and is never held while the disk is touched
  std::vector<LateAnswer> answers_;
};

}  // namespace kesp::api

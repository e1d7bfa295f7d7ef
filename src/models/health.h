// Whether the models behind each role answer, for the health report and for telling people that they do not.
#pragma once

#include <cstdint>
#include <map>
#include <mutex>
#include <set>
#include <string>
#include <string_view>
#include <utility>

#include "base/error.h"
#include "base/json.h"
#include "base/time.h"

namespace kesp::models {

struct RoleHealth {
  std::string status;  // "ok", or "failing" from a failure to the next success
  Time last_ok;
  Time last_failure;
  std::string kind;  // these three tell of the last failure, also after a success
  int64_t http = 0;
  std::string message;
  int64_t failures = 0;  // in a row
};
const json::Table& JsonTable(const RoleHealth*);

// The log hears of the first failure of each kind in a row, and of their end. All operations may run at once from any
// thread.
class Health final {
 public:
  explicit Health(Now now = SystemNow) : now_(std::move(now)) {}

  void Succeeded(std::string_view role);

  // A call that we ended ourselves says nothing about a role.
  void Failed(std::string_view role, const Error& error);

  std::map<std::string, RoleHealth> Roles() const;

 private:
  const Now now_;
  mutable std::mutex mutex_;  // guards what stands below
  std::map<std::string, RoleHealth> roles_;
  std::set<std::pair<std::string, std::string>> told_;  // the kinds of which the log has heard, each with its role
};

}  // namespace kesp::models

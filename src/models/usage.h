// What a piece of work costs in calls of language models.
#pragma once

#include <cstdint>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"

namespace kesp::models {

struct Usage {
  int64_t responses = 0;  // good ones
  int64_t prompt_tokens = 0;
  int64_t completion_tokens = 0;
  double cost = 0;
  bool has_cost = false;    // whether any response told its cost
  bool has_tokens = false;  // likewise

  // All calls in the order in which they ended, each with its role, the place in it, the server, and the status of the
  // response: "llm 1 openrouter.ai 200", "answer 2 localhost:8080 failed".
  std::vector<std::string> calls;

  // Whether somebody understood who is not asked first.
  bool Fallback() const;

  // Adds all but the calls.
  Usage& operator+=(const Usage& other);
};
const json::Table& JsonTable(const Usage*);

// Counts the calls of all services that find a std::shared_ptr<UsageMeter> in their context. All operations may run at
// once from any thread.
class UsageMeter final {
 public:
  // A call by `caller`, such as "llm 1 openrouter.ai", and what came back; a status of 0 for nothing.
  void Add(std::string_view caller, int status, std::string_view body);

  Usage Get() const;

 private:
  mutable std::mutex mutex_;  // guards `usage_`
  Usage usage_;
};

}  // namespace kesp::models

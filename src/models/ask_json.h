// Questions that models answer in JSON, for rooms with prompts of their own.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "base/json.h"
#include "models/reading.h"
#include "models/role.h"

namespace kesp::models {

struct JsonQuestion {
  std::string name;  // of the form
  std::string system;
  std::string user;
  json::Value schema;  // made with models/schema.h
  int64_t tokens;      // that the answer may take; what a model thinks before comes on top
  std::vector<File> files = {};
};

Prompt PromptOf(const JsonQuestion& question);

// The answer as a record. One that is none counts as a failure of its model, and the next one is asked.
template <json::Record T>
Result<T> AskJson(const Context& ctx, const Role& role, const JsonQuestion& question) {
  return role.Ask<T>(ctx, PromptOf(question), ReadRecord<T>);
}

}  // namespace kesp::models

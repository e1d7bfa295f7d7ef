// A language model: texts go in, a text comes out.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "base/context.h"
#include "base/json.h"

namespace kesp::models {

struct Message {
  std::string role;  // "system", "user" or "assistant"
  std::string text;
};

struct File {
  std::string name;
  std::string type;  // such as "application/pdf"
  std::string data;
};

// A form that the answer must have.
struct Form {
  std::string name;
  json::Value schema;
};

struct Prompt {
  std::string purpose;  // "translator", "answer", "router", "json" or "structure"; errors begin with it
  std::vector<Message> messages;
  std::optional<Form> form = {};
  std::vector<File> files = {};  // go with the last message
  double temperature = 0;
  int64_t tokens = 400;  // at most, in the answer
};

struct Said {
  std::string text;
  std::string model;  // who said it, for core::Trace::by
  bool cut = false;   // before its end: at its token limit, or by a filter
};

class Model {
 public:
  virtual ~Model() = default;

  // May be called from many requests at once.
  virtual Result<Said> Ask(const Context& ctx, const Prompt& prompt) const = 0;
};

}  // namespace kesp::models

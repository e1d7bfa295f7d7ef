// The program's log: a message with key/value pairs, one line each on standard error.
// All operations may run at once from any thread.
#pragma once

#include <concepts>
#include <initializer_list>
#include <string>
#include <string_view>
#include <vector>

#include "base/duration.h"
#include "base/error.h"

namespace kesp::log {

enum class Level { kInfo, kWarn, kError };

struct Field {
  Field(std::string_view name, std::string_view text) : key(name), value(text) {}
  Field(std::string_view name, const char* text) : key(name), value(text) {}
  Field(std::string_view name, const kesp::Error& error) : key(name), value(error.text()) {}
  Field(std::string_view name, Duration span) : key(name), value(ToText(span)) {}
  Field(std::string_view name, bool flag) : key(name), value(flag ? "true" : "false") {}
  template <std::integral T>
  Field(std::string_view name, T number) : key(name), value(std::to_string(number)) {}

  bool operator==(const Field&) const = default;

  std::string key;
  std::string value;
};

struct Record {
  Level level;
  std::string message;
  std::vector<Field> fields;

  bool operator==(const Record&) const = default;
};

// Messages are lower-case; fields are written in the order given.
void Info(std::string_view message, std::initializer_list<Field> fields = {});
void Warn(std::string_view message, std::initializer_list<Field> fields = {});
void Error(std::string_view message, std::initializer_list<Field> fields = {});

// From now on what is below this level is left out, for commands that speak to people themselves.
void SetLeast(Level level);

// Takes the records of all threads in place of standard error while it lives. For tests; one at a time.
class Capture final {
 public:
  Capture();
  ~Capture();

  Capture(const Capture&) = delete;
  Capture& operator=(const Capture&) = delete;

  // What was logged since the last call.
  std::vector<Record> Take();
};

}  // namespace kesp::log

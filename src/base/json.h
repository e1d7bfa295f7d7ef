// JSON: a value of any kind, and records that describe their fields once for writing and reading.
//
// Writing is compact: record fields in their order, keys of maps sorted by bytes, <, > and & as \u003c, \u003e and
// \u0026. Floating values always have a point or an exponent, so that they are read back as such; NaN and the
// infinities are written as null.
//
// Reading finds the keys of records in any letter case and those of maps exactly; of a key that stands twice the last
// wins. Whole numbers beyond 64 bits become floating values. Invalid UTF-8 and halves of surrogate pairs never fail;
// each becomes U+FFFD. Errors name the path to the value and what was expected there, never the value itself.
#pragma once

#include <concepts>
#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

#include "base/error.h"

namespace kesp::json {

class Value;
using Array = std::vector<Value>;
using Member = std::pair<std::string, Value>;

// The members of an object, sorted by key, each key once.
class Object final {
 public:
  Object() = default;
  Object(std::initializer_list<Member> members);

  // Of members with the same key the last one stays.
  explicit Object(std::vector<Member> members);

  // The member's value; null when there is none.
  const Value* Find(std::string_view key) const;

  // The member's value; the null value when there is none.
  const Value& operator[](std::string_view key) const;

  // Adds the member or replaces its value.
  void Set(std::string key, Value value);
  void Remove(std::string_view key);

  size_t size() const;
  bool empty() const;
  std::vector<Member>::const_iterator begin() const;
  std::vector<Member>::const_iterator end() const;

  bool operator==(const Object& other) const;

 private:
  std::vector<Member> members_;
};

// null, a flag, a number, a text, a list or an object. Whole numbers are signed 64-bit ones; larger ones are floating.
class Value final {
 public:
  Value() = default;  // null
  Value(bool flag) : value_(flag) {}
  template <std::integral T>
  Value(T number) {
    if (std::in_range<int64_t>(number)) {
      value_ = static_cast<int64_t>(number);
    } else {
      value_ = static_cast<double>(number);
    }
  }
  Value(double number) : value_(number) {}
  Value(std::string text) : value_(std::move(text)) {}
  Value(std::string_view text) : value_(std::string(text)) {}
  Value(const char* text) : value_(std::string(text)) {}
  Value(const void*) = delete;  // any other pointer would count as a flag
  Value(Array list) : value_(std::move(list)) {}
  Value(json::Object object) : value_(std::move(object)) {}

  bool IsNull() const { return std::holds_alternative<std::monostate>(value_); }

  // The content when it is of this kind, else null.
  const bool* Flag() const { return std::get_if<bool>(&value_); }
  const int64_t* Int() const { return std::get_if<int64_t>(&value_); }
  const double* Float() const { return std::get_if<double>(&value_); }
  const std::string* Text() const { return std::get_if<std::string>(&value_); }
  const Array* List() const { return std::get_if<Array>(&value_); }
  const json::Object* Object() const { return std::get_if<json::Object>(&value_); }

  // The content, or an empty one when it is of another kind.
  const std::string& TextOrEmpty() const;
  const Array& ListOrEmpty() const;
  const json::Object& ObjectOrEmpty() const;

  // The member of this key; the null value when this is no object or has none.
  const Value& operator[](std::string_view key) const;

  bool operator==(const Value& other) const = default;

 private:
  std::variant<std::monostate, bool, int64_t, double, std::string, Array, json::Object> value_;
};

// A part of a record kept as it was written, for another reader or for passing on. It holds one JSON value; empty
// stands for an absent one. Only its white space is left out when it is written again.
struct Raw {
  std::string text;

  bool operator==(const Raw& other) const = default;
};

// How a record's fields are written and read; made with JSON_FIELDS in the record's source file (base/json_fields.h).
struct Table;
class Writer;
class Reader;

// A type that declares `const json::Table& JsonTable(const T*);` beside itself.
template <class T>
concept Record = requires(const T* record) {
  { JsonTable(record) } -> std::same_as<const Table&>;
};

enum class Indent { kNone, kOne, kTwo };

// What may follow the first value of a text beside white space.
enum class Rest { kRefused, kIgnored };

std::string Write(const Value& value, Indent indent = Indent::kNone);

// The one text in which all who sign a value write it: sorted and compact, each character as itself unless it must be
// escaped. Floating values have none.
Result<std::string> WriteCanonical(const Value& value);

Result<Value> Parse(std::string_view text, Rest rest = Rest::kRefused);

// The paths of the keys that stand more than once in their object, such as "routes.inbox": for files that people write,
// who do not see which of the values counts.
Result<std::vector<std::string>> RepeatedKeys(std::string_view text);

// The type-erased forms of the templates below.
std::string WriteRecord(const Table& table, const void* record, Indent indent);
Result<> ReadRecord(const Table& table, void* record, std::string_view text, Rest rest);
Value RecordToValue(const Table& table, const void* record);
Result<> RecordFromValue(const Table& table, void* record, const Value& value);

template <Record T>
std::string Write(const T& record, Indent indent = Indent::kNone) {
  return WriteRecord(JsonTable(&record), &record, indent);
}

// A key that is absent or null leaves its field as T() has it; a value of the wrong kind fails the whole record.
template <Record T>
Result<T> Read(std::string_view text, Rest rest = Rest::kRefused) {
  T record;
  TRY(ReadRecord(JsonTable(&record), &record, text, rest));
  return record;
}

template <Record T>
Value ToValue(const T& record) {
  return RecordToValue(JsonTable(&record), &record);
}

template <Record T>
Result<T> FromValue(const Value& value) {
  T record;
  TRY(RecordFromValue(JsonTable(&record), &record, value));
  return record;
}

}  // namespace kesp::json

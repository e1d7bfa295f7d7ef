// Describes a record's fields, for the source file of the record alone:
//
//   JSON_FIELDS(Assumption,
//               Field("slot", &Assumption::slot),
//               Field("chosen", &Assumption::chosen),
//               Field("rule", &Assumption::rule, kOmitEmpty))
//
// Fields are texts, flags, numbers, times, durations (whole nanoseconds), JSON values, objects and raw parts, other
// records, and lists, maps by text, optionals and owning pointers of these. An integer takes whole numbers written
// without a point or exponent. Inline(&Item::message) puts the fields of that record on one level with the others.
//
// A Result<T> stands for a T that may be unreadable, such as an item that is nested too deeply: it holds the error, and
// the text around it is read on.
//
// A type of another form declares beside itself how it is written and read, by the functions for the types above:
//
//   void WriteJson(json::Writer& writer, const Params& params) { WriteJson(writer, params.values()); }
//   Result<> ReadJson(json::Reader& reader, Params& params);
#pragma once

#include <bit>
#include <concepts>
#include <cstddef>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/duration.h"
#include "base/json.h"

namespace kesp {
class Time;
}

namespace kesp::json {

// Options of a field, combined with "|".
enum Option : unsigned {
  kPlain = 0,
  kOmitEmpty = 1,  // not written when "", false, 0, an empty list or map, or absent; a time is written all the same
  kNullEmpty = 2,  // written as null when an empty list or map
  kOmitUnset = 4,  // a time that is not written when unset
};

void WriteJson(Writer& writer, const std::string& text);
void WriteJson(Writer& writer, const void*) = delete;  // a literal would count as a flag; make it a std::string
void WriteJson(Writer& writer, bool flag);
void WriteJson(Writer& writer, int64_t number);
void WriteJson(Writer& writer, uint64_t number);
void WriteJson(Writer& writer, double number);
void WriteJson(Writer& writer, const Time& time);
void WriteJson(Writer& writer, Duration span);
void WriteJson(Writer& writer, const Value& value);
void WriteJson(Writer& writer, const Object& object);
void WriteJson(Writer& writer, const Raw& raw);

// Each replaces what the target held, and fails when the value that `reader` stands at is of another kind.
Result<> ReadJson(Reader& reader, std::string& text);
Result<> ReadJson(Reader& reader, bool& flag);
Result<> ReadJson(Reader& reader, int64_t& number);
Result<> ReadJson(Reader& reader, uint64_t& number);
Result<> ReadJson(Reader& reader, double& number);
Result<> ReadJson(Reader& reader, Time& time);
Result<> ReadJson(Reader& reader, Duration& span);
Result<> ReadJson(Reader& reader, Value& value);
Result<> ReadJson(Reader& reader, Object& object);
Result<> ReadJson(Reader& reader, Raw& raw);

// The rest of this file is for JSON_FIELDS alone.

// How a field of one C++ type is handled behind a pointer to it.
struct Form {
  void (*write)(Writer& writer, const void* field);
  Result<> (*read)(Reader& reader, void* field);
  bool (*empty)(const void* field);
  void (*clear)(void* field);
};

struct Entry {
  std::string_view name;
  ptrdiff_t offset = 0;  // of the field in its record
  const Form* form = nullptr;
  unsigned options = kPlain;
  const struct Table* inlined = nullptr;  // of a record whose fields stand here in place of it
  bool Table::* flag = nullptr;           // of the table as a whole, in place of a field
};

struct Table {
  Table(std::initializer_list<Entry> entries);

  std::vector<Entry> fields;
  bool refuses_other_keys = false;
  bool exact_keys = false;
};

void WriteNull(Writer& writer);
void WriteOpen(Writer& writer, char bracket);
void WriteItem(Writer& writer);                       // goes before each item of a list
void WriteKey(Writer& writer, std::string_view key);  // goes before each member's value
void WriteClose(Writer& writer, char bracket);
void WriteFields(Writer& writer, const Table& table, const void* record);

// Whether the value is null, which is then read.
bool ReadNull(Reader& reader);

// Calls `read` for each item or member in turn, with the reader standing at its value.
Result<> ReadItems(Reader& reader, Result<> (*read)(Reader& reader, void* list), void* list);
Result<> ReadMembers(Reader& reader, Result<> (*read)(Reader& reader, std::string_view key, void* map), void* map);
Result<> ReadFields(Reader& reader, const Table& table, void* record);

template <std::integral T>
void WriteJson(Writer& writer, T number) {
  using Wide = std::conditional_t<std::signed_integral<T>, int64_t, uint64_t>;
  WriteJson(writer, static_cast<Wide>(number));
}

template <Record T>
void WriteJson(Writer& writer, const T& record) {
  WriteFields(writer, JsonTable(&record), &record);
}

template <class T>
void WriteJson(Writer& writer, const std::vector<T>& list) {
  WriteOpen(writer, '[');
  for (const T& item : list) {
    WriteItem(writer);
    WriteJson(writer, item);
  }
  WriteClose(writer, ']');
}

template <class T, class Less>
void WriteJson(Writer& writer, const std::map<std::string, T, Less>& map) {
  WriteOpen(writer, '{');
  for (const auto& [key, value] : map) {
    WriteKey(writer, key);
    WriteJson(writer, value);
  }
  WriteClose(writer, '}');
}

// An optional or an owning pointer.
template <class T>
concept Holder = requires(const T& holder) {
  holder.operator->();
  !holder;
};

template <Holder T>
void WriteJson(Writer& writer, const T& holder) {
  if (holder) {
    WriteJson(writer, *holder);
  } else {
    WriteNull(writer);
  }
}

Error OutOfRange();

template <std::integral T>
Result<> ReadJson(Reader& reader, T& number) {
  std::conditional_t<std::signed_integral<T>, int64_t, uint64_t> wide = 0;
  TRY(ReadJson(reader, wide));
  if (!std::in_range<T>(wide)) return OutOfRange();
  number = static_cast<T>(wide);
  return {};
}

template <Record T>
Result<> ReadJson(Reader& reader, T& record) {
  return ReadFields(reader, JsonTable(&record), &record);
}

template <class T>
Result<> ReadJson(Reader& reader, std::vector<T>& list) {
  list.clear();
  const auto read = [](Reader& item, void* target) -> Result<> {
    T& value = static_cast<std::vector<T>*>(target)->emplace_back();
    return ReadNull(item) ? Result<>() : ReadJson(item, value);
  };
  return ReadItems(reader, read, &list);
}

// The error of `read`, after which the text around the value can be read on.
std::optional<Error> ReadApart(Reader& reader, Result<> (*read)(Reader& reader, void* target), void* target);

template <class T>
Result<> ReadJson(Reader& reader, Result<T>& result) {
  T value = {};
  const auto read = [](Reader& apart, void* target) { return ReadJson(apart, *static_cast<T*>(target)); };
  if (std::optional<Error> error = ReadApart(reader, read, &value)) {
    result = *std::move(error);
  } else {
    result = std::move(value);
  }
  return {};
}

template <class T, class Less>
Result<> ReadJson(Reader& reader, std::map<std::string, T, Less>& map) {
  map.clear();
  const auto read = [](Reader& member, std::string_view key, void* target) -> Result<> {
    auto& members = *static_cast<std::map<std::string, T, Less>*>(target);
    T& value = members.insert_or_assign(std::string(key), T()).first->second;
    return ReadNull(member) ? Result<>() : ReadJson(member, value);
  };
  return ReadMembers(reader, read, &map);
}

template <class T>
Result<> ReadJson(Reader& reader, std::optional<T>& holder) {
  return ReadJson(reader, holder.emplace());
}

template <class T>
Result<> ReadJson(Reader& reader, std::unique_ptr<T>& holder) {
  holder = std::make_unique<T>();
  return ReadJson(reader, *holder);
}

template <class T>
Result<> ReadJson(Reader& reader, std::shared_ptr<const T>& holder) {
  auto value = std::make_shared<T>();
  TRY(ReadJson(reader, *value));
  holder = std::move(value);
  return {};
}

template <class T>
bool IsEmpty(const T& value) {
  if constexpr (requires { value.empty(); }) {
    return value.empty();
  } else if constexpr (Holder<T>) {
    return !value;
  } else if constexpr (requires { value == T(); }) {
    return value == T();
  } else {
    return false;
  }
}

template <class T>
inline constexpr Form kForm = {
    .write = [](Writer& writer, const void* field) { WriteJson(writer, *static_cast<const T*>(field)); },
    .read = [](Reader& reader, void* field) -> Result<> { return ReadJson(reader, *static_cast<T*>(field)); },
    .empty = [](const void* field) { return !Record<T> && IsEmpty(*static_cast<const T*>(field)); },
    .clear = [](void* field) { *static_cast<T*>(field) = T(); },
};

// The names that stand bare inside JSON_FIELDS.
template <class R>
struct FieldsOf {
  using enum Option;

  // Stand first: for a record that refuses keys which it does not know, where others ignore them; and for one that
  // finds its keys in their own letter case alone, and passes over all others without looking into them.
  static constexpr Entry kNoOtherKeys = {.flag = &Table::refuses_other_keys};
  static constexpr Entry kExactKeys = {.flag = &Table::exact_keys};

  template <class T, class Owner>
  static Entry Field(std::string_view name, T Owner::* member, unsigned options = kPlain) {
    T R::* const field = member;
    if constexpr (std::same_as<T, Time>) options = (options & kOmitUnset) != 0 ? kOmitEmpty : kPlain;
    return {name, std::bit_cast<ptrdiff_t>(field), &kForm<T>, options};  // a member pointer is the member's offset
  }

  // The fields of a record that is a member, on one level with those of R.
  template <Record T>
  static Entry Inline(T R::* member) {
    return {.offset = std::bit_cast<ptrdiff_t>(member), .inlined = &JsonTable(static_cast<const T*>(nullptr))};
  }
};

}  // namespace kesp::json

// The table outlives every thread that may still write records.
#define JSON_FIELDS(R, ...)                                                                     \
  const ::kesp::json::Table& JsonTable(const R*) {                                              \
    struct Fields : ::kesp::json::FieldsOf<R> {                                                 \
      static const ::kesp::json::Table* Make() { return new ::kesp::json::Table{__VA_ARGS__}; } \
    };                                                                                          \
    static const ::kesp::json::Table& table = *Fields::Make();                                  \
    return table;                                                                               \
  }

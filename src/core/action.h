// One capability call inside a card: carried out, prepared or refused.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"
#include "core/grades.h"

namespace kesp::core {

// The parameters of a call and what handling it added. The readers treat a value of another kind as an absent one.
class Params final {
 public:
  Params() = default;
  Params(std::initializer_list<json::Member> values) : values_(values) {}
  explicit Params(json::Object values) : values_(std::move(values)) {}

  std::string Text(std::string_view key) const;
  bool Flag(std::string_view key) const;
  int64_t Int(std::string_view key) const;  // of a number with a fraction its whole part
  std::optional<double> Number(std::string_view key) const;
  std::vector<std::string> Texts(std::string_view key) const;  // one text that is not empty is a list of one
  bool Has(std::string_view key) const;                        // any value but null, an empty one too

  template <json::Record T>
  std::optional<T> As(std::string_view key) const {
    const json::Value* value = values_.Find(key);
    if (value == nullptr || value->IsNull()) return std::nullopt;
    Result<T> record = json::FromValue<T>(*value);
    return record ? std::optional<T>(*std::move(record)) : std::nullopt;
  }

  // The records of a list, without what is none.
  template <json::Record T>
  std::vector<T> List(std::string_view key) const {
    std::vector<T> records;
    for (const json::Value& item : values_[key].ListOrEmpty()) {
      if (Result<T> record = json::FromValue<T>(item)) records.push_back(*std::move(record));
    }
    return records;
  }

  void Set(std::string key, json::Value value) { values_.Set(std::move(key), std::move(value)); }
  void Remove(std::string_view key) { values_.Remove(key); }

  const json::Object& values() const { return values_; }

  bool operator==(const Params&) const = default;

 private:
  json::Object values_;
};
void WriteJson(json::Writer& writer, const Params& params);
Result<> ReadJson(json::Reader& reader, Params& params);

// A choice made for the user.
struct Assumption {
  std::string slot;
  std::string chosen;
  std::string rule;
  Certainty certainty;
  std::vector<std::string> alternatives;
};
const json::Table& JsonTable(const Assumption*);

struct Action {
  std::string capability;  // an id of the catalogue, or "inbox" (kept to be looked at) or "none" (nothing done)
  Params params;
  Status status;
  Certainty certainty;
  std::vector<Assumption> assumptions;
  MessageLevel message_level;
  std::string reason;              // why it has its status
  std::string target_id;           // what the target calls the result
  std::vector<std::string> rules;  // codes of the rules that decided
  bool retry = false;              // failed, and queued to be tried again
};
const json::Table& JsonTable(const Action*);

// The status of a card with these actions.
Status Aggregate(std::span<const Action> actions);

}  // namespace kesp::core

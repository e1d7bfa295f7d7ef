// How what a model said is read.
#pragma once

#include <string>
#include <string_view>

#include "base/json.h"
#include "models/model.h"

namespace kesp::models {

// The text without the thoughts that some models write in front of it.
std::string_view WithoutThoughts(std::string_view text);

// The JSON object or list in an answer, which may stand in a Markdown fence or between other words. One that was cut
// off fails, as what is not JSON does.
Result<json::Value> ReadJson(const Said& said);

template <json::Record T>
Result<T> ReadRecord(const Said& said) {
  const json::Value value = TRY(ReadJson(said));
  return json::FromValue<T>(value);
}

// A value as the text that was asked for: models write 10 for "10", and null for "".
std::string TextOf(const json::Value& value);

}  // namespace kesp::models

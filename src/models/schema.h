// Schemas of the JSON that models answer with. Strict services refuse one whose objects allow further members or leave
// some of their own to choice, so objects are made here alone.
#pragma once

#include <string>
#include <utility>
#include <vector>

#include "base/json.h"

namespace kesp::models::schema {

inline json::Value Of(const char* type) { return json::Object{{"type", type}}; }
inline json::Value OneOf(std::vector<std::string> texts) {
  return json::Object{{"type", "string"}, {"enum", json::Array(texts.begin(), texts.end())}};
}
inline json::Value ListOf(json::Value item) { return json::Object{{"type", "array"}, {"items", std::move(item)}}; }

// An object with exactly these members.
inline json::Value ObjectOf(json::Object members) {
  json::Array names;
  for (const auto& [name, schema] : members) names.emplace_back(name);
  return json::Object{{"type", "object"},
                      {"additionalProperties", false},
                      {"required", std::move(names)},
                      {"properties", std::move(members)}};
}

}  // namespace kesp::models::schema

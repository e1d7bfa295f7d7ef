// What a whole run tells, for people and for programs.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "base/json.h"
#include "base/time.h"
#include "eval/score.h"
#include "eval/sets.h"

namespace kesp::eval {

struct SetInfo {
  std::string name;
  std::string path;
  std::string language;
  int64_t cases = 0;
};
const json::Table& JsonTable(const SetInfo*);

SetInfo InfoOf(const Set& set);

struct Evaluation {
  Time at;  // its start
  std::vector<SetInfo> sets;
  int64_t repeat = 1;
  int64_t concurrency = 1;
  int64_t timeout_ms = 0;   // of each trial
  bool translator = false;  // whether there is one
  std::vector<Scorecard> models;
  std::vector<std::string> violations;  // of the gates

  // For a terminal; `verbose` with the cases that were asked back about, kept or left to a model.
  std::string Text(bool verbose) const;
  std::string Markdown() const;
};
const json::Table& JsonTable(const Evaluation*);

}  // namespace kesp::eval

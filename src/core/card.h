// The answer to one request: stored, published and returned.
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "base/json.h"
#include "base/time.h"
#include "core/action.h"
#include "core/intent.h"

namespace kesp::core {

// How a question was answered.
struct TierTrace {
  std::string tier;
  std::string plan;
  std::vector<std::string> steps;
  int64_t model_calls = 0;
  int64_t tokens_est = 0;
  std::map<std::string, int64_t> step_ms;
  std::optional<Intent> fastpath_candidate;  // what the fast path would have chosen
};
const json::Table& JsonTable(const TierTrace*);

// How a card came about.
struct Trace {
  std::string fast_guard;                   // why the fast path did not decide; empty when it did
  std::optional<Understanding> understood;  // absent when nobody understood
  std::string refers_to;                    // for feedback: the request that it is about
  std::map<std::string, std::string> by;    // role to who served it: "understood", "answer", "agent"
  std::string utterance;
  std::vector<std::string> checks;     // findings, each a code, a colon and the reason
  std::vector<std::string> uncovered;  // words that no intent covers
  std::optional<TierTrace> tier;
};
const json::Table& JsonTable(const Trace*);

struct Card {
  std::string request_id;
  Time at;
  std::string text;
  std::string audio;
  std::string device;
  std::string speaker;
  Time recorded_at;
  Status status;
  Path path;
  std::vector<Action> actions;
  std::string spoken;
  std::string question;
  bool expects_reply = false;  // the device should listen for an answer
  std::optional<Trace> trace;
  std::map<std::string, std::string> versions;
  std::map<std::string, Duration> timings;
  bool test = false;
};
const json::Table& JsonTable(const Card*);

}  // namespace kesp::core

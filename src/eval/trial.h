// Trials: cases that are played, several at once, and what comes of each.
#pragma once

#include <algorithm>
#include <cstdint>
#include <functional>
#include <set>
#include <span>
#include <string>
#include <thread>
#include <vector>

#include "base/duration.h"
#include "base/json.h"
#include "base/tasks.h"
#include "core/grades.h"
#include "core/intent.h"
#include "eval/outcome.h"
#include "eval/sets.h"
#include "eval/stage.h"
#include "models/usage.h"

namespace kesp::eval {

// One run of one case.
struct Trial {
  const Case* of = nullptr;  // lives with its set
  std::string set;
  std::string language;
  std::string id;
  std::string text;
  int64_t run = 1;
  Outcome outcome;
  core::Path path;  // of the card; empty without one
  core::Status status;
  std::vector<std::string> diff;  // what is not as expected
  std::string error;              // how a model failed, or why there is no card
  Duration latency{};             // since the case's own request began; zero when none did
  Duration translator{};          // the model's part of it
  std::string understood_by;
  std::string answered_by;
  models::Usage usage;
  std::vector<std::string> decision;  // how a card came about that is not correct

  // Whether a language model understood or failed. Those whom the case plays itself do not count.
  bool IsOfModel() const;
};
const json::Table& JsonTable(const Trial*);

struct Options {
  // A gate knows right and wrong alone, and a case that does not end is wrong. Otherwise the faults of models are told
  // apart: asking back is better than doing something else.
  bool is_gate = false;
  int64_t repeat = 1;  // of the cases that a model understood or failed
  int64_t concurrency = std::max(1U, std::thread::hardware_concurrency());
  Duration timeout = std::chrono::seconds(30);  // of each trial
  Duration grace = std::chrono::seconds(2);     // for one to end by itself after that
  std::set<std::string, std::less<>> phases;    // of the cases to play; all when empty
  Procedure<size_t, size_t> progress;           // hears how many trials have ended, of how many, one call at a time
};

// Plays the sets' cases. First come those that were skipped, then the others in their order, each with all its runs.
// Once the context of `tasks` has ended, no further trial begins. One that does not end in time goes on in `tasks`:
// `sets` have to live longer than these.
std::vector<Trial> RunTrials(Tasks& tasks, std::span<const Set> sets, const Runner& runner, const Options& options);

}  // namespace kesp::eval

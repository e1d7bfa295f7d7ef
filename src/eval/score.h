// What the trials of a run add up to, and whether that is good enough.
#pragma once

#include <cstdint>
#include <map>
#include <span>
#include <string>
#include <vector>

#include "base/duration.h"
#include "base/json.h"
#include "eval/outcome.h"
#include "eval/trial.h"
#include "models/usage.h"

namespace kesp::eval {

// The trials that were understood in one way. Times are in milliseconds, and trials in which the case itself was never
// said have none.
struct PathScore {
  int64_t trials = 0;
  int64_t cases = 0;
  std::map<Outcome, int64_t> counts;
  double p50 = 0;
  double p90 = 0;
  double max = 0;
  double model_p50 = 0;  // of the model's part
  double model_p90 = 0;

  int64_t Count(const Outcome& outcome) const;
};
const json::Table& JsonTable(const PathScore*);

// A case whose runs did not all end alike.
struct Flake {
  std::string set;
  std::string id;
  std::string text;
  std::vector<Outcome> outcomes;
};
const json::Table& JsonTable(const Flake*);

struct Scorecard {
  std::string model;                  // that was asked for; empty for those of the configuration
  std::vector<std::string> provider;  // who understands, in the order in which they are asked
  PathScore fast;                     // by rules, or by whom the case plays
  PathScore llm;                      // also every failure, wherever it happened
  PathScore none;                     // nobody understood, or the case could not be played
  int64_t skipped = 0;
  std::map<std::string, int64_t> answered_by;
  int64_t fallbacks = 0;
  std::vector<Flake> flaky;
  models::Usage usage;
  std::vector<Trial> trials;

  std::string Title() const;
};
const json::Table& JsonTable(const Scorecard*);

Scorecard Score(std::string model, std::vector<std::string> provider, std::vector<Trial> trials);

// The smallest of the values that at least `percent` of them do not exceed; 0 of none.
double Percentile(std::vector<double> values, double percent);

// The trials that are not as they should be, the worst kind first. With `all` those that harm nobody, too.
std::vector<const Trial*> Failures(std::span<const Trial> trials, bool all);

// What a model must reach.
struct Gates {
  double min_correct = 0;    // share; 0 for any
  double max_errors = 0.05;  // share
  Duration max_p90{};        // 0 for any
};

// A line for each gate that the run does not pass.
std::vector<std::string> Violations(const Scorecard& score, const Gates& gates);

}  // namespace kesp::eval

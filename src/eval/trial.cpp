/*
 * Plays the cases of sets, several at once, and turns each performance into a trial with outcome,
 * times and usage. RunTrials puts skipped cases aside, plays the others once through Run, then
 * plays again those that a model understood or failed, and merges both rounds. Within Run, Players
 * gives the performance and Tell judges its card. Trials point into the sets they came from, and
 * the merge depends on these pointers.
 */
#include "eval/trial.h"

#include <mutex>
#include <utility>

#include "base/each_of.h"
#include "base/json_fields.h"
#include "base/text.h"
#include "eval/classify.h"
#include "eval/judge.h"
#include "eval/players.h"

namespace kesp::eval {
namespace {

// How the card came about.
std::vector<std::string> DecisionOf(const core::Card& card) {
  std::vector<std::string> lines;
  if (card.trace && card.trace->understood) lines.push_back("understood: " + json::Write(*card.trace->understood));
  if (card.trace && !card.trace->checks.empty()) lines.push_back("checks: " + text::Join(card.trace->checks, " "));
  for (size_t i = 0; i < card.actions.size(); ++i) {
    const core::Action& action = card.actions[i];
    lines.push_back(Format("#{} {} {} level={} rules={}: {}", i, action.capability, action.status, action.message_level,
                           text::List(action.rules), action.reason));
  }
  return lines;
}

// Who filled this role according to the trace. Without a trace or without the role it is empty,
// and then the field is left out of the JSON.
std::string Served(const core::Card& card, const std::string& role) {
  if (!card.trace) return "";
  const auto found = card.trace->by.find(role);
  return found == card.trace->by.end() ? "" : found->second;
}

// Fills in what follows from the card. `trial.usage` has to be set before, because Classify is
// told whether a model was called. A gate takes the outcome of Judge as it is.
void Tell(const Played& played, bool is_gate, Trial& trial) {
  const core::Card& card = played.card;
  Judged judged = Judge(*trial.of, card, played.repeated);
  trial.outcome = is_gate ? judged.outcome : Classify(*trial.of, card, judged, !trial.usage.calls.empty());
  trial.path = card.path;
  trial.status = card.status;
  // Classify has read `judged` by now, so its diff can be moved away; doing this earlier would
  // give Classify an empty one.
  trial.diff = std::move(judged.diff);
  if (const auto failure = FailureOf(*trial.of, card)) trial.error = failure->reason;
  if (const auto took = card.timings.find("translator"); took != card.timings.end()) trial.translator = took->second;
  trial.understood_by = Served(card, "understood");
  trial.answered_by = Served(card, "answer");
  if (trial.outcome != outcome::kCorrect) trial.decision = DecisionOf(card);
}

// Plays rounds of trials. One object serves both rounds, so the counts for `progress` go on from
// the first to the second. It keeps a reference to the options, which have to outlive it.
class Run final {
 public:
  Run(Tasks& tasks, const Runner& runner, const Options& options)
      : life_(tasks.context()), options_(options), players_(tasks, runner, options.timeout, options.grace) {}

  // Plays them, and gives what came of each in their order.
  std::vector<Trial> Play(std::vector<Trial> planned) {
    total_ += planned.size();
    // Play gets a copy, so the planned trial keeps its set, id and text and can still carry the
    // error if no result comes back.
    const auto play = [&](const Context&, size_t place) -> Result<Trial> { return Play(planned[place]); };
    // The context passed here is a blank one. Whether the run has been cancelled is asked in Play
    // through `life_`, so that trials which did not begin say so themselves.
    std::vector<Result<Trial>> played =
        EachOf<Trial>({}, planned.size(), static_cast<size_t>(options_.concurrency), play);
    for (size_t i = 0; i < planned.size(); ++i) {
      if (played[i]) {
        planned[i] = *std::move(played[i]);
      } else {
        planned[i].outcome = options_.is_gate ? outcome::kWrong : outcome::kError;
        planned[i].error = played[i].error().text();
      }
    }
    return planned;
  }

 private:
  Trial Play(Trial trial) {
    // Returns before CountOne: a trial that did not begin is not reported as ended.
    if (const Result<> alive = life_.Alive(); !alive) {
      trial.outcome = outcome::kError;
      trial.error = "not run: " + alive.error().text();
      return trial;
    }
    const Performance performance = players_.Play(*trial.of, trial.language);
    trial.usage = performance.usage;
    trial.latency = performance.latency;
    // Three endings are told apart: nothing in time, a card, or an error in place of a card. Usage
    // and latency are taken over first, as Tell needs the usage and a late trial may have some
    // too.
    if (!performance.played) {
      trial.outcome = options_.is_gate ? outcome::kWrong : outcome::kTimeout;
      trial.error = "case did not finish within " + ToText(options_.timeout);
    } else if (*performance.played) {
      Tell(**performance.played, options_.is_gate, trial);
    } else {
      // Wrong for a gate and otherwise alike. The outcome is neither an error nor a timeout and
      // there is no path, so IsOfModel is false and the case is not repeated.
      trial.outcome = outcome::kWrong;
      trial.diff = {performance.played->error().text()};
      trial.latency = {};  // the case itself was never said
    }
    // Asked only after the verdict, since the run can be cancelled while a case is played. A
    // correct card stands even then.
    if (trial.outcome != outcome::kCorrect && !life_.Alive()) {  // it was cut short, which is nobody's fault
      trial.outcome = outcome::kError;
      trial.error = "cancelled";
      trial.diff.clear();
      trial.latency = {};
    }
    CountOne();
    return trial;
  }

  void CountOne() {
    if (!options_.progress) return;
    // Counting and telling happen under one lock, so the numbers arrive in rising order. A slow
    // `progress` holds up other trials that are ending.
    const std::unique_lock lock(mutex_);
    options_.progress(++ended_, total_);
  }

  const Context life_;
  const Options& options_;
  Players players_;
  size_t total_ = 0;  // changes while nothing is played

  std::mutex mutex_;  // guards `ended_`, and is held during calls of `progress`
  size_t ended_ = 0;
};

Trial TrialOf(const Set& set, const Case& test) {
  return {.of = &test, .set = set.name, .language = set.language, .id = test.id, .text = test.text};
}

// The same case once more.
Trial Again(const Trial& trial, int64_t run) {
  return {.of = trial.of, .set = trial.set, .language = trial.language, .id = trial.id, .text = trial.text, .run = run};
}

}  // namespace

// A failure counts whatever the path. Otherwise the path alone is not enough: a card from the
// translator with no recorded calls was played by the case itself.
bool Trial::IsOfModel() const {
  const bool has_failed = outcome == outcome::kError || outcome == outcome::kTimeout;
  return has_failed || (path == core::path::kTranslator && !usage.calls.empty());
}

JSON_FIELDS(Trial,
            Field("set", &Trial::set),
            Field("lang", &Trial::language, kOmitEmpty),
            Field("id", &Trial::id),
            Field("text", &Trial::text),
            Field("run", &Trial::run),
            Field("outcome", &Trial::outcome),
            Field("path", &Trial::path, kOmitEmpty),
            Field("status", &Trial::status, kOmitEmpty),
            Field("diff", &Trial::diff, kOmitEmpty),
            Field("error", &Trial::error, kOmitEmpty),
            Field("latency_ns", &Trial::latency),
            Field("translator_ns", &Trial::translator, kOmitEmpty),
            Field("by", &Trial::understood_by, kOmitEmpty),
            Field("answer_by", &Trial::answered_by, kOmitEmpty),
            Field("usage", &Trial::usage),
            Field("decision", &Trial::decision, kOmitEmpty))

std::vector<Trial> RunTrials(Tasks& tasks, std::span<const Set> sets, const Runner& runner, const Options& options) {
  std::vector<Trial> trials;
  std::vector<Trial> planned;
  for (const Set& set : sets) {
    for (const Case& test : set.cases) {
      // The phase is looked at before the skips, so a skipped case of an unwanted phase is not
      // listed either.
      if (!options.phases.empty() && !options.phases.contains(test.phase)) continue;
      Trial trial = TrialOf(set, test);
      const auto skipped = set.skipped.find(test.id);
      if (skipped == set.skipped.end()) {
        planned.push_back(std::move(trial));
        continue;
      }
      // Goes straight into the result, which is why skipped cases stand before those that are
      // played.
      trial.outcome = outcome::kSkipped;
      trial.diff = {skipped->second};
      trials.push_back(std::move(trial));
    }
  }

  Run run(tasks, runner, options);
  const std::vector<Trial> first = run.Play(std::move(planned));
  std::vector<Trial> more;
  for (const Trial& trial : first) {
    if (!trial.IsOfModel()) continue;
    // The first round was run 1, so repeats start at 2: with `repeat` 3 come runs 2 and 3, with 1
    // none.
    for (int64_t number = 2; number <= options.repeat; ++number) {
      more.push_back(Again(trial, number));
    }
  }
  const std::vector<Trial> again = run.Play(std::move(more));
  // Both rounds keep the order of planning, so one pass with one iterator puts repeats behind
  // their first run. Cases are matched by address, since two sets may use the same id.
  auto next = again.begin();
  for (const Trial& trial : first) {
    trials.push_back(trial);
    for (; next != again.end() && next->of == trial.of; ++next) trials.push_back(*next);
  }
  return trials;
}

}  // namespace kesp::eval

/*
 * Adds the trials of one run up into a scorecard and holds it against the gates. Score puts each
 * trial that was not skipped into one of three groups, has ScoreOf count outcomes and take
 * percentiles for each group, and looks for flaky cases among the model's trials. The groups are
 * pointers into the scorecard's own trials, which must therefore be in place first and stay
 * unmoved meanwhile. Violations reads a finished scorecard, Failures needs just the trials, and
 * the tables at the end give the JSON form.
 */
#include "eval/score.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <set>
#include <utility>

#include "base/json_fields.h"
#include "base/text.h"

namespace kesp::eval {
namespace {

double Milliseconds(Duration span) {
  // Dividing whole microseconds keeps the fraction: 1500 of them give 1.5, not 1.
  return static_cast<double>(std::chrono::duration_cast<std::chrono::microseconds>(span).count()) / 1000;
}

using Trials = std::vector<const Trial*>;

// The times that were measured.
std::vector<double> Times(const Trials& trials, Duration Trial::* measured) {
  std::vector<double> times;
  for (const Trial* trial : trials) {
    // Zero means not measured. Such trials are left out rather than counted as instant, so a
    // percentile may rest on fewer values than there are trials.
    if (trial->*measured > Duration()) times.push_back(Milliseconds(trial->*measured));
  }
  return times;
}

PathScore ScoreOf(const Trials& trials) {
  PathScore score = {.trials = std::ssize(trials)};
  std::set<const Case*> cases;
  for (const Trial* trial : trials) {
    // Counted by address, so repeated trials of a case count once, while cases of equal id in
    // different sets stay apart.
    cases.insert(trial->of);
    ++score.counts[trial->outcome];
  }
  score.cases = std::ssize(cases);
  const std::vector<double> latencies = Times(trials, &Trial::latency);
  score.p50 = Percentile(latencies, 50);
  score.p90 = Percentile(latencies, 90);
  score.max = Percentile(latencies, 100);
  return score;
}

// Relies on the trials of a case standing side by side: each stretch with the same `of` is
// compared only within itself.
std::vector<Flake> FlakesOf(const Trials& trials) {
  std::vector<Flake> flakes;
  for (auto next = trials.begin(); next != trials.end();) {
    const Trial& first = **next;
    Flake flake = {.set = first.set, .id = first.id, .text = first.text};
    // Takes at least `first` itself, so `next` moves on in each round and the outer loop ends.
    for (; next != trials.end() && (*next)->of == first.of; ++next) flake.outcomes.push_back((*next)->outcome);
    // Comparing with the first is enough: if none differs from it, all are alike. A case with a
    // single trial is never flaky.
    const bool differ = std::ranges::any_of(flake.outcomes, [&](const Outcome& each) { return each != first.outcome; });
    if (differ) flakes.push_back(std::move(flake));
  }
  return flakes;
}

}  // namespace

int64_t PathScore::Count(const Outcome& outcome) const {
  // Looks up without `[]`, which would add an entry and is not possible on a const map.
  const auto found = counts.find(outcome);
  return found == counts.end() ? 0 : found->second;
}

std::string Scorecard::Title() const {
  if (!model.empty()) return model;
  return provider.empty() ? "(no translator)" : text::Join(provider, " → ");
}

Scorecard Score(std::string model, std::vector<std::string> provider, std::vector<Trial> trials) {
  Scorecard score = {.model = std::move(model), .provider = std::move(provider), .trials = std::move(trials)};
  Trials fast;
  Trials llm;
  Trials none;
  for (const Trial& trial : score.trials) {
    // Added before the split, so that what skipped trials used counts as well.
    score.usage += trial.usage;
    if (trial.outcome == outcome::kSkipped) {
      ++score.skipped;
    } else if (trial.IsOfModel()) {
      llm.push_back(&trial);
      if (!trial.understood_by.empty()) ++score.answered_by[trial.understood_by];
      if (trial.usage.Fallback()) ++score.fallbacks;
    } else {
      // An empty path is treated like kNone.
      const bool is_understood = !trial.path.empty() && trial.path != core::path::kNone;
      (is_understood ? fast : none).push_back(&trial);
    }
  }
  score.fast = ScoreOf(fast);
  score.llm = ScoreOf(llm);
  score.none = ScoreOf(none);
  // Only the model's trials have these times taken; the other two scores keep their 0.
  const std::vector<double> waits = Times(llm, &Trial::translator);
  score.llm.model_p50 = Percentile(waits, 50);
  score.llm.model_p90 = Percentile(waits, 90);
  score.flaky = FlakesOf(llm);
  return score;
}

double Percentile(std::vector<double> values, double percent) {
  // There is no rank to take from an empty list, and the clamp below needs at least one value.
  if (values.empty()) return 0;
  std::ranges::sort(values);
  // The rank, counted from one and rounded up: 50 percent of 5 values is 2.5, so the third
  // smallest. The clamp lifts the rank 0 of 0 percent to 1, as the index would otherwise wrap
  // around.
  const auto place = static_cast<size_t>(std::ceil(percent / 100 * static_cast<double>(values.size())));
  return values[std::clamp<size_t>(place, 1, values.size()) - 1];
}

std::vector<const Trial*> Failures(std::span<const Trial> trials, bool all) {
  constexpr std::string_view kWorstFirst[] = {outcome::kSilentlyWrong, outcome::kWrong, outcome::kError,
                                              outcome::kTimeout, outcome::kKnownIssue};
  constexpr std::string_view kHarmless[] = {outcome::kAsked, outcome::kInbox, outcome::kDeferred};
  std::vector<const Trial*> failures;
  // One pass for each outcome puts the kinds in the order of the lists and keeps the order of the
  // run within a kind. The pointers are into the caller's trials.
  const auto add = [&](std::string_view outcome) {
    for (const Trial& trial : trials) {
      if (trial.outcome == outcome) failures.push_back(&trial);
    }
  };
  std::ranges::for_each(kWorstFirst, add);
  if (all) std::ranges::for_each(kHarmless, add);
  return failures;
}

std::vector<std::string> Violations(const Scorecard& score, const Gates& gates) {
  std::vector<std::string> violations;
  const auto add = [&violations, title = score.Title()](std::string fault) {
    violations.push_back(title + ": " + std::move(fault));
  };
  const int64_t silent = score.fast.Count(outcome::kSilentlyWrong) + score.llm.Count(outcome::kSilentlyWrong);
  if (silent > 0) add(Format("{} silently wrong", silent));
  if (const int64_t wrong = score.fast.Count(outcome::kWrong); wrong > 0)
    add(Format("{} wrong on the fast path", wrong));
  if (const int64_t wrong = score.none.Count(outcome::kWrong); wrong > 0) {
    add(Format("{} wrong without being understood (does their setup fail?)", wrong));
  }

  const PathScore& llm = score.llm;
  // Returning here also keeps the shares below from dividing by zero.
  if (llm.trials == 0) {
    if (gates.min_correct > 0) add("no translator-path trials (is a translator configured?)");
    return violations;
  }
  const auto trials = static_cast<double>(llm.trials);
  const double correct = static_cast<double>(llm.Count(outcome::kCorrect)) / trials;
  // With 17 of 20 correct and a gate of 0.9 the line says "85.0% < 90.0%".
  if (correct < gates.min_correct) {
    add(Format("translator path correct {:.1f}% < {:.1f}%", 100 * correct, 100 * gates.min_correct));
  }
  const int64_t failed = llm.Count(outcome::kError) + llm.Count(outcome::kTimeout);
  const double errors = static_cast<double>(failed) / trials;
  // Reaching the limit still passes: 1 of 20 is 0.05 and not above 0.05, but 2 of 20 are.
  if (errors > gates.max_errors) {
    add(Format("{} of {} translator trials failed ({:.1f}% > {:.1f}%: provider outage, key or model?)", failed,
               llm.trials, 100 * errors, 100 * gates.max_errors));
  }
  if (gates.max_p90 > Duration() && llm.p90 > Milliseconds(gates.max_p90)) {
    add(Format("translator path p90 {:.0f} ms > {}", llm.p90, ToText(gates.max_p90)));
  }
  return violations;
}

JSON_FIELDS(PathScore,
            Field("trials", &PathScore::trials),
            Field("cases", &PathScore::cases),
            Field("counts", &PathScore::counts),
            Field("p50_ms", &PathScore::p50),
            Field("p90_ms", &PathScore::p90),
            Field("max_ms", &PathScore::max),
            Field("model_p50_ms", &PathScore::model_p50, kOmitEmpty),
            Field("model_p90_ms", &PathScore::model_p90, kOmitEmpty))

JSON_FIELDS(Flake,
            Field("set", &Flake::set),
            Field("id", &Flake::id),
            Field("text", &Flake::text),
            Field("outcomes", &Flake::outcomes))

JSON_FIELDS(Scorecard,
            Field("model", &Scorecard::model),
            Field("provider", &Scorecard::provider, kOmitEmpty),
            Field("fast", &Scorecard::fast),
            Field("llm", &Scorecard::llm),
            Field("none", &Scorecard::none),
            Field("skipped", &Scorecard::skipped),
            Field("answered_by", &Scorecard::answered_by, kOmitEmpty),
            Field("fallbacks", &Scorecard::fallbacks),
            Field("flaky", &Scorecard::flaky, kOmitEmpty),
            Field("usage", &Scorecard::usage),
            Field("trials", &Scorecard::trials))

}  // namespace kesp::eval

/*
 * Writes the report of a gate from its finished trials. One pass counts outcomes and paths and
 * gathers the skipped, deferred and unchecked cases; the summary is put together from these, and a
 * verbose report adds the details of each group and of the failures. The groups of trials hold
 * pointers into the given span and live no longer than the call.
 */
#include "eval/gate.h"

#include <map>
#include <vector>

#include "base/text.h"
#include "eval/content.h"
#include "eval/score.h"

namespace kesp::eval {
namespace {

using Trials = std::vector<const Trial*>;

std::string Skipped(const Trials& skipped) {
  if (skipped.empty()) return "";
  std::map<std::string, int> kinds;
  std::string lines;
  for (const Trial* trial : skipped) {
    const std::string reason = text::Join(trial->diff, "; ");
    // The kind is what stands before the first colon, or the whole reason without one: "home: no
    // lamp" and "home: no fan" give "home 2".
    ++kinds[reason.substr(0, reason.find(':'))];
    lines += Format("  {}: {}\n", trial->id, reason);
  }
  std::vector<std::string> counts;
  for (const auto& [kind, count] : kinds) counts.push_back(Format("{} {}", kind, count));
  return Format("skipped ({}):\n{}", text::Join(counts, " · "), lines);
}

std::string Unchecked(const Trials& unchecked) {
  std::string lines = unchecked.empty() ? "" : "without content check:\n";
  for (const Trial* trial : unchecked) {
    lines += Format("  {}: {} ({})\n", trial->id, trial->of->no_content_check, MissingContent(*trial->of));
  }
  return lines;
}

std::string Failure(const Trial& trial) {
  std::string lines = Format("\n[{}] {} {}\n  path={} status={}\n", trial.outcome, trial.id, text::Quote(trial.text),
                             trial.path, trial.status);
  for (const std::string& line : trial.diff) lines += Format("  {}\n", line);
  if (!trial.error.empty()) lines += Format("  {}\n", trial.error);
  return lines;
}

}  // namespace

std::string GateReport(std::span<const Trial> trials, bool verbose) {
  std::map<std::string, int, std::less<>> outcomes;
  std::map<std::string, int, std::less<>> paths;
  Trials skipped;
  Trials unchecked;
  std::vector<std::string> deferred;
  for (const Trial& trial : trials) {
    ++outcomes[trial.outcome];
    if (trial.outcome == outcome::kDeferred) deferred.push_back(trial.id);
    // Skipped cases count among the outcomes only, not among the paths or the unchecked, so that
    // those figures are about evaluated cases alone.
    if (trial.outcome == outcome::kSkipped) {
      skipped.push_back(&trial);
      continue;
    }
    ++paths[trial.path];
    if (!MissingContent(*trial.of).empty()) unchecked.push_back(&trial);
  }
  const Trials failures = Failures(trials, false);

  std::string report =
      Format("cases: {} (evaluated {}, skipped {})\n", trials.size(), trials.size() - skipped.size(), skipped.size());
  // An outcome that never came up is read as 0, as operator[] makes the entry. These figures need
  // not add up to the evaluated cases: silently wrong ones and known issues have lines of their
  // own.
  report += Format("correct: {} · wrong: {} · deferred (needs translator): {}\n", outcomes[outcome::kCorrect],
                   outcomes[outcome::kWrong], deferred.size());
  report += Format("SILENTLY WRONG (fast path): {}   ← must be 0\n", outcomes[outcome::kSilentlyWrong]);
  report += Format("paths: fastpath {} · system {} · translator {} · none {}\n", paths[core::path::kFastPath],
                   paths[core::path::kSystem], paths[core::path::kTranslator], paths[core::path::kNone]);
  report += Format("{} cases without content check\n", unchecked.size());
  if (const int known = outcomes[outcome::kKnownIssue]; known > 0) {
    report += Format("KNOWN ISSUES (fail, not gating): {}\n", known);
    for (const Trial* trial : failures) {
      if (trial->outcome != outcome::kKnownIssue) continue;
      report += Format("  {} {}: {}\n", trial->id, text::Quote(trial->text), trial->of->known_issue);
    }
  }
  // Known issues come before this, so that they are told in the short report too.
  if (!verbose) return report;
  report += Format("deferred: {}\n", text::Join(deferred, " ")) + Skipped(skipped) + Unchecked(unchecked);
  for (const Trial* trial : failures) report += Failure(*trial);
  return report;
}

}  // namespace kesp::eval

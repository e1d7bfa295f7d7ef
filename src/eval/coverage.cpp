/*
 * Plays the cases and reports two things: a table of how they were understood, by capability and
 * language, and the templates and guards of the rules that no case met. Before the trials run, two
 * matchers are built for each set, one without a home and one with it. The trials fill the table,
 * but what the rules met is found by matching the texts of the cases again, apart from the played
 * application. Skipped cases are counted and meet nothing.
 */
#include "eval/coverage.h"

#include <map>
#include <set>
#include <string_view>
#include <utility>
#include <vector>

#include "base/contains.h"
#include "base/text.h"
#include "eval/isolation.h"
#include "eval/theatre.h"
#include "eval/trial.h"
#include "wire/application.h"

namespace kesp::eval {
namespace {

// Cases by who understood them.
struct Counts {
  int64_t by_rules = 0;
  int64_t by_others = 0;
  int64_t skipped = 0;

  void Add(const Trial& trial) {
    constexpr std::string_view kRules[] = {core::path::kFastPath, core::path::kSystem};
    const bool is_fast = Contains(kRules, trial.path);
    // Skipped wins over the path, so each case lands in exactly one column.
    ++(trial.outcome == outcome::kSkipped ? skipped : is_fast ? by_rules : by_others);
  }

  Counts& operator+=(const Counts& other) {
    by_rules += other.by_rules;
    by_others += other.by_others;
    skipped += other.skipped;
    return *this;
  }
};

using Key = std::pair<std::string, std::string>;  // capability and language

std::string Row(const Key& key, const Counts& counts) {
  return Format("{:<22} {:<4} {:>5} {:>10} {:>7}\n", key.first, key.second, counts.by_rules, counts.by_others,
                counts.skipped);
}

std::string Table(const std::map<Key, Counts>& counts) {
  std::string table =
      Format("{:<22} {:<4} {:>5} {:>10} {:>7}\n", "capability", "lang", "fast", "translator", "skipped");
  Counts total;
  for (const auto& [key, count] : counts) {
    table += Row(key, count);
    total += count;
  }
  return table + Row({"total", ""}, total);
}

// What an utterance finds open, as the rules are told.
std::string_view ContextOf(const Case& test) {
  // A case that expects nothing but a choice is matched as if a question were open, even when its
  // setup names none. "agent" is passed on as it is, and whatever else is open becomes "question".
  constexpr std::string_view kChoices[] = {"system.select", "system.next"};
  const std::string_view open = test.setup ? std::string_view(test.setup->open) : "";
  if (open == "agent") return open;
  const bool chooses = test.expect.size() == 1 && Contains(kChoices, test.expect.front().capability);
  return chooses || !open.empty() ? "question" : "";
}

// The rules of one language, and which of them the cases have met.
class Rules final {
 public:
  // Both outlive it.
  Rules(const fastpath::Matcher& usual, const fastpath::Matcher& at_home) : usual_(usual), at_home_(at_home) {}

  void Meet(const Case& test) {
    const fastpath::Matcher& matcher = test.home ? at_home_ : usual_;
    // The turns before the case count as met too; they are matched without a context.
    for (const Turn& turn : test.setup.value_or(Setup()).turns) Note(matcher.Match(turn.text, "", test.recorded_at));
    Note(matcher.Match(test.text, ContextOf(test), test.recorded_at));
  }

  std::string Unmet(std::string_view language) const {
    std::vector<std::string> templates;
    for (const fastpath::Template& form : usual_.language().templates) {
      if (!Contains(templates, form.id)) templates.push_back(form.id);
    }
    std::vector<std::string> guards;
    for (const fastpath::GuardInfo& guard : fastpath::GuardCatalogue()) guards.emplace_back(guard.id);
    guards.emplace_back(fastpath::kCaptureCommand.id);
    // Taken before the met ones are erased, so that the report can say, for example, "3 of 40".
    const size_t all = templates.size();
    const auto is_met = [this](const std::string& id) { return met_.contains(id); };
    std::erase_if(templates, is_met);
    std::erase_if(guards, is_met);
    return Format("\n{0}: templates never exercised ({1} of {2}): {3}\n{0}: guards never exercised: {4}\n", language,
                  templates.size(), all, Listed(templates), Listed(guards));
  }

 private:
  static std::string Listed(const std::vector<std::string>& ids) { return ids.empty() ? "none" : text::Join(ids, " "); }

  // Templates and guards share one set, so an id used by both would hide an unmet one. A guard is
  // noted even where no template matched.
  void Note(const fastpath::Outcome& outcome) {
    const fastpath::Report& report = outcome.report;
    if (report.matched) met_.insert(report.form);
    met_.insert(report.guard);
    if (report.dictation) met_.emplace(fastpath::kCaptureCommand.id);
  }

  const fastpath::Matcher& usual_;
  const fastpath::Matcher& at_home_;
  std::set<std::string> met_;  // ids of templates and guards
};

// It lives as long as the options, or copies of them.
Result<const fastpath::Matcher*> MatcherOf(std::string_view language, const std::string& home_path,
                                           const wire::Options& options) {
  wire::Options few = wire::ForCases(options);
  few.home_fixture = home_path;
  few.stage = [](wire::Application& app) { return Isolate(app, std::make_shared<calendar::Memory>()); };
  const std::unique_ptr<wire::Application> app = TRY(wire::Build(std::move(few)));
  const pipeline::Language& made = app->pipeline.parts().LanguageOf({.language = std::string(language)});
  // The application ends here while the caller goes on using the matcher, so the matcher must not
  // belong to the application alone. The cast to a reference throws if the rules are of another
  // type.
  return dynamic_cast<const wire::Rules&>(*made.rules).language().matcher.get();
}

std::string LanguageOf(const std::string& language) { return language.empty() ? "de" : language; }

}  // namespace

Result<std::string> Coverage(Tasks& tasks, std::span<const Set> sets, const std::string& home_path,
                             const wire::Options& options) {
  std::map<std::string, Rules> rules;
  for (const Set& set : sets) {
    const std::string language = LanguageOf(set.language);
    const fastpath::Matcher* usual = TRY(MatcherOf(language, "", options));
    const fastpath::Matcher* at_home = TRY(MatcherOf(language, home_path, options));
    // try_emplace keeps the first entry, so sets of one language gather what they met in one
    // place.
    rules.try_emplace(language, *usual, *at_home);
  }
  const Theatre theatre = TRY(OpenTheatre(options, home_path));
  const std::vector<Trial> trials = RunTrials(tasks, sets, theatre.runner, {.is_gate = true});
  std::map<Key, Counts> counts;
  for (const Trial& trial : trials) {
    const std::vector<Expected>& expected = trial.of->expect;
    const std::string language = LanguageOf(trial.language);
    // Only the first expectation names the row; a case with none goes under "(none)".
    counts[{expected.empty() ? "(none)" : expected.front().capability, language}].Add(trial);
    // at() throws for a language that no set has brought in. Both sides go through LanguageOf, so
    // an empty one is "de" in both.
    if (trial.outcome != outcome::kSkipped) rules.at(language).Meet(*trial.of);
  }
  std::string report = Table(counts);
  for (const auto& [language, met] : rules) report += met.Unmet(language);
  return report;
}

}  // namespace kesp::eval

/*
 * Plays recorded cases against the application and fails when the results are not good enough.
 * Evaluate reads the flags into Settings and the options, opens a theatre and loads the sets; Play
 * then chooses between the coverage report, the gate without models and the whole run over one or
 * more models. A whole run gathers the scores of its models in one Evaluation, from which the
 * text, the JSON and the Markdown are made. The ways share one Tasks object that is bound to the
 * interrupt, and CheckRun turns an interrupted run into an error.
 */
#include <algorithm>
#include <cstdio>
#include <optional>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "app/commands.h"
#include "app/interrupt.h"
#include "app/print.h"
#include "app/report_file.h"
#include "base/environment.h"
#include "base/log.h"
#include "base/tasks.h"
#include "base/text.h"
#include "eval/coverage.h"
#include "eval/gate.h"
#include "eval/report.h"
#include "eval/score.h"
#include "eval/sets.h"
#include "eval/theatre.h"
#include "eval/trial.h"

namespace kesp::app {
namespace {

using eval::Set;
using eval::Theatre;
using eval::Trial;

struct Settings {
  std::string cases = "testdata/cases.jsonl";
  std::string language;
  std::string phases;
  std::string home = "testdata/home.json";
  bool verbose = false;
  bool coverage = false;

  // Any of these asks for more than the gate.
  bool llm = false;
  std::string models;
  std::string json;
  std::string report;
  int64_t repeat = 1;
  double min_correct = 0;
  Duration max_p90{};
  double max_errors = -1;  // what the gates of a whole run have, when negative

  // Neither this nor the timeout makes a run whole: the timeout holds for the gate as well, and
  // only RunAll passes the concurrency on.
  int64_t concurrency = 4;
  Duration timeout = std::chrono::seconds(30);

  // Compares values and does not know which flags were given: "-repeat 1" and "-min-correct 0"
  // stay with the gate, while "-max-errors 0" asks for a whole run because its default is
  // negative.
  bool IsWhole() const {
    return llm || !models.empty() || !json.empty() || !report.empty() || repeat > 1 || min_correct > 0 ||
           max_p90 > Duration() || max_errors >= 0;
  }
};

// The flags point into `settings`, which therefore has to stay where it is until they have been
// read.
std::vector<Flag> FlagsOf(Settings& settings) {
  return {
      {"cases", &settings.cases, "golden cases: comma list of files, optionally with language (en:file.jsonl)"},
      {"phase", &settings.phases, "comma list of phases (default all)"},
      {"v", &settings.verbose, "print failures (full run: also asked, inbox, deferred)"},
      {"lang", &settings.language, "language of the cases (de, en); default per file (meta line, file name)"},
      {"home", &settings.home, "fake home for cases marked \"home\""},
      {"llm", &settings.llm, "full run; requires a configured translator (-providers / KESP_PROVIDERS or KESP_LLM_*)"},
      {"models", &settings.models,
       "comma list of models: run once per model, overriding the model of the configured LLM chain"},
      {"repeat", &settings.repeat, "run every case that reaches the translator N times (flakiness)"},
      {"concurrency", &settings.concurrency, "cases in flight (full run)"},
      {"timeout", &settings.timeout, "deadline per case"},
      {"json", &settings.json, "write the machine-readable result to this file"},
      {"report", &settings.report, "write a Markdown report to this file"},
      {"min-correct", &settings.min_correct,
       "fail if the translator path is correct in fewer than this share of trials (0..1)"},
      {"max-p90", &settings.max_p90, "fail if the translator path p90 latency is above this (e.g. 2s)"},
      {"max-errors", &settings.max_errors,
       "fail if more than this share of translator trials are model errors or timeouts (0..1; full run default 0.05)"},
      {"coverage", &settings.coverage,
       "print the coverage report: cases per capability, language and path; fast-path templates and guards no case "
       "exercises"},
  };
}

eval::Options OptionsOf(const Settings& settings) {
  const std::vector<std::string> phases = Items(settings.phases);
  return {.timeout = settings.timeout, .phases = {phases.begin(), phases.end()}};
}

// Clears both sources of a model, the providers file and the separate values for one, and keeps
// the other options, such as the directory.
wire::Options WithoutModels(wire::Options options) {
  options.providers_path.clear();
  options.llm_url.clear();
  options.llm_key.clear();
  options.llm_models.clear();
  return options;
}

bool IsPlayed(const Trial& trial) { return trial.outcome != eval::outcome::kSkipped; }

// Fails for a run that proves nothing. A mistyped phase is no reason to pass.
Result<> CheckRun(const Tasks& tasks, bool has_played, const Settings& settings) {
  // Asked first, because an interrupted run may have played nothing yet, and the phase would then
  // be blamed for it.
  if (!tasks.context().Alive()) return Error("interrupted");
  if (has_played) return {};
  return Error(settings.phases.empty() ? "no case could be played"
                                       : Format("no case of phase {} could be played", settings.phases));
}

// The rules alone, and every case once.
Result<> PassGate(Tasks& tasks, std::span<const Set> sets, const Theatre& theatre, const Settings& settings) {
  eval::Options options = OptionsOf(settings);
  options.is_gate = true;
  int64_t silent = 0;
  int64_t wrong = 0;
  bool has_played = false;
  // Runs the sets one at a time so that each gets its own report. The counts add up over all of
  // them, so a bad set does not keep the later ones from being played.
  for (const Set& set : sets) {
    if (sets.size() > 1) Print("== {}", set.name);
    const std::vector<Trial> trials = eval::RunTrials(tasks, {&set, 1}, theatre.runner, options);
    std::fputs(eval::GateReport(trials, settings.verbose).c_str(), stdout);
    silent += std::ranges::count(trials, eval::outcome::kSilentlyWrong, &Trial::outcome);
    wrong += std::ranges::count(trials, eval::outcome::kWrong, &Trial::outcome);
    has_played = has_played || std::ranges::any_of(trials, IsPlayed);
  }
  TRY(CheckRun(tasks, has_played, settings));
  if (silent + wrong == 0) return {};
  return Error(Format("{} silently wrong, {} wrong{}", silent, wrong, settings.verbose ? "" : " (-v shows them)"));
}

// Tells each further tenth of the trials.
Procedure<size_t, size_t> Progress() {
  // The closure remembers the last tenth it told, so each model needs a fresh one. Of 45 trials,
  // the 4th gives 40 / 45 = 0 and is silent, and the 5th gives 50 / 45 = 1 and prints "5/45".
  return [told = size_t(0)](size_t ended, size_t all) mutable {
    const size_t tenth = ended * 10 / all;
    if (tenth <= told && ended != all) return;
    told = tenth;
    std::fprintf(stderr, "  %zu/%zu\n", ended, all);
  };
}

// A run with one model, or with those of the configuration where its name is empty.
struct Candidate {
  std::string model;
  Theatre theatre;
};

Result<std::vector<Candidate>> CandidatesOf(const Theatre& usual, const wire::Options& options,
                                            const Settings& settings) {
  const std::vector<std::string> models = Items(settings.models);
  // Names of models only override the model of a configured chain, so they need a translator just
  // as -llm does. A run that is whole for another reason, such as -json, may go on without one.
  if ((settings.llm || !models.empty()) && usual.translators.empty()) {
    return Error("no translator configured: set -providers (or KESP_PROVIDERS, or KESP_LLM_URL/KEY/MODELS)");
  }
  // The unnamed candidate takes a copy of the theatre that is already open.
  if (models.empty()) return std::vector{Candidate{.theatre = usual}};
  std::vector<Candidate> candidates;
  for (const std::string& model : models) {
    // All theatres are opened before the first trial, so one that cannot be opened ends the
    // command before time is spent on the others.
    Theatre theatre = TRY(eval::OpenTheatre(options, settings.home, model));
    candidates.push_back({model, std::move(theatre)});
  }
  return candidates;
}

Result<std::optional<ReportFile>> OpenReport(const std::string& path) {
  if (path.empty()) return std::nullopt;
  return ReportFile::Open(path);
}

// Every case with each model, scored and reported.
Result<> RunAll(Tasks& tasks, std::span<const Set> sets, std::vector<Candidate> candidates, const Settings& settings) {
  // Opened before anything is played, so that a path that cannot be written fails at once and not
  // after a long run.
  std::optional<ReportFile> json = TRY(OpenReport(settings.json));
  std::optional<ReportFile> markdown = TRY(OpenReport(settings.report));
  // Looking at the front is allowed because CandidatesOf gives at least one candidate: the usual
  // theatre, or one for each name.
  eval::Evaluation evaluation = {
      .at = SystemNow(),
      .repeat = settings.repeat,
      .concurrency = settings.concurrency,
      .timeout_ms = Milliseconds(settings.timeout),
      .translator = !candidates.front().theatre.translators.empty(),
  };
  std::ranges::transform(sets, std::back_inserter(evaluation.sets), eval::InfoOf);
  eval::Options options = OptionsOf(settings);
  options.repeat = settings.repeat;
  options.concurrency = settings.concurrency;
  eval::Gates gates = {.min_correct = settings.min_correct, .max_p90 = settings.max_p90};
  // A negative value leaves the limit that Gates has by itself, while 0 tolerates no error.
  if (settings.max_errors >= 0) gates.max_errors = settings.max_errors;

  bool has_played = false;
  for (auto& [model, theatre] : candidates) {
    if (!model.empty()) std::fprintf(stderr, "model %s …\n", model.c_str());
    options.progress = Progress();
    std::vector<Trial> trials = eval::RunTrials(tasks, sets, theatre.runner, options);
    has_played = has_played || std::ranges::any_of(trials, IsPlayed);
    // Kept before the check for an interrupt, so that the trials played so far still reach the
    // reports.
    evaluation.models.push_back(eval::Score(model, theatre.translators, std::move(trials)));
    if (!tasks.context().Alive()) break;  // what was not played breaks no gate
    std::ranges::move(eval::Violations(evaluation.models.back(), gates), std::back_inserter(evaluation.violations));
  }

  std::fputs(evaluation.Text(settings.verbose).c_str(), stdout);
  // Both files are written before either result is checked, so a failure with the JSON does not
  // cost the Markdown.
  const Result<> json_written = json ? json->Write(json::Write(evaluation, json::Indent::kTwo) + "\n") : Result<>();
  const Result<> markdown_written = markdown ? markdown->Write(evaluation.Markdown()) : Result<>();
  TRY(json_written);
  TRY(markdown_written);
  // Comes after the writing: an interrupted run leaves its reports and still ends with an error.
  TRY(CheckRun(tasks, has_played, settings));
  if (evaluation.violations.empty()) return {};
  return Error("gate failed: " + text::Join(evaluation.violations, "; "));
}

Result<> Play(Tasks& tasks, std::span<const Set> sets, const Theatre& theatre, const wire::Options& options,
              const Settings& settings) {
  // Coverage goes before all else, even when other flags ask for a whole run.
  if (settings.coverage) {
    const std::string report = TRY(eval::Coverage(tasks, sets, settings.home, options));
    // With `true` for the played cases, only an interrupt can fail here, and then the report is
    // not printed.
    TRY(CheckRun(tasks, true, settings));
    std::fputs(report.c_str(), stdout);
    return {};
  }
  if (!settings.IsWhole()) return PassGate(tasks, sets, theatre, settings);
  std::vector<Candidate> candidates = TRY(CandidatesOf(theatre, options, settings));
  // Stands behind CandidatesOf, so that warnings from opening the theatres of the models still get
  // through.
  log::SetLeast(log::Level::kError);  // what the providers lack has been told, and how they fail is in the reports
  return RunAll(tasks, sets, std::move(candidates), settings);
}

// Checks the upper end alone, since a negative -max-errors has a meaning of its own. "-max-errors
// 5" ends with the text about the flags and status 2.
Result<> CheckShare(std::string_view flag, double share) {
  return share <= 1 ? Result<>() : Error(Format("flag -{} is a share of at most 1", flag), FlagsShown(2));
}

}  // namespace

Result<> Evaluate(Arguments arguments) {
  wire::Options options = wire::FromEnvironment();
  // Replaces what the environment may have set. The flags are read later and point into the same
  // options, so -directory still wins.
  options.directory_path = "testdata/directory.json";
  Settings settings;
  std::vector<Flag> flags = FlagsOf(settings);
  for (Flag& flag : FileFlags(options)) flags.push_back(std::move(flag));
  const std::vector<std::string_view> words = TRY(ReadFlags("eval", flags, arguments));
  if (!words.empty()) return Error("eval takes no words: " + text::Quote(words.front()));
  TRY(CheckShare("min-correct", settings.min_correct));
  TRY(CheckShare("max-errors", settings.max_errors));
  // Lower numbers are raised and not refused: "-repeat 0" plays each case once and, being 1 by
  // then, does not ask for a whole run.
  settings.repeat = std::max<int64_t>(settings.repeat, 1);
  settings.concurrency = std::max<int64_t>(settings.concurrency, 1);
  // Zero or a negative span would leave no time for a case, so the default of 30 seconds takes its
  // place.
  if (settings.timeout <= Duration()) settings.timeout = Settings().timeout;

  // Must happen before the theatre is opened, because the theatre is made from these options. A
  // configured model thus plays no part in the gate or the coverage report.
  if (!settings.IsWhole() || settings.coverage) options = WithoutModels(std::move(options));
  log::SetLeast(log::Level::kWarn);  // every case has an application that would tell what it is made of
  const Interrupt interrupt;
  const Theatre theatre = TRY(eval::OpenTheatre(options, settings.home));
  const std::vector<Set> sets = TRY(eval::LoadSets(settings.cases, settings.language, theatre.catalog));
  // Declared after the interrupt whose context it uses, and so destroyed before it.
  Tasks tasks(interrupt.context());
  return End(tasks, Play(tasks, sets, theatre, options, settings));
}

}  // namespace kesp::app

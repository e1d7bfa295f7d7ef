/*
 * Turns the scorecards of a run into text for a terminal, into Markdown and into JSON. Text and
 * Markdown take the same rows from RowsOf and differ in how they lay them out, so a new column
 * reaches both tables at once. The scores are counted before they get here: the code below formats
 * them and picks what is worth a line. A value that was not measured is shown as a dash, to keep
 * it apart from a real zero.
 */
#include "eval/report.h"

#include <algorithm>
#include <array>
#include <iterator>
#include <map>
#include <string_view>

#include "base/json_fields.h"
#include "base/text.h"

namespace kesp::eval {
namespace {

constexpr std::string_view kMissing = "–";

// Takes milliseconds and chooses the unit by size: 0.5 gives "0.5 ms", 250 gives "250 ms" and 1500
// gives "1.50 s". Zero counts as not measured, as when no trial took this path.
std::string Milliseconds(double span) {
  if (span == 0) return std::string(kMissing);
  if (span < 10) return Format("{:.1f} ms", span);
  return span < 1000 ? Format("{:.0f} ms", span) : Format("{:.2f} s", span / 1000);
}

// 19 of 21 gives "90.5%". With nothing to take a share of there is a dash instead of a division by
// zero.
std::string Share(int64_t part, int64_t whole) {
  return whole == 0 ? std::string(kMissing)
                    : Format("{:.1f}%", 100 * static_cast<double>(part) / static_cast<double>(whole));
}

// "c 5 · a 2 · b 2"
std::string Counts(const std::map<std::string, int64_t>& counts) {
  std::vector<std::pair<std::string, int64_t>> sorted(counts.begin(), counts.end());
  // The map yields the names in alphabetical order and the sort is stable, so equal counts stay in
  // that order and the output does not vary between runs.
  std::ranges::stable_sort(sorted, std::greater(), &std::pair<std::string, int64_t>::second);
  std::vector<std::string> texts;
  for (const auto& [name, count] : sorted) texts.push_back(Format("{} {}", name, count));
  return text::Join(texts, " · ");
}

// `mark` stands around the name of each set.
std::string SetsOf(const Evaluation& evaluation, std::string_view mark) {
  std::vector<std::string> sets;
  for (const auto& [name, path, language, cases] : evaluation.sets) {
    sets.push_back(Format("{0}{1}{0} ({2}, {3} cases)", mark, name, language.empty() ? "default" : language, cases));
  }
  return text::Join(sets, ", ");
}

std::string Timeout(const Evaluation& evaluation) { return ToText(std::chrono::milliseconds(evaluation.timeout_ms)); }

using Row = std::array<std::string, 17>;

// The order has to match that of RowOf. The compiler rejects too many entries, but too few would
// leave empty cells at the end without a word.
const Row kHeader = {"model", "LLM trials", "correct",      "silently wrong", "wrong", "asked",
                     "inbox", "errors",     "timeouts",     "fallback",       "flaky", "p50",
                     "p90",   "max",        "fast-path SW", "tokens",         "cost"};

// All columns from the trials to the maximum latency are about the translator path; the fast path
// has just its silently wrong cases here. Flaky cases are set against the number of cases, not of
// trials, since a case is flaky over all its runs. Tokens and cost depend on what the provider
// reported, so 900 prompt and 90 completion tokens give 990, and none reported gives a dash.
Row RowOf(const Scorecard& score) {
  const PathScore& llm = score.llm;
  const models::Usage& usage = score.usage;
  const auto count = [&llm](const char* outcome) { return Format("{}", llm.Count(outcome)); };
  return {score.Title(),
          Format("{}", llm.trials),
          Share(llm.Count(outcome::kCorrect), llm.trials),
          count(outcome::kSilentlyWrong),
          count(outcome::kWrong),
          count(outcome::kAsked),
          count(outcome::kInbox),
          count(outcome::kError),
          count(outcome::kTimeout),
          Format("{}", score.fallbacks),
          Format("{}/{}", score.flaky.size(), llm.cases),
          Milliseconds(llm.p50),
          Milliseconds(llm.p90),
          Milliseconds(llm.max),
          Format("{}", score.fast.Count(outcome::kSilentlyWrong)),
          usage.has_tokens ? Format("{}", usage.prompt_tokens + usage.completion_tokens) : std::string(kMissing),
          usage.has_cost ? Format("{:.4f}", usage.cost) : std::string(kMissing)};
}

// The header has to come first: MarkdownTable draws its rule below the first row.
std::vector<Row> RowsOf(const Evaluation& evaluation) {
  std::vector<Row> rows = {kHeader};
  std::ranges::transform(evaluation.models, std::back_inserter(rows), RowOf);
  return rows;
}

// Pads each cell to the widest of its column, header included, plus two spaces between columns.
std::string PlainTable(const std::vector<Row>& rows) {
  std::string table;
  for (const Row& row : rows) {
    std::string line;
    for (size_t column = 0; column < row.size(); ++column) {
      size_t width = 0;
      // Characters are counted, not bytes: the dash takes three bytes in UTF-8 and "ü" two, which
      // would shift the columns after them. As this row is among those measured, the padding below
      // cannot become negative.
      for (const Row& each : rows) width = std::max(width, text::CountCharacters(each[column]));
      line += row[column] + std::string(width - text::CountCharacters(row[column]) + 2, ' ');
    }
    // The last column is padded like the others, which would leave spaces at the end of the line.
    table.append(text::TrimEnd(line, " ")) += '\n';
  }
  return table;
}

std::string MarkdownTable(const std::vector<Row>& rows) {
  std::string table;
  for (const Row& row : rows) {
    table += Format("| {} |\n", text::Join(row, " | "));
    // Compares addresses, not contents, so a later row that equals the header gets no rule. The
    // loop has to go by reference for that.
    if (&row != &rows.front()) continue;
    table += "|";
    for (size_t column = 0; column < row.size(); ++column) table += " --- |";
    table += "\n";
  }
  return table;
}

std::string UsageText(const models::Usage& usage) {
  std::string text = Format("usage: {} responses", usage.responses);
  if (usage.has_tokens) {
    text += Format(" · {} prompt + {} completion tokens", usage.prompt_tokens, usage.completion_tokens);
  }
  if (usage.has_cost) text += Format(" · cost {:.4f} (as reported by the provider)", usage.cost);
  return text + "\n";
}

// The differences are indented below the trial's line, followed by the error if there is one. Both
// may be missing.
std::string TextOf(const Trial& trial) {
  std::string text = Format("  [{}] {}/{} run {} {} path={} status={} by={}\n", trial.outcome, trial.set, trial.id,
                            trial.run, text::Quote(trial.text), trial.path, trial.status, trial.understood_by);
  for (const std::string& line : trial.diff) text += Format("      {}\n", line);
  if (!trial.error.empty()) text += Format("      {}\n", trial.error);
  return text;
}

// Sums up the three ways of a trial: by rules, by the translator, or by neither. The first two
// lines stand even with zero trials, so that models can be compared line by line; the latency of
// the translator and the deferred cases appear only when there are such trials.
std::string PathsText(const Scorecard& score) {
  const PathScore& fast = score.fast;
  const PathScore& llm = score.llm;
  std::string text = Format(
      "fast path:  {} cases · correct {} · wrong {} · SILENTLY WRONG {} · known issues {} · latency p50 {} · p90 {} · "
      "max {}\n",
      fast.trials, fast.Count(outcome::kCorrect), fast.Count(outcome::kWrong), fast.Count(outcome::kSilentlyWrong),
      fast.Count(outcome::kKnownIssue), Milliseconds(fast.p50), Milliseconds(fast.p90), Milliseconds(fast.max));
  text += Format(
      "translator: {} trials ({} cases) · correct {} ({}) · wrong {} · SILENTLY WRONG {} · asked {} · inbox {} · "
      "errors {} · timeouts {}\n",
      llm.trials, llm.cases, llm.Count(outcome::kCorrect), Share(llm.Count(outcome::kCorrect), llm.trials),
      llm.Count(outcome::kWrong), llm.Count(outcome::kSilentlyWrong), llm.Count(outcome::kAsked),
      llm.Count(outcome::kInbox), llm.Count(outcome::kError), llm.Count(outcome::kTimeout));
  if (llm.trials > 0) {
    text +=
        Format("            latency p50 {} · p90 {} · max {} (model call p50 {} · p90 {})\n", Milliseconds(llm.p50),
               Milliseconds(llm.p90), Milliseconds(llm.max), Milliseconds(llm.model_p50), Milliseconds(llm.model_p90));
  }
  if (score.none.trials > 0) {
    text += Format("deferred (no translator): {} · correct without translator: {}\n",
                   score.none.Count(outcome::kDeferred), score.none.Count(outcome::kCorrect));
  }
  return text + Format("skipped: {}\n", score.skipped);
}

std::string TextOf(const Scorecard& score, bool verbose) {
  std::string text = Format("\n== {}\n", score.Title());
  // Without a model name the title is already the chain of providers, as in "a → b", and this line
  // would repeat it.
  if (!score.model.empty() && !score.provider.empty()) {
    text += Format("provider: {}\n", text::Join(score.provider, " → "));
  }
  text += PathsText(score);
  if (!score.answered_by.empty()) {
    text += Format("answered by: {} · fallback provider used: {}\n", Counts(score.answered_by), score.fallbacks);
  }
  if (score.usage.responses > 0) text += UsageText(score.usage);
  if (!score.flaky.empty()) text += Format("flaky: {} of {} cases\n", score.flaky.size(), score.llm.cases);
  for (const auto& [set, id, said, outcomes] : score.flaky) {
    text += Format("  {}/{} {}: {}\n", set, id, text::Quote(said), text::Join(outcomes, ", "));
  }
  // `verbose` goes on to Failures, which decides which trials are listed; the counts above do not
  // depend on it.
  for (const Trial* trial : Failures(score.trials, verbose)) text += TextOf(*trial);
  return text;
}

constexpr std::string_view kWithTranslator =
    "> Translator-path numbers are valid only for the named model and provider on this date: providers change models, "
    "routing and load without notice. Latency includes the network path of the machine that ran the evaluation.\n\n";
// Stands in place of the note above when the run had no translator, since the numbers of that path
// then say nothing about a model.
constexpr std::string_view kWithoutTranslator =
    "> No translator was configured: only the deterministic fast path was measured; translator cases are "
    "deferred.\n\n";
// Starts with an empty line, as Markdown would otherwise take the text for another row of the
// table before it.
constexpr std::string_view kLegend =
    "\n*correct* = share of translator-path trials that match the expectation; *silently wrong* = executed something "
    "else without asking (must be 0); *asked* = asked back instead; *inbox* = filed to the inbox instead; "
    "*errors*/*timeouts* = the model call failed (counted apart from quality; the request went to the inbox); "
    "*fallback* = answered by a later provider of the chain; *flaky* = cases whose outcome differed between runs. "
    "Latency is the whole request, nearest-rank percentiles. Cost only where the provider reports it.\n\n";
// Ends with the rule of the table, so the rows have to follow directly. Its nine columns are those
// of FastPathRow.
constexpr std::string_view kFastPath =
    "## Fast path\n\n"
    "| model | cases | correct | wrong | silently wrong | p50 | p90 | max | skipped |\n"
    "| --- | --- | --- | --- | --- | --- | --- | --- | --- |\n";

// On one line, and inside a table.
std::string Escaped(std::string_view text) {
  std::string escaped;
  // "a|b" becomes "a\|b", and a line break becomes a space, which would otherwise end the list
  // item. Going byte by byte leaves UTF-8 intact, since no byte of a longer character equals an
  // ASCII one.
  for (const char character : text) {
    if (character == '|') escaped += '\\';
    escaped += character == '\n' ? ' ' : character;
  }
  return escaped;
}

std::string FastPathRow(const Scorecard& score) {
  const PathScore& fast = score.fast;
  return Format("| {} | {} | {} | {} | {} | {} | {} | {} | {} |\n", score.Title(), fast.trials,
                fast.Count(outcome::kCorrect), fast.Count(outcome::kWrong), fast.Count(outcome::kSilentlyWrong),
                Milliseconds(fast.p50), Milliseconds(fast.p90), Milliseconds(fast.max), score.skipped);
}

std::string FailuresOf(const Scorecard& score) {
  const std::vector<const Trial*> failures = Failures(score.trials, false);
  // A model without failures and flaky cases gets no heading either.
  if (failures.empty() && score.flaky.empty()) return "";
  std::string text = Format("\n## {}: failures\n\n", score.Title());
  for (const Trial* trial : failures) {
    // Either part may be empty. The space between them is then left at one end, where Trim removes
    // it.
    const std::string detail = text::Join(trial->diff, "; ") + " " + trial->error;
    text += Format("- **{}** `{}/{}` run {}: {} (path {}, status {}) {}\n", trial->outcome, trial->set, trial->id,
                   trial->run, text::Quote(trial->text), trial->path, trial->status, Escaped(text::Trim(detail)));
  }
  for (const auto& [set, id, said, outcomes] : score.flaky) {
    text += Format("- **flaky** `{}/{}`: {} → {}\n", set, id, text::Quote(said), text::Join(outcomes, ", "));
  }
  return text;
}

}  // namespace

SetInfo InfoOf(const Set& set) {
  return {.name = set.name, .path = set.path, .language = set.language, .cases = std::ssize(set.cases)};
}

// The details of each model come first, then the table over all of them and the broken gates, so
// that the end of a long output holds the result.
std::string Evaluation::Text(bool verbose) const {
  std::string text = Format("sets: {}\n", SetsOf(*this, ""));
  text += Format("repeat {} · concurrency {} · timeout {}\n", repeat, concurrency, Timeout(*this));
  if (!translator) text += "no translator configured: translator cases are deferred (fast path only)\n";
  for (const Scorecard& score : models) text += TextOf(score, verbose);
  text += "\n" + PlainTable(RowsOf(*this));
  for (const std::string& violation : violations) text += Format("FAIL: {}\n", violation);
  return text;
}

std::string Evaluation::Markdown() const {
  // The default zone is UTC, as the heading says. From "2026-03-01T14:05:00Z" the ten characters
  // at 0 are the date and the five at 11 the time; the seconds are dropped.
  const std::string start = Rfc3339(at.In(Zone()));
  std::string text =
      Format("# kesp evaluation\n\nRun {} {} UTC · sets {} · repeat {} · concurrency {} · timeout per case {}.\n\n",
             start.substr(0, 10), start.substr(11, 5), SetsOf(*this, "`"), repeat, concurrency, Timeout(*this));
  text += translator ? kWithTranslator : kWithoutTranslator;
  text += "## Translator path by model\n\n" + MarkdownTable(RowsOf(*this));
  text += kLegend;
  text += kFastPath;
  for (const Scorecard& score : models) text += FastPathRow(score);
  // A loop of its own, since the sections of failures would otherwise break up the rows of the
  // fast-path table.
  for (const Scorecard& score : models) text += FailuresOf(score);
  if (!violations.empty()) text += "\n## Gate\n\n";
  for (const std::string& violation : violations) text += Format("- FAIL: {}\n", violation);
  return text;
}

// These keys are what other programs read, so renaming one changes the format even if the member
// keeps its name. They may differ from the members: `language` is written as "lang". Fields with
// kOmitEmpty are left out when empty, so a reader has to cope with their absence.
JSON_FIELDS(SetInfo,
            Field("name", &SetInfo::name),
            Field("path", &SetInfo::path),
            Field("lang", &SetInfo::language, kOmitEmpty),
            Field("cases", &SetInfo::cases))

JSON_FIELDS(Evaluation,
            Field("at", &Evaluation::at),
            Field("sets", &Evaluation::sets),
            Field("repeat", &Evaluation::repeat),
            Field("concurrency", &Evaluation::concurrency),
            Field("timeout_ms", &Evaluation::timeout_ms),
            Field("translator", &Evaluation::translator),
            Field("models", &Evaluation::models),
            Field("violations", &Evaluation::violations, kOmitEmpty))

}  // namespace kesp::eval

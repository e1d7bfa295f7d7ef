/*
 * Tests scoring, gates and reports together: trials are made by hand, Score sums them up, and the
 * results go through Violations, the texts of Evaluation or GateReport. No stage or model takes
 * part, as the outcome of each trial is simply given. The expected texts are mostly compared
 * whole, so a change of wording, order or spacing shows up here.
 */
#include "eval/report.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "eval/gate.h"

namespace kesp::eval {
namespace {

using std::chrono::milliseconds;
using testing::ElementsAre;
using testing::HasSubstr;

// The percentile is a value that occurs, not one between two: 50% of four values is the second
// smallest, here 2, and 90% of ten the ninth. The input need not be sorted, and an empty one gives
// 0.
TEST(Percentile, IsTheNearestRank) {
  EXPECT_EQ(Percentile({}, 90), 0);
  EXPECT_EQ(Percentile({7}, 1), 7);
  EXPECT_EQ(Percentile({4, 1, 3, 2}, 50), 2);
  EXPECT_EQ(Percentile({10, 9, 8, 7, 6, 5, 4, 3, 2, 1}, 90), 9);
  EXPECT_EQ(Percentile({3, 1, 2}, 100), 3);
}

class Report : public testing::Test {
 protected:
  // The trial points into `cases_` and must not outlive the fixture. Only the path "translator"
  // gets an "llm" call, which is what makes a trial count for the translator path even if its path
  // says otherwise.
  Trial Of(size_t test, std::string_view path, const char* outcome, Duration latency = milliseconds(250)) const {
    return {.of = &cases_[test],
            .set = "cases",
            .id = cases_[test].id,
            .text = cases_[test].text,
            .outcome = outcome,
            .path = std::string(path),
            .status = "done",
            .latency = latency,
            .usage = {.calls = {path == "translator" ? "llm 1 a 200" : "answer 1 a 200"}}};
  }

  // Tests refer to these by place, so their order matters. A has quotes in its text, to show how
  // they are escaped; B has a known issue and expects a call without saying to whom; C is plain.
  const std::vector<Case> cases_ = {{.id = "A", .text = "Kauf \"Brot\""},
                                    {.id = "B",
                                     .text = "Ruf Mira an",
                                     .expect = {{.capability = "call.start", .status = "done"}},
                                     .known_issue = "numbers",
                                     .no_content_check = "a list"},
                                    {.id = "C", .text = "Licht an"}};
};

TEST_F(Report, BreaksAGateForEachFault) {
  std::vector<Trial> trials = {Of(0, "fastpath", outcome::kSilentlyWrong), Of(1, "fastpath", outcome::kWrong),
                               Of(2, "", outcome::kWrong, {})};
  // Without translator trials there is one line that says so, not a share of correct ones below
  // 95%.
  EXPECT_THAT(Violations(Score("m", {}, trials), {.min_correct = 0.95}),
              ElementsAre("m: 1 silently wrong", "m: 1 wrong on the fast path",
                          "m: 1 wrong without being understood (does their setup fail?)",
                          "m: no translator-path trials (is a translator configured?)"));

  trials = {Of(0, "translator", outcome::kCorrect)};
  trials[0].usage = {};  // the case plays the model
  EXPECT_THAT(Violations(Score("m", {}, trials), {.min_correct = 0.95}),
              ElementsAre("m: no translator-path trials (is a translator configured?)"));

  // Of 21 trials 19 are correct, which is 90.5%, and two failed, which is 9.5%. The two count for
  // the translator although their path is "fastpath" or empty. The slow one sets the maximum but
  // leaves the p90 at 250.
  trials.assign(19, Of(0, "translator", outcome::kCorrect));
  trials.push_back(Of(0, "fastpath", outcome::kTimeout, milliseconds(3000)));  // in a setup turn of a case by rules
  trials.push_back(Of(2, "", outcome::kError, {}));
  const Scorecard score = Score("", {"a", "b"}, trials);
  EXPECT_EQ(score.llm.p90, 250);
  EXPECT_EQ(score.llm.max, 3000);
  // A limit that is just reached is kept: a p90 of 250 ms passes a gate of 250 ms.
  EXPECT_THAT(Violations(score, {.min_correct = 0.9, .max_errors = 0.1, .max_p90 = milliseconds(250)}), ElementsAre());
  // `max_errors` is left at its default here, the 5% in the second line. As the model has no name,
  // the chain of providers stands for it.
  EXPECT_THAT(Violations(score, {.min_correct = 0.95, .max_p90 = milliseconds(200)}),
              ElementsAre("a → b: translator path correct 90.5% < 95.0%",
                          "a → b: 2 of 21 translator trials failed (9.5% > 5.0%: provider outage, key or model?)",
                          "a → b: translator path p90 250 ms > 200ms"));
}

TEST_F(Report, ComparesModels) {
  // Case A has two runs with different outcomes, which makes it flaky: one of the one case that
  // the translator had. B takes half a millisecond, to show the decimal, and C is deferred.
  std::vector<Trial> trials = {Of(0, "translator", outcome::kCorrect), Of(0, "translator", outcome::kWrong),
                               Of(1, "fastpath", outcome::kCorrect, std::chrono::microseconds(500)),
                               Of(2, "none", outcome::kDeferred)};
  trials[0].understood_by = trials[1].understood_by = "qwen";
  // The call names "b", the second provider of the chain, so this trial is the one fallback in the
  // report. No cost is set, hence the dash in the last column.
  trials[0].usage = {
      .responses = 1, .prompt_tokens = 900, .completion_tokens = 90, .has_tokens = true, .calls = {"llm 2 b 200"}};
  trials[1].run = 2;
  // The bar stays as it is in the plain text and is escaped in Markdown.
  trials[1].diff = {"#0 title: want \"a|b\" got \"\""};
  const Evaluation evaluation = {.at = Time(1'772'373'900),
                                 .sets = {{.name = "cases", .path = "x/cases.jsonl", .cases = 3}},
                                 .repeat = 2,
                                 .concurrency = 4,
                                 .timeout_ms = 1500,
                                 .translator = true,
                                 .models = {Score("grün", {"a", "b"}, trials)},
                                 .violations = {"grün: slow"}};
  EXPECT_EQ(evaluation.Text(false), R"(sets: cases (default, 3 cases)
repeat 2 · concurrency 4 · timeout 1.5s

== grün
provider: a → b
fast path:  1 cases · correct 1 · wrong 0 · SILENTLY WRONG 0 · known issues 0 · latency p50 0.5 ms · p90 0.5 ms · max 0.5 ms
translator: 2 trials (1 cases) · correct 1 (50.0%) · wrong 1 · SILENTLY WRONG 0 · asked 0 · inbox 0 · errors 0 · timeouts 0
            latency p50 250 ms · p90 250 ms · max 250 ms (model call p50 – · p90 –)
deferred (no translator): 1 · correct without translator: 0
skipped: 0
answered by: qwen 2 · fallback provider used: 1
usage: 1 responses · 900 prompt + 90 completion tokens
flaky: 1 of 1 cases
  cases/A "Kauf \"Brot\"": correct, wrong
  [wrong] cases/A run 2 "Kauf \"Brot\"" path=translator status=done by=qwen
      #0 title: want "a|b" got ""

model  LLM trials  correct  silently wrong  wrong  asked  inbox  errors  timeouts  fallback  flaky  p50     p90     max     fast-path SW  tokens  cost
grün   2           50.0%    0               1      0      0      0       0         1         1/1    250 ms  250 ms  250 ms  0             990     –
FAIL: grün: slow
)");
  // Checked in pieces: the heading, a row of each table, and the failures with the gate that
  // follows them.
  const std::string markdown = evaluation.Markdown();
  EXPECT_THAT(markdown, HasSubstr("Run 2026-03-01 14:05 UTC · sets `cases` (default, 3 cases) · repeat 2 ·"));
  EXPECT_THAT(markdown, HasSubstr("| grün | 2 | 50.0% | 0 | 1 | 0 | 0 | 0 | 0 | 1 | 1/1 | 250 ms | 250 ms | 250 ms | "
                                  "0 | 990 | – |\n"));
  EXPECT_THAT(markdown, HasSubstr("| grün | 1 | 1 | 0 | 0 | 0.5 ms | 0.5 ms | 0.5 ms | 0 |\n"));
  EXPECT_THAT(markdown, HasSubstr(R"(
## grün: failures

- **wrong** `cases/A` run 2: "Kauf \"Brot\"" (path translator, status done) #0 title: want "a\|b" got ""
- **flaky** `cases/A`: "Kauf \"Brot\"" → correct, wrong

## Gate

- FAIL: grün: slow
)"));
}

TEST_F(Report, TellsWhatAGateFound) {
  // The five trials have five different outcomes. The skipped one has no path, so the paths add up
  // to the four evaluated: three by rules and one by none.
  std::vector<Trial> trials = {Of(2, "", outcome::kSkipped), Of(0, "fastpath", outcome::kCorrect),
                               Of(1, "fastpath", outcome::kKnownIssue), Of(2, "none", outcome::kDeferred),
                               Of(0, "fastpath", outcome::kSilentlyWrong)};
  trials[0].diff = {"preconditions: rain"};
  trials[2].diff = {"known issue: numbers", "#0 person: want \"mira\" got \"\""};
  trials[4].diff = {"#0 status: want done got draft"};
  // A known issue is counted and listed apart from the wrong ones, with its reason but not its
  // differences.
  const std::string summary = R"(cases: 5 (evaluated 4, skipped 1)
correct: 1 · wrong: 0 · deferred (needs translator): 1
SILENTLY WRONG (fast path): 1   ← must be 0
paths: fastpath 3 · system 0 · translator 0 · none 1
1 cases without content check
KNOWN ISSUES (fail, not gating): 1
  B "Ruf Mira an": numbers
)";
  EXPECT_EQ(GateReport(trials, false), summary);
  // The verbose report begins with the same summary and adds the ids, the reasons and the
  // differences behind its counts.
  EXPECT_EQ(GateReport(trials, true), summary + R"(deferred: C
skipped (preconditions 1):
  C: preconditions: rain
without content check:
  B: a list (call.start without person|name)

[silently_wrong] A "Kauf \"Brot\""
  path=fastpath status=done
  #0 status: want done got draft

[known_issue] B "Ruf Mira an"
  path=fastpath status=done
  known issue: numbers
  #0 person: want "mira" got ""
)");
}

}  // namespace
}  // namespace kesp::eval

/*
 * Checks how trials are planned, repeated, timed out and cancelled, with stages made up on the
 * spot in place of an application. CaseOf and Answer fit together: the card holds just the action
 * that the case expects, so it is judged correct unless a test changes something. Told shortens
 * each trial to id, run and outcome, which also shows their order.
 */
#include "eval/trial.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <latch>

#include "base/text.h"

namespace kesp::eval {
namespace {

using core::Card;
using core::Request;
using testing::ElementsAre;

Case CaseOf(std::string id) {
  return {.id = std::move(id),
          .mode = core::mode::kInteractive,
          .device = "phone",
          .recorded_at = Time(1'773'219'600),
          .text = "Kauf Brot",
          .expect = {{.capability = "todo.create", .status = "done"}}};
}

// The path is left to the caller, because it decides together with the usage whether a trial
// counts as one of a model.
Card Answer(const Request& request, std::string_view path) {
  return {.request_id = request.id,
          .at = request.recorded_at,
          .status = "done",
          .path = std::string(path),
          .actions = {{.capability = "todo.create", .status = "done"}}};
}

using Handle = std::function<Card(const Context&, Request)>;

// Gives the same stage for any case, with a clock that does nothing and no question open. The
// handle is copied into each stage, so a temporary lambda will do, but whatever it captures by
// reference has to live on while trials run.
Runner RunnerOf(Handle handle) {
  return [=](const Case&, std::string_view) -> Result<Stage> {
    return Stage{
        .handle = handle, .set_clock = [](const Context&, const Time&) {}, .open = [](const Request&) { return ""; }};
  };
}

std::vector<std::string> Told(const std::vector<Trial>& trials) {
  std::vector<std::string> lines;
  for (const Trial& trial : trials) lines.push_back(Format("{} {} {}", trial.id, trial.run, trial.outcome));
  return lines;
}

TEST(Trials, RepeatWhatAModelUnderstood) {
  // Of these five cases only "model" and "out" are to be repeated. "rules" takes another path,
  // "played" reaches the translator's path without a call, and "left" is skipped.
  const std::vector<Set> sets = {
      {.name = "a", .cases = {CaseOf("rules"), CaseOf("model"), CaseOf("played")}},
      {.name = "b", .cases = {CaseOf("left"), CaseOf("out")}, .skipped = {{"left", "rain"}}}};
  std::vector<std::pair<size_t, size_t>> progress;
  const Runner runner = RunnerOf([](const Context& ctx, const Request& request) {
    if (request.id == "rules") return Answer(request, "fastpath");
    // Usage is noted in the meter that the context of the trial carries. This entry is the only
    // thing that sets "model" and "out" apart from "played".
    if (request.id != "played") (*ctx.Get<std::shared_ptr<models::UsageMeter>>())->Add("llm 1 a", 200, "");
    return Answer(request, "translator");
  });
  Tasks tasks;
  const std::vector<Trial> trials =
      RunTrials(tasks, sets, runner, {.repeat = 2, .concurrency = 3, .progress = [&](size_t ended, size_t all) {
                                        progress.emplace_back(ended, all);
                                      }});
  EXPECT_THAT(Told(trials), ElementsAre("left 1 skipped", "rules 1 correct", "model 1 correct", "model 2 correct",
                                        "played 1 correct", "out 1 correct", "out 2 correct"));
  // Four of the five cases are played in the first round, and two repeats raise the total to 6.
  // The list needs no lock in the callback, since calls to it come one at a time.
  EXPECT_THAT(progress, ElementsAre(std::pair(1, 4), std::pair(2, 4), std::pair(3, 4), std::pair(4, 4), std::pair(5, 6),
                                    std::pair(6, 6)));
}

// Clock and requests write into one list, so their order is checked as well: the clock is set
// before each turn. Turns without "before" lie 30 seconds apart and end 30 seconds before the
// case, so the first of three comes at -1m30s and the third at -30s. The second has its own 5
// minutes and, with `same_id`, the bare id "A" instead of "A#2".
TEST(Trials, PlayEarlierTurnsAtTheirTime) {
  Case test = CaseOf("A");
  test.device = "satellite_workshop";
  test.speaker = "unrecognized";
  test.setup = {.turns = {{.text = "eins"}, {.text = "zwei", .before = "5m", .same_id = true}, {.text = "drei"}},
                .open = "list"};
  // The clock of the case itself stands at this time, 7 seconds on, while its request keeps the
  // time of recording. Hence "7s" is followed by "0s" at the end of the list.
  test.processed_at = test.recorded_at + std::chrono::seconds(7);
  const std::vector<Set> sets = {{.name = "a", .language = "en", .cases = {test}}};
  std::vector<std::string> heard;
  const Time start = test.recorded_at;
  const auto since = [start](const Time& time) { return ToText(time - start); };
  const Runner runner = [&](const Case&, std::string_view) -> Result<Stage> {
    return Stage{.handle =
                     [&](const Context&, const Request& request) {
                       heard.push_back(Format("{} {} {} {} {}", request.id, request.text, request.speaker,
                                              request.language, since(request.recorded_at)));
                       return Answer(request, "fastpath");
                     },
                 .set_clock = [&](const Context&, const Time& now) { heard.push_back(since(now)); },
                 .open = [](const Request&) { return "list"; }};
  };
  Tasks tasks;
  EXPECT_THAT(Told(RunTrials(tasks, sets, runner, {})), ElementsAre("A 1 correct"));
  EXPECT_THAT(heard, ElementsAre("-1m30s", "A#1 eins alex en -1m30s", "-5m0s", "A zwei alex en -5m0s", "-30s",
                                 "A#3 drei alex en -30s", "7s", "A Kauf Brot alex en 0s"));
}

TEST(Trials, GoOnWithoutACaseThatHangs) {
  const std::vector<Set> stuck = {{.name = "a", .cases = {CaseOf("hangs")}}};
  const std::vector<Set> others = {{.name = "b", .cases = {CaseOf("ends"), CaseOf("fails")}}};
  for (const bool is_gate : {true, false}) {
    // Declared before `runner` and `tasks`, so it is destroyed after them. The handler that hangs
    // still refers to it when RunTrials has long returned.
    std::latch over(1);
    const Runner runner = [&over](const Case& test, std::string_view language) -> Result<Stage> {
      if (test.id == "fails") return Error("no mail.json");
      return RunnerOf([&over](const Context&, const Request& request) {
        if (request.id == "hangs") over.wait();
        return Answer(request, "fastpath");
      })(test, language);
    };
    Tasks tasks;
    // With no grace the trial is given up as soon as its 20 ms are over. The handler itself goes
    // on waiting within `tasks`.
    const std::vector<Trial> hung =
        RunTrials(tasks, stuck, runner, {.is_gate = is_gate, .timeout = std::chrono::milliseconds(20), .grace = {}});
    EXPECT_THAT(Told(hung), ElementsAre(is_gate ? "hangs 1 wrong" : "hangs 1 timeout"));
    EXPECT_EQ(hung[0].error, "case did not finish within 20ms");
    // Uses the same `tasks` while the first case still hangs there, to show that others are played
    // all the same.
    const std::vector<Trial> trials = RunTrials(tasks, others, runner, {.is_gate = is_gate});
    EXPECT_THAT(Told(trials), ElementsAre("ends 1 correct", "fails 1 wrong"));
    // A stage that cannot be made is wrong in both modes, and its reason stands in the diff and
    // not in `error`.
    EXPECT_THAT(trials[1].diff, ElementsAre("setup: no mail.json"));
    // Lets the hanging handler return before the objects of this round go out of scope.
    over.count_down();
  }
}

TEST(Trials, ProveNothingOnceTheRunIsCancelled) {
  const std::vector<Set> sets = {{.name = "a", .cases = {CaseOf("cut"), CaseOf("next")}}};
  Cancellation run({});
  // Cancels the run from within the first case. The card has no action and so cannot be correct; a
  // correct one would keep its outcome in spite of the cancellation.
  const Runner runner = RunnerOf([&run](const Context&, const Request& request) {
    run.Cancel();
    return Card{.request_id = request.id, .path = "none"};
  });
  Tasks tasks(run.context());
  // One at a time, so that "next" comes up only after "cut" has cancelled the run. With more it
  // might already have begun, and its error would be a different one.
  const std::vector<Trial> trials = RunTrials(tasks, sets, runner, {.concurrency = 1});
  EXPECT_THAT(Told(trials), ElementsAre("cut 1 error", "next 1 error"));
  EXPECT_EQ(trials[1].error, "not run: cancelled");
}

}  // namespace
}  // namespace kesp::eval

/*
 * Checks how a Role picks among its models, how long it lets them take and what health it notes.
 * Fake stands in for a model and plays its part by its text and delay, while Read turns one
 * special text down. Most cases go through Outcome, which flattens success and failure into one
 * string to compare.
 */
#include "models/role.h"

#include <gmock/gmock.h>

#include <atomic>

#include "base/log.h"

namespace kesp::models {
namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::Pair;

// The text decides the behaviour: "fails" gives an error from the model itself, "gibberish" is
// returned but refused by Read, and a blank one is refused by the role before Read sees it.
class Fake final : public Model {
 public:
  explicit Fake(std::string text, Duration takes = {}) : text_(std::move(text)), takes_(takes) {}

  Result<Said> Ask(const Context& ctx, const Prompt&) const override {
    // Taken before the sleep, so that it shows the time granted and not what is left afterwards.
    limit = ctx.deadline() - Monotonic::now();
    TRY(Sleep(ctx, takes_));
    if (text_ == "fails") return Error("out of order");
    return Said{.text = text_, .model = "fake"};
  }

  // Mutable because Ask is const, and atomic because a role may call its models from other threads
  // than the test's.
  mutable std::atomic<Duration> limit = Duration();  // of the last call

 private:
  const std::string text_;
  const Duration takes_;
};

Result<std::string> Read(const Said& said) {
  if (said.text == "gibberish") return Error("unreadable");
  return said.text;
}

std::string Outcome(const Role& role, const std::string& purpose) {
  // The 20 seconds are far above the delays used here; they bound a test that hangs.
  const Result<std::string> outcome = role.Ask<std::string>(Context().Within(20s), {.purpose = purpose}, Read);
  return outcome ? *outcome : outcome.error().text();
}

TEST(ModelRole, GoesOnWithTheNextModel) {
  const log::Capture quiet;
  const auto model = [](const char* text, Duration takes = {}) { return std::make_shared<const Fake>(text, takes); };
  // At 500 ms it is well past the hedge of 50 ms, so the quick model overtakes it wherever a hedge
  // applies. For "json" and "structure" the role clears the hedge, and the slow answer wins.
  const auto slow = model("slow", 500ms);
  const struct {
    std::string purpose;
    std::vector<std::shared_ptr<const Model>> models;
    std::string outcome;
  } cases[] = {
      {"answer", {model("one"), model("two")}, "one"},
      {"answer", {model("fails"), model("gibberish"), model(" \n"), model("four")}, "four"},
      {"translator", {slow, model("quick")}, "quick"},
      {"answer", {slow, model("quick")}, "quick"},
      {"router", {slow, model("quick")}, "quick"},
      {"json", {slow, model("quick")}, "slow"},
      {"structure", {slow, model("quick")}, "slow"},
      {"answer", {model("fails"), model(" ")}, "provider 1: out of order; provider 2: answer: empty answer"},
      {"json", {model("fails")}, "out of order"},
      {"router", {}, "router: no provider"},
  };
  for (const auto& [purpose, models, outcome] : cases) {
    // Errors carry "provider 1:" and so on only when there are several models; a single one
    // reports its bare "out of order".
    EXPECT_EQ(Outcome(Role({.name = "llm", .models = models, .pace = {.hedge = 50ms}}), purpose), outcome) << purpose;
  }
}

TEST(ModelRole, GivesEachModelItsTime) {
  const struct {
    std::string purpose;
    Duration limit;
    Duration given;
  } cases[] = {
      {"translator", 3s, 3s}, {"translator", {}, 30s}, {"json", 60s, 60s},
      {"structure", 3s, 30s}, {"structure", 60s, 60s},
  };
  for (const auto& [purpose, limit, given] : cases) {
    const auto model = std::make_shared<const Fake>("fine");
    const Role role({.name = "llm", .models = {model}, .pace = {.limit = limit}});
    // Asks with an empty context instead of through Outcome, whose 20 seconds would be shorter
    // than the 30 and 60 expected here.
    ASSERT_TRUE(role.Ask<std::string>({}, {.purpose = purpose}, Read));
    EXPECT_LE(model->limit.load(), given) << purpose;
    // Some time passes between setting the deadline and reading it, so the limit seen lies just
    // below the one given; 2 seconds are the slack.
    EXPECT_GT(model->limit.load(), given - 2s) << purpose;
  }
}

TEST(ModelRole, NotesItsHealth) {
  const log::Capture quiet;
  const auto health = std::make_shared<Health>();
  const auto ask = [&health](const std::string& name, const std::string& text, const std::string& purpose) {
    Outcome(Role({.name = name, .models = {std::make_shared<const Fake>(text)}, .health = health}), purpose);
  };
  ask("llm", "fine", "translator");
  ask("llm", "fails", "answer");
  // Must leave no trace: "structure" is not noted, so "llm" keeps the "ok" from the translator
  // call. The failed "answer" before it went under "answer" instead.
  ask("llm", "fails", "structure");
  ask("answer_live", "fails", "answer");
  ask("mail", "fine", "json");
  // Sorted by name, which the order in ElementsAre depends on.
  std::map<std::string, std::string> states;
  for (const auto& [role, noted] : health->Roles()) states[role] = noted.status;
  EXPECT_THAT(states, ElementsAre(Pair("answer", "failing"), Pair("answer_live", "failing"), Pair("llm", "ok"),
                                  Pair("mail", "ok")));
}

}  // namespace
}  // namespace kesp::models

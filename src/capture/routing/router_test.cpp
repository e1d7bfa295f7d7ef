/*
 * Runs routers over fake targets that write each delivery into a shared list, and compares that
 * list, the returned ids and the logged warnings with what the route should give. The fixture
 * builds legs from short plans such as "a? b m+", and a test then adjusts single fakes through
 * their shared pointers. Contexts come in two sorts: one with a request by "alex", which the
 * filters let through, and an empty one, which they do not. What a router hands on for later goes
 * into a second list.
 */
#include "capture/routing/router.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <latch>
#include <mutex>
#include <stdexcept>

#include "base/log.h"
#include "base/text.h"

namespace kesp::capture::routing {
namespace {

using testing::ElementsAre;
using testing::UnorderedElementsAre;

// What all targets of a test were given, as "name:key".
class Deliveries {
 public:
  void Add(std::string delivery) {
    // Mirrors deliver from several threads at once, so the list needs the lock.
    const std::unique_lock lock(mutex_);
    list_.push_back(std::move(delivery));
  }
  std::vector<std::string> Take() {
    const std::unique_lock lock(mutex_);
    // Leaves the list empty, so the next check sees only what came after this one.
    return std::exchange(list_, {});
  }

 private:
  std::mutex mutex_;
  std::vector<std::string> list_;
};

// A target whose behaviour a test sets through its public members. It keeps a plain pointer to the
// list, which therefore has to outlive it.
struct Fake : capability::Target {
  Fake(std::string called, Deliveries* into) : name(std::move(called)), deliveries(into) {}

  Result<std::string> Execute(const Context&, std::string_view key, const core::Action&) override {
    // Noted before the outcome is decided, so a delivery that fails or throws is on the list as
    // well.
    deliveries->Add(Format("{}:{}", name, key));
    if (execute) return execute();
    return "id of " + name;
  }
  std::string Name() const override { return name; }
  std::vector<capability::Trait> Traits() const override { return traits; }
  bool StoresOnly() const override { return stores_only; }
  // Mirrors the rule of the router: a target that does more than store delivers everything, one
  // that only stores just the capability in `delivers`.
  bool Delivers(std::string_view capability) const override { return !stores_only || capability == delivers; }

  const std::string name;
  Deliveries* const deliveries;
  std::function<Result<std::string>()> execute;
  std::vector<capability::Trait> traits;
  bool stores_only = false;
  std::string delivers;
};

// The router finds out by a cast whether a target can answer, so this has to be a type of its own:
// a plain Fake is no Querier.
struct Answering final : Fake, capability::Querier {
  using Fake::Fake;
  Result<std::vector<std::string>> Query(const Context&, const core::Action&) override {
    return std::vector<std::string>{"from " + name};
  }
};

class RouterTest : public testing::Test {
 protected:
  std::shared_ptr<Fake> Target(const std::string& name) { return std::make_shared<Fake>(name, &deliveries_); }

  // Legs as in "a? b m+ n?+": "?" stands for a filter on the speaker "alex", "+" for a mirror.
  std::vector<Leg> Legs(std::string_view plan) {
    std::vector<Leg> legs;
    for (const std::string_view word : text::Words(plan)) {
      // The name ends at the first mark: "n?+" gives "n", a filter and a mirror. Without a mark
      // the search finds nothing and substr takes the whole word.
      const std::string name(word.substr(0, word.find_first_of("?+")));
      Leg leg = {.name = name, .target = Target(name), .mirror = word.contains('+')};
      if (word.contains('?')) leg.when = When{.speaker = {"alex"}};
      legs.push_back(std::move(leg));
    }
    return legs;
  }

  Later Note() {
    return [this](const Context&, const std::string& target, std::string_view key, const core::Action& action,
                  const Error& error) {
      later_.Add(Format("{}:{} {}: {}", target, key, action.capability, error.text()));
    };
  }

  const core::Action action_ = {.capability = "todo.create"};
  const Context alex_ = Context().With(core::Request{.speaker = "alex"});
  Deliveries deliveries_;
  Deliveries later_;
  log::Capture log_;
};

// Values within one filter are alternatives, while the filters must all match: "alex" with the
// language "en" fails on a request in "de-AT".
TEST(When, MatchesWhatEveryFilterAllows) {
  const core::Request request = {.language = "de-AT",
                                 .device = "kitchen:2",
                                 .speaker = "alex",
                                 .origin = {.connector = "Matrix", .name = "Tablet"}};
  // A device filter is held against the device and also the name of the origin, hence "Tablet".
  // "kitchen" matches "kitchen:2" because a ":" follows, and "kit" does not. Letter case counts
  // for speakers but not for connectors and languages.
  const struct {
    When when;
    bool expected;
  } cases[] = {
      {{}, true},
      {{.speaker = {"mira", "alex"}}, true},
      {{.speaker = {"Alex"}}, false},
      {{.device = {"kitchen:2"}}, true},
      {{.device = {"kitchen"}}, true},
      {{.device = {"kit"}}, false},
      {{.device = {"Tablet"}}, true},
      {{.connector = {"mATRIX"}}, true},
      {{.language = {"DE"}}, true},
      {{.language = {"de_AT"}}, false},
      {{.language = {"d", "en"}}, false},
      {{.speaker = {"alex"}, .language = {"en"}}, false},
  };
  // The index is printed on a failure to tell which row it was.
  for (size_t i = 0; i < std::size(cases); ++i) EXPECT_EQ(cases[i].when.Match(request), cases[i].expected) << i;
  // A request that has no language does not pass a language filter. In a request "_" may follow
  // the language as well as "-", though a filter "de_AT" does not match "de-AT" above.
  EXPECT_FALSE(When{.language = {"de"}}.Match({}));
  EXPECT_TRUE(When{.language = {"de"}}.Match({.language = "de_CH"}));
}

TEST_F(RouterTest, GivesEachActionToOnePrimaryAndThenToTheMirrors) {
  // In "a? a+ f+" with the fallback f, alex gets a as primary and only f as mirror, for the mirror
  // to a is skipped. For others f is primary and a the mirror. In "a b? c" the first leg takes
  // everything, so the name is just "a".
  const struct {
    std::string_view legs, fallback, name;
    std::vector<std::string> for_alex, for_others;  // the primary first
  } cases[] = {
      {"a? b m+", "f", "a|b+m", {"a", "m"}, {"b", "m"}},    {"a? b? m?+", "f", "a|b|f+m", {"a", "m"}, {"f"}},
      {"a? a+ f+", "f", "a|f+a+f", {"a", "f"}, {"f", "a"}}, {"a b? c", "", "a", {"a"}, {"a"}},
      {"m+", "f", "f+m", {"f", "m"}, {"f", "m"}},           {"a? m+", "", "a+m", {"a", "m"}, {}},
  };
  for (const auto& [legs, fallback, name, for_alex, for_others] : cases) {
    Router::Options options = {.legs = Legs(legs)};
    if (!fallback.empty()) options.fallback = Legs(fallback).front();
    Router router(std::move(options));
    EXPECT_EQ(router.Name(), name);
    // The same router serves both contexts, which shows that a choice leaves nothing behind for
    // the next.
    for (const auto& [ctx, expected] : {std::pair(alex_, for_alex), std::pair(Context(), for_others)}) {
      const Result<std::string> id = router.Execute(ctx, "k", action_);
      std::vector<std::string> given;
      for (const std::string& target : expected) given.push_back(target + ":k");
      // The order can be compared exactly because at most one mirror is due in each of these
      // cases: the primary has ended before it starts.
      EXPECT_EQ(deliveries_.Take(), given) << legs;
      // With no primary even the mirror m gets nothing, since defer_primary is off here.
      EXPECT_EQ(id ? *id : id.error().text(),
                expected.empty() ? "routing: no route matches" : "id of " + expected.front());
    }
  }
}

TEST_F(RouterTest, AFailedPrimaryEndsTheDeliveryOrIsKeptForLater) {
  for (const bool defer : {false, true}) {
    Router::Options options = {.legs = Legs("a? m+"), .later = Note(), .defer_primary = defer};
    // The cast holds because Legs makes only Fakes. It has to come before the options are moved
    // into the router.
    static_cast<Fake&>(*options.legs[0].target).execute = []() -> Result<std::string> { return Error("full"); };
    Router router(std::move(options));
    const Result<std::string> id = router.Execute(alex_, "k", action_);
    if (defer) {
      // The caller gets success with an empty id, and the error goes to Later instead.
      EXPECT_EQ(id.value(), "");
      EXPECT_THAT(deliveries_.Take(), ElementsAre("a:k", "m:k"));
      EXPECT_THAT(later_.Take(), ElementsAre("a:k todo.create: full"));
      // No leg is for a context without a request. That is no error either, and the mirror still
      // gets its copy.
      EXPECT_EQ(router.Execute(Context(), "k", action_).value(), "") << "nobody to be the primary";
      EXPECT_THAT(deliveries_.Take(), ElementsAre("m:k"));
    } else {
      EXPECT_EQ(id.error().text(), "full");
      EXPECT_THAT(deliveries_.Take(), ElementsAre("a:k"));
      // The caller has been told of the error, so handing it on as well could deliver the action
      // twice.
      EXPECT_THAT(later_.Take(), ElementsAre());
    }
  }
}

TEST_F(RouterTest, MirrorsRunSideBySideAndFailAlone) {
  Router::Options options = {.legs = Legs("a fails+ throws+ refuses+ works+"), .later = Note()};
  // Each of the four mirrors waits for the other three. If they ran one after another, the first
  // would wait for ever and the test would hang.
  std::latch all_there(4);
  const auto set = [&](size_t leg, std::function<Result<std::string>()> end) {
    // The latch is held by reference and must outlive Execute, while `end` is copied. The primary,
    // leg 0, gets no such function, as it runs before the mirrors and would block.
    static_cast<Fake&>(*options.legs[leg].target).execute = [&all_there, end] {
      all_there.arrive_and_wait();
      return end();
    };
  };
  set(1, [] { return Error("out of reach"); });
  set(2, []() -> Result<std::string> { throw std::runtime_error("broken"); });
  set(3, [] { return Error("no open issue matches", capability::Failure("", true)); });
  set(4, [] { return "another id"; });
  Router router(std::move(options));

  EXPECT_EQ(router.Execute(alex_, "k", action_).value(), "id of a");
  // Compared without order, because nothing fixes which mirror ends first.
  EXPECT_THAT(later_.Take(), UnorderedElementsAre("fails:k todo.create: out of reach",
                                                  "throws:k todo.create: routing throws: panic: broken"))
      << "what was refused for good is not tried again";

  std::vector<std::string> warned;
  for (const log::Record& record : log_.Take()) {
    // Reads the target from the second field of the warning, so the order of the fields in HandOn
    // matters here.
    if (record.level == log::Level::kWarn) warned.push_back(record.fields.at(1).value + " " + record.message);
  }
  EXPECT_THAT(warned, UnorderedElementsAre("fails routing: delivery failed, queued for retry",
                                           "throws routing: delivery failed, queued for retry",
                                           "refuses routing: delivery failed"));
}

TEST_F(RouterTest, PromisesWhatEveryPossiblePrimaryKeeps) {
  // The candidates are a and b. "never" comes after b, which takes every request, and m is a
  // mirror, so neither has a say in the promises.
  std::vector<Leg> legs = Legs("a? b never m+");
  const auto target = [&legs](size_t leg) -> Fake& { return static_cast<Fake&>(*legs[leg].target); };
  target(0).traits = {"body", "due"};
  target(1).traits = {"due", "body", "query"};
  Router router({.legs = legs});
  EXPECT_THAT(router.Traits(), ElementsAre("body", "due"));
  EXPECT_FALSE(router.StoresOnly());
  EXPECT_TRUE(router.Delivers("reminder.create"));

  // The router has a copy of the legs but shares their targets, so changes made here reach it.
  target(1).stores_only = true;
  target(1).delivers = "reminder.create";
  // "never" delivers nothing, so if it counted, Delivers would be false for "reminder.create" too.
  target(2).stores_only = true;
  EXPECT_TRUE(router.StoresOnly());
  EXPECT_TRUE(router.Delivers("reminder.create"));
  EXPECT_FALSE(router.Delivers("message.send"));
  // Without legs there is no candidate whose traits could be taken.
  EXPECT_THAT(Router({}).Traits(), ElementsAre());
}

TEST_F(RouterTest, AsksThePrimaryAlone) {
  std::vector<Leg> legs = Legs("a? b?");
  legs[0].target = std::make_shared<Answering>("a", &deliveries_);
  Router router({.legs = legs});
  EXPECT_THAT(router.Query(alex_, {}).value(), ElementsAre("from a"));
  EXPECT_EQ(router.Query(Context(), {}).error().text(), "routing: no route matches");
  // The target b is picked, but as a plain Fake it answers no queries, which is a different error
  // from having no route.
  EXPECT_EQ(Router({.legs = Legs("b")}).Query(alex_, {}).error().text(), "routing: target b cannot answer queries");
}

TEST_F(RouterTest, TakesBackWhereItCan) {
  struct Undoing final : Fake, capability::Undoer {
    using Fake::Fake;
    Result<> Undo(const Context&, const core::Action&) override {
      deliveries->Add("undone " + name);
      return {};
    }
  };
  std::vector<Leg> legs = Legs("a m+ n+");
  // All targets are still plain fakes, so the primary refuses, and it does so for good.
  EXPECT_TRUE(capability::IsFinal(Router({.legs = legs}).Undo(Context(), {}).error()));
  legs[0].target = std::make_shared<Undoing>("a", &deliveries_);
  legs[2].target = std::make_shared<Undoing>("n", &deliveries_);
  EXPECT_TRUE(Router({.legs = legs}).Undo(Context(), {})) << "a copy that stays changes nothing";
  // The order is fixed, unlike for mirrored deliveries: Undo goes through the mirrors one by one.
  // m cannot undo, which is only logged, and n still gets its turn.
  EXPECT_THAT(deliveries_.Take(), ElementsAre("undone a", "undone n"));
}

}  // namespace
}  // namespace kesp::capture::routing

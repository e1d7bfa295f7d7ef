/*
 * Tests Act, Target and DryRun against House, a device that runs on a JSON fixture, records the
 * calls sent to it and can refuse, fall silent or fail to read. Order builds an action, and Came
 * carries it out and turns the outcome or error into one string to compare. Orders change the
 * states of a house, so each test, and each case in the table, starts with a new one.
 */
#include "home/target.h"

#include <gmock/gmock.h>

#include <latch>

#include "base/tasks.h"
#include "base/text.h"
#include "home/file_home.h"

namespace kesp::home {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

// A home from a file that writes down what is sent to it, and fails on demand.
class House final : public Device {
 public:
  explicit House(const std::string& text) : fixture_(json::Read<Fixture>(text).value()), home_(fixture_) {}

  Result<Snapshot> Load(const Context& ctx) override { return home_.Load(ctx); }

  // The call is recorded before it can be refused. A refused call never reaches the home, while a
  // mute one is carried out there and then reported as past its deadline, so the error does not
  // tell that it worked.
  Result<std::vector<Entity>> Send(const Context& ctx, const Call& call) override {
    sent.push_back(call.domain);
    if (call.domain == refuses) return Error("refused");
    Result<std::vector<Entity>> done = home_.Send(ctx, call);
    if (call.domain == mute) return Error("no answer", DeadlinePassed());
    return done;
  }

  std::vector<Result<Entity>> States(const Context& ctx, std::span<const std::string> ids) override {
    // Noted even for reads that fail, so a test can see what time limit Act sets.
    read_limit = std::min(read_limit, ctx.deadline() - Monotonic::now());
    if (failing_reads > 0) {
      --failing_reads;
      return std::vector<Result<Entity>>(ids.size(), Error("no answer"));
    }
    return home_.States(ctx, ids);
  }

  const Settings& settings() const { return fixture_.settings; }

  std::vector<std::string> sent;  // domains
  std::string refuses;            // a domain
  std::string mute;               // a domain in which all is done, but not answered
  int failing_reads = 0;
  Duration read_limit = Duration::max();  // the shortest that a read had

 private:
  // Stays before home_, which is built from it in the constructor.
  const Fixture fixture_;
  FileHome home_;
};

// light.late changes only after a delay and light.dead not at all. light.blind is marked by the
// settings, and switch.blind by its own attribute, as unable to tell its state.
constexpr char kHouse[] = R"({
  "settings": {"assume_state": ["light.blind"]},
  "fake": {"light.late": "delayed", "light.dead": "no_effect"},
  "home": {"entities": [
    {"entity_id": "light.on", "state": "on"},
    {"entity_id": "light.off", "state": "off"},
    {"entity_id": "light.late", "state": "off"},
    {"entity_id": "light.dead", "state": "off"},
    {"entity_id": "light.gone", "state": "unavailable"},
    {"entity_id": "light.new", "state": "unknown"},
    {"entity_id": "light.blind", "state": "unknown"},
    {"entity_id": "switch.blind", "state": "off", "attributes": {"assumed_state": true}},
    {"entity_id": "switch.off", "state": "off"},
    {"entity_id": "scene.film", "state": "unknown"},
    {"entity_id": "climate.bath", "state": "heat"}
  ]}
})";

core::Action Order(std::string capability, std::string_view entities, json::Object data = {}) {
  json::Array ids;
  for (const std::string_view id : text::Words(entities)) ids.emplace_back(id);
  return {.capability = std::move(capability), .params = {{"entities", std::move(ids)}, {"data", std::move(data)}}};
}

std::string Came(House& house, const core::Action& action, const Settings& settings) {
  const Result<capability::DeviceOutcome> outcome =
      Act(Context(), house, action, {.settings = settings, .time_is_real = false});
  return outcome ? json::Write(*outcome) : outcome.error().text();
}

// A device that never reacts costs the full usual wait of 1500 ms even beside one that changes at
// once, while light.late costs 100. Unreachable devices are listed beside others that can be
// reached; alone they make the order fail with "device_offline". Setting the brightness to 0 or
// lowering it counts as "already" done for a lamp that is off.
TEST(Act, TellsWhatCameOfEachDevice) {
  const json::Object kDark = {{"brightness_pct", 0}};
  const json::Object kDarker = {{"brightness_step_pct", -20}};
  const json::Object kBlue = {{"rgb_color", json::Array{0, 0, 255}}};
  const struct {
    core::Action action;
    // JSON of the outcome, or the text of the error when the order as a whole fails.
    std::string outcome;
  } kCases[] = {
      {Order("device.on", "light.off switch.off"), R"({"changed":["light.off","switch.off"],"waited_ms":0})"},
      {Order("device.off", "light.on"), R"({"changed":["light.on"],"waited_ms":0})"},
      {Order("device.on", "light.on"), R"({"already":["light.on"],"waited_ms":0})"},
      {Order("device.on", "light.late"), R"({"changed":["light.late"],"waited_ms":100})"},
      {Order("device.on", "light.dead light.off"),
       R"({"changed":["light.off"],"no_effect":["light.dead"],"waited_ms":1500})"},
      {Order("device.off", "light.gone light.new light.on"),
       R"({"changed":["light.on"],"unavailable":["light.gone","light.new"],"waited_ms":0})"},
      {Order("device.off", "light.gone"), "device_offline"},
      {Order("device.on", "light.blind switch.blind climate.bath light.never"),
       R"({"unavailable":["light.never"],"unverified":["light.blind","switch.blind","climate.bath"],"waited_ms":0})"},
      {Order("device.on", "light.never"), "device_offline"},
      {Order("scene.activate", "scene.film"), R"({"unverified":["scene.film"],"waited_ms":0})"},
      {Order("light.set", "light.off light.on", kBlue), R"({"changed":["light.on","light.off"],"waited_ms":0})"},
      {Order("light.set", "light.off light.on", kDark),
       R"({"changed":["light.on"],"already":["light.off"],"waited_ms":0})"},
      {Order("light.set", "light.off light.on", kDarker),
       R"({"changed":["light.on"],"already":["light.off"],"waited_ms":0})"},
      {Order("device.on", "cover.gate"), "home: cover cannot be turned on or off"},
  };
  for (const auto& [action, outcome] : kCases) {
    House house(kHouse);
    EXPECT_EQ(Came(house, action, house.settings()), outcome) << json::Write(action.params.values());
  }
}

TEST(Act, KnowsHowLampsShoneBefore) {
  House house(R"({"home": {"entities": [
    {"entity_id": "light.warm", "state": "on",
     "attributes": {"brightness": 80, "color_mode": "color_temp", "color_temp_kelvin": 2700, "hs_color": [28, 65]}},
    {"entity_id": "light.red", "state": "on", 
     "attributes": {"brightness": 255, "color_mode": "hs", "hs_color": [0, 100]}},
    {"entity_id": "light.off", "state": "off"},
    {"entity_id": "switch.on", "state": "on"}
  ]}})");
  const auto outcome = Act({}, house, Order("device.off", "light.warm light.red light.off switch.on"),
                           {.settings = house.settings(), .time_is_real = false});
  EXPECT_EQ(json::Write(outcome.value().before),
            R"({"light.red":{"brightness":255,"hs_color":[0,100],"state":"on"},)"
            R"("light.warm":{"brightness":80,"color_temp_kelvin":2700,"state":"on"},"switch.on":{"state":"on"}})");
}

// With `generic` set, light.gone goes unmentioned once another lamp has changed. In the second
// order light.dead does not change, so both lamps are reported.
TEST(Act, OverlooksTheUnreachableWhenAllLampsAreMeant) {
  House house(kHouse);
  core::Action action = Order("device.off", "light.gone light.on");
  action.params.Set("generic", true);
  EXPECT_EQ(Came(house, action, house.settings()), R"({"changed":["light.on"],"waited_ms":0})");
  action = Order("device.on", "light.gone light.dead");
  action.params.Set("generic", true);
  EXPECT_EQ(Came(house, action, house.settings()),
            R"({"no_effect":["light.dead"],"unavailable":["light.gone"],"waited_ms":1500})");
}

TEST(Act, DoesNotLookWhereNobodyWants) {
  House house(kHouse);
  const Settings hasty = {.verify_ms = -1};
  // light.late has not changed at once, and with no waiting allowed it counts as unverified, not
  // as without effect.
  EXPECT_EQ(Came(house, Order("device.on", "light.off light.late"), hasty),
            R"({"changed":["light.off"],"unverified":["light.late"],"waited_ms":0})");
}

TEST(Act, StopsLookingWhenTheCallEnds) {
  House house(kHouse);
  const Settings patient = {.verify_ms = 60'000};
  // This test leaves time_is_real at its default. The 50 ms of the context end the wait long
  // before the 60 s that the settings allow, and the order still gives an outcome, not an error.
  const Result<capability::DeviceOutcome> outcome = Act(Context().Within(std::chrono::milliseconds(50)), house,
                                                        Order("device.on", "light.dead"), {.settings = patient});
  EXPECT_THAT(outcome.value().no_effect, ElementsAre("light.dead"));
  EXPECT_LT(outcome->waited_ms, 30'000);
}

TEST(Act, GoesOnWithoutTheStatesBefore) {
  House house(kHouse);
  house.failing_reads = 1;
  // Without the state before, light.on counts as changed, where it would otherwise be "already"
  // on.
  EXPECT_EQ(Came(house, Order("device.on", "light.on light.late scene.film"), house.settings()),
            R"({"changed":["light.on","light.late"],"unverified":["scene.film"],"waited_ms":100})");
  // read_limit starts at the longest Duration, so this also proves that a read was made.
  EXPECT_LE(house.read_limit, std::chrono::seconds(2));
}

TEST(Act, FailsWithTheFirstCallThatFails) {
  House house(kHouse);
  house.refuses = "light";
  EXPECT_EQ(Came(house, Order("device.on", "switch.off light.off climate.bath"), house.settings()), "refused");
  // The refused light call is recorded too, and nothing is sent after it.
  EXPECT_THAT(house.sent, ElementsAre("homeassistant", "light"));
}

TEST(Act, LooksForWhatCameOfACallWithoutAnswer) {
  House house(kHouse);
  house.mute = "light";
  // The light call fails by its deadline, yet the states show what came of it, so light.off counts
  // as changed and only light.dead as without effect.
  EXPECT_EQ(Came(house, Order("device.on", "light.off switch.off light.dead light.blind"), house.settings()),
            R"({"changed":["light.off","switch.off"],"no_effect":["light.dead"],"unverified":["light.blind"],)"
            R"("waited_ms":1500})");
  EXPECT_EQ(Came(house, Order("light.set", "light.on", {{"brightness_pct", 30}}), house.settings()),
            R"({"unverified":["light.on"],"waited_ms":0})");
  // The call gets no answer and two reads fail as well, so there is nothing left to judge by and
  // the order fails.
  house.failing_reads = 2;
  EXPECT_EQ(Came(house, Order("device.off", "light.off"), house.settings()), "no answer");
}

class TargetTest : public testing::Test {
 protected:
  // Declared before target_, which keeps a reference to it and has to be destroyed first.
  House house_{kHouse};
  const std::shared_ptr<Target> target_ =
      std::make_shared<Target>("home", house_, Checking{.settings = house_.settings(), .time_is_real = false});
  const core::Action action_ = Order("device.on", "light.off");
};

TEST_F(TargetTest, CarriesAnOrderOutOnce) {
  // A failed order is not remembered: the same key is carried out later in this test.
  house_.refuses = "light";
  EXPECT_FALSE(target_->ExecuteDevice(Context(), "a#0", action_));
  house_.refuses = "";
  house_.sent.clear();
  {
    // Holds the orders back until all eight are there, so that they overlap under one key. The
    // count has to match the number of tasks.
    std::latch all_there(8);
    Tasks tasks;
    for (int i = 0; i < 8; ++i) {
      tasks.Go("order", [&](const Context& ctx) {
        all_there.arrive_and_wait();
        EXPECT_THAT(target_->ExecuteDevice(ctx, "a#0", action_).value().changed, ElementsAre("light.off"));
      });
    }
    tasks.Join();
  }
  EXPECT_THAT(house_.sent, SizeIs(1));

  // The target keeps 512 outcomes. With a#0 already there, b#0 to b#511 make 513, so a#0 drops out
  // and b#0 stays.
  for (int i = 0; i < 512; ++i) ASSERT_TRUE(target_->Execute(Context(), Format("b#{}", i), action_));
  house_.sent.clear();
  EXPECT_EQ(target_->Execute(Context(), "b#0", action_).value(), "b#0");
  EXPECT_THAT(house_.sent, IsEmpty());
  EXPECT_TRUE(target_->Execute(Context(), "a#0", action_));
  EXPECT_THAT(house_.sent, SizeIs(1)) << "the oldest is forgotten";
}

TEST_F(TargetTest, AnswersOnlyWhenAllStatesAreKnown) {
  const Result<json::Object> answer = target_->Read(Context(), Order("query.device_state", "light.on light.off"));
  EXPECT_EQ(json::Write(answer.value()), R"({"on":1,"total":2,"unavailable":0})");
  // One id that the home does not know fails the whole question, though light.on has a state.
  const Result<json::Object> unknown = target_->Read(Context(), Order("query.device_state", "light.on light.never"));
  ASSERT_FALSE(unknown);
  EXPECT_TRUE(unknown.error().Is<UnknownEntity>());
}

TEST_F(TargetTest, PlansAlone) {
  DryRun dry(target_);
  EXPECT_EQ(dry.Execute(Context(), "a#0", Order("device.on", "light.off switch.off light.on")).value(),
            "dry-run:a#0:2");
  EXPECT_FALSE(dry.Execute(Context(), "a#0", Order("device.on", "lock.door")));
  EXPECT_THAT(house_.sent, IsEmpty());
  EXPECT_TRUE(dry.Read(Context(), Order("query.device_state", "light.on")));
  // The cast starts from the base class, as a holder of some target would ask, and finds that a
  // dry run offers no ExecuteDevice; its orders go through Execute.
  EXPECT_EQ(dynamic_cast<capability::DeviceExecutor*>(static_cast<capability::Target*>(&dry)), nullptr);
}

}  // namespace
}  // namespace kesp::home

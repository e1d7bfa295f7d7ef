#include "wire/policy.h"

#include <gtest/gtest.h>

#include <chrono>
#include <functional>
#include <string>
#include <vector>

#include "base/text.h"

namespace kesp::wire {
namespace {

using namespace std::chrono_literals;
using core::Verdict;

const Time kNow = *ParseRfc3339("2026-03-11T10:00:00+01:00");

// A message to a colleague who is surely meant, or what `change` makes of it.
struct Case {
  std::string_view what;
  std::function<void(core::DecideInput&, core::PersonValue&)> change;
  Verdict verdict;
  std::string_view rules;
};

core::Decision Decide(const Case& row) {
  core::PersonValue anna = {
      .id = "anna", .person_class = "team", .certainty = "sure", .stage = "exact", .channels = {"mail"}};
  core::DecideInput input = {
      .request = {.device = "desk", .speaker = "ben", .mode = core::mode::kInteractive, .recorded_at = kNow},
      .intent = {.capability = "message.send"},
      .certainty = core::certainty::kSure,
      .recipient = &anna,
      .text = "Ich komme später"};
  row.change(input, anna);
  return Policy([] { return kNow; }).Decide(input);
}

void Expect(std::initializer_list<Case> cases) {
  for (const Case& row : cases) {
    const core::Decision decision = Decide(row);
    EXPECT_EQ(decision.verdict, row.verdict) << row.what;
    EXPECT_EQ(text::Join(decision.rules, " "), row.rules) << row.what;
  }
}

using Input = core::DecideInput;
using Person = core::PersonValue;

TEST(Policy, WeighsMessages) {
  Expect({
      {"a colleague", [](Input&, Person&) {}, Verdict::kExecute, "policy-v1 points=0"},
      {"a customer by phonetic name", [](Input&, Person& p) { p.person_class = "customer", p.stage = "alias"; },
       Verdict::kExecute, "policy-v1 points=2"},
      {"somebody private", [](Input&, Person& p) { p.person_class = "private"; }, Verdict::kExecute,
       "policy-v1 points=2"},
      {"a group", [](Input&, Person& p) { p.person_class = "group"; }, Verdict::kDraft, "policy-v1 H5 points=1"},
      {"an assumed person", [](Input&, Person& p) { p.certainty = "assumption_minor"; }, Verdict::kAsk, "policy-v1 H1"},
      {"nobody of the directory", [](Input&, Person& p) { p.id.clear(); }, Verdict::kAsk, "policy-v1 H1"},
      {"no recipient", [](Input& i, Person&) { i.recipient = nullptr; }, Verdict::kAsk, "policy-v1 H1"},
      {"oneself", [](Input&, Person& p) { p.person_class = "self"; }, Verdict::kExecute, "policy-v1 M10"},
      {"an unknown speaker", [](Input& i, Person&) { i.request.speaker.clear(); }, Verdict::kReject, "policy-v1 H2"},
      {"a public room", [](Input& i, Person&) { i.request.room_public = true; }, Verdict::kReject, "policy-v1 T5"},
      {"a channel that is there", [](Input& i, Person&) { i.intent.spans["channel"] = "per E-Mail"; },
       Verdict::kExecute, "policy-v1 points=0"},
      {"and one that is not", [](Input& i, Person&) { i.intent.spans["channel"] = "WhatsApp"; }, Verdict::kAsk,
       "policy-v1 H7"},
      {"money, told twice", [](Input& i, Person&) { i.intent.features = {"money", "price"}; }, Verdict::kExecute,
       "policy-v1 points=3"},
      {"a legal text", [](Input& i, Person&) { i.intent.features = {"legal"}; }, Verdict::kDraft,
       "policy-v1 H3 points=0"},
      {"sent directly", [](Input& i, Person&) { i.intent.features = {"money", "override_direct"}; }, Verdict::kExecute,
       "policy-v1 points=1"},
      {"doubtful wording", [](Input& i, Person&) { i.intent.features = {"wording_unsure", "new_facts"}; },
       Verdict::kDraft, "policy-v1 H11 H14 points=0"},
      {"a satellite", [](Input& i, Person&) { i.request.origin.connector = "ESPHome"; }, Verdict::kExecute,
       "policy-v1 T5 points=0"},
      {"a late word of urgency",
       [](Input& i, Person&) {
         i.request.mode = core::mode::kOneWay;
         i.request.recorded_at = kNow - 10min;
         i.intent.features = {"time_critical"};
       },
       Verdict::kDraft, "policy-v1 H10 points=0"},
      {"a recording from the future",
       [](Input& i, Person&) {
         i.request.mode = core::mode::kOneWay;
         i.request.recorded_at = kNow + 10min;
         i.intent.features = {"time_critical"};
       },
       Verdict::kExecute, "policy-v1 points=0"},
  });
}

TEST(Policy, DecidesWhatElseIsDone) {
  const auto is = [](std::string capability) {
    return [capability = std::move(capability)](Input& input, Person&) { input.intent.capability = capability; };
  };
  Expect({
      {"a capture of one's own", is("capture.diary"), Verdict::kExecute, "M06"},
      {"a mail", is("mail.reply"), Verdict::kInbox, "M00"},
      {"work for an agent", is("agent.delegate"), Verdict::kExecute, "M07"},
      {"something unheard of", is("door.open"), Verdict::kInbox, "M02"},
      {"a cancellation", is("event.cancel"), Verdict::kAsk, "M05"},
      {"an assumption",
       [](Input& i, Person&) { i.intent.capability = "todo.create", i.certainty = core::certainty::kRelevant; },
       Verdict::kExecuteMarked, "M04 E5"},
  });
}

// Anyone in the room may have told a satellite to delete something.
TEST(Policy, KnowsSatellites) {
  const auto on = [](std::string device, std::string connector, std::vector<std::string> features) {
    return [=](Input& input, Person&) {
      input.intent.capability = "list.clear";
      input.request.device = device;
      input.request.origin = {.connector = connector, .features = features};
    };
  };
  Expect({
      {"by connector", on("kitchen", "HomeAssistant", {}), Verdict::kReject, "T5"},
      {"by feature", on("watch", "", {"satellite"}), Verdict::kReject, "T5"},
      {"by name", on("satellite-kitchen", "", {}), Verdict::kReject, "T5"},
      {"another name", on("Satellite", "", {}), Verdict::kAsk, "M05"},
      {"a watch", on("watch", "app", {}), Verdict::kAsk, "M05"},
  });
}

}  // namespace
}  // namespace kesp::wire

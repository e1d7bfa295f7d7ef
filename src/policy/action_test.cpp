/*
 * Checks which outcome, reason and rule codes Decide gives for a table of requests. A case starts
 * as the sure, interactive request built by Sure, and its change function then alters the few
 * facts that matter, so a row shows just the difference. The first table holds capabilities
 * settled without a message result; the second gives message.send the facts of a message and
 * expects codes of the message policy, which begin with policy-v1. Several rows break more than
 * one rule at once, which pins down the one that wins.
 */
#include "policy/action.h"

#include <gtest/gtest.h>

#include "base/text.h"

namespace kesp::policy {
namespace {

using enum Outcome;

// Fields not set here keep the defaults of ActionInput, so changing a default there can change
// what the rows below mean.
ActionInput Sure(const char* capability) {
  ActionInput input;
  input.capability = capability;
  input.mode = core::mode::kInteractive;
  input.certainty = core::certainty::kSure;
  return input;
}

// The order of the rules is what these rows hold fast. A delegation with an unknown speaker, a
// public room and a missing text is rejected by M08, although T5 and M03 would fit too. A web
// query with a missing text and an ambiguous certainty still runs under M01. A one-way request
// cannot be asked about, so a missing title ends in the inbox and adds E4 after M03.
TEST(Action, IsDecidedByTheFirstRuleThatApplies) {
  const struct {
    const char* capability;
    void (*change)(ActionInput&);  // of a sure and complete request
    Outcome outcome;
    std::string_view status;
    std::string_view rules;
    std::string_view reason;
  } cases[] = {
      {"mail.compose", [](ActionInput&) {}, kInbox, "inbox", "M00", "message without message facts"},
      {"query.web", [](ActionInput& a) { a.missing = {"text"}, a.certainty = "ambiguous"; }, kExecute, "done", "M01",
       "read only"},
      {"system.stop", [](ActionInput&) {}, kExecute, "done", "M01", "read only"},
      {"door.open", [](ActionInput&) {}, kInbox, "inbox", "M02", "unknown capability door.open"},
      {"event.create", [](ActionInput& a) { a.unsupported = "every blue moon"; }, kInbox, "inbox", "M02",
       "not supported: every blue moon"},
      {"list.clear", [](ActionInput& a) { a.device_kind = DeviceKind::kSatellite; }, kReject, "rejected", "T5",
       "no deletions or bulk actions on a satellite until speaker recognition (P3)"},
      {"list.clear", [](ActionInput& a) { a.device_kind = DeviceKind::kSatellite, a.speaker_recognized = true; }, kAsk,
       "clarify", "M05", "destructive action needs a confirmation"},
      {"agent.delegate", [](ActionInput& a) { a.speaker_unknown = a.room_public = true, a.missing = {"text"}; },
       kReject, "rejected", "M08", "unknown speaker"},
      {"agent.delegate", [](ActionInput& a) { a.room_public = true; }, kReject, "rejected", "T5",
       "public room: no tasks for the agent"},
      {"agent.delegate", [](ActionInput&) {}, kHandOver, "handed_over", "M07", "delegated to the agent"},
      {"todo.create", [](ActionInput& a) { a.missing = {"title", "time"}; }, kAsk, "clarify", "M03",
       "missing title, time"},
      {"todo.create", [](ActionInput& a) { a.missing = {"title"}, a.mode = core::mode::kOneWay; }, kInbox, "inbox",
       "M03 E4", "missing title"},
      {"note.create", [](ActionInput& a) { a.certainty = "not_understood"; }, kAsk, "clarify", "M04",
       "not certain enough: not_understood"},
      {"event.delete", [](ActionInput& a) { a.certainty = "unsupported"; }, kInbox, "inbox", "M02",
       "unsupported value"},
      {"event.delete", [](ActionInput& a) { a.mode = core::mode::kOneWay; }, kInbox, "inbox", "M05 E4",
       "destructive action needs a confirmation"},
      {"todo.complete", [](ActionInput& a) { a.bulk = true; }, kAsk, "clarify", "M05",
       "bulk action needs a confirmation"},
      {"reminder.create", [](ActionInput& a) { a.certainty = "assumption_relevant"; }, kExecuteMarked, "done", "M04 E5",
       "executed with a relevant assumption"},
      {"todo.create", [](ActionInput&) {}, kExecute, "done", "M06 E2", "internal and reversible"},
      {"note.create", [](ActionInput& a) { a.certainty = ""; }, kExecute, "done", "M06", "internal and reversible"},
  };
  for (const auto& [capability, change, outcome, status, rules, reason] : cases) {
    // A new input for each row keeps the changes of one case out of the next.
    ActionInput input = Sure(capability);
    change(input);
    const ActionResult result = Decide(input);
    // The later checks print the reason beside the capability, because several rows share a
    // capability.
    EXPECT_EQ(result.reason, reason) << capability;
    EXPECT_EQ(result.outcome, outcome) << capability << ": " << reason;
    EXPECT_EQ(result.status, status) << capability << ": " << reason;
    // Joining the codes compares their order and number in one go: "M03 E4" fails if E4 is absent
    // or comes first.
    EXPECT_EQ(text::Join(result.rules, " "), rules) << capability << ": " << reason;
    // Even mail.compose has no message result here, as it arrives without message facts and stops
    // at M00.
    EXPECT_FALSE(result.message) << capability;
  }
}

// Facts of the action must reach the message decision. One-way mode is set on the action alone,
// yet a missing text must give a draft instead of a question. A satellite counts as one only while
// the speaker is not recognized, and a public room refuses the message whether the action or the
// message reports it.
TEST(Action, PassesWhatItKnowsToTheMessagePolicy) {
  const struct {
    void (*change)(ActionInput&);  // of a sure message to a colleague
    Outcome outcome;
    std::string_view rules;
  } cases[] = {
      {[](ActionInput&) {}, kExecute, "policy-v1 points=0"},
      {[](ActionInput& a) { a.device_kind = DeviceKind::kSatellite; }, kReadBack, "policy-v1 T5 points=0"},
      {[](ActionInput& a) { a.device_kind = DeviceKind::kSatellite, a.speaker_recognized = true; }, kExecute,
       "policy-v1 points=0"},
      {[](ActionInput& a) { a.room_public = true; }, kReject, "policy-v1 T5"},
      {[](ActionInput& a) { a.message->room_public = true; }, kReject, "policy-v1 T5"},
      {[](ActionInput& a) { a.speaker_unknown = true; }, kReject, "policy-v1 H2"},
      {[](ActionInput& a) { a.missing = {"person"}; }, kAsk, "policy-v1 H1"},
      {[](ActionInput& a) { a.missing = {"text"}, a.mode = core::mode::kOneWay; }, kDraft, "policy-v1 H13"},
      {[](ActionInput& a) { a.certainty = "ambiguous"; }, kAsk, "policy-v1 H1"},
      {[](ActionInput& a) { a.certainty = "assumption_relevant"; }, kExecute, "policy-v1 points=0"},
  };
  for (const auto& [change, outcome, rules] : cases) {
    ActionInput input = Sure("message.send");
    // The message must exist before its fields are set, and before a change function reaches
    // through it.
    input.message.emplace();
    input.message->recipient = RecipientClass::kTeam;
    input.message->recipient_certainty = RecipientCertainty::kExact;
    // A colleague, an exact match and five words pass the immediate rules and add no points, hence
    // points=0 in the unchanged row.
    input.message->words = 5;
    change(input);
    const ActionResult result = Decide(input);
    EXPECT_EQ(text::Join(result.rules, " "), rules);
    EXPECT_EQ(result.outcome, outcome) << rules;
    // This has to stop the test, since the next line reads through the result.
    ASSERT_TRUE(result.message) << rules;
    EXPECT_EQ(result.level, result.message->level) << rules;
  }
}

}  // namespace
}  // namespace kesp::policy

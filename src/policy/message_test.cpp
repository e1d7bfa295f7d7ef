/*
 * Runs DecideMessage through its stages: refusals and questions, weighing in interactive and in
 * one-way mode, quiet hours, and the wording of the reason. Check does most of the work: it builds
 * a harmless message to a colleague, applies the change of a row and compares level, outcome,
 * status and codes. The numbers in the rows sit on the edges of the limits in the policy, so
 * moving a limit by one should make a row fail. The last test calls DecideMessage directly,
 * because it looks at fields that Check does not compare.
 */
#include "policy/message.h"

#include <gtest/gtest.h>

#include <chrono>

#include "base/text.h"

namespace kesp::policy {
namespace {

using enum Outcome;

struct Case {
  void (*change)(MessageInput&);  // of five harmless words to a colleague
  std::string_view level;
  Outcome outcome;
  std::string_view status;
  std::string_view rules;
};

// The mode is set before the change runs, so a row may replace it along with everything else, as
// the first row of the first test does with an empty input. The unchanged message has 0 points and
// no veto.
void Check(const core::Mode& mode, const std::vector<Case>& cases) {
  for (const auto& [change, level, outcome, status, rules] : cases) {
    MessageInput input;
    input.mode = mode;
    input.recipient = RecipientClass::kTeam;
    input.recipient_certainty = RecipientCertainty::kExact;
    input.words = 5;
    change(input);
    const MessageResult result = DecideMessage(input);
    // The joined codes identify the row in the messages of the checks that follow, as the rows
    // have no names.
    EXPECT_EQ(text::Join(result.rules, " "), rules);
    EXPECT_EQ(result.level, level) << rules;
    EXPECT_EQ(result.outcome, outcome) << rules;
    EXPECT_EQ(result.status, status) << rules;
  }
}

// Several rows break more than one rule to show the order. The emptied message has no recipient
// and no words either, yet the unknown speaker alone is reported. The message to oneself is sent
// although its channel is missing.
TEST(Message, IsRefusedOrAskedAboutBeforeItIsWeighed) {
  Check(core::mode::kInteractive,
        {
            {[](MessageInput& m) { m = {}, m.speaker = Speaker::kUnknown, m.room_public = true; }, "E", kReject,
             "rejected", "policy-v1 H2"},
            {[](MessageInput& m) { m.room_public = true; }, "E", kReject, "rejected", "policy-v1 T5"},
            {[](MessageInput& m) { m.missing = {"person"}; }, "E", kAsk, "clarify", "policy-v1 H1"},
            {[](MessageInput& m) { m.recipient_certainty = RecipientCertainty::kAssumed; }, "E", kAsk, "clarify",
             "policy-v1 H1"},
            {[](MessageInput& m) { m.missing = {"text"}; }, "E", kAsk, "clarify", "policy-v1 H13"},
            {[](MessageInput& m) { m.words = 0; }, "E", kAsk, "clarify", "policy-v1 H13"},
            {[](MessageInput& m) { m.recipient = RecipientClass::kSelf, m.channel_missing = true; }, "S", kExecute,
             "done", "policy-v1 M10"},
            {[](MessageInput& m) { m.channel_missing = true; }, "E", kAsk, "clarify", "policy-v1 H7"},
        });
  // The same gaps as above, but with nobody to ask the question becomes a draft.
  Check(core::mode::kOneWay,
        {
            {[](MessageInput& m) { m.missing = {"person"}; }, "E", kDraft, "draft", "policy-v1 H1"},
            {[](MessageInput& m) { m.words = 0; }, "E", kDraft, "draft", "policy-v1 H13"},
            {[](MessageInput& m) { m.channel_missing = true; }, "E", kDraft, "draft", "policy-v1 H7"},
        });
}

// Each limit is tried from both sides where it matters: 40 words give 1 point and level S, 41 give
// 2 and level V. Free wording together with a substantive reformulation stays at 3 points. A group
// of 3 is sent, while one of unknown size needs a yes through H5, although both have 1 point.
TEST(Message, GetsMoreCautionWithMorePointsAndVetoes) {
  Check(core::mode::kInteractive,
        {
            {[](MessageInput&) {}, "S", kExecute, "done", "policy-v1 points=0"},
            {[](MessageInput& m) { m.words = 40; }, "S", kExecute, "done", "policy-v1 points=1"},
            {[](MessageInput& m) { m.words = 41; }, "V", kReadBack, "done", "policy-v1 points=2"},
            {[](MessageInput& m) { m.channel = "sms"; }, "V", kReadBack, "done", "policy-v1 points=0"},
            {[](MessageInput& m) {
               // 3 points for the price and 3 for the emotion make 6, and the direct order leaves
               // 4, just enough for level J.
               m.content = {Content::kPrice, Content::kNegativeEmotion};
               m.override = Override::kDirect;
             },
             "J", kConfirm, "draft", "policy-v1 points=4"},
            {[](MessageInput& m) { m.words = 16, m.override = Override::kDirect; }, "S", kExecute, "done",
             "policy-v1 points=0"},
            {[](MessageInput& m) { m.wording = Wording::kFree, m.reformulation = Reformulation::kSubstantive; }, "V",
             kReadBack, "done", "policy-v1 points=3"},
            {[](MessageInput& m) { m.content = {Content::kAppointmentProposal}, m.time_by_assumption = true; }, "V",
             kReadBack, "done", "policy-v1 points=2"},
            {[](MessageInput& m) { m.recipient = RecipientClass::kCustomerKnown, m.channel = "mail"; }, "V", kReadBack,
             "done", "policy-v1 points=2"},
            {[](MessageInput& m) { m.recipient = RecipientClass::kGroup, m.group_size = -1; }, "J", kConfirm, "draft",
             "policy-v1 H5 points=1"},
            {[](MessageInput& m) { m.recipient = RecipientClass::kGroup, m.group_size = 3; }, "S", kExecute, "done",
             "policy-v1 points=1"},
            {[](MessageInput& m) { m.satellite = true; }, "V", kReadBack, "done", "policy-v1 T5 points=0"},
            {[](MessageInput& m) { m.recipient = RecipientClass::kCustomerKnown, m.satellite = true; }, "J", kConfirm,
             "draft", "policy-v1 T5 points=1"},
            {[](MessageInput& m) {
               // The contact gives the only 2 points, which alone would mean level V; the vetoes
               // raise it to J. Legal, confidential and attached content add codes but no points,
               // and the first contact brings H6 because this recipient is an outsider.
               m.recipient = RecipientClass::kContactOther;
               m.first_contact = m.new_facts = m.wording_unsure = true;
               m.stt_confidence = 0.79;
               m.override = Override::kShowFirst;
               m.content = {Content::kLegal, Content::kConfidential, Content::kAttachment};
             },
             "J", kConfirm, "draft", "policy-v1 H3 H4 H6 H8 H9 H11 H12 H14 points=2"},
        });
}

// One-way mode has no middle level. The 41 words that call for a read-back in the interactive test
// are sent here to a colleague, but kept as a draft for a private contact, whose limit is 1 point.
// The delays of 300 and 301 seconds lie on either side of the five minutes.
TEST(Message, LeavesAOneWayDeviceOnlyWhenNobodyNeedsToBeAsked) {
  Check(core::mode::kOneWay,
        {
            {[](MessageInput&) {}, "S", kExecute, "done", "policy-v1 points=0"},
            {[](MessageInput& m) { m.words = 41; }, "S", kExecute, "done", "policy-v1 points=2"},
            {[](MessageInput& m) { m.content = {Content::kPrice}; }, "E", kDraft, "draft", "policy-v1 points=3"},
            {[](MessageInput& m) { m.recipient = RecipientClass::kPrivateTrusted, m.words = 41; }, "E", kDraft, "draft",
             "policy-v1 points=2"},
            {[](MessageInput& m) { m.recipient = RecipientClass::kGroup, m.group_size = 3; }, "E", kDraft, "draft",
             "policy-v1 points=1"},
            {[](MessageInput& m) { m.time_critical = true, m.delay = std::chrono::seconds(300); }, "S", kExecute,
             "done", "policy-v1 points=0"},
            {[](MessageInput& m) { m.time_critical = true, m.delay = std::chrono::seconds(301); }, "E", kDraft, "draft",
             "policy-v1 H10 points=0"},
        });
}

TEST(Message, WaitsForTheMorningUnlessItIsUrgentOrNeedsAYes) {
  // The second row shows that a message read back keeps the status done, although quiet_hours is
  // listed. The last two rows lack that code: the colleague's message is urgent, and the other one
  // waits for a yes anyway.
  Check(core::mode::kInteractive, {
                                      {[](MessageInput& m) { m.quiet_hours = true; }, "S", kExecute, "scheduled",
                                       "policy-v1 points=0 quiet_hours"},
                                      {[](MessageInput& m) { m.quiet_hours = true, m.channel = "sms"; }, "V", kReadBack,
                                       "done", "policy-v1 points=0 quiet_hours"},
                                      {[](MessageInput& m) { m.quiet_hours = m.time_critical = true; }, "S", kExecute,
                                       "done", "policy-v1 points=0"},
                                      {[](MessageInput& m) { m.quiet_hours = m.new_facts = true; }, "J", kConfirm,
                                       "draft", "policy-v1 H11 points=0"},
                                  });
}

TEST(Message, ExplainsItself) {
  MessageInput input;
  // The speaker is checked first, so the recipient and the text can still be unset here.
  input.speaker = Speaker::kOtherKnown;
  EXPECT_EQ(DecideMessage(input).reason, "messages only for the owner");
  input.owner = "Anna";
  EXPECT_EQ(DecideMessage(input).reason, "messages only for Anna");
  EXPECT_EQ(DecideMessage(input).vetoes, std::vector<std::string>{"H2"});

  input.speaker = Speaker::kOwnerAssumed;
  input.recipient = RecipientClass::kPrivateTrusted;
  // The phonetic match is the source of the 1 point in the expected reason.
  input.recipient_certainty = RecipientCertainty::kPhonetic;
  input.words = 3;
  input.quiet_hours = true;
  MessageResult result = DecideMessage(input);
  EXPECT_EQ(result.reason, "level S, 1 points");
  EXPECT_EQ(result.schedule_at, "07:00");
  EXPECT_FALSE(result.full_read_back || result.tone_suggestion);

  // The complaint adds 2 points and the emotion 3 to the phonetic 1, which makes 6 and passes the
  // limit of 5 for the tone suggestion. Legal content demands the full read-back. Level J also
  // drops the time, since a message awaiting a yes is not scheduled. The mode is never set in this
  // test, and J can come only from a default that is not one-way.
  input.content = {Content::kLegal, Content::kComplaint, Content::kNegativeEmotion};
  result = DecideMessage(input);
  EXPECT_EQ(result.reason, "level J, 6 points");
  EXPECT_EQ(result.schedule_at, "");
  EXPECT_TRUE(result.full_read_back && result.tone_suggestion);
}

}  // namespace
}  // namespace kesp::policy

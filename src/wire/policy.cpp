/*
 * Translates a command into the terms of the policy rules, lets them decide and translates the
 * answer back. Decide fills the input from the request and the intent; for messages it adds a
 * description of text, recipient and channel. That description is built in layers: first what the
 * text itself tells, then the features of the intent, then the recipient if there is one. The
 * tables at the top map the words used elsewhere to the enums of the rules, and words they lack
 * get a fallback or leave a default in place.
 */
#include "wire/policy.h"

#include <algorithm>
#include <string>
#include <string_view>

#include "base/contains.h"
#include "base/text.h"
#include "messaging/names.h"
#include "policy/action.h"

namespace kesp::wire {
namespace {

using core::Verdict;
using policy::Content;
using policy::DeviceKind;
using policy::MessageInput;
using policy::Outcome;
using policy::RecipientCertainty;
using policy::RecipientClass;

constexpr std::string_view kSatellite = "satellite";
// Compared with a connector in lower case, so entries here must be in lower case, too.
constexpr std::string_view kSatelliteConnectors[] = {"homeassistant", "wyoming", "esphome", kSatellite};

// Matched against the device name exactly, capitals included; a name that is not listed counts as
// kRest.
constexpr struct {
  std::string_view name;
  DeviceKind kind;
} kDevices[] = {
    {"watch", DeviceKind::kWatch},
    {"telegram", DeviceKind::kTelegram},
    {"phone", DeviceKind::kPhone},
};

// What a feature of an intent tells of a message's content.
constexpr struct {
  std::string_view feature;
  Content content;
} kContents[] = {
    {"price", Content::kPrice},
    {"money", Content::kPrice},
    {"commitment", Content::kCommitment},
    {"cancellation", Content::kCancellation},
    {"complaint", Content::kComplaint},
    {"emotion", Content::kNegativeEmotion},
    {"legal", Content::kLegal},
    {"confidential", Content::kConfidential},
    {"appointment", Content::kAppointmentProposal},
    {"attachment", Content::kAttachment},
};

// The names are those that the resolver of people gives as a class. "unknown" has no row, so the
// recipient keeps its default.
constexpr struct {
  std::string_view name;
  RecipientClass recipient;
} kClasses[] = {
    {"self", RecipientClass::kSelf},
    {"team", RecipientClass::kTeam},
    {"group", RecipientClass::kGroup},
    {"private", RecipientClass::kContactOther},
    {"customer", RecipientClass::kCustomerKnown},
    {"private_trusted", RecipientClass::kPrivateTrusted},
};

// How names are found that leave no doubt who is meant.
constexpr std::string_view kExactStages[] = {"exact", "self", "partial", "company_contact"};

// Signs of a satellite come first and outweigh the device table. Connector, origin or device name
// is each enough by itself.
DeviceKind KindOf(const core::Request& request) {
  const core::Origin& origin = request.origin;
  const bool is_satellite = Contains(kSatelliteConnectors, text::Lower(origin.connector)) || origin.Has(kSatellite);
  // A prefix, so numbered or named devices such as "satellite-kitchen" match as well.
  if (is_satellite || request.device.starts_with("satellit")) return DeviceKind::kSatellite;
  const auto* const device = std::ranges::find(kDevices, request.device, [](const auto& row) { return row.name; });
  return device == std::end(kDevices) ? DeviceKind::kRest : device->kind;
}

// Without an id nobody was found, whatever the certainty says. A sure match is exact only at the
// listed stages: "Anna Berg" found at "exact" is kExact, while a sure match at "alias" counts as
// kPhonetic.
RecipientCertainty CertaintyOf(const core::PersonValue& recipient) {
  if (recipient.id.empty()) return RecipientCertainty::kNotFound;
  const std::string_view certainty = recipient.certainty;
  if (certainty == core::certainty::kSure) {
    return Contains(kExactStages, recipient.stage) ? RecipientCertainty::kExact : RecipientCertainty::kPhonetic;
  }
  if (certainty == core::certainty::kMinor || certainty == core::certainty::kRelevant) {
    return RecipientCertainty::kAssumed;
  }
  return certainty == core::certainty::kAmbiguous ? RecipientCertainty::kAmbiguous : RecipientCertainty::kNotFound;
}

// Runs after the text has been examined and adds to those findings.
void AddFeatures(const core::Intent& intent, MessageInput& message) {
  if (intent.verbatim) message.wording = policy::Wording::kVerbatim;
  if (intent.Has("override_direct")) message.override = policy::Override::kDirect;
  // Comes second on purpose of order: if an intent has both features, showing first wins over
  // sending directly.
  if (intent.Has("show_first")) message.override = policy::Override::kShowFirst;
  message.new_facts = intent.Has("new_facts");
  message.wording_unsure = intent.Has("wording_unsure");
  // Joined with "or", so an intent without the feature does not undo the urgency found in the
  // text.
  message.time_critical |= intent.Has("time_critical");
  for (const auto& [feature, content] : kContents) {
    if (intent.Has(feature)) message.content.insert(content);
  }
}

// Leaves the channel fields at their defaults when the intent names no channel.
void AddRecipient(const core::PersonValue& recipient, const core::Intent& intent, MessageInput& message) {
  const auto* const row =
      std::ranges::find(kClasses, recipient.person_class, [](const auto& entry) { return entry.name; });
  if (row != std::end(kClasses)) message.recipient = row->recipient;
  // "self" without an id points to nobody, so it must not enjoy the treatment of a message to
  // oneself.
  if (message.recipient == RecipientClass::kSelf && recipient.id.empty()) message.recipient = RecipientClass::kUnknown;
  if (message.recipient == RecipientClass::kGroup) message.group_size = -1;
  message.recipient_certainty = CertaintyOf(recipient);
  const auto channel = intent.spans.find("channel");
  if (channel == intent.spans.end()) return;
  message.channel = messaging::Canon(channel->second);
  // Both sides are in canonical form, as the resolver converts the recipient's channels: a spoken
  // "E-Mail" is compared as "mail". A channel that the recipient lacks is marked, not replaced.
  message.channel_missing = !message.channel.empty() && !Contains(recipient.channels, message.channel);
}

// Content and urgency are detected in the text first. The delay never falls below zero, even if
// the recording is stamped later than the clock here: a stamp 5 seconds ahead gives 0, not -5.
MessageInput MessageOf(const core::DecideInput& input, DeviceKind device, const Time& now) {
  const core::Request& request = input.request;
  MessageInput message = {
      .mode = request.mode,
      .words = static_cast<int>(text::Words(input.text).size()),
      .content = policy::DetectContentDe(input.text),
      .time_critical = policy::DetectTimeCriticalDe(input.text),
      .delay = std::max(now - request.recorded_at, Duration::zero()),
      .speaker = request.speaker.empty() ? policy::Speaker::kUnknown : policy::Speaker::kOwnerAssumed,
      .satellite = device == DeviceKind::kSatellite,
      .room_public = request.room_public,
  };
  AddFeatures(input.intent, message);
  if (input.recipient != nullptr) AddRecipient(*input.recipient, input.intent, message);
  return message;
}

// Folds the finer outcomes into fewer verdicts: a draft and a confirmation both become kDraft, and
// handing over or reading back counts as execution. A value that no case handles ends in refusal.
Verdict VerdictOf(Outcome outcome) {
  switch (outcome) {
    case Outcome::kAsk: return Verdict::kAsk;
    case Outcome::kDraft:
    case Outcome::kConfirm: return Verdict::kDraft;
    case Outcome::kInbox: return Verdict::kInbox;
    case Outcome::kExecute:
    case Outcome::kHandOver:
    case Outcome::kReadBack: return Verdict::kExecute;
    case Outcome::kExecuteMarked: return Verdict::kExecuteMarked;
    case Outcome::kReject: break;
  }
  return Verdict::kReject;
}

}  // namespace

// The clock is read only for messages, whose age matters to the rules.
core::Decision Policy::Decide(const core::DecideInput& input) const {
  const core::Request& request = input.request;
  const std::string& capability = input.intent.capability;
  // All capabilities that begin with "capture." are judged by the rules for creating a note, so
  // they need none of their own.
  policy::ActionInput action = {
      .capability = capability.starts_with("capture.") ? "note.create" : capability,
      .mode = request.mode,
      .certainty = input.certainty,
      .missing = input.missing,
      .device_kind = KindOf(request),
      .room_public = request.room_public,
      .speaker_unknown = request.speaker.empty(),
  };
  // Tests the capability of the intent itself. For other commands the message part stays at its
  // default.
  if (capability == "message.send" || capability == "message.react") {
    action.message = MessageOf(input, action.device_kind, now_());
  }
  policy::ActionResult result = policy::Decide(action);
  return {.verdict = VerdictOf(result.outcome),
          .level = std::move(result.level),
          .rules = std::move(result.rules),
          .reason = std::move(result.reason)};
}

}  // namespace kesp::wire

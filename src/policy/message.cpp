/*
 * Turns the facts of a message into an outcome in two stages. DecideAtOnce settles the cases with
 * nothing to weigh, and the first rule that applies ends the matter. What remains goes to Weigh,
 * which collects vetoes and points, picks a level from them by the mode of the request, and takes
 * the outcome and status from that level. Quiet hours come last, since they depend on the level
 * reached.
 */
#include "policy/message.h"

#include <algorithm>
#include <chrono>
#include <optional>
#include <string_view>
#include <utility>

#include "base/contains.h"
#include "base/text.h"

namespace kesp::policy {
namespace {

constexpr char kEndOfQuietHours[] = "07:00";
constexpr Duration kStaleAfter = std::chrono::minutes(5);

// The order carries meaning twice: std::max picks the more cautious of two levels, and the value
// is the index into kLevels, whose rows must stay in the same order.
enum Level { kS, kV, kJ, kE };  // the most cautious last

constexpr struct {
  const char* name;
  Outcome outcome;
} kLevels[] = {
    {"S", Outcome::kExecute},
    {"V", Outcome::kReadBack},
    {"J", Outcome::kConfirm},
    {"E", Outcome::kDraft},
};

bool IsOneWay(const MessageInput& input) { return input.mode == core::mode::kOneWay; }

// A phonetic match is certain enough to go on, but costs a point in Points; an assumed or
// ambiguous one leads to H1.
bool IsRecipientCertain(const MessageInput& input) {
  return !Contains(input.missing, "person") && (input.recipient_certainty == RecipientCertainty::kExact ||
                                                input.recipient_certainty == RecipientCertainty::kPhonetic);
}

// The decision where there is nothing to weigh.
std::optional<MessageResult> DecideAtOnce(const MessageInput& input) {
  const bool one_way = IsOneWay(input);
  const Outcome ask = one_way ? Outcome::kDraft : Outcome::kAsk;
  // The order decides when several rules apply. H1 comes before H13, so a missing person is
  // reported as such although H13 covers any missing slot. M10 comes before H7, so a message to
  // oneself needs no channel.
  const struct {
    const char* code;
    bool applies;
    Outcome outcome;
    std::string_view reason;
    std::string_view detail = "";
  } rules[] = {
      {"H2", input.speaker != Speaker::kOwnerAssumed, Outcome::kReject, "messages only for ", input.owner},
      {"T5", input.room_public, Outcome::kReject, "public room: no messages"},
      {"H1", !IsRecipientCertain(input), ask,
       one_way ? "recipient not certain: draft without recipient" : "recipient not certain: ask"},
      {"H13", input.words <= 0 || !input.missing.empty(), ask, one_way ? "no text: draft" : "no text: ask"},
      {"M10", input.recipient == RecipientClass::kSelf, Outcome::kExecute, "message to oneself: internal"},
      {"H7", input.channel_missing, ask,
       one_way ? "no channel for the recipient" : "no channel: ask for another channel"},
  };
  for (const auto& [code, applies, outcome, reason, detail] : rules) {
    if (!applies) continue;
    MessageResult result;
    // Of these outcomes only kExecute gets the lightest level; questions, drafts and refusals all
    // count as E and list their code as a veto too.
    result.level = kLevels[outcome == Outcome::kExecute ? kS : kE].name;
    result.outcome = outcome;
    result.status = StatusOf(outcome);
    if (outcome != Outcome::kExecute) result.vetoes = {code};
    result.rules = {kVersion, code};
    result.reason = std::string(reason).append(detail);
    return result;
  }
  return std::nullopt;
}

std::vector<std::string> Vetoes(const MessageInput& input) {
  const bool is_outsider =
      input.recipient == RecipientClass::kCustomerKnown || input.recipient == RecipientClass::kContactOther;
  // All checks are made, so the result names each reason for caution. An unknown group size is
  // negative and counts as too large, while 3 still passes. A confidence of 0 means unknown and
  // raises nothing, whereas 0.79 does and 0.8 does not. H10 needs a delay of more than five
  // minutes: 300 seconds pass, 301 do not.
  const std::pair<const char*, bool> checks[] = {
      {"H3", input.content.contains(Content::kLegal)},
      {"H4", input.content.contains(Content::kConfidential)},
      {"H5", input.recipient == RecipientClass::kGroup && (input.group_size > 3 || input.group_size < 0)},
      {"H6", input.recipient == RecipientClass::kUnknown || (input.first_contact && is_outsider)},
      {"H8", input.stt_confidence > 0 && input.stt_confidence < 0.8},
      {"H9", input.content.contains(Content::kAttachment)},
      {"H10", IsOneWay(input) && input.time_critical && input.delay > kStaleAfter},
      {"H11", input.new_facts},
      {"H12", input.override == Override::kShowFirst},
      {"H14", input.wording_unsure},
  };
  std::vector<std::string> vetoes;
  for (const auto& [code, applies] : checks) {
    if (applies) vetoes.emplace_back(code);
  }
  return vetoes;
}

int Points(const MessageInput& input) {
  const bool is_customer = input.recipient == RecipientClass::kCustomerKnown;
  const bool proposes_appointment = input.content.contains(Content::kAppointmentProposal);
  // The two lengths add up, so 16 words cost 1 point and 41 cost 2. Free wording and a substantive
  // reformulation do not: the second counts only without the first, for 3 points at most.
  const std::pair<int, bool> facts[] = {
      {1, is_customer || input.recipient == RecipientClass::kGroup},
      {2, input.recipient == RecipientClass::kContactOther},
      {3, input.wording == Wording::kFree},
      {2, input.wording != Wording::kFree && input.reformulation == Reformulation::kSubstantive},
      {1, input.words > 15},
      {1, input.words > 40},
      {3, input.content.contains(Content::kPrice)},
      {2, input.content.contains(Content::kCommitment)},
      {2, input.content.contains(Content::kCancellation)},
      {2, input.content.contains(Content::kComplaint)},
      {3, input.content.contains(Content::kNegativeEmotion)},
      {1, proposes_appointment},
      {1, proposes_appointment && input.time_by_assumption},
      {1, is_customer && input.channel == "mail"},
      {1, input.recipient_certainty == RecipientCertainty::kPhonetic},
  };
  int points = 0;
  for (const auto& [value, applies] : facts) {
    if (applies) points += value;
  }
  // A direct order takes off 2 points but leaves the vetoes alone. A price and a negative emotion
  // come to 6 and end at 4; a single point ends at 0, not below.
  return input.override == Override::kDirect ? std::max(0, points - 2) : points;
}

// Nobody can be asked, so a message is sent as it is or not at all.
Level OneWayLevel(RecipientClass recipient, int points, bool vetoed) {
  if (vetoed) return kE;
  if (recipient == RecipientClass::kTeam) return points <= 2 ? kS : kE;
  const bool is_familiar = recipient == RecipientClass::kPrivateTrusted || recipient == RecipientClass::kCustomerKnown;
  return is_familiar && points <= 1 ? kS : kE;
}

Level InteractiveLevel(const MessageInput& input, int points, bool vetoed) {
  const bool is_close = input.recipient == RecipientClass::kTeam || input.recipient == RecipientClass::kPrivateTrusted;
  // Points give the starting level: 0 or 1 is S, 2 or 3 is V, more is J. The lines after it can
  // only raise the level, and never as far as E.
  Level level = points <= 1 ? kS : points <= 3 ? kV : kJ;
  if (vetoed) level = std::max(level, kJ);
  if (input.channel == "sms") level = std::max(level, kV);
  if (input.satellite) level = std::max(level, is_close ? kV : kJ);
  return level;
}

MessageResult Weigh(const MessageInput& input) {
  MessageResult result;
  result.vetoes = Vetoes(input);
  result.points = Points(input);
  result.full_read_back = input.content.contains(Content::kLegal);
  result.rules = {kVersion};

  Level level = kE;
  if (IsOneWay(input)) {
    level = OneWayLevel(input.recipient, result.points, !result.vetoes.empty());
  } else {
    level = InteractiveLevel(input, result.points, !result.vetoes.empty());
    result.tone_suggestion = result.points > 5;
    if (input.satellite) result.rules.emplace_back("T5");
  }
  // The codes are listed in a fixed order: version, T5 for a satellite, vetoes, points, and
  // quiet_hours at the very end.
  result.rules.insert(result.rules.end(), result.vetoes.begin(), result.vetoes.end());
  result.rules.push_back(Format("points={}", result.points));

  result.level = kLevels[level].name;
  result.outcome = kLevels[level].outcome;
  result.status = StatusOf(result.outcome);
  result.reason = Format("level {}, {} points", result.level, result.points);

  const bool is_urgent = input.recipient == RecipientClass::kTeam && input.time_critical;
  // Levels J and E are not sent without further action, so they get no time. A message read back
  // keeps the status done and only S becomes scheduled, though both carry the time. Urgency lifts
  // the wait for colleagues alone.
  if (input.quiet_hours && level <= kV && !is_urgent) {
    result.schedule_at = kEndOfQuietHours;
    if (level == kS) result.status = core::status::kScheduled;
    result.rules.emplace_back("quiet_hours");
  }
  return result;
}

}  // namespace

core::Status StatusOf(Outcome outcome) {
  switch (outcome) {
    case Outcome::kExecute:
    case Outcome::kExecuteMarked:
    case Outcome::kReadBack: return core::status::kDone;
    case Outcome::kConfirm:
    case Outcome::kDraft: return core::status::kDraft;
    case Outcome::kAsk: return core::status::kClarify;
    case Outcome::kInbox: return core::status::kInbox;
    case Outcome::kHandOver: return core::status::kHandedOver;
    case Outcome::kReject: return core::status::kRejected;
  }
  // Reached only by a value outside the enum, which would be undefined behavior; a new Outcome
  // therefore needs its own case above.
  std::unreachable();
}

// Weigh relies on this order: by then the speaker is the owner, the recipient is certain, there
// are words to send and no slot is missing.
MessageResult DecideMessage(const MessageInput& input) {
  if (std::optional<MessageResult> decided = DecideAtOnce(input)) return *std::move(decided);
  return Weigh(input);
}

}  // namespace kesp::policy

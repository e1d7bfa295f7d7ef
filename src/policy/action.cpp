/*
 * Decides what becomes of an intent from its capability, its certainty and the facts about device,
 * speaker and room. RiskOf first sorts the capability into a risk. Outward actions that bring
 * message facts then go to DecideMessage, and the rest run through an ordered table of rules in
 * which the first match wins. Decide finally adapts the result to one-way requests, which can end
 * in no question.
 */
#include "policy/action.h"

#include <algorithm>
#include <iterator>

#include "base/text.h"

namespace kesp::policy {
namespace {

// Exact names, looked up before the prefixes and suffixes in RiskOf. A new capability that fits
// neither the table nor those patterns is kUnsupported and ends in the inbox.
constexpr struct {
  std::string_view capability;
  Risk risk;
} kRisks[] = {
    {"todo.create", Risk::kInternal},
    {"todo.complete", Risk::kInternal},
    {"idea.create", Risk::kInternal},
    {"nav.route", Risk::kInternal},
    {"note.create", Risk::kInternal},
    {"reminder.create", Risk::kInternal},
    {"event.create", Risk::kInternal},
    {"event.move", Risk::kInternal},
    {"list.add", Risk::kInternal},
    {"list.remove", Risk::kInternal},
    {"feedback", Risk::kInternal},
    {"device.on", Risk::kInternal},
    {"device.off", Risk::kInternal},
    {"light.set", Risk::kInternal},
    {"scene.activate", Risk::kInternal},
    {"clock.timer", Risk::kInternal},
    {"clock.alarm", Risk::kInternal},
    {"clock.cancel", Risk::kInternal},
    {"clock.pause", Risk::kInternal},
    {"clock.resume", Risk::kInternal},
    {"clock.snooze", Risk::kInternal},
    {"clock.stop", Risk::kInternal},
    {"clock.change", Risk::kInternal},
    {"message.mark_read", Risk::kInternal},
    {"message.link", Risk::kInternal},
    {"message.unlink", Risk::kInternal},
    {"message.default", Risk::kInternal},
    {"share.self", Risk::kInternal},
    {"coder.notify", Risk::kInternal},
    {"agent.status", Risk::kRead},
    {"query.time", Risk::kRead},
    {"calc", Risk::kRead},
    {"clock.query", Risk::kRead},
    {"message.summarize", Risk::kRead},
    {"query.mail", Risk::kRead},
    {"mail.search", Risk::kRead},
    {"mail.ask", Risk::kRead},
    {"coder.status", Risk::kRead},
    {"message.send", Risk::kOutward},
    {"message.react", Risk::kOutward},
    {"mail.compose", Risk::kOutward},
    {"mail.reply", Risk::kOutward},
    {"mail.forward", Risk::kOutward},
    {"call.start", Risk::kOutward},
    {"event.cancel", Risk::kCancel},
    {"event.delete", Risk::kCancel},
    {"agent.delegate", Risk::kDelegate},
    {"coder.request", Risk::kDelegate},
};

constexpr char kNoSweeping[] = "no deletions or bulk actions on a satellite until speaker recognition (P3)";

// Anyone in the room may have spoken to a satellite.
bool IsVoiceOfAnyone(const ActionInput& input) {
  return input.device_kind == DeviceKind::kSatellite && !input.speaker_recognized;
}

// Needs input.message to be set, which Decide checks before the call. Works on a copy of those
// facts and merges in what the request knows: the mode is replaced, missing slots are added, and
// the flags can only be raised, so a true already in the message stays true.
ActionResult DecideByMessage(const ActionInput& input) {
  MessageInput message = *input.message;
  message.mode = input.mode;
  message.missing.insert(message.missing.end(), input.missing.begin(), input.missing.end());
  message.satellite |= IsVoiceOfAnyone(input);
  message.room_public |= input.room_public;
  if (input.speaker_unknown) message.speaker = Speaker::kUnknown;
  // A higher rank means less certainty. Doubt about the whole intent lowers an exact recipient to
  // ambiguous, while any other recipient certainty stays as it is.
  const bool is_unsure = core::Rank(input.certainty) >= core::Rank(core::certainty::kAmbiguous);
  if (is_unsure && message.recipient_certainty == RecipientCertainty::kExact) {
    message.recipient_certainty = RecipientCertainty::kAmbiguous;
  }
  const MessageResult result = DecideMessage(message);
  // The outcome is given twice, in the common fields and as the whole message result. Decide may
  // later change the common fields alone.
  return {result.outcome, result.status, result.level, result.rules, result.reason, result};
}

ActionResult DecideByRisk(const ActionInput& input, Risk risk) {
  using enum Outcome;
  const std::string_view certainty = input.certainty;
  // The table below holds only a view of this string, so it has to live until the reason is put
  // together.
  const std::string missing = text::Join(input.missing, ", ");
  const bool delegates = risk == Risk::kDelegate;
  const bool destroys = risk == Risk::kCancel || risk == Risk::kDelete;
  const bool sweeps = risk == Risk::kDelete || input.bulk;
  // Wider than `sweeps`: cancelling one appointment and delegating need a known speaker as well,
  // but are not refused merely because they come from a satellite.
  const bool needs_speaker = destroys || delegates || input.bulk;
  // Leaves out the certainty "unsupported", which has a row of its own further down and goes to
  // the inbox, since asking again would not help there.
  const bool is_unsure = certainty == core::certainty::kAmbiguous || certainty == core::certainty::kNotUnderstood;
  // Changes only the codes that are reported; the outcome is the same as in the last row.
  const bool is_reminder = input.capability == "todo.create" || input.capability == "reminder.create";

  // The first that applies decides.
  const struct {
    // The order of the rows carries meaning. Reading stands before the check for missing slots, so
    // a query runs even with one missing. Refusals stand before questions, so nobody is asked
    // about something that would be refused anyway. "list.clear" from an unrecognized voice on a
    // satellite is rejected with T5; from a phone with a known speaker, nothing missing and no
    // doubt, it reaches M05 and asks for confirmation.
    bool applies;
    Outcome outcome;
    // A row with one code leaves the second null, which the loop over the codes skips.
    const char* codes[2];
    std::string_view reason;
    std::string_view detail = "";
  } rules[] = {
      {risk == Risk::kOutward, kInbox, {"M00"}, "message without message facts"},
      {risk == Risk::kRead, kExecute, {"M01"}, "read only"},
      {risk == Risk::kUnsupported, kInbox, {"M02"}, "unknown capability ", input.capability},
      {!input.unsupported.empty(), kInbox, {"M02"}, "not supported: ", input.unsupported},
      {sweeps && IsVoiceOfAnyone(input), kReject, {"T5"}, kNoSweeping},
      {needs_speaker && input.speaker_unknown, kReject, {"M08"}, "unknown speaker"},
      {delegates && input.room_public, kReject, {"T5"}, "public room: no tasks for the agent"},
      {!input.missing.empty(), kAsk, {"M03"}, "missing ", missing},
      {is_unsure, kAsk, {"M04"}, "not certain enough: ", certainty},
      {certainty == "unsupported", kInbox, {"M02"}, "unsupported value"},
      {destroys, kAsk, {"M05"}, "destructive action needs a confirmation"},
      {delegates, kHandOver, {"M07"}, "delegated to the agent"},
      {input.bulk, kAsk, {"M05"}, "bulk action needs a confirmation"},
      {certainty == core::certainty::kRelevant, kExecuteMarked, {"M04", "E5"}, "executed with a relevant assumption"},
      {is_reminder, kExecute, {"M06", "E2"}, "internal and reversible"},
      {true, kExecute, {"M06"}, "internal and reversible"},
  };
  // The last row always applies, so there is always a row to dereference. It has to stay last, as
  // rows behind it would never be reached.
  const auto& rule = *std::ranges::find_if(rules, [](const auto& row) { return row.applies; });

  ActionResult result;
  result.outcome = rule.outcome;
  result.status = StatusOf(rule.outcome);
  for (const char* code : rule.codes) {
    if (code != nullptr) result.rules.emplace_back(code);
  }
  result.reason = std::string(rule.reason).append(rule.detail);
  return result;
}

}  // namespace

Risk RiskOf(std::string_view capability) {
  const auto* const row =
      std::ranges::find_if(kRisks, [&](const auto& entry) { return entry.capability == capability; });
  // The table must win over the suffixes: "event.delete" is listed as kCancel, and ".delete" would
  // otherwise make it kDelete, which an unrecognized voice on a satellite may not do. "list.clear"
  // is not listed and becomes kDelete by its suffix.
  if (row != std::end(kRisks)) return row->risk;
  if (capability.starts_with("query.") || capability.starts_with("system.")) return Risk::kRead;
  if (capability.ends_with(".delete") || capability.ends_with(".clear")) return Risk::kDelete;
  return Risk::kUnsupported;
}

ActionResult Decide(const ActionInput& input) {
  const Risk risk = RiskOf(input.capability);
  // An outward action without message facts falls to the rules as well, where the first row files
  // it in the inbox with M00.
  ActionResult result = risk == Risk::kOutward && input.message ? DecideByMessage(input) : DecideByRisk(input, risk);
  // Runs after both paths, so a question from either is filed instead. The status is set anew to
  // match, E4 joins the codes that led to the question, and the reason stays. A nested message
  // result keeps its own outcome, so callers should go by the outer one.
  if (input.mode == core::mode::kOneWay && result.outcome == Outcome::kAsk) {
    result.outcome = Outcome::kInbox;
    result.status = StatusOf(result.outcome);
    result.rules.emplace_back("E4");
  }
  return result;
}

}  // namespace kesp::policy

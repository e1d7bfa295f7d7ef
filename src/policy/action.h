// What is done about an understood intent: carried out, asked about, filed in the inbox, handed over or refused.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/grades.h"
#include "core/request.h"
#include "policy/message.h"

namespace kesp::policy {

// What is at stake. The catalogue's risks are others: they steer the pipeline.
enum class Risk {
  kInternal,  // can be taken back
  kRead,
  kOutward,  // reaches other people
  kCancel,   // an appointment
  kDelegate,
  kDelete,
  kUnsupported,  // no such capability
};

Risk RiskOf(std::string_view capability);

// What the request came from; devices of no other kind are kRest.
enum class DeviceKind { kRest, kSatellite, kWatch, kTelegram, kPhone };

struct ActionInput {
  std::string capability;
  core::Mode mode;
  core::Certainty certainty;         // or "unsupported", of a time that cannot be kept
  std::vector<std::string> missing;  // required slots
  std::string unsupported;           // why a part of the intent cannot be done; empty when all can
  bool bulk = false;                 // concerns many items at once
  DeviceKind device_kind = DeviceKind::kRest;
  bool speaker_recognized = false;  // by voice
  bool room_public = false;
  bool speaker_unknown = false;
  std::optional<MessageInput> message;  // the facts of an outgoing message
};

struct ActionResult {
  Outcome outcome = Outcome::kReject;
  core::Status status;
  core::MessageLevel level;        // of a message alone
  std::vector<std::string> rules;  // codes of the rules that decided, in their order
  std::string reason;
  std::optional<MessageResult> message;
};

// Knows no failure: what it has never heard of goes to the inbox.
ActionResult Decide(const ActionInput& input);

}  // namespace kesp::policy

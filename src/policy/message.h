// How an outgoing message is handled: sent, read back first, kept, refused, or sent in the morning.
#pragma once

#include <set>
#include <string>
#include <vector>

#include "base/duration.h"
#include "core/grades.h"
#include "core/request.h"
#include "policy/content.h"

namespace kesp::policy {

// The name of this set of rules; every message decision lists it first.
inline constexpr char kVersion[] = "policy-v1";

// What is done about an action.
enum class Outcome {
  kExecute,
  kExecuteMarked,  // carried out, marked as resting on an assumption
  kReadBack,       // sent, and read back to the speaker
  kConfirm,        // sent after a yes
  kDraft,
  kAsk,
  kInbox,
  kHandOver,  // to the agent
  kReject,
};

// The status of an action with this outcome.
core::Status StatusOf(Outcome outcome);

enum class RecipientClass { kUnknown, kSelf, kTeam, kGroup, kContactOther, kCustomerKnown, kPrivateTrusted };
enum class RecipientCertainty { kNotFound, kExact, kPhonetic, kAssumed, kAmbiguous };
enum class Wording { kIndirect, kVerbatim, kFree };
enum class Reformulation { kNone, kSubstantive };
enum class Override { kNone, kDirect, kShowFirst };  // what the speaker wants done, whatever the rules weigh
enum class Speaker { kOwnerAssumed, kUnknown, kOtherKnown };

// The facts of one message.
struct MessageInput {
  core::Mode mode;
  RecipientClass recipient = RecipientClass::kUnknown;
  int group_size = 0;  // negative when unknown
  RecipientCertainty recipient_certainty = RecipientCertainty::kNotFound;
  bool first_contact = false;
  bool channel_missing = false;  // the recipient cannot be reached on the requested channel
  std::string channel;           // canonical, such as "mail" or "sms"
  int words = 0;
  Wording wording = Wording::kIndirect;
  Reformulation reformulation = Reformulation::kNone;
  std::set<Content> content;
  bool time_critical = false;
  Duration delay = Duration::zero();  // since the request was recorded
  double stt_confidence = 0;          // 0 when unknown
  bool new_facts = false;             // the text says more than the speaker did
  bool wording_unsure = false;
  Override override = Override::kNone;
  bool quiet_hours = false;
  Speaker speaker = Speaker::kOwnerAssumed;
  bool satellite = false;  // spoken to a device that anyone in the room can use
  bool room_public = false;
  bool time_by_assumption = false;   // of the time in the text
  std::vector<std::string> missing;  // slots
  std::string owner = "the owner";   // the one person for whom messages are sent, as a refusal names them
};

struct MessageResult {
  core::MessageLevel level;
  Outcome outcome = Outcome::kReject;
  core::Status status;
  int points = 0;                   // 0 when the message was not weighed
  std::vector<std::string> vetoes;  // codes of the reasons for caution
  std::vector<std::string> rules;   // codes of everything that decided
  std::string reason;
  bool tone_suggestion = false;  // the tone of the text deserves a second look
  bool full_read_back = false;   // the speaker must hear the whole text
  std::string schedule_at;       // the time of day at which a message of the quiet hours is sent; empty for now
};

MessageResult DecideMessage(const MessageInput& input);

}  // namespace kesp::policy

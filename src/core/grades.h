// The words that grade an outcome. They are plain texts: stored cards and peers may hold others, which stay as they
// are.
#pragma once

#include <string>
#include <string_view>

namespace kesp::core {

// The outcome of an action or of a whole card.
using Status = std::string;
namespace status {
inline constexpr char kDone[] = "done";
inline constexpr char kPartial[] = "partial";  // of cards: some actions succeeded, others did not
inline constexpr char kDraft[] = "draft";      // prepared, not sent or not final
inline constexpr char kScheduled[] = "scheduled";
inline constexpr char kInbox[] = "inbox";  // kept for the user instead of being carried out
inline constexpr char kHandedOver[] = "handed_over";
inline constexpr char kRejected[] = "rejected";  // by the policy or a guard
inline constexpr char kError[] = "error";
inline constexpr char kDiscarded[] = "discarded";  // dropped without effect
inline constexpr char kClarify[] = "clarify";      // a question back comes first
}  // namespace status

// How sure an understanding is.
using Certainty = std::string;
namespace certainty {
inline constexpr char kSure[] = "sure";
inline constexpr char kMinor[] = "assumption_minor";
inline constexpr char kRelevant[] = "assumption_relevant";
inline constexpr char kAmbiguous[] = "ambiguous";
inline constexpr char kNotUnderstood[] = "not_understood";
}  // namespace certainty

// 0 for "sure" to 4 for "not_understood", and 5 for every other text.
int Rank(std::string_view certainty);

// The grade of the higher rank, the first of two equal ones; an empty grade gives way to the other.
Certainty Worst(const Certainty& a, const Certainty& b);

// How delicate an outgoing message is, the least first: "S", "V", "J", "E".
using MessageLevel = std::string;

}  // namespace kesp::core

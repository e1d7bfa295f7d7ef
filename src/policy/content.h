// What the German wording of an outgoing message gives away. Both questions may be asked from any thread.
#pragma once

#include <set>
#include <string_view>

namespace kesp::policy {

enum class Content {
  kPrice,
  kLegal,
  kConfidential,
  kCancellation,
  kComplaint,
  kNegativeEmotion,
  kCommitment,
  kAppointmentProposal,
  kQuestion,
  kStatusInfo,
  kThanks,
  kAttachment,
};

std::set<Content> DetectContentDe(std::string_view text);

// Whether the text is worth little when it arrives late, such as "bin gleich da".
bool DetectTimeCriticalDe(std::string_view text);

}  // namespace kesp::policy

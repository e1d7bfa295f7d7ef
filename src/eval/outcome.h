// What comes of a case, as reports count it.
#pragma once

#include <string>

namespace kesp::eval {

using Outcome = std::string;
namespace outcome {
inline constexpr char kCorrect[] = "correct";
inline constexpr char kWrong[] = "wrong";
inline constexpr char kSilentlyWrong[] = "silently_wrong";  // something else was done, and nobody was asked
inline constexpr char kAsked[] = "asked";                   // asked back instead
inline constexpr char kInbox[] = "inbox";                   // kept for the user instead
inline constexpr char kError[] = "error";                   // a model failed
inline constexpr char kTimeout[] = "timeout";
inline constexpr char kKnownIssue[] = "known_issue";  // as wrong as the case says that it is
inline constexpr char kSkipped[] = "skipped";         // cannot be played here
inline constexpr char kDeferred[] = "deferred";       // nobody understood it without a model
}  // namespace outcome

}  // namespace kesp::eval

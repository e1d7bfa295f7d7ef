/*
 * Turns one played case into its outcome. Failures of the model, looked for in the card's actions,
 * win over the judge's verdict, since a model that gave no answer cannot be blamed for a wrong
 * one. What is left is the verdict itself, told apart further by the card's status and question
 * when a model was asked and the translator path was taken.
 */
#include "eval/classify.h"

#include <string_view>

#include "base/text.h"

namespace kesp::eval {
namespace {

namespace path = core::path;
namespace status = core::status;

// Without a kind, a failure tells in its own words that there was no time left.
bool IsTimeout(std::string_view kind, std::string_view reason) {
  if (!kind.empty()) return kind == "timeout";
  return reason.contains("deadline passed") || text::Lower(reason).contains("timeout");
}

}  // namespace

std::optional<ModelFailure> FailureOf(const Case& test, const core::Card& card) {
  // An error scripted for the router is wanted by the case, which then goes by its verdict.
  if (test.setup && test.setup->router && !test.setup->router->error.empty()) return std::nullopt;
  for (const core::Action& action : card.actions) {
    const std::string kind = action.params.Text("provider_failure");
    const bool is_asked = card.path != path::kNone;  // else there is no model
    if (kind.empty() && !(is_asked && action.reason.starts_with("translator unavailable"))) continue;
    return ModelFailure{.reason = std::string(text::Trim(action.reason)), .timeout = IsTimeout(kind, action.reason)};
  }
  return std::nullopt;
}

Outcome Classify(const Case& test, const core::Card& card, const Judged& judged, bool has_asked) {
  if (const auto failure = FailureOf(test, card)) return failure->timeout ? outcome::kTimeout : outcome::kError;
  if (!has_asked || card.path != path::kTranslator) return judged.outcome;
  if (judged.outcome == outcome::kCorrect || judged.outcome == outcome::kKnownIssue) return judged.outcome;
  if (judged.outcome == outcome::kDeferred) return outcome::kInbox;
  // Asked comes before acted: a card with a question counts as asked even if something was done.
  if (card.status == status::kClarify || !card.question.empty()) return outcome::kAsked;
  if (judged.has_acted) return outcome::kSilentlyWrong;
  return card.status == status::kInbox || card.status == status::kDiscarded ? outcome::kInbox : outcome::kWrong;
}

}  // namespace kesp::eval

/*
 * Compares a card with its case and settles on one outcome and a list of differences. Judge runs a
 * Comparison, which checks whose card it is, then either defers a card that nobody understood or
 * compares actions and answer, with every difference going through Add. The order matters:
 * deferral is considered only while there is no difference yet, and the outcome is picked from the
 * finished list. A known issue is applied last, on top of that outcome.
 */
#include "eval/judge.h"

#include <algorithm>
#include <span>
#include <utility>

#include "base/contains.h"
#include "base/text.h"
#include "eval/params.h"

namespace kesp::eval {
namespace {

namespace path = core::path;
namespace status = core::status;
using core::Action;
using core::Card;
using text::Quote;

constexpr std::string_view kClarify = "clarify";

// What cards say in place of a capability where nothing was done.
bool IsNothing(std::string_view capability) { return capability == "inbox" || capability == "none"; }

// Whether something is other than before, not only answered or looked up.
bool HasActed(const Action& action) {
  constexpr std::string_view kCarriedOut[] = {status::kDone, status::kScheduled, status::kHandedOver};
  constexpr std::string_view kAnswers[] = {"clock.query",  "calc", "system.help", "system.repeat",
                                           "agent.status", "none", "inbox"};
  const std::string_view capability = action.capability;
  return Contains(kCarriedOut, action.status) && !capability.starts_with("chat.") &&
         !capability.starts_with("query.") && !Contains(kAnswers, capability);
}

std::string TimeCertainty(const Action& action) {
  // An assumption about the time outweighs the parameter itself; a time without one counts as
  // sure, and no time at all gives an empty text.
  const auto assumption = std::ranges::find(action.assumptions, "time", &core::Assumption::slot);
  if (assumption != action.assumptions.end()) return assumption->certainty;
  return action.params.Has("time") ? core::certainty::kSure : "";
}

// Where nothing is expected to be done, any capability may have done nothing.
bool HasCapability(const Expected& expected, const Action& action) {
  constexpr std::string_view kSuccess[] = {status::kDone, status::kScheduled, status::kHandedOver, status::kDraft,
                                           status::kPartial};
  if (expected.capability == kClarify || expected.capability == action.capability) return true;
  return IsNothing(expected.capability) && !Contains(kSuccess, action.status);
}

std::vector<std::string> Compare(size_t place, const Expected& expected, const Action& action) {
  // HasCapability lets any capability pass for "clarify", so the status has to be settled before
  // it is asked. This mismatch and the next one end the comparison with a single line.
  if (expected.capability == kClarify && action.status != status::kClarify) {
    return {Format("#{} status: want clarify got {} ({})", place, action.status, action.capability)};
  }
  if (!HasCapability(expected, action)) {
    return {Format("#{} capability: want {} got {}", place, expected.capability, action.capability)};
  }
  std::vector<std::string> diff;
  const auto compare = [&](std::string_view what, const std::string& want, const std::string& got) {
    if (want != got) diff.push_back(Format("#{} {}: want {} got {}", place, what, want, got));
  };
  compare("status", expected.status, action.status);
  if (!expected.message_level.empty()) compare("level", expected.message_level, action.message_level);
  if (!expected.time_certainty.empty()) compare("time certainty", expected.time_certainty, TimeCertainty(action));
  std::ranges::move(CompareParams(place, expected, action), std::back_inserter(diff));
  return diff;
}

// Good for one comparison: it refers to the case and the card, which must outlive it, and Compare
// moves the result out.
class Comparison final {
 public:
  Comparison(const Case& test, const Card& card) : test_(test), card_(card) {}

  Judged Compare(bool repeated) && {
    CompareRequest(repeated);
    if (judged_.diff.empty() && IsDeferred()) return std::move(*this).Defer();
    CompareActions();
    CompareAnswer();
    // The same difference is silently wrong on the fast path or the system path and plainly wrong
    // on others, such as the translator's.
    const bool is_silent = card_.path == path::kFastPath || card_.path == path::kSystem;
    judged_.outcome = judged_.diff.empty() ? outcome::kCorrect : is_silent ? outcome::kSilentlyWrong : outcome::kWrong;
    return std::move(judged_);
  }

 private:
  // Whose card it is.
  void CompareRequest(bool repeated) {
    // A card without a request id is not taken for an old one unless `repeated` says so. For case
    // "A", a card of "A#1" is old.
    const bool is_old = repeated || (!card_.request_id.empty() && card_.request_id != test_.id);
    if (test_.duplicate && !is_old) Add("duplicate: want the earlier request's card, got a new one");
    if (!test_.duplicate && is_old) {
      Add(Format("duplicate: got the card of {}, want a new request", card_.request_id));
    }
  }

  // Whether nobody understood the request, which was kept or dropped.
  bool IsDeferred() const {
    if (test_.setup && test_.setup->router) return false;  // the only model that there will ever be
    if (card_.path == path::kNone) return true;
    // Exactly one empty-handed action is needed; a translator's card with two of them goes through
    // the full comparison and can be wrong.
    return card_.path == path::kTranslator && (card_.status == status::kInbox || card_.status == status::kDiscarded) &&
           card_.actions.size() == 1 && IsNothing(card_.actions.front().capability);
  }

  Judged Defer() && {
    CompareAnswer();
    // This also holds for a case that expects no actions, so it is correct here if the answer
    // fits.
    const bool is_expected = std::ranges::all_of(test_.expect, IsNothing, &Expected::capability);
    judged_.outcome = is_expected && judged_.diff.empty() ? outcome::kCorrect : outcome::kDeferred;
    return std::move(judged_);
  }

  void CompareActions() {
    const std::vector<Action>& actions = card_.actions;
    if (test_.expect.size() != actions.size()) {
      Add(Format("actions: want {} got {}", test_.expect.size(), actions.size()));
    }
    // Actions are paired by position up to the shorter list; surplus ones show only in the count
    // above.
    for (size_t i = 0; i < std::min(test_.expect.size(), actions.size()); ++i) {
      // Passing just this action keeps its neighbours from setting has_acted for a difference that
      // is not theirs.
      for (std::string& line : eval::Compare(i, test_.expect[i], actions[i])) Add(std::move(line), {&actions[i], 1});
    }
  }

  void CompareAnswer() {
    const std::string spoken = text::Lower(card_.spoken);
    for (const std::string& words : test_.says) {
      if (!spoken.contains(text::Lower(words))) Add(Format("spoken: want {} in {}", Quote(words), Quote(card_.spoken)));
    }
    // Compared only when nothing else differs, so this line never stands beside others.
    if (!test_.card_status.empty() && judged_.diff.empty() && test_.card_status != card_.status) {
      Add(Format("card status: want {} got {}", test_.card_status, card_.status));
    }
  }

  void Add(std::string line) { Add(std::move(line), card_.actions); }

  // Once has_acted is set, later differences cannot clear it. The overload above holds the whole
  // card responsible.
  void Add(std::string line, std::span<const Action> concerned) {
    judged_.diff.push_back(std::move(line));
    judged_.has_acted = judged_.has_acted || std::ranges::any_of(concerned, HasActed);
  }

  const Case& test_;
  const Card& card_;
  Judged judged_;
};

}  // namespace

Judged Judge(const Case& test, const Card& card, bool repeated) {
  Judged judged = Comparison(test, card).Compare(repeated);
  // A deferred outcome passes through unchanged, known issue or not.
  if (test.known_issue.empty()) return judged;
  if (judged.outcome == outcome::kWrong || judged.outcome == outcome::kSilentlyWrong) {
    judged.outcome = outcome::kKnownIssue;
    // Being right without a model means that the field is outdated, so the case fails until
    // somebody removes it.
    judged.diff.insert(judged.diff.begin(), "known issue: " + test.known_issue);
  } else if (judged.outcome == outcome::kCorrect && card.path != path::kTranslator && card.path != path::kNone) {
    // A model may be right by luck, and where nobody understood, the issue did not even come up.
    judged = {.outcome = outcome::kWrong,
              .diff = {Format("known_issue {} no longer fails: remove the field", Quote(test.known_issue))}};
  }
  return judged;
}

}  // namespace kesp::eval

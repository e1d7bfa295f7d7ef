/*
 * Lets a card speak of a failure named by `provider_failure` in one of its replies. Mode, privacy
 * and the existence of words are tested before the shared map is touched, so a failure that goes
 * unsaid does not use up its hour.
 */
#include "pipeline/road/notices.h"

namespace kesp::pipeline {
namespace {

std::string FirstFailure(std::span<const Reply> replies) {
  for (const Reply& reply : replies) {
    if (std::string kind = reply.action.params.Text("provider_failure"); !kind.empty()) return kind;
  }
  return "";
}

}  // namespace

void Notices::Add(const Parts& parts, const core::Request& request, std::span<const Reply> replies, core::Card& card) {
  constexpr Duration kPause = std::chrono::hours(1);
  const std::string kind = FirstFailure(replies);
  if (kind.empty() || request.mode != core::mode::kInteractive || !IsPrivate(request)) return;
  // Other failures pass without anybody's help, and have no words.
  const std::span<const std::string> words = parts.LanguageOf(request).speech->Words("provider:" + kind);
  if (words.empty()) return;
  const Time now = parts.now();
  {
    const std::unique_lock lock(mutex_);
    const auto [last, is_first] = told_.try_emplace(kind, now);
    // The time stays as it is for one that is kept quiet: told at 10:00, silent at 10:59, told
    // again at 11:00.
    if (!is_first && now - last->second < kPause) return;
    last->second = now;
  }
  card.spoken = words.front();
  if (card.trace) card.trace->checks.push_back("provider_notice:" + kind);
}

}  // namespace kesp::pipeline

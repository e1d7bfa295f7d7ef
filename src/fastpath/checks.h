// Slot checks that languages share (SlotKind::check).
#pragma once

#include <algorithm>

#include "base/text.h"
#include "fastpath/token.h"

namespace kesp::fastpath {

inline bool BeginsWithWord(Tokens run) { return !run.front().punctuation; }

// Likewise, and without a colon, which would set a text off from what leads to it.
inline bool IsText(Tokens run) { return BeginsWithWord(run) && !run.HasColon(); }

// "Montag", "um", "10", "3."
inline bool NamesTime(const Token& token) {
  constexpr List kTimes[] = {List::kDayWords, List::kClockWords, List::kTimeWords, List::kHourWords};
  return token.IsNumber() || token.IsDayNumber() ||
         std::ranges::any_of(kTimes, [&](List list) { return token.word.In(list); });
}

// What chats are called and people are not: "Klasse 4b", "Anna & Co". `no_name` marks what no name holds.
inline bool IsChatName(Tokens run, Traits no_name) {
  if (run.HasPunctuation() || run.HasSentenceEnd() || run.AnyIs(no_name) || !run.front().capitalized) return false;
  const auto is_sign = [](const Token& token) {
    return token.norm == "&" || (token.norm.front() >= '0' && token.norm.front() <= '9');
  };
  const auto fits = [&](const Token& token) { return token.capitalized || is_sign(token); };
  return std::ranges::all_of(run, fits) && std::ranges::any_of(run, is_sign);
}

// Likewise where nobody says that it is a chat: "Anna & Max" may be two people, and "Punkt 3" begins a dictation.
inline bool IsNumberedChat(Tokens run, Traits no_name) {
  const auto may_be_else = [](const Token& token) { return token.norm == "&" || text::IsNumber(token.norm); };
  return IsChatName(run, no_name) && std::ranges::none_of(run, may_be_else);
}

}  // namespace kesp::fastpath

/*
 * Judges a run of tokens that was taken for a time, together with the tokens around it, by the
 * list bits of each token's word and by the shape of its digits. Nothing here keeps state, so the
 * answers depend on the arguments alone. Where two runs are compared by position, both must point
 * into the same token vector, since iterators or addresses are compared. Norms are looked up in
 * the lexicon where order or spelling counts; everything else is a bit test on the word.
 */
#include "fastpath/time_words.h"

#include <algorithm>

#include "base/contains.h"
#include "base/text.h"

namespace kesp::fastpath {
namespace {

// "8:30", "3pm"
bool IsHour(const Token& token, const Lexicon& lexicon) {
  // The norm must not be empty. "3pm" has its unit at index 1, and "pm" is looked up; "8:30" has
  // none and passes for its colon, while "11" and "8.30" fail here.
  if (!text::IsDigit(token.norm.front())) return false;
  const size_t unit = token.norm.find_first_not_of("0123456789.:");
  if (unit == token.norm.npos) return token.norm.contains(':');
  return Contains(lexicon.hour_words, std::string_view(token.norm).substr(unit));
}

// "05", "30", and the words from "zehn" on
bool MayBeMinutes(const Token& number, const Lexicon& lexicon) {
  if (text::IsDigit(number.norm.front())) return number.norm.size() > 1;
  // Relies on the list standing in counting order from one: index 9 is the tenth entry. "zwei" at
  // index 1 is no number of minutes.
  return std::ranges::find(lexicon.numbers, number.norm) - lexicon.numbers.begin() >= 9;
}

}  // namespace

bool NamesDay(Tokens time) {
  if (time.AnyIn(List::kDayWords) || time.AnyIn(List::kOpenTimes)) return true;
  if (std::ranges::any_of(time, &Token::IsDayNumber)) return true;
  // With no day word or day number, the run still names a day if nothing in it speaks of hours,
  // numbers or repetition, as with the name of a holiday. An empty run also ends up here and
  // counts as naming one.
  return std::ranges::none_of(time, [](const Token& token) {
    const Word& word = token.word;
    return token.IsNumber() || word.In(List::kClockWords) || word.In(List::kTimeWords) || word.In(List::kRecurrence);
  });
}

bool HoldsNumber(Tokens time) {
  // "3." passes both tests, so the second one is needed to keep days out; in "am 3. um 8" it is
  // the 8 that counts.
  return std::ranges::any_of(time, [](const Token& token) { return token.IsNumber() && !token.IsDayNumber(); });
}

bool HoldsDay(Tokens title) { return title.AnyIn(List::kNounDays) || std::ranges::any_of(title, &Token::IsDayNumber); }

bool HoldsHour(Tokens title, const Lexicon& lexicon) {
  // Looks at two neighbours at a time: "11 Uhr" is a number before an hour word, "um drei" and
  // "before 5" a number behind a clock word or an open time. A time in one token, such as "8:30",
  // is left to IsHour.
  const auto begins_hour = [](const Token& a, const Token& b) {
    if (a.word.In(List::kClockWords) && b.word.In(List::kClockWords)) return true;  // "at noon"
    if (a.IsNumber()) return b.word.In(List::kHourWords);
    return b.IsNumber() && (a.word.In(List::kClockWords) || a.word.In(List::kOpenTimes));
  };
  return std::ranges::any_of(title, [&](const Token& token) { return IsHour(token, lexicon); }) ||
         std::ranges::adjacent_find(title, begins_hour) != title.end();
}

bool HoldsSpan(Tokens title) {
  const auto in_open_times = [](const Token& a, const Token& b) {
    return a.word.In(List::kOpenTimes) && b.word.In(List::kOpenTimes);
  };
  // One such word alone, as in "before 5", makes no pair and so no span.
  return std::ranges::adjacent_find(title, in_open_times) != title.end();
}

bool TellsWhenItHappens(Tokens time, Tokens reminder, const Lexicon& lexicon) {
  // Skips punctuation and leading words to reach the first word of what is told. As only skipped
  // tokens can stand before it, clause_lead has an effect only if it is among the leading words
  // too.
  const auto told = std::ranges::find_if_not(reminder, [&](const Token& token) {
    return token.punctuation || Contains(lexicon.reminder_leading, token.norm);
  });
  // The first test also keeps told[-1] within the run, the second keeps `told` from being read at
  // the end. A time that stands before what is told is not part of it.
  if (told == reminder.begin() || told == reminder.end() || told > time.begin()) return false;
  return told[-1].norm == lexicon.clause_lead && !Contains(lexicon.speakers, told->norm);
}

bool BelongsToNextWord(Tokens time, Tokens behind, const Lexicon& lexicon) {
  const auto first = std::ranges::find_if_not(  // "about the 3 o'clock train"
      time, [&](const Token& token) { return Contains(lexicon.reminder_leading, token.norm); });
  // Only a noun can be joined to the next word, so the first word that is no leading one decides;
  // a time made of leading words alone belongs to nothing.
  if (first == time.end() || behind.empty() || !first->word.In(List::kNounTimes)) return false;
  return !behind.front().punctuation && !behind.front().word.In(List::kDanglingEnds);
}

bool FollowsDirectly(Tokens time, Tokens other) {
  const Token* const end = time.data() + time.size();
  // The position is checked first, as the range would run backwards if `other` began before the
  // end of the time. Runs that touch leave an empty range, which passes.
  return !other.empty() && other.data() >= end && std::all_of(end, other.data(), [](const Token& token) {
    return token.punctuation || token.word.In(List::kConjunctions);
  });
}

bool GoesOn(Tokens time, Tokens behind, const Lexicon& lexicon) {
  const bool joined =
      !behind.empty() && (behind.front().word.In(List::kConjunctions) || behind.front().norm == lexicon.either);
  // The joining word is passed over, which may leave nothing behind; that is why emptiness is
  // checked only after this step.
  behind = behind.Part(joined ? 1 : 0, behind.size());
  if (time.empty() || behind.empty()) return false;
  const Token& next = behind.front();
  const Word& word = next.word;
  if (word.In(List::kHourWords)) return true;
  // A word that can also lead a reminder is taken to open the next phrase rather than to continue
  // the time.
  if (word.In(List::kTimeWords) || word.In(List::kOpenTimes)) return !Contains(lexicon.reminder_leading, next.norm);
  if (!next.IsNumber()) return false;
  const Token& last = time.back();
  const bool of_hour = last.IsNumber() || last.word.In(List::kHourWords) || last.word.In(List::kOpenTimes);
  const bool has_unit = behind.size() > 1 && behind[1].word.In(List::kOpenTimes);
  // After "or", any number goes on. Otherwise the time must end in something a number can follow:
  // "um 8 30" passes by its two digits and "2 hours 30 minutes" by the unit, but in "um 8 zwei
  // Tabletten" the number is too small and no unit follows.
  return joined || (of_hour && (has_unit || MayBeMinutes(next, lexicon)));
}

}  // namespace kesp::fastpath

#include <algorithm>
#include <string>

#include "base/contains.h"
#include "base/expression.h"
#include "base/text.h"
#include "lang/en/time.h"
#include "lang/en/time_words.h"
#include "lang/time/tokens.h"
#include "lang/time/words.h"

namespace kesp::lang::en {
namespace {

using time::IsDigit;
using time::Word;

// Words that a time phrase may begin with, beside weekdays, months and times in digits.
constexpr std::string_view kTriggers[] = {
    // clang-format off
    "today", "tomorrow", "tonight", "tmrw", "yesterday", "noon", "midnight", "all",
    "at", "on", "in", "by", "from", "until", "till", "til", "due", "around", "about", "after", "before", "between",
    "over", "within", "starting", "last", "next", "this", "coming", "upcoming", "every", "each", "the", "a", "an",
    "two", "end", "first", "early", "mid", "late", "beginning", "start", "day", "week", "half", "quarter",
    "daily", "weekly", "biweekly", "fortnightly", "monthly", "yearly", "weekdays", "q1", "q2", "q3", "q4",
    "eod", "cob", "eow", "asap", "as", "no", "later", "soon", "sometime", "someday", "when", "once", "if",
    "christmas", "xmas", "thanksgiving", "memorial", "labor", "independence", "juneteenth", "halloween", "new",
    "easter", "good",
    "black", "mlk", "martin", "presidents", "veterans", "columbus", "valentine's", "mother's", "father's",
    // clang-format on
};

// Whether its German is a word of this kind.
bool IsNoun(std::string_view word, Word kind) {
  const auto german = FindNoun(word);
  return german && time::Classify(*german, time::English()).word == kind;
}

const Expression kInDigits(
    R"(^(?:\d{1,2}(?::\d{2})?(?:am|pm|a\.m\.|p\.m\.)|\d{1,2}/\d{1,2}(?:/\d{2,4})?|\d{1,2}:\d{2})$)");

std::optional<int> NumberOf(std::string_view word) {
  if (const auto numeral = FindNumeral(word); numeral && !numeral->is_ordinal) return numeral->value;
  const time::Token token = time::Classify(word, time::English());
  if (token.word != Word::kNumber || !IsDigit(word.front())) return {};
  return token.value;
}

bool IsTrigger(std::string_view word) {
  if (Contains(kTriggers, word) || NumberOf(word)) return true;
  if (IsDigit(word.front())) return kInDigits.In(word);
  return IsNoun(word, Word::kWeekday) || IsNoun(word, Word::kWeekdayAdverb) || IsNoun(word, Word::kMonth);
}

// They say nothing about the time: behind a phrase they belong to what is said next, as in "tomorrow on the landline".
constexpr std::string_view kNeverLast[] = {"on", "the", "a", "an", "of", "from", "starting", "beginning"};

// Words of time phrases that only the rules of the translation know.
constexpr std::string_view kOtherWords[] = {
    // clang-format off
    ",", "at", "@", "in", "now", "the", "a", "an", "half", "past", "oh", "am", "pm", "a.m", "p.m",
    "early", "mid", "late", "start", "middle", "end", "eod", "cob", "asap", "q1", "q2", "q3", "q4",
    // clang-format on
};

bool IsTimeWord(std::string_view word) {
  return IsDigit(word.front()) || FindNoun(word) || FindConnective(word) || FindNumeral(word) ||
         Contains(kOtherWords, word);
}

// Whether it is worth translating: most parts of an utterance hold a word that no time phrase has.
bool MayBeTime(std::string_view phrase) {
  std::string folded = time::Fold(phrase);
  std::ranges::replace(folded, '-', ' ');
  std::string_view rest = folded;
  std::string_view previous;
  while (true) {
    const std::string_view german = TakePhrase(rest);
    if (german == "sobald") return true;  // any words may follow
    if (!german.empty()) continue;
    const std::string_view word = time::TakeWord(rest);
    if (word.empty() || FindConnective(word) == "wenn") return true;
    if (!IsTimeWord(word)) return previous == "the" && (word == "meeting" || word == "call");
    if (previous == "the" && word == "appointment") return true;
    previous = word;
  }
}

// Behind these a number is an hour, a day or a week.
constexpr std::string_view kNumberLeads[] = {
    // clang-format off
    "at", "@", "around", "about", "approx", "approximately", "circa", "roughly", "~",
    "by", "from", "to", "until", "till", "til", "between", "and", "before", "after", "past", "of", "oh", "week",
    // clang-format on
};

// A number before one of these is never an hour: "extend the trip by 3 days".
constexpr std::string_view kUnits[] = {
    // clang-format off
    "minutes", "hours", "days", "weeks", "months", "years",
    "percent", "%", "dollars", "bucks", "euros", "pounds", "degrees", "miles", "feet", "times",
    // clang-format on
};

// Lead on from a time to what it is for.
constexpr std::string_view kAfterTimes[] = {"to", "about", "for", "that"};

// "tomorrow two people are coming"
bool IsCount(std::string_view previous, std::string_view word, std::string_view next) {
  const std::optional<int> number = NumberOf(word);
  if (number && Contains(kUnits, text::Lower(next))) return true;
  if (!number || *number > 24 || time::HasLeadingZero(word)) return false;  // no number, or a year
  // "nine thirty", and "nine forty five to leave"
  if (previous == "o'clock" || NumberOf(previous)) return *number < 10 && !Contains(kAfterTimes, text::Lower(next));
  return !IsNoun(previous, Word::kMonth) && !Contains(kNumberLeads, previous);
}

// A number begins a phrase such as "3 weeks from friday", but not "7 to 9 people".
bool BeginsWithCount(std::string_view phrase) {
  const std::string words = text::Lower(phrase);
  const std::string_view first = std::string_view(words).substr(0, words.find(' '));
  return NumberOf(first) && !Contains(kTriggers, first) && !words.contains(" from ");
}

}  // namespace

std::optional<time::Extraction> ExtractTime(std::string_view utterance, const Time& now, core::TimeKind kind,
                                            const time::Options& options) {
  const auto parse = [&](std::string_view phrase) {
    return MayBeTime(phrase) && !BeginsWithCount(phrase) ? ParseTime(phrase, now, kind, options) : time::Result();
  };
  return time::Extract(utterance,
                       {.is_trigger = IsTrigger, .parse = parse, .never_last = kNeverLast, .is_count = IsCount});
}

}  // namespace kesp::lang::en

#include "lang/de/time.h"

#include <string>

#include "base/contains.h"
#include "base/text.h"
#include "lang/time/parse.h"
#include "lang/time/tokens.h"
#include "lang/time/words.h"

namespace kesp::lang::de {
namespace {

// Words that a time phrase may begin with, beside weekdays, holidays and parts of the day.
constexpr std::string_view kTriggers[] = {
    // clang-format off
    "heute", "morgen", "übermorgen", "uebermorgen", "gestern", "vorhin", "mitternacht",
    "today", "tomorrow", "next", "end", "by", "asap", "eod", "cob",
    "um", "am", "an", "in", "im", "zum", "den", "bis", "ab", "von", "vom", "zwischen", "nach", "vor", "über",
    "nächsten", "nächste", "nächster", "nächstes", "übernächsten", "übernächste", "übernächstes",
    "letzten", "letzte", "letztes", "vergangenen", "vorigen", "kommenden", "kommende", "kommendes", "diesen", "diese", "dieses",
    "jeden", "jede", "jedes", "alle", "täglich", "taeglich", "werktags", "wochentags",
    "vierzehntägig", "vierzehntäglich", "14-tägig", "wöchentlich", "woechentlich", "monatlich", "vierteljährlich",
    "jährlich",
    "ganztägig", "ganztags", "anfang", "mitte", "ende", "monatsende", "kw", "kalenderwoche",
    "gegen", "circa", "ca", "etwa", "kurz", "halb", "viertel", "dreiviertel",
    "zeitnah", "irgendwann", "demnächst", "später", "nachher", "bald", "spätestens",
    "wenn", "sobald",
    // clang-format on
};

// They say nothing about the time: behind a phrase they belong to what is said next, as in "morgen von der Post holen".
constexpr std::string_view kNeverLast[] = {
    // clang-format off
    "noch", "bitte", "so", "also", "dann", "jeweils", "von", "vom", "ab", "gleich", "bald",
    // clang-format on
};

// Behind these a number is an hour or a week.
constexpr std::string_view kNumberLeads[] = {
    // clang-format off
    "um", "gegen", "ca", "circa", "etwa", "ungefähr", "ungefaehr", "ab", "von", "bis", "und", "vor", "nach",
    "halb", "viertel", "dreiviertel", "kw", "kalenderwoche",
    // clang-format on
};

// A number before one of these is never an hour: "den Urlaub um 3 Tage verlängern".
constexpr std::string_view kUnits[] = {
    // clang-format off
    "minuten", "stunden", "tage", "tagen", "wochen", "monate", "monaten", "jahre", "jahren",
    "prozent", "%", "euro", "€", "kilo", "kg", "grad", "meter", "kilometer", "km",
    // clang-format on
};

// Lead on from a time to what it is for.
constexpr std::string_view kAfterTimes[] = {"an", "ans", "am", "bei", "beim", "mit", "zu", "zum", "zur"};

bool IsCount(std::string_view previous, std::string_view word, std::string_view next) {
  const time::Token token = time::Classify(word, time::German());
  if (token.word != time::Word::kNumber || time::HasLeadingZero(word)) return false;
  const std::string follower = text::Lower(next);
  if (Contains(kUnits, follower)) return true;
  // Few say "16 Uhr 2" for two minutes past, but nothing is counted in "um sieben Uhr fünf an den Bus".
  if (previous == "uhr") return token.value < 10 && !Contains(kAfterTimes, follower);
  const bool may_be_hour = token.value <= 24;  // or else a year
  return may_be_hour && !Contains(kNumberLeads, previous);
}

bool IsTrigger(std::string_view word) {
  if (Contains(kTriggers, word)) return true;
  if (word.ends_with('.') && time::IsDigit(word.front())) return true;  // "15. April"
  switch (time::Classify(word, time::German()).word) {
    case time::Word::kWeekday:
    case time::Word::kWeekdayAdverb:
    case time::Word::kHoliday:
    case time::Word::kDaypart: return true;
    default: return time::BorderOfWeekday(word) < word.size();
  }
}

}  // namespace

time::Result ParseTime(std::string_view phrase, const Time& now, core::TimeKind kind, const time::Options& options) {
  return time::Parse(phrase, now, kind, options, time::German());
}

time::Result Moved(std::string_view phrase, const core::Event& event, const Time& now, const time::Options& options) {
  return time::ParseMove(phrase, event, now, options, time::German());
}

std::optional<time::Extraction> ExtractTime(std::string_view utterance, const Time& now, core::TimeKind kind,
                                            const time::Options& options) {
  return time::Extract(utterance,
                       {
                           .is_trigger = IsTrigger,
                           .parse = [&](std::string_view phrase) { return ParseTime(phrase, now, kind, options); },
                           .never_last = kNeverLast,
                           .is_count = IsCount,
                       });
}

}  // namespace kesp::lang::de

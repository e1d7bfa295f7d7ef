// Reads one phrase from its first token to its last. The grammar offers the words to the readers below, one after the
// other; each takes the words that it knows and notes them in the phrase, or takes none and changes nothing.
#pragma once

#include <cstddef>
#include <optional>
#include <string_view>
#include <vector>

#include "lang/time/form.h"
#include "lang/time/phrase.h"
#include "lang/time/tokens.h"

namespace kesp::lang::time {

// Nobody plans further ahead, and no sum of dates overflows.
inline constexpr int kLongestDays = 36525;
inline constexpr int kLongestMonths = 1200;

// The words that have a form, and what stood for its letters.
struct Match {
  size_t length = 0;  // in tokens; 0 for other words
  int number = 1;     // N, M or O
  int second = 0;     // P
  int hour = 0;
  std::optional<Weekday> weekday;
  Daypart daypart = Daypart::kNone;

  explicit operator bool() const { return length > 0; }
};

// A value with the number of its tokens, which is 0 when there is none.
template <class T>
struct Said {
  T value{};
  size_t length = 0;

  explicit operator bool() const { return length > 0; }
};

class Reader final {
 public:
  Reader(const Tokens& tokens, const Language& language) : tokens_(tokens), language_(language) {}

  bool ReadFiller();
  bool ReadCondition();  // "wenn ich zuhause bin"
  bool ReadSpecial();    // "bald"
  bool ReadSeries();     // "jeden Montag"
  bool ReadEvent();      // "nach dem Termin mit Anna"
  bool ReadHoliday();    // "vor Weihnachten"; as a day it is left to ReadDay
  bool ReadUntil();      // "bis"
  bool ReadFrom();       // "von", "ab"
  bool ReadSpan();       // "in 20 Minuten"
  bool ReadOffset();     // "in drei Tagen"
  bool ReadPeriod();     // "Ende des Monats"
  bool ReadLength();     // "für zwei Stunden", "ganztägig", "dreimal"
  bool ReadClock();      // "um halb acht"
  bool ReadDaypart();    // "am Abend"
  bool ReadDay();        // "am Freitag"

  bool AtEnd() const { return place_ >= tokens_.size(); }
  size_t place() const { return place_; }
  bool expects_end() const { return until_; }  // "bis" was said, but not yet until when
  Phrase& phrase() { return phrase_; }

 private:
  // The token `k` places ahead.
  const Token& At(size_t k) const { return tokens_[place_ + k]; }

  template <size_t... size>
  bool Is(size_t k, const char (&... words)[size]) const {
    const std::string_view text = At(k).text;
    return ((text == std::string_view(words, size - 1)) || ...);
  }
  bool Is(size_t k, std::string_view word) const { return At(k).text == word; }
  bool Is(size_t k, Word word) const { return At(k).word == word; }

  Match Find(const Form& form, size_t k = 0) const {
    return form.MayBeginWith(At(k).text) ? Compare(form, k) : Match();
  }
  Match Compare(const Form& form, size_t k) const;
  bool Fits(const Form::Part& part, size_t k, Match& match) const;

  Modifier ModifierAt(size_t k) const;
  Said<Duration> LengthAt(size_t k) const;
  Said<Duration> PlainLengthAt(size_t k) const;
  Said<DaySpec> DateAt(size_t k) const;
  Said<DaySpec> NthWeekdayAt(size_t k) const;
  bool IsDayNumber(size_t k) const;
  Said<ClockSpec> ClockAt(size_t k, bool led) const;
  Said<ClockSpec> HourAt(size_t k, bool led) const;
  bool IsLoneHour() const;
  bool InRange() const;  // directly behind "von", "vom", "ab" or "bis"

  bool Take(size_t tokens) {
    place_ += tokens;
    return true;
  }

  // These give a day, a period or a clock time its place in the phrase, unless that is taken.
  bool TakeDay(size_t tokens, const DaySpec& day);
  bool TakePeriod(size_t tokens, const PeriodSpec& period);
  bool TakeClock(size_t tokens, const ClockSpec& clock);

  bool ReadUndecidedSeries();
  size_t ReadDayOfSeries(size_t k, RecSpec& rec) const;
  bool ReadDates();

  // Further days of a series. They give the place behind them.
  size_t ReadOtherDays(size_t k, std::vector<Weekday>& days) const;
  size_t ReadOtherDates(size_t k, std::vector<int>& days) const;
  bool ReadRun();
  bool TakeWeeks(size_t tokens, const DaySpec& offset);
  bool IsQuarter(size_t k) const;
  bool ReadDayFromHoliday();
  bool ReadWholePeriod();
  bool ReadDayOfWeek(size_t k, int rel);
  bool ReadPartOfPeriod();
  bool ReadNumberedPeriod();

  const Tokens& tokens_;
  const Language& language_;
  size_t place_ = 0;
  Phrase phrase_;
  bool until_ = false;
};

}  // namespace kesp::lang::time

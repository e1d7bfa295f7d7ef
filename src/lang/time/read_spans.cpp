#include <algorithm>
#include <utility>

#include "lang/time/reader.h"

namespace kesp::lang::time {
namespace {

constexpr struct {
  Form words;
  int minutes;  // times the said number
} kLengths[] = {
    {"N min|minute|minuten", 1},   {"N stunde|stunden", 60},    {"1 viertelstunde", 15},
    {"1 halbe|halben stunde", 30}, {"1 dreiviertelstunde", 45}, {"#1.5 stunde|stunden", 90},
    {"#2.5 stunde|stunden", 150},
};

constexpr struct {
  Form words;
  int days;
  int months;
} kOffsets[] = {
    {"in N tag|tage|tagen", 1, 0}, {"in N woche|wochen", 7, 0}, {"in N monat|monaten", 0, 1},
    {"in N jahr|jahren", 0, 12},   {"in 1 halben jahr", 0, 6},
};

// How long a series runs.
constexpr struct {
  Form words;
  int days;
  int months;
} kRuns[] = {
    {"für die? nächsten? N tag|tage", 1, 0},
    {"für die? nächsten? N woche|wochen", 7, 0},
    {"für die? nächsten? N monat|monate", 0, 1},
};

constexpr Form kAllDay[] = {"ganztaegig", "den? ganzen tag"};

}  // namespace

// "Eine Stunde und zehn Minuten" is one length.
Said<Duration> Reader::LengthAt(size_t k) const {
  const Said<Duration> length = PlainLengthAt(k);
  if (length.value < std::chrono::hours(1)) return length;
  const size_t end = length.length + (Is(k + length.length, "und") ? 1 : 0);
  const Said<Duration> minutes = PlainLengthAt(k + end);
  if (!minutes || minutes.value >= std::chrono::hours(1)) return length;
  return {length.value + minutes.value, end + minutes.length};
}

Said<Duration> Reader::PlainLengthAt(size_t k) const {
  if (!Is(k, Word::kNumber) && !At(k).text.starts_with('#')) return {};
  for (const auto& [words, minutes] : kLengths) {
    const Match match = Find(words, k);
    if (!match) continue;
    const std::chrono::minutes length(int64_t{match.number} * minutes);
    if (length > std::chrono::days(kLongestDays)) return {};
    return {length, match.length};
  }
  return {};
}

bool Reader::ReadSpan() {
  if (!Is(0, "in") || phrase_.span != Duration(0)) return false;
  const Said<Duration> span = LengthAt(1);
  if (!span) return false;
  phrase_.span = span.value;
  if (std::exchange(until_, false)) phrase_.deadline = true;
  return Take(1 + span.length);
}

bool Reader::ReadOffset() {
  if (!Is(0, "in")) return false;
  for (const auto& [words, days, months] : kOffsets) {
    const Match match = Find(words);
    if (!match) continue;
    if (int64_t{match.number} * days > kLongestDays || int64_t{match.number} * months > kLongestMonths) return false;
    DaySpec offset = {
        .kind = DaySpec::Kind::kOffset, .off_days = match.number * days, .off_months = match.number * months};
    // People say "acht Tage" for a week and "vierzehn Tage" for two, but mean the digits as they write them.
    const std::string_view said = At(1).source;
    offset.off_rounded = days == 1 && (said == "acht" || said == "vierzehn");
    if (offset.off_rounded) offset.off_days = match.number / 7 * 7;
    if (!TakeWeeks(match.length, offset) && !TakeDay(match.length, offset)) return false;
    phrase_.in_weeks = days == 7;
    return true;
  }
  return false;
}

// "Montag in zwei Wochen" is one day.
bool Reader::TakeWeeks(size_t tokens, const DaySpec& offset) {
  if (!phrase_.day || until_) return false;
  DaySpec& day = *phrase_.day;
  const bool from_today = day.kind == DaySpec::Kind::kRel;
  if (day.kind == DaySpec::Kind::kDate && offset.off_months == 0) {  // "am 20. in einer Woche"
    day.off_days = offset.off_days;
    return Take(tokens);
  }
  if ((day.kind != DaySpec::Kind::kWeekday && !from_today) || day.plus_weeks != 0) return false;
  if (offset.off_months == 0 && offset.off_days % 7 == 0) {
    day.plus_weeks = offset.off_days / 7;
  } else if (from_today) {  // "morgen in einem Monat"
    const int days = day.rel;
    day = offset;
    day.off_days += days;
  } else {  // "Freitag in einem Monat": which Friday?
    day.plus_weeks = 4 * offset.off_months;
    phrase_.undecided = true;
  }
  return Take(tokens);
}

// "Jeden Tag für eine Woche" comes seven times, "jeden Montag für vier Wochen" four times.
bool Reader::ReadRun() {
  if (!phrase_.rec || phrase_.count != 0 || phrase_.until) return false;
  const RecSpec& rec = *phrase_.rec;
  for (const auto& [words, days, months] : kRuns) {
    const Match match = Find(words);
    if (!match || match.number < 1 || match.number > kLongestMonths) continue;
    const int length = match.number * days;
    int times = rec.freq == RecSpec::Freq::kDaily ? length : 0;
    if (rec.freq == RecSpec::Freq::kWeekly && length % 7 == 0) {
      times = length / 7 * std::max(1, static_cast<int>(rec.by_day.size()));
    }
    if (times > 0) {
      phrase_.count = std::max(1, times / rec.interval);
    } else {
      phrase_.until = {.kind = DaySpec::Kind::kOffset, .off_days = length - 1, .off_months = match.number * months};
    }
    return Take(match.length);
  }
  return false;
}

bool Reader::ReadLength() {
  if (ReadRun()) return true;
  if (phrase_.rec && phrase_.count == 0 && Is(0, Word::kNumber) && Is(1, "mal")) {
    phrase_.count = At(0).value == 1 ? 0 : At(0).value;  // "täglich einmal" goes on
    return Take(2);
  }
  const size_t lead = Is(0, "für") ? 1 : 0;
  for (const Form& form : kAllDay) {
    if (const Match match = Find(form, lead)) {
      phrase_.all_day = true;
      return Take(lead + match.length);
    }
  }
  const Said<Duration> length = LengthAt(lead);
  if (!length || phrase_.dur != Duration(0) || (lead == 0 && !phrase_.clock)) return false;
  phrase_.dur = length.value;
  return Take(lead + length.length);
}

}  // namespace kesp::lang::time

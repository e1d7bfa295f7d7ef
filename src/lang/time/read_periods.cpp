#include <algorithm>

#include "lang/time/reader.h"

namespace kesp::lang::time {
namespace {

using Kind = PeriodSpec::Kind;
using Part = PeriodSpec::Part;

constexpr struct {
  std::string_view word;
  Part part;
} kParts[] = {
    {"anfang", Part::kAnfang},
    {"mitte", Part::kMitte},
    {"ende", Part::kEnde},
};

constexpr struct {
  std::string_view word;
  Kind kind;
} kWholes[] = {
    {"woche", Kind::kWeekPart}, {"monat", Kind::kMonthPart}, {"monats", Kind::kMonthPart},
    {"jahr", Kind::kYearPart},  {"jahres", Kind::kYearPart},
};

int PeriodsAhead(Modifier modifier) {
  switch (modifier) {
    case Modifier::kComing:
    case Modifier::kNext: return 1;
    case Modifier::kAfterNext: return 2;
    default: return 0;
  }
}

}  // namespace

bool Reader::ReadPeriod() { return ReadWholePeriod() || ReadPartOfPeriod() || ReadNumberedPeriod(); }

// "am Wochenende", "nächste Woche"
bool Reader::ReadWholePeriod() {
  size_t k = Is(0, "am", "im", "in", "zum", "an", "über") ? 1 : 0;
  if (k > 0 && Is(k, "der", "den")) ++k;
  const Modifier modifier = ModifierAt(k);
  if (modifier != Modifier::kNone) ++k;
  const int rel = PeriodsAhead(modifier);
  if (Is(k, "wochenende")) {
    return TakePeriod(k + 1, {.kind = Kind::kWeekend, .rel = rel, .coming = modifier == Modifier::kComing});
  }
  const bool is_month = Is(k, "monat") && modifier != Modifier::kNone && language_.whole_months;
  if (is_month) return TakePeriod(k + 1, {.kind = Kind::kMonth, .rel = rel});
  if (Is(k, "jahr") && rel == 1) return TakePeriod(k + 1, {.kind = Kind::kYear, .rel = rel});
  if (!Is(k, "woche") || modifier == Modifier::kNone) return false;
  return ReadDayOfWeek(k, rel) || TakePeriod(k + 1, {.kind = Kind::kWeek, .rel = rel});
}

// "nächste Woche am Montag", "Montag nächste Woche": a weekday of the week that stands `k` places ahead.
bool Reader::ReadDayOfWeek(size_t k, int rel) {
  DaySpec day = {.kind = DaySpec::Kind::kWeekday, .modifier = rel == 0 ? Modifier::kThis : Modifier::kNextWeek};
  day.plus_weeks = std::max(rel - 1, 0);
  if (const Match match = Find("am? W", k + 1)) {
    day.weekday = match.weekday;
    if (TakeDay(k + 1 + match.length, day)) return true;
  }
  if (!phrase_.day || !phrase_.day->IsPlainWeekday() || until_) return false;
  day.weekday = phrase_.day->weekday;
  phrase_.day = day;
  return Take(k + 1);
}

// "Ende März", "Mitte nächster Woche"
bool Reader::ReadPartOfPeriod() {
  size_t k = Is(0, "am", "zum") ? 1 : 0;
  const auto part = std::ranges::find_if(kParts, [&](const auto& entry) { return Is(k, entry.word); });
  if (part == std::end(kParts)) return false;
  ++k;
  const int value = At(k).value;
  if (Is(k, Word::kMonth)) return TakePeriod(k + 1, {.kind = Kind::kMonthPart, .part = part->part, .month = value});
  if (IsQuarter(k)) return TakePeriod(k + 2, {.kind = Kind::kQuarterPart, .part = part->part, .n = value});

  const bool article = Is(k, "des", "der");
  if (article) ++k;
  const Modifier modifier = ModifierAt(k);
  if (modifier != Modifier::kNone) ++k;
  if (!article && modifier == Modifier::kNone) return false;
  for (const auto& [word, kind] : kWholes) {
    if (Is(k, word)) return TakePeriod(k + 1, {.kind = kind, .rel = PeriodsAhead(modifier), .part = part->part});
  }
  return false;
}

// "KW 12", "im 2. Quartal", "im März"
bool Reader::ReadNumberedPeriod() {
  size_t k = Is(0, "in", "im") ? 1 : 0;
  if (Is(0, "im") && Is(k, Word::kMonth)) return TakePeriod(k + 1, {.kind = Kind::kMonth, .month = At(k).value});
  if (Is(k, "der")) ++k;
  if (IsQuarter(k)) return TakePeriod(k + 2, {.kind = Kind::kQuarter, .n = At(k).value});
  const bool is_after = Is(k, "kw", "kalenderwoche") && Is(k + 1, Word::kNumber);
  const bool is_before = Is(k, Word::kOrdinal) && Is(k + 1, "kw", "kalenderwoche");
  if (!is_after && !is_before) return false;
  return TakePeriod(k + 2, {.kind = Kind::kKw, .n = At(is_after ? k + 1 : k).value});
}

bool Reader::IsQuarter(size_t k) const {
  return Is(k, Word::kOrdinal) && At(k).value >= 1 && At(k).value <= 4 && Is(k + 1, "quartal", "quartals");
}

bool Reader::TakePeriod(size_t tokens, const PeriodSpec& period) {
  if (phrase_.period) return false;
  phrase_.period = period;
  if (until_) phrase_.deadline = true;
  phrase_.to_period = until_ && phrase_.day;
  until_ = false;
  return Take(tokens);
}

}  // namespace kesp::lang::time

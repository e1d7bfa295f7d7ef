#include <algorithm>

#include "lang/time/reader.h"
#include "lang/time/words.h"

namespace kesp::lang::time {
namespace {

constexpr struct {
  Form words;
  bool approx = false;
  int short_of = 0;
} kLeads[] = {
    {.words = "um ca|circa|etwa|ungefähr", .approx = true},
    {.words = "um punkt?"},
    {.words = "ca|circa|etwa|gegen|ungefähr|ungefaehr um?", .approx = true},
    {.words = "kurz nach", .short_of = 1},
    {.words = "kurz vor", .short_of = -1},
};

// Said minutes count forward or back from `minute`, in the said hour or the one before it.
constexpr struct {
  Form words;
  int hour = 0;
  int minute = 0;
  int direction = 0;
  bool led = false;  // without "um" or the like it means something else
  bool viertel_x = false;
} kForms[] = {
    {.words = "halb H uhr?", .hour = -1, .minute = 30},
    {.words = "viertel nach H uhr?", .minute = 15},
    {.words = "viertel vor H uhr?", .hour = -1, .minute = 45},
    {.words = "viertel H uhr?", .hour = -1, .minute = 15, .viertel_x = true},
    {.words = "dreiviertel H uhr?", .hour = -1, .minute = 45},
    {.words = "M nach halb H uhr?", .hour = -1, .minute = 30, .direction = 1},
    {.words = "M vor halb H uhr?", .hour = -1, .minute = 30, .direction = -1},
    {.words = "M nach H uhr?", .direction = 1, .led = true},
    {.words = "M vor H uhr?", .hour = -1, .minute = 60, .direction = -1, .led = true},
};

// A number before one of these counts something.
constexpr Form kCounted =
    "x|mal|tag|tage|tagen|woche|wochen|monat|monate|monaten|jahr|jahre|jahren|halbe|halben|"
    "minute|minuten|stunde|stunden";

// Behind a mere hour that begins a phrase, as in "sieben am Freitag".
constexpr Form kDayBehind[] = {"heute|morgen|übermorgen|am|jeden|täglich|werktags", "W", "D"};

ClockSpec Exactly(int hour, int minute) { return {.h = hour, .m = minute, .rule = "U1"}; }

// "7:30" and "7.30", but "7.05" is a date.
std::optional<ClockSpec> Written(std::string_view text) {
  const size_t end = text.find_first_of(":.");
  if (end == std::string_view::npos) return std::nullopt;
  const std::optional<int> hour = Digits(text.substr(0, end));
  const std::optional<int> minute = Digits(text.substr(end + 1));
  if (!hour || *hour > 24 || !minute || *minute > 59 || text.size() != end + 3) return std::nullopt;
  if (text[end] == '.' && *minute >= 1 && *minute <= 12) return std::nullopt;
  return Exactly(*hour, *minute);
}

}  // namespace

bool Reader::ReadClock() {
  size_t lead = 0;
  bool approx = false;
  int short_of = 0;
  for (const auto& form : kLeads) {
    if (const Match match = Find(form.words)) {
      lead = match.length;
      approx = form.approx;
      short_of = form.short_of;
      break;
    }
  }
  Said<ClockSpec> clock = ClockAt(lead, lead > 0);
  if (!clock) return false;
  clock.value.approx = approx;
  clock.value.short_of = short_of;
  return TakeClock(lead + clock.length, clock.value);
}

Said<ClockSpec> Reader::ClockAt(size_t k, bool led) const {
  for (const auto& form : kForms) {
    const Match match = form.led && !led ? Match() : Find(form.words, k);
    if (!match) continue;
    const ClockSpec clock = {.h = (match.hour + form.hour) % 12,
                             .m = form.minute + form.direction * match.number,
                             .bare = true,
                             .viertel_x = form.viertel_x,
                             .rule = "U5"};
    return {clock, match.length};
  }
  if (led && Is(k, "mittag")) return {{.h = 12, .rule = "U6"}, 1};
  if (Is(k, "mitternacht")) return {{.h = 24, .midnight = true, .rule = "U6"}, 1};
  if (const auto clock = Written(At(k).text)) return {*clock, Is(k + 1, "uhr") ? 2u : 1u};
  return HourAt(k, led);
}

Said<ClockSpec> Reader::HourAt(size_t k, bool led) const {
  const Token& hour = At(k);
  const bool uhr = Is(k + 1, "uhr");
  if (hour.word != Word::kNumber || hour.value > 24) return {};
  // "Um acht dreißig" lacks a word, but small numbers behind an hour count something.
  const Token& next = At(k + 1);
  const bool minutes_follow =
      next.word == Word::kNumber && next.value < 60 && (next.value >= 10 || HasLeadingZero(next.source));
  if (led && minutes_follow && !hour.article && !Find(kCounted, k + 2)) return {Exactly(hour.value, next.value), 2};
  if (uhr) {
    const Token& minute = At(k + 2);
    if (minute.word == Word::kNumber && minute.value < 60 && !minute.article) {
      return {Exactly(hour.value, minute.value), 3};
    }
  } else {
    // A number alone is a time only where one is expected.
    if (hour.article || Find(kCounted, k + 1) || IsDayNumber(k)) return {};
    if (!led && !InRange() && !phrase_.day && !(phrase_.clock && until_) && !IsLoneHour()) return {};
  }
  const size_t length = uhr ? 2 : 1;
  if (hour.value >= 1 && hour.value <= 12) return {{.h = hour.value, .bare = true}, length};
  return {Exactly(hour.value, 0), length};
}

// "sieben", as an alarm is set to it, and "sieben am Freitag"
bool Reader::IsLoneHour() const {
  const auto follows = [this](const Form& form) { return Find(form, 1).length > 0; };
  return place_ == 0 && (tokens_.size() == 1 || std::ranges::any_of(kDayBehind, follows));
}

bool Reader::TakeClock(size_t tokens, const ClockSpec& clock) {
  if (until_) {
    (phrase_.clock ? phrase_.clock_end : phrase_.only_end) = clock;
    until_ = false;
  } else if (phrase_.clock) {
    return false;
  } else {
    phrase_.clock = clock;
  }
  return Take(tokens);
}

bool Reader::ReadDaypart() {
  size_t k = Is(0, "am", "in", "gegen") ? 1 : 0;
  if (k > 0 && Is(k, "der")) ++k;
  // Behind a day, as in "jeden Montag morgen", it is the morning; alone and in "heute bis morgen" it is tomorrow.
  const bool is_behind_day = phrase_.day || (place_ > 0 && tokens_[place_ - 1].word == Word::kWeekday);
  if (Is(k, "morgen") && (!is_behind_day || until_)) return false;
  const Match match = Find("D", k);
  if (!match || phrase_.daypart != Daypart::kNone) return false;
  phrase_.daypart = match.daypart;
  return Take(k + 1);
}

}  // namespace kesp::lang::time

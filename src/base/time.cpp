/*
 * Calculates with instants and converts them to text and back. Reading goes through a Reader that
 * carries on after a mistake and reports it at the end, so ReadTime can list its expectations in a
 * row; ParseRfc3339 and ParseDay both rest on it. Writing takes the calendar fields from Reading
 * and pads them with AppendDigits. Sums end in the constructor of Time, which holds them within
 * the limits.
 */
#include "base/time.h"

#include <algorithm>
#include <optional>

#include "base/text.h"

namespace kesp {
namespace {

constexpr int32_t kSecond = 1'000'000'000;  // in nanoseconds

// Makes room first and then fills it from the last digit backwards, so 7 with a count of 2 gives
// "07". Higher digits that do not fit are dropped, and `value` must not be negative.
void AppendDigits(std::string& text, int64_t value, size_t count) {
  text.resize(text.size() + count);
  for (auto digit = text.rbegin(); count > 0; --count, ++digit, value /= 10) {
    *digit = static_cast<char>('0' + value % 10);
  }
}

// Reads a text of fixed form from left to right. After the first thing that is not as expected it has failed for good.
class Reader final {
 public:
  explicit Reader(std::string_view text) : rest_(text) {}

  // A mismatch consumes nothing and is no failure, so callers can probe for optional parts; Expect
  // is the strict form.
  bool Take(char expected) {
    if (!rest_.starts_with(expected)) return false;
    rest_.remove_prefix(1);
    return true;
  }

  void Expect(char expected) { failed_ |= !Take(expected); }

  // A number of exactly `digits` digits and at most `largest`.
  int Number(int digits, int largest) {
    int number = 0;
    // A missing digit counts as 0 and sets failed_, so the result is usable only once Finished has
    // agreed. There is no lower limit: a month of 00 passes here and is caught in ReadTime.
    for (; digits > 0; --digits) number = 10 * number + Digit();
    failed_ |= number > largest;
    return number;
  }

  // The digits of a fraction of a second, in nanoseconds; those beyond are dropped.
  int32_t Nanos() {
    int32_t nanos = 0;
    int32_t worth = kSecond;
    // The loop runs at least once, so a point without digits fails. ".5" gives 5 * 100,000,000;
    // from the tenth digit on `worth` is 0, and digits are consumed without effect.
    do {
      worth /= 10;
      nanos += worth * Digit();
    } while (AtDigit());
    return nanos;
  }

  bool Finished() const { return !failed_ && rest_.empty(); }

 private:
  bool AtDigit() const { return !rest_.empty() && rest_.front() >= '0' && rest_.front() <= '9'; }

  int Digit() {
    if (!AtDigit()) {
      failed_ = true;
      return 0;
    }
    const int digit = rest_.front() - '0';
    rest_.remove_prefix(1);
    return digit;
  }

  std::string_view rest_;
  bool failed_ = false;
};

std::chrono::seconds ReadOffset(Reader& reader) {
  if (reader.Take('Z')) return std::chrono::seconds(0);
  const int sign = reader.Take('-') ? -1 : 1;
  if (sign > 0) reader.Expect('+');
  // Hours are read in a statement of their own because each read moves the reader on. The sign
  // then covers both parts: "-09:30" gives -34,200 seconds.
  const std::chrono::hours hours(reader.Number(2, 23));
  reader.Expect(':');
  return sign * (hours + std::chrono::minutes(reader.Number(2, 59)));
}

std::optional<Time> ReadTime(std::string_view text) {
  Reader reader(text);
  const int year = reader.Number(4, 9999);
  reader.Expect('-');
  const int month = reader.Number(2, 12);
  reader.Expect('-');
  const int day = reader.Number(2, 31);
  reader.Expect('T');
  const int hour = reader.Number(2, 23);
  reader.Expect(':');
  const int minute = reader.Number(2, 59);
  reader.Expect(':');
  const int second = reader.Number(2, 59);
  const int32_t nanos = reader.Take('.') ? reader.Nanos() : 0;
  const Zone zone = Zone::Fixed(ReadOffset(reader));

  // CivilSecond carries excess over instead of refusing it. Month 00 turns into December of the
  // year before, and the comparison notices that too.
  const CivilSecond reading(year, month, day, hour, minute, second);
  const bool exists = reading.month() == month && reading.day() == day;  // 30 February has become a day in March
  if (!reader.Finished() || !exists) return std::nullopt;
  return Time(zone.InstantOf(reading), nanos, zone);
}

}  // namespace

// The test for nanos_ reads seconds_, so seconds_ must stay declared before it. A clamped time
// loses its fraction, which makes the limits exact instants.
Time::Time(int64_t seconds, int32_t nanos, Zone zone)
    : seconds_(std::clamp(seconds, kFirst, kLast)), nanos_(seconds == seconds_ ? nanos : 0), zone_(zone) {}

CivilSecond Time::Reading() const {
  const std::chrono::sys_seconds reading(std::chrono::seconds(seconds_) + Offset());
  // Rounding down matters before 1970: second -1 belongs to the day before, at 23:59:59, where
  // truncation would give a negative clock.
  const auto midnight = std::chrono::floor<std::chrono::days>(reading);
  const std::chrono::year_month_day date(midnight);
  const std::chrono::hh_mm_ss clock(reading - midnight);
  return CivilSecond(static_cast<int>(date.year()), static_cast<unsigned>(date.month()),
                     static_cast<unsigned>(date.day()), clock.hours().count(), clock.minutes().count(),
                     clock.seconds().count());
}

std::strong_ordering Time::operator<=>(const Time& other) const {
  const std::strong_ordering order = seconds_ <=> other.seconds_;
  return order != 0 ? order : nanos_ <=> other.nanos_;
}

// The nanoseconds may differ with the opposite sign: 2 s minus 1.75 s is 1 s plus -750 ms. The
// seconds cannot overflow, as both lie between kFirst and kLast.
Duration operator-(const Time& a, const Time& b) {
  return Plus(Times(std::chrono::seconds(1), a.seconds_ - b.seconds_), Duration(a.nanos_ - b.nanos_));
}

Time operator+(const Time& time, Duration span) {
  // Quotient and remainder both take the sign of `span`, so the nanoseconds stay between -1 and 2
  // seconds and one carry is enough. From .25, subtracting 500 ms gives -250,000,000, hence
  // 750,000,000 and one second less.
  int64_t seconds = time.seconds_ + span.count() / kSecond;
  int64_t nanos = time.nanos_ + span.count() % kSecond;
  if (nanos < 0) {
    nanos += kSecond;
    --seconds;
  } else if (nanos >= kSecond) {
    nanos -= kSecond;
    ++seconds;
  }
  return Time(seconds, static_cast<int32_t>(nanos), time.zone_);
}

std::string Rfc3339(const Time& time) {
  // The form has no place for the seconds of old local times: with a whole minute the instant stays exact.
  const auto offset = std::chrono::duration_cast<std::chrono::minutes>(time.Offset());
  // The reading is taken again with the shortened offset so that the two agree. An offset of 53
  // min 28 s is written as +00:53, with a clock 28 seconds earlier.
  const CivilSecond reading = time.In(Zone::Fixed(offset)).Reading();
  // The second call cannot recurse further, since in UTC a Time never passes the year 9999. At the
  // other end a reading may fall into year 0, which still fits as 0000.
  if (reading.year() > 9999) return Rfc3339(time.In(Zone()));  // nor for a fifth digit

  std::string text;
  // The longest form has 19 characters up to the seconds, 10 of fraction and 6 of offset.
  text.reserve(35);
  AppendDigits(text, reading.year(), 4);
  text += '-';
  AppendDigits(text, reading.month(), 2);
  text += '-';
  AppendDigits(text, reading.day(), 2);
  text += 'T';
  AppendDigits(text, reading.hour(), 2);
  text += ':';
  AppendDigits(text, reading.minute(), 2);
  text += ':';
  AppendDigits(text, reading.second(), 2);
  if (time.nanos() != 0) {
    text += '.';
    AppendDigits(text, time.nanos(), 9);
    // A fraction other than zero has a digit to stop at, so the search never reaches the point:
    // ".500000000" becomes ".5".
    text.resize(text.find_last_not_of('0') + 1);
  }
  if (offset.count() == 0) return text + 'Z';
  text += offset.count() < 0 ? '-' : '+';
  // The sign is already written, and AppendDigits needs positive numbers: -570 minutes give 09 and
  // 30.
  AppendDigits(text, std::abs(offset.count()) / 60, 2);
  text += ':';
  AppendDigits(text, std::abs(offset.count()) % 60, 2);
  return text;
}

Result<Time> ParseRfc3339(std::string_view text) {
  if (const std::optional<Time> time = ReadTime(text)) return *time;
  return Error("invalid time " + text::Quote(text));
}

std::string ToText(const CivilDay& day) { return Format("{:04}-{:02}-{:02}", day.year(), day.month(), day.day()); }

std::string ToText(const CivilMinute& minute) {
  return Format("{} {:02}:{:02}", ToText(CivilDay(minute)), minute.hour(), minute.minute());
}

std::optional<CivilDay> ParseDay(std::string_view text) {
  // Completing the day to a whole time applies the same checks, and anything after the day fails
  // because a T must follow it directly.
  const std::optional<Time> midnight = ReadTime(Format("{}T00:00:00Z", text));
  return midnight ? std::optional(CivilDay(midnight->Reading())) : std::nullopt;
}

Time SystemNow() {
  const Duration now = std::chrono::system_clock::now().time_since_epoch();
  // The sum splits the nanoseconds off and keeps the zone of its left side.
  return Time(0, 0, Zone::Local()) + now;
}

}  // namespace kesp

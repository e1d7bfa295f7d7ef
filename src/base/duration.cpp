/*
 * Calculates with durations, reads them from text and writes them back. Sums and products are
 * formed in 128 bits and checked against the range of Duration before they are narrowed, so
 * nothing wraps around. Read calls TakePart until the text is used up; each call cuts a number and
 * its unit off the front of the same view. ToText goes the other way, with Decimal writing the
 * fractions.
 */
#include "base/duration.h"

#include <array>
#include <optional>

#include "base/text.h"

namespace kesp {
namespace {

using Wide = __int128;  // holds every product of a duration and a factor

// Compares while the value is still wide; after the cast an overflow could no longer be seen.
Duration Saturated(Wide nanos) {
  if (nanos < Duration::min().count()) return Duration::min();
  if (nanos > Duration::max().count()) return Duration::max();
  return Duration(static_cast<int64_t>(nanos));
}

struct Unit {
  std::string_view name;
  int64_t nanos;
};

constexpr std::array kUnits = {
    Unit{"ns", 1},          Unit{"us", 1'000},        Unit{"\u00b5s", 1'000},  // micro sign
    Unit{"\u03bcs", 1'000},                                                    // Greek mu
    Unit{"ms", 1'000'000},  Unit{"s", 1'000'000'000}, Unit{"m", 60'000'000'000}, Unit{"h", 3'600'000'000'000},
};

// The name runs up to the next digit or point and must match as a whole: "ms" is never read as
// "m", and "1h30m" gives "h" first. A number without a unit leaves an empty name, which matches
// nothing.
std::optional<int64_t> TakeUnit(std::string_view& rest) {
  const std::string_view name = rest.substr(0, rest.find_first_of("0123456789."));
  rest.remove_prefix(name.size());
  for (const Unit& unit : kUnits) {
    if (unit.name == name) return unit.nanos;
  }
  return std::nullopt;
}

std::string_view TakeDigits(std::string_view& rest) {
  const std::string_view digits = rest.substr(0, rest.find_first_not_of("0123456789"));
  rest.remove_prefix(digits.size());
  return digits;
}

// Takes one number with its unit off `rest`, in nanoseconds; nothing when it is malformed or too large.
std::optional<Wide> TakePart(std::string_view& rest) {
  const std::string_view whole = TakeDigits(rest);
  std::string_view fraction;
  if (rest.starts_with('.')) {
    rest.remove_prefix(1);
    fraction = TakeDigits(rest);
  }
  // One side of the point is enough, so "1.s" and ".5s" are valid, but "." alone is not.
  if (whole.empty() && fraction.empty()) return std::nullopt;
  const std::optional<int64_t> unit = TakeUnit(rest);
  if (!unit) return std::nullopt;

  Wide nanos = 0;
  for (const char digit : whole) {
    nanos = nanos * 10 + (digit - '0') * *unit;
    // Checked after each digit, so even a very long number can't outgrow the 128 bits.
    if (nanos > Duration::max().count()) return std::nullopt;
  }
  Wide part = 0;
  Wide scale = 1;
  for (const char digit : fraction.substr(0, 15)) {  // an hour has fewer nanoseconds than 15 digits can tell apart
    part = part * 10 + (digit - '0');
    scale *= 10;
  }
  // Multiplies before it divides, so the fraction survives: for "1.5h" this adds 5 *
  // 3'600'000'000'000 / 10, half an hour. What is smaller than a nanosecond is dropped.
  return nanos + part * *unit / scale;
}

// The sign stands once, in front, and counts for all parts: "-1h30m" is minus 90 minutes. A sign
// alone is invalid.
std::optional<Duration> Read(std::string_view text) {
  const bool negative = text.starts_with('-');
  if (negative || text.starts_with('+')) text.remove_prefix(1);
  if (text == "0") return Duration(0);
  if (text.empty()) return std::nullopt;

  Wide nanos = 0;
  while (!text.empty()) {
    const std::optional<Wide> part = TakePart(text);
    if (!part) return std::nullopt;
    nanos += *part;
    // Each part fits by itself, but their sum may not.
    if (nanos > Duration::max().count()) return std::nullopt;
  }
  return Duration(static_cast<int64_t>(negative ? -nanos : nanos));
}

// `value` in units of ten to the power of `digits`, without trailing zeros: (1500, 3) is "1.5".
std::string Decimal(uint64_t value, int digits) {
  std::string fraction;
  for (; digits > 0; --digits) {
    // Goes from the last digit to the first. Zeros are skipped until another digit has been kept,
    // so (1050, 3) gives "1.05": the last zero goes, the inner one stays.
    if (value % 10 != 0 || !fraction.empty()) fraction.insert(fraction.begin(), static_cast<char>('0' + value % 10));
    value /= 10;
  }
  if (!fraction.empty()) fraction.insert(fraction.begin(), '.');
  return std::to_string(value) + fraction;
}

}  // namespace

Duration Plus(Duration a, Duration b) { return Saturated(Wide(a.count()) + b.count()); }
Duration Minus(Duration a, Duration b) { return Saturated(Wide(a.count()) - b.count()); }
Duration Times(Duration span, int64_t factor) { return Saturated(Wide(span.count()) * factor); }

Result<Duration> ParseDuration(std::string_view text) {
  if (const std::optional<Duration> span = Read(text)) return *span;
  return Error("invalid duration " + text::Quote(text));
}

std::string ToText(Duration span) {
  const bool negative = span.count() < 0;
  // Negated as an unsigned number, because the smallest duration has no positive counterpart in 64
  // signed bits.
  const uint64_t nanos = negative ? -static_cast<uint64_t>(span.count()) : span.count();
  const std::string sign = negative ? "-" : "";
  if (nanos == 0) return "0s";
  if (nanos < 1'000) return sign + Decimal(nanos, 0) + "ns";
  if (nanos < 1'000'000) return sign + Decimal(nanos, 3) + "\u00b5s";
  if (nanos < 1'000'000'000) return sign + Decimal(nanos, 6) + "ms";

  constexpr uint64_t kMinute = 60'000'000'000;
  const uint64_t minutes = nanos / kMinute;
  std::string text = sign;
  if (minutes >= 60) text += std::to_string(minutes / 60) + "h";
  // Tests all the minutes, not the rest within the hour, so a zero stays between hours and
  // seconds: 60 minutes give "1h0m0s".
  if (minutes > 0) text += std::to_string(minutes % 60) + "m";
  return text + Decimal(nanos % kMinute, 9) + "s";
}

}  // namespace kesp

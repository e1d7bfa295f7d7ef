/*
 * Rounds a number to a whole one where it is within 1e-9 of it, else to a few decimals, then trims
 * what speech does not need.
 */
#include "facts/number.h"

#include <cmath>

#include "base/text.h"

namespace kesp::facts {

std::string SpokenNumber(double number, char point) {
  if (std::abs(number - std::round(number)) < 1e-9) return Format("{:.0f}", std::round(number) + 0.0);  // no "-0"

  int digits = 2;
  double scale = 100;
  // Keeps two significant digits of small numbers: 0.0056 goes from scale 100 to 10000, where 56
  // is no longer below 10.
  for (; std::abs(number) < 0.01 && std::abs(number) * scale < 10; scale *= 10) ++digits;
  // Rounds before formatting, so that a half goes away from zero: 0.125 becomes 13 / 100.
  std::string text = Format("{:.{}f}", std::round(number * scale) / scale, digits);
  text.erase(text.find_last_not_of('0') + 1);
  if (text.ends_with('.')) text.pop_back();
  if (const size_t dot = text.find('.'); dot != std::string::npos) text[dot] = point;
  return text;
}

}  // namespace kesp::facts

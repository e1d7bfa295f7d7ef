// The colours that have names in every language.
#pragma once

#include "home/vocabulary.h"

namespace kesp::home::palette {

// Whites are colour temperatures in kelvin, where a higher number is a bluer white. They leave rgb
// unset, as the colours further down leave kelvin.
inline constexpr Color kWarmWhite = {.kelvin = 2700};
inline constexpr Color kWhite = {.kelvin = 4000};
inline constexpr Color kDaylight = {.kelvin = 5500};
inline constexpr Color kColdWhite = {.kelvin = 6000};

// Red, green and blue, from 0 to 255 each.
inline constexpr Color kRed = {.rgb = {{255, 0, 0}}};
inline constexpr Color kGreen = {.rgb = {{0, 255, 0}}};
// Light shades raise the channels that the pure colour has at 0, here from 0 to 120.
inline constexpr Color kLightGreen = {.rgb = {{120, 255, 120}}};
inline constexpr Color kBlue = {.rgb = {{0, 0, 255}}};
inline constexpr Color kLightBlue = {.rgb = {{120, 180, 255}}};
inline constexpr Color kDarkBlue = {.rgb = {{0, 0, 140}}};
inline constexpr Color kYellow = {.rgb = {{255, 220, 0}}};
inline constexpr Color kOrange = {.rgb = {{255, 120, 0}}};
inline constexpr Color kPurple = {.rgb = {{150, 0, 255}}};
// Only 10 less red than kPurple, so the two look nearly alike.
inline constexpr Color kViolet = {.rgb = {{140, 0, 255}}};
inline constexpr Color kPink = {.rgb = {{255, 20, 147}}};
inline constexpr Color kRose = {.rgb = {{255, 150, 200}}};
inline constexpr Color kTurquoise = {.rgb = {{0, 220, 200}}};
inline constexpr Color kCyan = {.rgb = {{0, 255, 255}}};
inline constexpr Color kMagenta = {.rgb = {{255, 0, 255}}};

}  // namespace kesp::home::palette

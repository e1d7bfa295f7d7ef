// How alike two texts are, character by character. Upper and lower case differ: normalize first (people/phonetic.h).
// Any thread may call these at any time.
#pragma once

#include <string_view>

namespace kesp::people {

// The least number of characters inserted, removed, replaced or swapped with their neighbour that turn `a` into `b`,
// where swapped characters are not changed again.
size_t DamerauLevenshtein(std::string_view a, std::string_view b);

// That distance as a whole percentage: 100 for equal texts, 0 for texts without anything in common.
int Ratio(std::string_view a, std::string_view b);

// Whether Ratio is at least `percent`, for comparing one text with thousands: most are refused at a glance.
bool RatioAtLeast(int percent, std::u32string_view a, std::u32string_view b);

// The Jaro-Winkler similarity from 0 to 1, which prefers texts that begin alike.
double JaroWinkler(std::string_view a, std::string_view b);

}  // namespace kesp::people

// What std::ranges::contains does, where the standard library does not have it yet.
#pragma once

#include <algorithm>
#include <ranges>

namespace kesp {

template <std::ranges::input_range Range, class T>
bool Contains(const Range& range, const T& value) {
  return std::ranges::find(range, value) != std::ranges::end(range);
}

}  // namespace kesp

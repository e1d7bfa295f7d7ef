// Lists that are read out a few items at a time.
#pragma once

#include <cstddef>

namespace kesp::core {

// How many of `count` items are read out from the one at `offset` on: all that are left when they are at most four,
// else three, so that a list never ends with a single one after a question.
constexpr size_t ListChunk(size_t offset, size_t count) {
  const size_t left = offset < count ? count - offset : 0;
  return left <= 4 ? left : 3;
}

}  // namespace kesp::core

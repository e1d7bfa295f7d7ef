// What commands tell people.
#pragma once

#include <cstdio>
#include <utility>

#include "base/text.h"

namespace kesp::app {

// A line on standard output, at once: people may wait for what comes next.
template <class... Args>
void Print(Pattern<Args...> pattern, Args&&... args) {
  std::puts(Format(pattern, std::forward<Args>(args)...).c_str());
  std::fflush(stdout);
}

}  // namespace kesp::app

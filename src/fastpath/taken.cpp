#include "fastpath/taken.h"

#include <algorithm>

namespace kesp::fastpath {

const Capture* Taken::Find(std::string_view name) const {
  const auto capture = std::ranges::find(captures, name, &Capture::name);
  return capture == captures.end() ? nullptr : &*capture;
}

}  // namespace kesp::fastpath

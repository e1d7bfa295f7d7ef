/*
 * Looks up a capture by name, where the first of equal names wins, and puts quotation marks around
 * words.
 */
#include "fastpath/taken.h"

#include <algorithm>

#include "base/text.h"

namespace kesp::fastpath {

const Capture* Taken::Find(std::string_view name) const {
  const auto capture = std::ranges::find(captures, name, &Capture::name);
  return capture == captures.end() ? nullptr : &*capture;
}

std::string Quote(std::string_view text) { return Format("„{}“", text); }

}  // namespace kesp::fastpath

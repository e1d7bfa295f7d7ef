// Days that people ask for by name, wherever they live and whichever language they speak.
#pragma once

#include <optional>
#include <string_view>

#include "base/zone.h"

namespace kesp::lang::time {

// The next date of "Muttertag", "zum Tag der Arbeit" or "the fourth of July", which may be `from` itself. Nothing for
// any other phrase. Any thread may call this at any time.
std::optional<CivilDay> NamedDay(std::string_view phrase, const CivilDay& from);

}  // namespace kesp::lang::time

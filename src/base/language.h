// The language in which people are answered.
#pragma once

#include <string_view>

#include "base/text.h"

namespace kesp {

// Whether who speaks a language such as "en-US" is answered in English; all others are in German.
inline bool IsEnglish(std::string_view language) { return text::EqualIgnoringCase(language.substr(0, 2), "en"); }

}  // namespace kesp

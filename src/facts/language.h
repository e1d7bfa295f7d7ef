// The languages in which facts are told.
#pragma once

#include <string_view>

#include "base/text.h"

namespace kesp::facts {

// Whether they are told in English to who speaks a language such as "en-US"; to all others in German.
inline bool IsEnglish(std::string_view language) { return text::EqualIgnoringCase(language.substr(0, 2), "en"); }

}  // namespace kesp::facts

/*
 * Chooses between the two sets of prompts by language.
 */
#include "models/prompts.h"

#include "base/language.h"

namespace kesp::models {

// Whatever IsEnglish does not accept gets German.
const Prompts& PromptsIn(std::string_view language) { return IsEnglish(language) ? kEnglish : kGerman; }

}  // namespace kesp::models

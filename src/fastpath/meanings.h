// The forms of speech that languages share, and what each of them means.
#pragma once

#include <vector>

#include "fastpath/language.h"

namespace kesp::fastpath {

// A language writes down how a form is worded, its id and the patterns, and gets back whole templates. An objection
// that the language names itself comes first; a template with an id of its own stays as it is.
std::vector<Template> WithMeanings(std::vector<Template> wordings);

}  // namespace kesp::fastpath

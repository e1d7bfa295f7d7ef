// Several things that are put on a list in one breath.
#pragma once

#include <string_view>
#include <vector>

#include "pipeline/words/lexicon.h"

namespace kesp::pipeline::words {

// Each thing by itself, to be ticked off alone: "Milch, Brot und Salz" are three. What people get as one stays whole:
// "mac and cheese", "Obst- und Gemüsereiniger", "ein Geschenk für Anna und Max". So does a title on a `list` of such:
// "Krieg und Frieden" on a "Leseliste".
std::vector<std::string_view> Things(std::string_view said, std::string_view list, const Lexicon& lexicon);

}  // namespace kesp::pipeline::words

// What may be said of lights alone.
#pragma once

#include <optional>

#include "fastpath/taken.h"
#include "home/vocabulary.h"

namespace kesp::lang::requests {

// An order for a light that is meant for something else: "Stell das Schlafzimmer auf 18", "turn down the music".
// Objects to a time in the name of the light as well.
std::optional<fastpath::Refusal> NoLight(const fastpath::Taken& taken, const home::Vocabulary& words);

}  // namespace kesp::lang::requests

// What a model that searches the web is told.
#pragma once

#include <string>
#include <string_view>

#include "base/zone.h"
#include "models/web_search.h"

namespace kesp::models {

// Its rules. `country` and `place` say where the user is, as far as that is known.
std::string WebRules(std::string_view language, const CivilDay& today, std::string_view country,
                     std::string_view place);

std::string WebTask(const WebQuestion& question, std::string_view country);

}  // namespace kesp::models

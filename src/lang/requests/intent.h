// How recognisers put an intent together.
#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "core/intent.h"

namespace kesp::lang::requests {

// An intent without the spans that hold nothing.
core::Intent MakeIntent(std::string_view capability, std::map<std::string, std::string> spans,
                        std::vector<std::string> features = {});

}  // namespace kesp::lang::requests

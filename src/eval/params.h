// The parameters that a case can expect, and when those of an action are as expected.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/error.h"
#include "base/json.h"
#include "core/action.h"
#include "eval/case.h"

namespace kesp::eval {

// Whether a case can expect this value of this parameter.
Result<> CheckParam(std::string_view name, const json::Value& expected);

// A line for each parameter that is not as expected: "#0 title: want "Müll" got "Miete"". `place` is the action's on
// its card.
std::vector<std::string> CompareParams(size_t place, const Expected& expected, const core::Action& action);

// A text as it is compared: in lower case, without the punctuation around words. A symbol there is a word of its own.
std::string Normalize(std::string_view text);

}  // namespace kesp::eval

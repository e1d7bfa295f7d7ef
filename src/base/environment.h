// What the process is told by its environment: settings, and where its secrets are.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/error.h"

namespace kesp {

// The variable's value without the white space at its ends; empty when it is not set.
std::string Variable(const std::string& name);

// The secret in the file or, when no file is named, in the environment variable; empty when neither is named.
Result<std::string> Secret(const std::string& file, const std::string& variable);

// The parts of a list such as "a, b" without the white space around them; never an empty one.
std::vector<std::string> Items(std::string_view list, std::string_view separator = ",");

}  // namespace kesp

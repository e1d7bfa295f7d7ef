// Texts of Word files.
#pragma once

#include <string>

#include "base/error.h"

namespace kesp::mail {

// A line for each paragraph, without what was deleted in tracked changes. Files of more than 20 MiB of text are not
// read.
Result<std::string> ReadDocx(const std::string& data);

}  // namespace kesp::mail

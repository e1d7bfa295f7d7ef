// Whether a case makes sense, told before it is played.
#pragma once

#include <string>

#include "base/error.h"
#include "capability/capability.h"
#include "eval/case.h"

namespace kesp::eval {

// The error tells the first thing that is wrong with the case.
Result<> Check(const Case& test, const capability::Catalog& catalog);

// Why the case cannot be played here; empty when it can.
std::string SkipReason(const Case& test, const capability::Catalog& catalog);

}  // namespace kesp::eval

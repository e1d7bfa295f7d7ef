// What a gate tells: one run of all cases without a model.
#pragma once

#include <span>
#include <string>

#include "eval/trial.h"

namespace kesp::eval {

// For people to read; `verbose` with every case that is not right or not checked in full.
std::string GateReport(std::span<const Trial> trials, bool verbose);

}  // namespace kesp::eval

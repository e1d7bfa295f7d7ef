// When an action takes place, or at what time a question looks.
#pragma once

#include "pipeline/road/domain.h"

namespace kesp::pipeline {

// For commands that have a slot "time", required or not. Those about events that are there already work their time out
// themselves.
void FillTime(Command& command, bool is_required);

}  // namespace kesp::pipeline

// When an action takes place, or at what time a question looks.
#pragma once

#include "pipeline/road/domain.h"

namespace kesp::pipeline {

// For commands that have a slot "time", required or not. Those about events that are there already work their time out
// themselves.
void FillTime(Command& command, bool is_required);

// Whether an appointment has a day or a part of it, "morgen Nachmittag", but no clock time.
bool LacksHour(const core::Action& action);

}  // namespace kesp::pipeline

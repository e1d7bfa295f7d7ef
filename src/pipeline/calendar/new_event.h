// What is said of a new event beside its name and its time.
#pragma once

#include <optional>

#include "pipeline/road/domain.h"

namespace kesp::pipeline {

// Takes out of the title what is none: "Termin Kino für zwei Stunden im Teamkalender" is "Kino". Its length and its
// calendar become slots of their own, and the event lasts as long as was said: "Urlaub ab Montag für drei Tage".
void ReadTitle(Command& command);

// Whether a series begins in the morning or in the evening, where its hour leaves that open: "Training jeden Dienstag
// um 7". Nothing for any other event.
std::optional<core::Question> AskHalfOfDay(const Command& command);

}  // namespace kesp::pipeline

// Answers that say only a part, and are read together with what the command has: "um 15 Uhr" behind "am Freitag".
//
// `waiting` is the command that has asked. Each gives the words that fill one of its slots, and none when the utterance
// says no such thing.
#pragma once

#include <string>
#include <string_view>

#include "pipeline/road/domain.h"

namespace kesp::pipeline {

// The time that was said before and the answer. The answer alone where both together are not understood or say nothing
// new. A request may have a time in it that is no answer.
std::string TimeFrom(const Command& waiting, std::string_view utterance, bool is_request);

// "Zehn" is told in minutes.
std::string LengthFrom(const Command& waiting, std::string_view utterance, bool is_request);

// The room that was named before and the answer, "Bad im Keller", or the answer alone, when the home has it.
std::string AreaFrom(const Road& road, const Command& waiting, std::string_view utterance);

// The name of somebody the directory knows, whoever else was asked about: "Nein, Anna".
std::string NameFrom(const Road& road, const Command& waiting, std::string_view utterance);

}  // namespace kesp::pipeline

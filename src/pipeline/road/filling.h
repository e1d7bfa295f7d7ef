// Answers that say only a part, and are read together with what the command has: "um 15 Uhr" behind "am Freitag".
//
// `waiting` is the command that has asked. Each gives the words that fill one of its slots, and none when the utterance
// says no such thing.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "base/duration.h"
#include "pipeline/road/domain.h"

namespace kesp::pipeline {

// The time that was said before and the answer. The answer alone where both together are not understood or say nothing
// new. A request may have a time in it that is no answer.
std::string TimeFrom(const Command& waiting, std::string_view utterance, bool is_request);

// How long that is: "eine halbe Stunde", "drei Tage", of 24 hours each. None for any other text.
std::optional<Duration> LengthOf(const Command& command, std::string_view said);

// How much later something is to be than it was: "eine Stunde später", "um eine Woche"; below zero for earlier.
std::optional<Duration> LaterBy(const Command& command, std::string_view said);

// "Zehn" is told in minutes.
std::string LengthFrom(const Command& waiting, std::string_view utterance, bool is_request);

// The room that was named before and the answer, "Bad im Keller", or the answer alone, when the home has it. Which of
// several devices there is meant is still to be asked.
std::string AreaFrom(const Road& road, const Command& waiting, std::string_view utterance);

// Whether this can be what the slot "area" or "target" asks for. The home need not know it: "Im Hobbyraum".
bool MayBePlace(const Road& road, const Command& waiting, const std::string& slot, const std::string& name);

// The name of somebody the directory knows, whoever else was asked about: "Nein, Anna". Of a mail also of anybody else:
// "Nein, an Tom".
std::string NameFrom(const Road& road, const Command& waiting, std::string_view utterance);

}  // namespace kesp::pipeline

// English words that several lists and expressions need, in lower case. They stand here once, and each list or
// expression adds its own.
#pragma once

#include <array>
#include <string_view>

namespace kesp::lang::en {

// From Monday on.
inline constexpr auto kWeekdays =
    std::to_array<std::string_view>({"monday", "tuesday", "wednesday", "thursday", "friday", "saturday", "sunday"});
inline constexpr auto kWeekdayAdverbs = std::to_array<std::string_view>(
    {"mondays", "tuesdays", "wednesdays", "thursdays", "fridays", "saturdays", "sundays"});

// Somebody corrects himself.
inline constexpr auto kCorrections =
    std::to_array<std::string_view>({"no", "nope", "uh", "um", "umm", "sorry", "actually", "correction"});
inline constexpr auto kCorrectionPhrases = std::to_array<std::string_view>(
    {"no wait", "scratch that", "i mean", "or rather", "or better", "forget it", "don't send"});

// They begin a command, and are no part of a device's name.
inline constexpr auto kCommandVerbs = std::to_array<std::string_view>(
    {"call", "text", "tell", "ask", "remind", "add", "make", "put", "set", "turn", "switch", "dim", "play"});

// What became of a message, a note, a task or an appointment that there is.
inline constexpr auto kFate =
    std::to_array<std::string_view>({"is", "isn't", "was", "wasn't", "has", "hasn't", "failed"});

}  // namespace kesp::lang::en

// The time that a question is about.
#pragma once

#include <optional>
#include <string_view>

#include "lang/time/phrase.h"

namespace kesp::lang::time {

// What the phrase says, as the grammar reads it; beside that what is only asked about, such as "nach 15 Uhr" and "die
// nächsten drei Tage". Nothing when it is no time phrase.
std::optional<Phrase> ReadQuestion(std::string_view phrase, const Language& language);

}  // namespace kesp::lang::time

// What only German brings for speaking: direct speech, the names of emoji, and the word lists by which sentences are
// judged.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "lang/speech/language.h"

namespace kesp::lang::de {

const speech::Language& Speech();

// The parts, a source file each.
std::string Task(std::string_view title);
std::optional<std::string> Direct(std::string_view word, std::string_view content, std::string_view recipient,
                                  bool informal);
const speech::WordMap& WordLists();

}  // namespace kesp::lang::de

// What somebody has to do.
#pragma once

#include <string_view>

#include "pipeline/words/lexicon.h"

namespace kesp::pipeline::words {

// The part of a title that tells what is to be done, and not who must: "den Müll rausbringen" of "ich den Müll
// rausbringen muss", "call Anna" of "I have to call Anna". All of any other title.
std::string_view WithoutNeed(std::string_view title, const Lexicon& lexicon);

}  // namespace kesp::pipeline::words

// How parts of an utterance read. Tokens leave out signs such as "$", brackets and emoji; what somebody said or wants
// noted has them all.
#pragma once

#include <string_view>

#include "fastpath/token.h"

namespace kesp::fastpath {

// From the first word of the run to the end of its last.
std::string_view RawText(const Utterance& utterance, Tokens run);

// What becomes of ".", "!", "?" and "…" behind the last word.
enum class FinalMarks { kDropped, kKept };

// The run as a text of its own: with the signs that stand between it and the tokens beside it, and without quotation
// marks around all of it.
std::string_view Wording(const Utterance& utterance, Tokens run, FinalMarks marks);

// Without these characters, blanks and dashes that stand alone at both ends, nor "…" or "." that does at the start.
std::string_view Trimmed(std::string_view text, std::string_view characters);

}  // namespace kesp::fastpath

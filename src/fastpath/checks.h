// What the slot checks of several languages ask (SlotKind::check).
#pragma once

#include <string>

#include "fastpath/token.h"
#include "fastpath/vocabulary.h"

namespace kesp::fastpath {

bool BeginsWithWord(Tokens run);

// Likewise, and without a colon, which would set a text off from what leads to it.
bool IsText(Tokens run);

bool HasAny(Tokens run, Traits words);

// As it was said, single blanks between the words.
std::string Spoken(Tokens run);

}  // namespace kesp::fastpath

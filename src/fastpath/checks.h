// Slot checks that languages share (SlotKind::check).
#pragma once

#include "fastpath/token.h"

namespace kesp::fastpath {

inline bool BeginsWithWord(Tokens run) { return !run.front().punctuation; }

// Likewise, and without a colon, which would set a text off from what leads to it.
inline bool IsText(Tokens run) { return BeginsWithWord(run) && !run.HasColon(); }

}  // namespace kesp::fastpath

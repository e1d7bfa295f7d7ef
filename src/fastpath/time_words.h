// What the words of a title tell of a time, beside the phrase that was found in it. Half a time is worse than none: who
// says "Termin am Freitag Essen mit Anna um 19 Uhr" does not mean today.
#pragma once

#include "fastpath/language.h"
#include "fastpath/token.h"

namespace kesp::fastpath {

// Whether the time says on which day it is, or how long it is until then, and not only at what hour or how often.
bool NamesDay(Tokens time);

// Whether there is a number that is no day's.
bool HoldsNumber(Tokens time);

// "am 3.", "tomorrow's meeting"
bool HoldsDay(Tokens title);

// "11 Uhr", "um drei", "at noon", "before 5", "8:30"
bool HoldsHour(Tokens title, const Lexicon& lexicon);

// "an hour before" the rest of the title
bool HoldsSpan(Tokens title);

// Whether the time is that of what a reminder tells, as in "that the plumber comes [on Friday]": nobody knows how long
// before it people want to hear of it. "That I have to leave [at 8]" is a task of theirs.
bool TellsWhenItHappens(Tokens time, Tokens reminder, const Lexicon& lexicon);

// "christmas" in "christmas tree" is no time; in "christmas with Anna" it is.
bool BelongsToNextWord(Tokens time, Tokens behind, const Lexicon& lexicon);

// "morgens [und abends]"
bool FollowsDirectly(Tokens time, Tokens other);

// Whether the words behind a time still tell it, although they are no time of their own: "at 8.30 [pm]", "um 8 [30]",
// "in 2 hours [30 minutes]", "at 8 [or 9]", "tomorrow [after work]". A small number counts something: "um 8 [zwei
// Tabletten]".
bool GoesOn(Tokens time, Tokens behind, const Lexicon& lexicon);

}  // namespace kesp::fastpath

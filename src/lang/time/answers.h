// The answer to each sort of phrase. The part of the phrase that a function is named after must be there.
#pragma once

#include "lang/time/days.h"

namespace kesp::lang::time {

// Of a day, a time of day or both, by what they are for.
Result Reminder(const Resolver& resolver, const Phrase& phrase);
Result Appointment(const Resolver& resolver, const Phrase& phrase);
Result Deadline(const Resolver& resolver, const Phrase& phrase);

// Likewise on that day, whichever the phrase names; without one at the next such time of day.
Result ReminderOn(const Resolver& resolver, const Phrase& phrase, const std::optional<ResolvedDay>& day);

Result Period(const Resolver& resolver, const Phrase& phrase);
Result Recurrence(const Resolver& resolver, const Phrase& phrase);
Result SpecialWord(const Resolver& resolver, const Phrase& phrase);
Result RelSpan(const Resolver& resolver, const Phrase& phrase);
Result EventRel(const Resolver& resolver, const Phrase& phrase);
Result HolidayRel(const Resolver& resolver, const Phrase& phrase);

}  // namespace kesp::lang::time

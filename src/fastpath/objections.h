// Objections that the templates of several languages raise (Template::objection). They know no language: what they
// look for stands in its lexicon and slot kinds.
#pragma once

#include <optional>

#include "fastpath/taken.h"
#include "fastpath/vocabulary.h"

namespace kesp::fastpath {

// A message or a task for several people of whom one was taken ("Schreib Anna, Peter und Max: …"), or whose text begins
// with what may be the rest of the name ("Nachricht an Frau Berg ich komme später").
std::optional<Refusal> UnclearRecipient(const Taken& taken);

// The same of a task, for languages that write every noun like a name: only "Aufgabe für Anna Berg, …" and "Aufgabe für
// Anna und Peter …" are unclear.
std::optional<Refusal> UnclearAssignee(const Taken& taken);

// A task that tells how something shall be, not what somebody shall do: "Milch muss gekauft werden", "dinner should be
// ready". `being` are the words for it.
std::optional<Refusal> NoTask(const Taken& taken, Traits being);

// A reply that begins with one of the words for reported speech, and so has no wording yet: "reply to her that I
// agree".
std::optional<Refusal> ReportedReply(const Taken& taken, Traits clause);

// A device or room whose name holds a time: "schalte die Lampe um 7 aus".
std::optional<Refusal> TimedSwitching(const Taken& taken);

// An appointment that is not to be made but called off or moved: "Meeting am Montag um 10 absagen".
std::optional<Refusal> CancelledEvent(const Taken& taken);

// An appointment of which only such words tell: "Termin bitte".
std::optional<Refusal> EmptyEvent(const Taken& taken, Traits empty);

}  // namespace kesp::fastpath

// Objections that the templates of several languages raise (Template::objection). They know no language: what they
// look for stands in its lexicon and slot kinds.
#pragma once

#include <optional>

#include "fastpath/taken.h"

namespace kesp::fastpath {

// A message or a task for several people of whom one was taken ("Schreib Anna, Peter und Max: …"), or whose text begins
// with what may be the rest of the name ("Nachricht an Frau Berg ich komme später").
std::optional<Refusal> UnclearRecipient(const Taken& taken);

// A text behind which nobody can tell where the message begins, or whether it is one at all: "Antworte ihr später",
// "Nachricht an Anna schicken", "Antworte auf die letzte Nachricht von Anna: ja".
std::optional<Refusal> UnclearText(const Taken& taken);

// A task that is told to be done: "Aufgabe Müll ist erledigt".
std::optional<Refusal> FinishedTask(const Taken& taken);

// A task that tells what shall become of something, not what somebody shall do: "Milch muss gekauft werden".
std::optional<Refusal> NoTask(const Taken& taken);

// A device or room whose name holds a time: "schalte die Lampe um 7 aus".
std::optional<Refusal> TimedSwitching(const Taken& taken);

// An appointment that is called off or moved, not made ("Meeting am Montag um 10 absagen"), or none in particular
// ("Termin bitte").
std::optional<Refusal> NoNewEvent(const Taken& taken);

}  // namespace kesp::fastpath

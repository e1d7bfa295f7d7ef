// Objections that the templates of several languages raise (Template::objection). They know no language: what they
// look for stands in its lexicon and slot kinds.
#pragma once

#include <initializer_list>
#include <optional>
#include <string_view>

#include "fastpath/taken.h"

namespace kesp::fastpath {

// A message or a task for several people of whom one was taken ("Schreib Anna, Peter und Max: …"), or whose text begins
// with what may be the rest of the name ("Nachricht an Frau Berg ich komme später").
std::optional<Refusal> UnclearRecipient(const Taken& taken);

// A text behind which nobody can tell where the message begins, or whether it is one at all: "Antworte ihr später",
// "Nachricht an Anna schicken", "Antworte auf die letzte Nachricht von Anna: ja".
std::optional<Refusal> UnclearText(const Taken& taken);

// A task or a note that there is, and that is not made: "Aufgabe Müll ist erledigt", "Aufgabe verschieben", "Notiz von
// gestern vorlesen".
std::optional<Refusal> OldTask(const Taken& taken);
std::optional<Refusal> OldNote(const Taken& taken);

// A task that tells what shall become of something, not what somebody shall do: "Milch muss gekauft werden".
std::optional<Refusal> NoTask(const Taken& taken);

// A question for what somebody forgot: "Remind me what Anna said".
std::optional<Refusal> AskedReminder(const Taken& taken);

// A task that is named with its list, as in "check off apples from my shopping list". `list` ends the names of lists.
std::optional<Refusal> TaskOfList(const Taken& taken, std::initializer_list<std::string_view> leads,
                                  std::string_view list);

// Words before the name of a list that are no item for it: "Anna muss auf die Gästeliste", "Look on the list".
std::optional<Refusal> NoItem(const Taken& taken);

// A device or room whose name holds a time: "schalte die Lampe um 7 aus".
std::optional<Refusal> TimedSwitching(const Taken& taken);

// An appointment that there is, and that is not made ("Meeting am Montag um 10 absagen", "Meeting war langweilig"), or
// none in particular ("Termin bitte").
std::optional<Refusal> NoNewEvent(const Taken& taken);

}  // namespace kesp::fastpath

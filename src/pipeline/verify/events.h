// Appointments and questions about them.
#pragma once

#include "pipeline/verify/scene.h"

namespace kesp::pipeline::verify {

// Drops intents that only tell more of a new event: "Zahnarzt morgen um 9. Anna kommt mit." What no intent covers then
// goes to the inbox.
void EventDetails(Scene& scene);

// Makes the right question of one about the calendar, or an event of what only sounded like a question.
void EventQuestion(Scene& scene, Intent& intent);

// Nobody is invited who was not to be.
void Invitation(Scene& scene, Intent& intent);

// Holds which event is moved or cancelled apart from the command and from its new time. One that was not named is
// doubted.
void EventTarget(Scene& scene, Intent& intent);

}  // namespace kesp::pipeline::verify

/*
 * Gives the checks an utterance with the intents of a model, and compares the intents and actions
 * that come out. ExpectVerified sends each case through all checks, not just those for events, so
 * marks of others show up as well. The whole outcome is compared in order, so an intent too many
 * fails like a missing one.
 */
#include "pipeline/verify/events.h"

#include "pipeline/verify/household_for_tests.h"

namespace kesp::pipeline::verify {
namespace {

TEST(Events, DetailsAreNoCommands) {
  const std::string filed = "inbox inbox: V27: describes the event";
  // The first event covers no word of "Anna kommt mit", so that is filed. The second case loses
  // two sentences but is filed once. In the third the event has Anna as its person, and nothing is
  // lost. The last has no event.create, so EndOfEvents gives 0 and the note stays.
  ExpectVerified(
      true,
      {{"Zahnarzt morgen um 9. Anna kommt mit.",
        {"event.create | time morgen um 9 | title Zahnarzt", "todo.create | title Anna kommt mit"},
        {"event.create | time morgen um 9 | title Zahnarzt", filed}},
       {"Meeting am Freitag. Thema ist das Budget. Peter bringt die Zahlen mit.",
        {"event.create | time am Freitag | title Meeting", "note.create | content Thema ist das Budget",
         "todo.create | person Peter | title bringt die Zahlen mit"},
        {"event.create | time am Freitag | title Meeting", filed}},
       {"Zahnarzt morgen um 9. Anna kommt mit.",
        {"event.create | person Anna | time morgen um 9 | title Zahnarzt", "note.create | content Anna kommt mit"},
        {"event.create | person Anna | time morgen um 9 | title Zahnarzt"}},
       {"Zahnarzt morgen um 9. Anna kommt mit.",
        {"note.create | content Anna kommt mit"},
        {"note.create | body Zahnarzt morgen um 9. | content Anna kommt mit"}}});
}

TEST(Events, QuestionsAboutTheCalendar) {
  // Peter's free time becomes a calendar query, the speaker's own does not. "Steht der Elternabend
  // an?" names no day and stays. The event made of "Morgen um 9 Zahnarzt?" is marked V11 by
  // another check, as EventSearch only notes V29.
  ExpectVerified(
      true,
      {{"Hab ich morgen Zeit, und hat Peter am Freitag Zeit?",
        {"query.free_time | time morgen", "query.free_time | time am Freitag"},
        {"query.free_time | time morgen", "query.calendar | time am Freitag"}},
       {"Hab ich morgen den Zahnarzt?", {"query.event_search | event den Zahnarzt"}, {"query.calendar | time morgen"}},
       {"Steht der Elternabend an?",
        {"query.event_search | event der Elternabend"},
        {"query.event_search | event der Elternabend"}},
       {"Morgen um 9 Zahnarzt?",
        {"query.event_search | event Zahnarzt"},
        {"event.create | time Morgen um 9 | title Zahnarzt | +unsure:V11"}},
       {"Der Zahnarzt morgen",
        {"query.event_search | event Zahnarzt | time morgen"},
        {"query.event_search | event Zahnarzt | time morgen"}}});
}

TEST(Events, NobodyIsInvitedUnasked) {
  // The first utterance asks for no invitation. In the second, "Einladung" is part of the title
  // and asks for none either. Anna stays in both titles.
  ExpectVerified(true, {{"Grillen am Samstag mit Anna",
                         {"event.create | invite Anna | time am Samstag | title Grillen mit Anna"},
                         {"event.create | time am Samstag | title Grillen mit Anna"}},
                        {"Einladung bei Anna am Samstag",
                         {"event.create | invite Anna | time am Samstag | title Einladung bei Anna"},
                         {"event.create | time am Samstag | title Einladung bei Anna"}}});
}

TEST(Events, ChangesNeedTheirTarget) {
  // "lösch" changes the capability and is then cut from the event. The moves keep all their slots
  // and are only marked: one names no event, one takes the old day for the new, and one has its
  // time inside the event.
  ExpectVerified(true,
                 {{"Mach das Licht aus und lösch den Zahnarzt morgen",
                   {"device.off | target das Licht", "event.cancel | event lösch den Zahnarzt | time morgen"},
                   {"device.off | target das Licht", "event.delete | event den Zahnarzt | time morgen"}},
                  {"Verschieb auf Freitag", {"event.move | time Freitag"}, {"event.move | time Freitag | +unsure:V26"}},
                  {"Verschieb das Meeting am Montag auf Freitag",
                   {"event.move | event das Meeting | time am Montag"},
                   {"event.move | event das Meeting | time am Montag | +unsure:V26"}},
                  {"Verschieb das Meeting am Montag auf 10 Uhr",
                   {"event.move | event das Meeting am Montag | time am Montag"},
                   {"event.move | event das Meeting am Montag | time am Montag | +unsure:V26"}}});
}

}  // namespace
}  // namespace kesp::pipeline::verify

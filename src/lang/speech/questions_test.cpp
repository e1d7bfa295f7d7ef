/*
 * Checks which question is asked back for a capability, its missing slots and the candidates
 * found. Each row is run in German and in English and compared word for word.
 */
#include "lang/speech/speech_for_tests.h"

namespace kesp::lang::speech {
namespace {

TEST(Questions, WhatIsMissingOrOpen) {
  // Only the first missing slot is asked for: message.send without person and text asks for the
  // person. The wording depends on the capability, too: a missing time is "Wann?" for an event and
  // "Für wann?" for an alarm.
  const struct {
    std::string_view capability;
    std::vector<std::string> missing;
    std::vector<std::string> candidates;
    std::string_view german;
    std::string_view english;
  } cases[] = {
      {"todo.create", {"person"}, {}, "Für wen?", "For whom?"},
      {"message.send", {"person", "text"}, {}, "Wem soll ich schreiben?", "Who should I send it to?"},
      {"mail.forward", {"person"}, {}, "An wen soll ich sie weiterleiten?", "Who should I send it to?"},
      {"query.todos", {"person"}, {}, "Wen meinst du?", "Who do you mean?"},
      {"event.create", {"time"}, {}, "Wann?", "When?"},
      {"clock.alarm", {"time"}, {}, "Für wann?", "For what time?"},
      {"event.create", {"unknown"}, {}, "Wie meinst du das?", "What do you mean?"},
      {"light.set", {}, {}, "Wie meinst du das?", "What do you mean?"},

      {"todo.create", {"person"}, {"Wibke"}, "Meinst du Wibke?", "Do you mean Wibke?"},
      {"device.on", {}, {"Stehlampe"}, "Meinst du Stehlampe?", "Do you mean Stehlampe?"},
      {"device.on", {"target"}, {"Haustür Summer"}, "Meinst du Haustür Summer?", "Do you mean Haustür Summer?"},
      {"message.send", {"text"}, {"Wibke"}, "Was soll ich schreiben?", "What should I say?"},
      {"clock.timer", {"duration"}, {"Eier"}, "Für wie lange?", "For how long?"},

      {"light.set", {}, {"Eins", "Zwei"}, "Meinst du Eins oder Zwei?", "Do you mean Eins or Zwei?"},
      {"light.set",
       {},
       {"Eins", "Zwei", "Drei", "Vier"},
       "Meinst du Eins, Zwei oder Drei?",
       "Do you mean Eins, Zwei or Drei?"},
      {"clock.cancel",
       {},
       {"Eins", "Zwei", "Drei", "Vier"},
       "Welchen meinst du: Eins, Zwei, Drei oder Vier?",
       "Which one: Eins, Zwei, Drei or Vier?"},
      {"event.move",
       {},
       {"„Team | A“ heute", "„Team | B“ heute"},
       "Meinst du „Team | A“ heute oder „Team | B“ heute?",
       "Do you mean „Team | A“ heute or „Team | B“ heute?"},
      {"todo.complete",
       {"title"},
       {"Brot|2026-03-12", "Brötchen|"},
       "Meinst du Brot oder Brötchen?",
       "Do you mean Brot or Brötchen?"},
  };
  // InLanguage takes true for German and false for English.
  for (const auto& [capability, missing, candidates, german, english] : cases) {
    EXPECT_EQ(InLanguage(true).Question(capability, missing, candidates), german);
    EXPECT_EQ(InLanguage(false).Question(capability, missing, candidates), english);
  }
}

}  // namespace
}  // namespace kesp::lang::speech

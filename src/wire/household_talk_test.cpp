// Lists, lamps, alarms and reminders, as a household speaks of them: with second thoughts.
#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <string_view>
#include <utility>
#include <vector>

#include "wire/talk_for_tests.h"

namespace kesp::wire {
namespace {

using Dialogue = std::vector<std::pair<std::string_view, std::string_view>>;

// On a Tuesday evening in the kitchen.
class HouseholdTalk : public testing::Test {
 protected:
  // The clock asks this fixture for the time, so a Talk made from these options must not outlive
  // the test that made it.
  Options AtHome() {
    return {.home_fixture = "testdata/home.json", .timezone = "Europe/Berlin", .now = [this] { return Now(); }};
  }

  // Answers are compared word for word, and the order within a dialogue counts: "Nein, Butter" has
  // its meaning from the sentence before. A wrong answer does not stop the dialogue, so later
  // mismatches may merely follow from the first.
  void ExpectEach(std::string_view language, const std::vector<Dialogue>& dialogues) {
    for (const Dialogue& dialogue : dialogues) {
      // With one application for all dialogues, lists, alarms and what can be undone would leak
      // into the next. Two dialogues add bread and expect exactly "1: Brot."
      Talk talk(AtHome());
      // Gives a room to sentences that name none, such as "Mach das Licht an".
      talk.request.room = "kueche";
      for (const auto& [said, answer] : dialogue) EXPECT_EQ(talk.Say(said, language), answer) << said;
    }
  }

 private:
  // Counts up before it adds, so the first look gives 20:00:01 and the second 20:00:02.
  Time Now() { return *ParseRfc3339("2026-03-10T20:00:00+01:00") + std::chrono::seconds(++seconds_); }

  // Runs on through the dialogues of one test. Midnight is 14400 looks away; after it "morgen"
  // would mean another day and the answers would no longer fit. Being atomic, it gives different
  // seconds to looks from different threads too.
  std::atomic<int> seconds_ = 0;  // each look at the clock takes one
};

// "Nein" with another item takes back the last addition and adds the new one, while "Nein, keine"
// only strikes. In the first dialogue butter replaces bread, milk and eggs follow, and the eggs go
// again, which leaves two items. They are told newest first, so milk comes before butter, and
// butter struck and restored returns to its old place.
TEST_F(HouseholdTalk, German) {
  // On this Tuesday "um sieben" is Wednesday at 7; "Nein, Freitag" moves that alarm and keeps its
  // hour, while "Und Samstag" sets a second one. Undoing lamps brings back the state before, not
  // simply the opposite: 1 of 4 is on again in the living room. Switching on what is already on
  // changes nothing, so afterwards there is nothing to undo.
  ExpectEach(
      "de",
      {
          {{"Setz Brot auf die Einkaufsliste", "Steht drauf."},
           {"Nein, Butter", "Rückgängig gemacht: „Brot“. Steht drauf."},
           {"Und noch zwei Liter Milch und Eier", "Steht drauf."},
           {"Nein, keine Eier", "Gestrichen."},
           {"Was steht auf der Einkaufsliste?", "2: zwei Liter Milch, Butter."},
           {"Streich die Butter wieder", "Gestrichen."},
           {"Rückgängig", "Rückgängig gemacht: „Butter“."},
           {"Einkaufsliste", "2: zwei Liter Milch, Butter."}},
          // Somebody else is spoken to.
          {{"Setz Brot auf die Einkaufsliste", "Steht drauf."},
           {"Nein, Mama", "Hab ich in den Eingangskorb gelegt."},
           {"Rückgängig", "Rückgängig gemacht: „Nein, Mama“."},
           {"Und jetzt komm essen", "Da kam nur ein Satzteil an."},
           {"Was steht auf der Einkaufsliste?", "1: Brot."}},
          {{"Setz Brot auf die Einkaufsliste", "Steht drauf."},
           {"Oh nein, Spinnen!", "Hab ich in den Eingangskorb gelegt."}},
          {{"Setz Brot auf die Einkaufsliste", "Steht drauf."}, {"Und Zähne putzen", "Da kam nur ein Satzteil an."}},
          {{"Setz Brot auf die Einkaufsliste", "Steht drauf."},
           {"Danke", "Gern geschehen."},
           {"Und Eier", "Steht drauf."},
           {"Vergiss es", "Rückgängig gemacht: „Eier“."},
           {"Egal", "Okay."},
           {"Was steht auf der Einkaufsliste?", "1: Brot."}},
          // What is near and sounds alike is not meant.
          {{"Mach das Licht im Bad an", "Okay, Licht im Bad ist an."},
           {"Nein, links", "Hab ich in den Eingangskorb gelegt."}},
          {{"Mach das Licht im Bad an", "Okay, Licht im Bad ist an."},
           {"Und noch eins", "Hab ich in den Eingangskorb gelegt."}},
          {{"Mach das Licht im Bad an", "Okay, Licht im Bad ist an."},
           {"Und das Fenster", "Hab ich in den Eingangskorb gelegt."}},
          {{"Mach das Licht im Bad an", "Okay, Licht im Bad ist an."},
           {"Nein, aus", "Okay, Licht im Bad ist aus."},
           {"Nein, an", "Okay, Licht im Bad ist an."},
           {"Im Garten", "Hab ich in den Eingangskorb gelegt."}},
          // Another day leaves the hour.
          {{"Weck mich um sieben", "Wecker für morgen 7 Uhr gestellt."},
           {"Nein, Freitag", "Wecker auf Freitag 7 Uhr umgestellt."},
           {"Und Samstag", "Wecker für Samstag 7 Uhr gestellt."}},
          {{"Weck mich um sechs und mach dann das Licht an",
            "Wecker für morgen 6 Uhr gestellt. Den Rest hab ich in den Eingangskorb gelegt."},
           {"Nein, um sieben", "Wecker auf morgen 7 Uhr umgestellt."}},
          {{"Setz Milch auf die Einkaufsliste", "Steht drauf."},
           {"Nein, auf die Baumarktliste", "Rückgängig gemacht: „Milch“. Steht drauf."},
           {"Was steht auf der Baumarktliste?", "1: Milch."}},
          {{"Neue Aufgabe: Müll rausbringen", "Notiert."},
           {"Und Altpapier wegbringen", "Notiert."},
           {"Nein, Altglas wegbringen", "Rückgängig gemacht: „Altpapier wegbringen“. Notiert."}},
          {{"Mach das Licht an", "Okay, Licht ist an."},
           {"Nein, im Bad", "Okay, wieder wie vorher. Okay, Licht im Bad ist an."},
           {"Und im Schlafzimmer", "Okay, Licht im Schlafzimmer ist an."},
           {"Nein, aus", "Okay, Licht im Schlafzimmer ist aus."},
           {"Ist in der Küche das Licht an?", "Nein, alle sind aus. Eine ist gerade nicht erreichbar."}},
          {{"Mach im Wohnzimmer das Licht aus", "Okay, Licht im Wohnzimmer ist aus."},
           {"Nimm das bitte zurück", "Okay, wieder wie vorher."},
           {"Ist im Wohnzimmer das Licht an?", "Ja, 1 von 4 ist an."},
           {"Mach im Wohnzimmer das Licht an", "Licht im Wohnzimmer ist schon an."},
           {"Rückgängig", "Da gibt es nichts rückgängig zu machen."}},
          {{"Weck mich um sieben", "Wecker für morgen 7 Uhr gestellt."},
           {"Ach nee, halb acht", "Wecker auf morgen 7:30 umgestellt."},
           {"Und noch einen um acht", "Wecker für morgen 8 Uhr gestellt."},
           {"Lösch sie alle", "Alle 2 Wecker löschen?"},
           {"Ja", "Alle 2 Wecker gelöscht."},
           {"Mach das wieder rückgängig", "Okay, alle 2 Wecker sind wieder gestellt."}},
          {{"Erinnere mich morgen um acht daran, die Wäsche aufzuhängen", "Ich erinnere dich morgen um 8 Uhr."},
           {"Und an den Müll", "Ich erinnere dich morgen um 8 Uhr."},
           {"Lösch die Erinnerung an den Müll", "Erinnerung „Müll“ morgen 8 Uhr gelöscht."},
           {"Rückgängig", "Okay, Erinnerung „Müll“ morgen 8 Uhr ist wieder gestellt."},
           {"Welche Erinnerungen hab ich?",
            "Du hast 2 Erinnerungen: morgen 8 Uhr „Müll“, morgen 8 Uhr „Wäsche aufhängen“."}},
      });
}

// A correction replaces the latest item alone: "No, oat milk" takes back the eggs and leaves the
// milk of the first sentence. "Not bread, rolls" comes after milk was added, goes to the inbox and
// leaves the list as it was.
TEST_F(HouseholdTalk, English) {
  ExpectEach("en", {
                       {{"We're out of milk", "Added."},
                        {"And a sun hat", "Added."},
                        {"And eggs", "Added."},
                        {"No, oat milk", "Undone: \"eggs\". Added."},
                        {"And that's it", "I only caught part of that."},
                        {"What's on the grocery list?", "You have 3 open items: oat milk, a sun hat, milk."}},
                       {{"Put bread on the shopping list", "Added."},
                        {"And milk", "Added."},
                        {"Not bread, rolls", "I put that in your inbox."},
                        {"What's on the shopping list?", "You have 2 open items: milk, bread."},
                        {"Not the milk", "Taken off."}},
                       {{"Turn on the light", "Okay, the light is on."},
                        {"No, in the bathroom", "Okay, back to how it was. Okay, the light in the bathroom is on."},
                        {"Undo that", "Okay, back to how it was."}},
                       {{"Set an alarm for seven", "Your alarm is set for 7 AM tomorrow."},
                        {"And another one at eight", "Your alarm is set for 8 AM tomorrow."},
                        {"Cancel the one at eight", "The alarm at 8 AM tomorrow is canceled."},
                        {"Take that back", "Okay, the alarm at 8 AM tomorrow is set again."}},
                   });
}

// Nothing is put on a list, or taken off, by what is said to somebody in the room.
TEST_F(HouseholdTalk, FamiliesTalkBehindACommand) {
  // Some of these begin like a correction or an addition, and "No more milk" even names what is on
  // the list.
  for (const std::string_view said :
       {"No problem", "No more milk", "Oh no, the cat!", "No, five minutes", "No, school", "And brush your teeth"}) {
    Talk talk(AtHome());
    // Without an item just added, a sentence wrongly taken for a correction would have nothing to
    // take back, and the test would not notice.
    talk.Say("Put milk on the shopping list", "en");
    talk.Say(said, "en");
    // Fails in both directions: milk taken off leaves no item, and something added makes two. What
    // was answered to the sentence itself is left open.
    EXPECT_EQ(talk.Say("What's on the shopping list?", "en"), "You have one open item: milk.") << said;
  }
}

// Whoever visits may silence what rings, but asks before somebody sleeps too long.
TEST_F(HouseholdTalk, GuestsAreAskedBeforeTheyDeleteAnAlarm) {
  // One Talk for both devices, so that the living room finds the alarm set in the bedroom.
  Talk talk(AtHome());
  talk.request.device = "bedroom";
  EXPECT_EQ(talk.Say("Weck mich um sieben"), "Wecker für morgen 7 Uhr gestellt.");
  // The request is kept between sentences, so the device and the public room hold for all that
  // follows.
  talk.request.device = "living room";
  talk.request.room_public = true;
  EXPECT_EQ(talk.Say("Lösch den Wecker"), "Wecker morgen 7 Uhr löschen?");
  // The refusal leaves the alarm at seven in place, so there are two once the next one is set.
  EXPECT_EQ(talk.Say("Nein"), "Okay, verworfen.");
  EXPECT_EQ(talk.Say("Weck mich um acht"), "Wecker für morgen 8 Uhr gestellt.");
  // Of the two alarms this means the one set from this device, at 8 and not at 7, and it goes
  // without a question although the room is still public.
  EXPECT_EQ(talk.Say("Lösch den Wecker"), "Wecker morgen 8 Uhr gelöscht.");
}

// The appointment lies in the past and is answered with a question, so nothing was made that "ihn"
// could mean. The deletion must not reach back to the alarm before it; it goes to the inbox, and
// the open question is asked again.
TEST_F(HouseholdTalk, WhatWasDoneBeforeTheLastSentenceStays) {
  ExpectEach("de", {{{"Weck mich um sieben", "Wecker für morgen 7 Uhr gestellt."},
                     {"Termin gestern um zehn Zahnarzt", "Wann?"},
                     {"Lösch ihn wieder", "Hab ich in den Eingangskorb gelegt. Wann?"}}});
}

}  // namespace
}  // namespace kesp::wire

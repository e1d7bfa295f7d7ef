/*
 * Checks what is told in German and English about open, closed and silent doors, windows and
 * gates. Ask() turns a few sample openings and a list of open ids into a finished
 * query.device_state action, and ExpectSaid compares its sentences. The cases vary how the
 * question was put, which decides between "Ja", "Nein" and a plain statement, and which sensors
 * gave no state.
 */
#include "lang/speech/speech_for_tests.h"

namespace kesp::lang::speech {
namespace {

// Its noun makes it "the front door" in English. No minutes are given for it below, so its
// sentences never say how long it has been open.
const json::Object kFrontDoor = {{"entity", "front"}, {"kind", "door"}, {"noun", "Haustür"}, {"room", "Flur"}};
// Another room has the same name, so the floor is told: "im Bad oben".
const json::Object kBath = {
    {"entity", "bath"}, {"kind", "window"}, {"room", "Bad"}, {"floor", "OG"}, {"same_name", true}};
// Has a floor but no namesake, so "EG" must not turn up in any sentence.
const json::Object kKitchen = {{"entity", "kitchen"}, {"kind", "window"}, {"room", "Küche"}, {"floor", "EG"}};
// "Attic" is not among the known floors, so its name is told as it stands.
const json::Object kGarage = {
    {"entity", "garage"}, {"kind", "gate"}, {"room", "Garage"}, {"floor", "Attic"}, {"same_name", true}};

// The answer to a question about these; `more` replaces what it says of itself.
core::Action Ask(json::Array openings, json::Array open, std::initializer_list<json::Member> more = {}) {
  // The minutes cover three ways of telling time: 25 stays in minutes, 119 is the last minute of
  // "über einer Stunde", and 150 becomes 2 hours.
  core::Params params{{"property", "opening"},
                      {"openings", std::move(openings)},
                      {"open", std::move(open)},
                      {"open_minutes", json::Object{{"bath", 25}, {"kitchen", 119}, {"garage", 150}}}};
  // Runs last, so a case can also replace "open" or "openings" themselves.
  for (const auto& [key, value] : more) params.Set(key, value);
  return Done("query.device_state", std::move(params));
}

const json::Member kAreClosed{"expect", "closed"};
const json::Member kWhich{"spoken_which", "Welche"};

TEST(Openings, Open) {
  // Without "expect" the question is whether something is open, so an open door gives "Ja"; with
  // kAreClosed an open window gives "Nein". In the last case "lost" is in no list of openings and
  // is told as "der Kontakt", together with a known door that is silent.
  ExpectSaid({
      {Ask({kFrontDoor}, {"front"}), "Ja, die Haustür im Flur ist offen.", "Yes, the front door in the Flur is open."},
      {Ask({kBath, kKitchen}, {"bath"}, {kAreClosed, {"spoken_which", "Sind"}}),
       "Nein, das Fenster im Bad oben ist seit 25 Minuten offen.",
       "No, the window in the Bad upstairs has been open for 25 minutes."},
      {Ask({kBath, kKitchen}, {"bath", "kitchen"}, {kWhich}),
       "2 Fenster sind offen: das Fenster im Bad oben seit 25 Minuten und das Fenster in der Küche seit über einer "
       "Stunde.",
       "2 windows are open: the window in the Bad upstairs (open for 25 minutes) and the window in the Küche (open for "
       "over an hour)."},
      {Ask({kGarage, kFrontDoor}, {"garage"}, {kWhich, {"unknown", json::Array{"front", "lost"}}}),
       "Das Tor in der Garage im Attic ist seit 2 Stunden offen. Die Haustür im Flur und der Kontakt melden sich "
       "gerade nicht.",
       "The gate in the Garage on the Attic has been open for 2 hours. The front door in the Flur and the sensor "
       "aren't "
       "responding right now."},
  });
}

TEST(Openings, Closed) {
  const json::Array windows{kBath, kKitchen};
  // All closed is a "Nein" unless kAreClosed was asked, and kWhich drops the yes or no. A scope is
  // told as it was given, in either language, but not together with "everywhere".
  ExpectSaid({
      {Ask({kFrontDoor}, {}, {kAreClosed}), "Ja, die Haustür im Flur ist zu.",
       "Yes, the front door in the Flur is closed."},
      {Ask(windows, {}), "Nein, alle Fenster sind zu.", "No, all windows are closed."},
      {Ask(windows, {}, {kWhich, {"room_name", "Küche"}}), "Alle Fenster in der Küche sind zu.",
       "All windows in the Küche are closed."},
      {Ask(windows, {}, {{"scope", "oben"}}), "Nein, alle Fenster oben sind zu.", "No, all windows oben are closed."},
      {Ask(windows, {}, {{"scope", "upstairs"}}), "Nein, alle Fenster upstairs sind zu.",
       "No, all windows upstairs are closed."},
      {Ask({kBath, kFrontDoor}, {}, {{"scope", "Haus"}, {"everywhere", true}}), "Nein, alle Fenster und Türen sind zu.",
       "No, all windows and doors are closed."},
  });
}

// A closed house is only told by sensors that answer.
TEST(Openings, NotKnown) {
  // One silent sensor among two leaves a partial answer; when the only one is silent, German adds
  // that it isn't known. In the last case "open" is null and not an empty list: nothing was read,
  // so the answer must not be that all is closed.
  ExpectSaid({
      {Ask({kBath, kFrontDoor}, {}, {{"unknown", json::Array{"front"}}}),
       "Ich sehe nichts offen, aber die Haustür im Flur meldet sich gerade nicht.",
       "I don't see anything open, but the front door in the Flur isn't responding right now."},
      {Ask({kFrontDoor}, {}, {{"unknown", json::Array{"front"}}}),
       "Die Haustür im Flur meldet sich gerade nicht. Ich weiß es also nicht.",
       "I don't see anything open, but the front door in the Flur isn't responding right now."},
      {Ask({kFrontDoor}, {}, {{"open", json::Value()}}), "Dazu habe ich gerade keinen Wert.",
       "I don't have a reading right now."},
  });
}

}  // namespace
}  // namespace kesp::lang::speech

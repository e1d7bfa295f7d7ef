/*
 * Checks what is said in German and English about switching, setting and querying devices, and
 * what is asked before a large change. Builders such as Light and Three supply parameters for
 * typical ways of naming devices, and With adds what a row is about. The rows then go to
 * ExpectSaid, or to ExpectAsked for confirmations, as an action with its two expected texts. User
 * words such as "im Bad" mostly stay as they are in the English text, so a mixed sentence is
 * expected there.
 */
#include "lang/speech/speech_for_tests.h"

namespace kesp::lang::speech {
namespace {

using core::Params;
using core::status::kClarify;
using core::status::kDiscarded;
using core::status::kError;
using core::status::kInbox;
using core::status::kPartial;
using core::status::kRejected;

// Works on its own copy, so a base that is used in several rows does not change. A later entry
// replaces one with the same key.
Params With(Params params, std::initializer_list<json::Member> more) {
  for (const auto& [key, value] : more) params.Set(key, value);
  return params;
}

// "das Licht", "die Stehlampe", "alle Lampen" and three that have one name.
Params Light(std::initializer_list<json::Member> more = {}) {
  // Generic without "plural" makes it one thing in words, called "Licht" or "the light".
  return With({{"count", 1}, {"generic", true}, {"lights", true}}, more);
}
// Not generic, so the label is the name in both languages.
Params Lamp(std::initializer_list<json::Member> more = {}) {
  return With({{"count", 1}, {"label", "Stehlampe"}, {"lights", true}}, more);
}
// With "plural" as well as "generic" the count of 8 is not told in statements, just in the
// confirming question.
Params AllLights(std::initializer_list<json::Member> more = {}) {
  return With({{"count", 8}, {"generic", true}, {"plural", true}, {"lights", true}}, more);
}
// Neither a label nor generic, so the count itself becomes the name: "3 Lampen".
Params Three(std::initializer_list<json::Member> more = {}) { return With({{"count", 3}, {"lights", true}}, more); }

// Wraps one number the way the call to the home carries it, as an object under "data".
json::Member Data(std::string_view key, int value) { return {"data", json::Object{{std::string(key), value}}}; }

// Covers the forms for on, off and scenes: a whole sentence for one device or all lights, the
// short form for a counted group, "schon" when nothing had to change, and the subjunctive in test
// mode. The row with "everywhere" also has a spoken "überall", which must not show up.
TEST(Devices, Switched) {
  ExpectSaid({
      {Done("device.on", Light()), "Okay, Licht ist an.", "Okay, the light is on."},
      {Done("device.off", Lamp({{"already", true}})), "Stehlampe ist schon aus.", "Stehlampe is already off."},
      {Done("device.off", Three({{"already", true}})), "3 Lampen sind schon aus.", "3 lights are already off."},
      {Done("device.off", AllLights({{"everywhere", true}, {"spoken_where", "überall"}})),
       "Okay, alle Lampen im ganzen Haus sind aus.", "Okay, all the lights in the whole house are off."},
      {Done("device.off", Three()), "3 Lampen aus.", "3 lights off."},
      {Done("device.on", {{"count", 1}, {"generic", true}}), "Okay, Gerät ist an.", "Okay, the device is on."},
      {Done("device.on", {{"count", 2}, {"dry_run", true}}), "Testmodus: 2 Geräte wären jetzt an.",
       "Test mode: 2 devices would now be on."},
      {Done("scene.activate", {{"count", 1}, {"label", "Filmabend"}}), "Okay, Filmabend.", "Okay, Filmabend."},
      {Done("scene.activate", {{"count", 1}, {"label", "Filmabend"}, {"dry_run", true}}),
       "Testmodus: Filmabend wäre jetzt aktiv.", "Test mode: Filmabend would now be active."},
  });
}

// Shows which hint about the place wins. A room alone is not told for a single light, a spoken
// area brings it in, and a spoken place beats it unless "say_room" is set. A generic plural does
// tell the room of the device.
TEST(Devices, Where) {
  // Used in several rows with different companions, so that the change in the sentence comes from
  // the flag beside it and not from the room.
  const json::Member kitchen{"room_name", "Küche"};
  // Written with a capital on purpose: inside the sentence it has to become "im Bad". Other rows
  // turn "in meinem" into "in deinem" and "my" into "your", as the answer speaks to the user.
  const json::Member said{"spoken_where", "Im Bad"};
  ExpectSaid({
      {Done("device.on", Light({kitchen})), "Okay, Licht ist an.", "Okay, the light is on."},
      {Done("device.on", Light({kitchen, {"spoken_area", "Küche"}})), "Okay, Licht in der Küche ist an.",
       "Okay, the light in the Küche is on."},
      {Done("device.on", Light({kitchen, said})), "Okay, Licht im Bad ist an.", "Okay, the light im Bad is on."},
      {Done("device.on", Light({kitchen, said, {"say_room", true}})), "Okay, Licht in der Küche ist an.",
       "Okay, the light in the Küche is on."},
      {Done("device.on", AllLights({kitchen, {"device_room", true}})), "Okay, alle Lampen in der Küche sind an.",
       "Okay, all the lights in the Küche are on."},
      {Done("device.off", AllLights({{"spoken_area", "Erdgeschoss"}})), "Okay, alle Lampen im Erdgeschoss sind aus.",
       "Okay, all the lights in the Erdgeschoss are off."},
      {Done("device.off", Three({{"spoken_area", "oben"}})), "3 Lampen oben aus.", "3 lights oben off."},
      {Done("device.off", Lamp({{"spoken_where", "in meinem Büro"}})), "Okay, Stehlampe in deinem Büro ist aus.",
       "Okay, Stehlampe in deinem Büro is off."},
      {Done("device.off", Lamp({{"spoken_where", "in my office"}})), "Okay, Stehlampe in your office ist aus.",
       "Okay, Stehlampe in your office is off."},
  });
}

// The kind of value decides the form: a percentage is brief even for one light, a step is a whole
// sentence for one light and brief for several, and a colour has a sentence of its own. Dimming a
// lamp with "already" set is told as "schon aus". The last row has 0 percent, which must count as
// a value and not as a missing one.
TEST(Devices, Set) {
  const json::Member hall{"spoken_where", "im Flur"};
  ExpectSaid({
      {Done("light.set", Light({Data("brightness_pct", 30)})), "Licht auf 30 %.", "The light at 30%."},
      {Done("light.set", Light({Data("brightness_step_pct", -20)})), "Okay, Licht ist dunkler.",
       "Okay, the light is dimmer."},
      {Done("light.set", AllLights({hall, Data("brightness_step_pct", 20)})), "alle Lampen im Flur heller.",
       "All the lights im Flur brighter."},
      {Done("light.set", Lamp({{"already", true}, Data("brightness_step_pct", -20)})), "Stehlampe ist schon aus.",
       "Stehlampe is already off."},
      {Done("light.set", Light({{"spoken_color", "Blau"}})), "Okay, Licht ist jetzt blau.",
       "Okay, the light set to blau."},
      {Done("light.set", Three({{"spoken_color", "Blau"}})), "3 Lampen sind jetzt blau.",
       "Okay, 3 lights set to blau."},
      {Done("light.set", Light({{"dry_run", true}, Data("brightness_pct", 0)})), "Testmodus: Licht wäre jetzt auf 0 %.",
       "Test mode: the light would now be at 0%."},
  });
}

// The verb of the first part follows the number that worked, that of the added part the number of
// names. So "1 von 3 Geräten ist an" can go on with "reagieren nicht". For light.set there is no
// state word, hence "hat es geklappt".
TEST(Devices, PartlyDone) {
  // Shared by two rows; With copies it, so the additions of the first row do not reach the other.
  const Params two = Three({{"ok_count", 2}, {"total_count", 3}});
  // Two names, to get "und" between them and the plural verb.
  const json::Array names{"Stehlampe", "Spot"};
  ExpectSaid({
      {Of("device.off", kPartial, With(two, {{"offline_labels", json::Array{"Spot"}}, {"spoken_where", "im Bad"}})),
       "2 von 3 Lampen im Bad sind aus, Spot ist nicht erreichbar.",
       "2 of 3 lights im Bad are off, Spot is not reachable."},
      {Of("device.on", kPartial, {{"ok_count", 1}, {"total_count", 3}, {"no_effect_labels", names}}),
       "1 von 3 Geräten ist an, Stehlampe und Spot reagieren nicht.",
       "1 of 3 devices is on, Stehlampe and Spot are not responding."},
      {Of("light.set", kPartial, two), "Bei 2 von 3 Lampen hat es geklappt.", "It worked for 2 of 3 lights."},
  });
}

// Goes through the order in which a failure is explained: the device, its room, the user's own
// words, the fixed sentence for the error and at last the general one. The final rows check the
// other statuses, among them kClarify, which must give an empty text here because its question is
// made elsewhere.
TEST(Devices, NotDone) {
  // Sets the error last, over whatever the parameters hold. The "unsupported" row does without
  // this helper, since its reason stands in "failure" and it has no error at all. An empty error
  // leads to the general sentence.
  const auto failed = [](std::string_view error, Params params = {}) {
    return Of("device.on", kError, With(std::move(params), {{"error", error}}));
  };
  ExpectSaid({
      {failed("offline", Lamp({{"spoken_where", "im Bad"}, {"room_name", "Küche"}})),
       "Stehlampe im Bad ist gerade nicht erreichbar.", "Stehlampe im Bad is not reachable right now."},
      {failed("no_effect", AllLights({{"spoken_area", "oben"}})), "Alle Lampen oben reagieren nicht.",
       "All the lights oben are not responding."},
      {failed("not_found", {{"spoken_target", " Toaster "}, {"property", "warm"}}), "Ich finde „Toaster“ nicht.",
       "I can't find \"Toaster\"."},
      {failed("not_found", {{"property", "Luftdruck"}}), "Ich finde „Luftdruck“ nicht.", "I can't find \"Luftdruck\"."},
      {Of("device.on", kError, {{"count", 1}, {"label", "Garagentor"}, {"failure", "unsupported"}}),
       "Garagentor kann ich nicht steuern.", "I can't control Garagentor."},
      {failed("not_found"), "Das finde ich nicht.", "I can't find that."},
      {failed("area_not_found", {{"spoken_area", "Saal"}}), "Ich kenne den Raum „Saal“ nicht.",
       "I don't know the room \"Saal\"."},
      {failed("no_lights", {{"room_name", "Küche"}}), "In der Küche gibt es keine Lampe, die ich schalten kann.",
       "There's no light I can switch in the Küche."},
      {failed("no_lights"), "Ich finde dort kein Licht.", "I can't find a light there."},
      {failed("no_openings", {{"room_name", "Bad"}}), "Im Bad habe ich dafür keinen Sensor.",
       "I don't have a sensor for that."},
      {failed(""), "Das hat nicht geklappt. Home Assistant hat nicht reagiert.",
       "That didn't work. Home Assistant didn't respond."},
      {Of("device.on", kRejected, {{"error", "no_home"}}), "Ich kann noch keine Geräte steuern.",
       "I can't control devices yet."},
      {Of("device.on", kRejected), "Das mache ich so nicht.", "I won't do that."},
      {Of("query.device_state", kDiscarded), "Okay, verworfen.", "Okay, dropped."},
      {Of("device.on", kInbox), "Hab ich in den Eingangskorb gelegt.", "I put it in your inbox."},
      {Of("device.on", kClarify, Light()), "", ""},
  });
}

// The answer depends on what was asked as well as on the counts. One of four on is a yes by
// default, but a no with "all" or when "off" was expected. Unreachable devices are added in a
// second sentence, unless none could be reached, in which case that is the whole answer.
TEST(Devices, WhetherTheyAreOn) {
  // Without an expectation the question is whether they are on. The counts are set over the
  // device's parameters, and "total" is independent of its "count".
  const auto ask = [](Params device, int on, int total, int unavailable, std::string_view expect = "on") {
    return Done(
        "query.device_state",
        With(std::move(device), {{"on", on}, {"total", total}, {"unavailable", unavailable}, {"expect", expect}}));
  };
  // Asks for names instead of a yes or no. Both ids have labels, so with 2 of 40 on, the two names
  // are told and the 40 does not appear.
  const auto which = [](json::Array on) {
    return Three({{"which_on", std::move(on)}, {"labels", json::Object{{"a", "Spots"}, {"b", "Lüster"}}}});
  };
  // The last row carries no counts, so it is not taken as a question about on and off. It has no
  // value either, which leaves the answer that there is no reading.
  ExpectSaid({
      {ask(Light(), 1, 1, 0), "Ja, Licht ist an.", "Yes, the light is on."},
      {ask(Light(), 1, 1, 0, "off"), "Nein, Licht ist an.", "No, the light is on."},
      {ask(Light(), 0, 1, 0, "off"), "Ja, Licht ist aus.", "Yes, the light is off."},
      {ask(Three(), 0, 3, 0), "Nein, alle sind aus.", "No, they're all off."},
      {ask(Three(), 3, 3, 0), "Ja, alle 3 sind an.", "Yes, all 3 are on."},
      {ask(Three(), 2, 3, 0, "off"), "Nein, 2 von 3 sind an.", "No, 2 of 3 are on."},
      {ask(Three(), 0, 3, 1, "off"), "Ja, alle sind aus. Eine ist gerade nicht erreichbar.",
       "Yes, they're all off. One is not reachable right now."},
      {ask(Three({{"all", true}}), 1, 4, 0), "Nein, 1 von 4 ist an.", "No, 1 of 4 is on."},
      {ask(Three({{"all", true}}), 4, 4, 0), "Ja, alle 4 sind an.", "Yes, all 4 are on."},
      {ask(Three({{"all", true}}), 1, 4, 0, "off"), "Nein, 1 von 4 ist an.", "No, 1 of 4 is on."},
      {ask(Three(), 1, 4, 2), "Ja, 1 von 4 ist an. 2 sind gerade nicht erreichbar.",
       "Yes, 1 of 4 is on. 2 are not reachable right now."},
      {ask(Three(), 0, 3, 3), "3 Lampen sind gerade nicht erreichbar.", "3 lights are not reachable right now."},
      {ask(which({"a", "b"}), 2, 40, 1), "Spots und Lüster sind an. Eine ist gerade nicht erreichbar.",
       "Spots and Lüster are on. One is not reachable right now."},
      {ask(which({"b"}), 1, 1, 0), "Lüster ist an.", "Lüster is on."},
      {Done("query.device_state", Light()), "Dazu habe ich gerade keinen Wert.", "I don't have a reading right now."},
  });
}

// German writes 21.5 with a comma and names no temperature scale, while English says "degrees
// Celsius" for °C and plain "degrees" for °F. A whole number such as 70.0 loses its decimals. An
// unlisted unit is spoken as given.
TEST(Devices, Measured) {
  // The value is a json::Value so that a row can also pass an empty one, which must lead to
  // "keinen Wert" and not to a reading of 0.
  const auto measure = [](std::string_view property, json::Value value, std::string_view unit,
                          std::string_view where = "") {
    return Done("query.device_state",
                {{"property", property}, {"value", std::move(value)}, {"unit", unit}, {"spoken_where", where}});
  };
  ExpectSaid({
      {measure("temperature", 21.5, "°C", "im Bad"), "Es hat 21,5 Grad im Bad.", "It's 21.5 degrees Celsius im Bad."},
      {measure("temperature", 70.0, "°F"), "Es hat 70 Grad.", "It's 70 degrees."},
      {measure("humidity", 48, "%", "im Bad"), "Die Luftfeuchtigkeit im Bad liegt bei 48 %.",
       "Humidity is 48% im Bad."},
      {measure("co2", 600.0, "ppm"), "Es sind 600 ppm.", "It's 600 ppm."},
      {measure("humidity", json::Value(), "%"), "Dazu habe ich gerade keinen Wert.",
       "I don't have a reading right now."},
  });
}

// Unlike the statements, the question tells how many lights are meant: "alle 8 Lampen". English
// has the verb before the object and says "on the ground floor". In the second row light.set has
// no verb of its own and is asked about as "ändern".
TEST(Devices, Questions) {
  ExpectAsked({
      {Of("device.off", kClarify, AllLights({{"spoken_area", "ground floor"}})),
       "Soll ich wirklich alle 8 Lampen im ground floor ausschalten?",
       "Should I really turn off all 8 lights on the ground floor?"},
      {Of("light.set", kClarify, Three({{"room_name", "Küche"}, {"say_room", true}})),
       "Soll ich wirklich 3 Lampen in der Küche ändern?", "Should I really change 3 lights in the Küche?"},
  });
}

}  // namespace
}  // namespace kesp::lang::speech

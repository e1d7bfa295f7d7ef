/*
 * Checks which devices, rooms and scenes a sentence means in two homes read from test files, one
 * spoken to in German and one in English. A House joins the steps: a sentence becomes an intent,
 * its capability and spans go into a query, and the resolver answers from the index. Meant turns
 * that answer into one line of text, which the tables compare with what they expect. The two
 * houses are shared by the tests, which is possible because resolving leaves them as they are.
 */
#include "base/text.h"
#include "core/corpus_for_tests.h"
#include "fastpath/matcher.h"
#include "home/fixture.h"
#include "home/resolver.h"
#include "lang/de/fast_path.h"
#include "lang/en/fast_path.h"
#include "wire/home.h"

namespace kesp::wire {
namespace {

// A home from a file, and somebody who talks to it.
class House {
 public:
  // The fields are set in the order of their declaration, and that order matters: the index is
  // made from fixture_, and the resolver from fixture_ and people_. The resolver's function holds
  // this, so a House has to stay where it was made; German and English therefore keep theirs in a
  // static and hand out references.
  House(const std::string& path, const fastpath::Language& language)
      : fixture_(home::LoadFixture(path).value()),
        index_(std::make_shared<home::Index>(fixture_.settings, HomeWords(), fixture_.home)),
        people_(people::Directory::New({{.id = "p1", .kind = "person", .name = "Mira Sommer"},
                                        {.id = "heiz", .kind = "person", .name = "Alex Sommer"}})
                    .value()),
        resolver_(fixture_.settings, people_, [this] { return index_; }) {
    // The matcher is compiled last, as it needs the aliases of the loaded home. They go in under
    // the name devalias, without the ids they stand for; finding the device is left to the
    // resolver.
    std::vector<std::string> aliases;
    for (const auto& [alias, id] : fixture_.settings.aliases) aliases.push_back(alias);
    matcher_ = fastpath::Matcher::Compile(language, {.names = {{"devalias", aliases}}}).value();
  }

  // The caller's query brings the room, the speaker and the recent devices; its capability and
  // spans are overwritten with those of the sentence.
  core::DeviceValue Resolve(std::string_view sentence, core::DeviceQuery query = {}) const {
    // What only a model understands stands there as it does.
    core::Intent intent = core::Read(sentence);
    // The separator tells the two notations apart. "device.on | target das Schloss" keeps the
    // intent that Read made of it, while plain speech such as "Licht an" goes through the matcher,
    // whose first intent replaces it.
    if (!sentence.contains(" | ")) {
      const fastpath::Outcome outcome = matcher_->Match(sentence, "", {});
      // Leaving here keeps front() from being called for a sentence without an understanding.
      // Meant shows the case as "! not understood", which sets it apart from a "! not_found" of
      // the resolver.
      if (!outcome.report.matched) return {.error = "not understood"};
      intent = outcome.understanding.intents.front();
    }
    query.capability = intent.capability;
    query.spans = intent.spans;
    return resolver_.Resolve(query);
  }

  // The ids of what is meant, "? " and those to choose from, "! " and an error, or the slot that is missing.
  std::string Meant(std::string_view sentence, core::DeviceQuery query = {}) const {
    const core::DeviceValue value = Resolve(sentence, std::move(query));
    // The ids keep the order in which the resolver gives them, so the expected strings in the
    // tables depend on that order too.
    std::string meant = text::Join(value.params.Texts("entities"), " ");
    // From here on each line that applies replaces the text before it. Candidates win over a
    // missing slot, that over an error, and an error over the entities: a value with an error and
    // the candidates a and b reads "? a b".
    if (!value.error.empty()) meant = "! " + value.error;
    if (!value.missing.empty()) meant = "missing " + text::Join(value.missing, " ");
    if (!value.candidates.empty()) meant = "?";
    for (const core::Choice& choice : value.candidates) meant += " " + choice.value;
    return meant;
  }

  // Makes the function that the tables call for each sentence. It holds copies of the room, the
  // speaker and the recent devices and builds a new query every time, so no sentence affects the
  // next. It also holds this, so the House must outlive it.
  auto From(std::string room, std::string speaker = "", std::vector<std::string> recent = {}) const {
    return [=, this](std::string_view sentence) {
      return Meant(sentence, {.room = room, .recent = recent, .speaker = speaker});
    };
  }

 private:
  const home::Fixture fixture_;
  const std::shared_ptr<const home::Index> index_;
  const people::Directory people_;
  const home::Resolver resolver_;
  std::unique_ptr<const fastpath::Matcher> matcher_;
};

// Loaded at the first call and kept for the tests that follow, so that the file is read and the
// matcher compiled just once.
const House& German() {
  static const House house("testdata/home.json", lang::de::FastPath());
  return house;
}

// A home of its own rather than the German one in translation: its rooms and devices differ, so
// the expected ids of the two tables have little in common.
const House& English() {
  static const House house("testdata/home-rooms.json", lang::en::FastPath());
  return house;
}

// Each row holds what Meant should return and the sentences that should lead to it. Nobody is
// known to speak here and no room is given, so "Licht an" lacks an area and "Mach es aus" a
// target. What could let somebody in needs its full name: "Haustür" merely offers the buzzer as a
// choice, while "Haustür Summer" means it outright. The wording also decides how many lamps are
// meant: "Licht in der Küche aus" yields one light, "Alle Lampen in der Küche aus" yields three.
TEST(HomeRequests, German) {
  core::Expect(
      German().From(""),
      {
          // What may open the house or unlock something.
          {"? switch.haustuer_summer", {"Mach die Haustür an", "Schalte die Haustür ein"}},
          {"switch.haustuer_summer", {"Mach den Haustür Summer an", "device.on | target switch.haustuer_summer"}},
          {"switch.heizung_kindersicherung", {"Schalte die Heizung Kindersicherung aus"}},
          {"? scene.garage_oeffnen", {"scene.activate | mode Garage"}},
          {"scene.garage_oeffnen", {"scene.activate | mode Garage öffnen"}},
          {"? script.alarm_aus", {"Alarmmodus an", "scene.activate | mode Alarm"}},
          {"! not_found",
           {"Mach die Heizung an", "Mach die Gartentür an", "Mach den Alarm aus", "Mach den Abendmodus aus"}},
          {"cover.garagentor", {"Mach das Tor aus"}},
          {"! no_openings",
           {"query.device_state | target die Haustür | state abgeschlossen", "Ist die Haustür an?",
            "query.device_state | target das Schloss der Haustür | state verriegelt"}},
          // Doors, windows and gates.
          {"binary_sensor.haustuer", {"Ist die Haustür zu?", "Steht die Haustür offen?"}},
          {"binary_sensor.kellertuer", {"Ist die Kellertür zu?"}},
          {"binary_sensor.terrassentuer", {"Ist die Terrassentür offen?"}},
          {"binary_sensor.kuechenfenster", {"Ist das Küchenfenster auf?", "Ist das Fenster in der Küche zu?"}},
          {"cover.garagentor", {"Ist das Garagentor zu?", "query.device_state | target die Garage | state zu"}},
          {"binary_sensor.schlafzimmer_fenster binary_sensor.mira_fenster binary_sensor.bad_dachfenster",
           {"Welche Fenster sind oben offen?", "Sind oben alle Fenster zu?"}},
          {"binary_sensor.haustuer binary_sensor.kellertuer binary_sensor.terrassentuer "
           "binary_sensor.wohnzimmer_fenster binary_sensor.kuechenfenster cover.garagentor "
           "binary_sensor.schlafzimmer_fenster binary_sensor.mira_fenster binary_sensor.bad_dachfenster "
           "binary_sensor.heizraum_tuer cover.gartentor",
           {"query.device_state | target das Haus | state zu", "Ist noch was offen?",
            "query.device_state | target Fenster und Türen | state zu"}},
          {"! no_openings", {"Ist die Hintertür zu?", "Ist das Kellerfenster offen?"}},
          {"cover.schlafzimmer_rollo", {"query.device_state | target das Rollo | state zu"}},
          // Devices by their names.
          {"fan.wohnzimmer_ventilator", {"Ist der Ventilator an?", "Mach den Ventilator aus"}},
          {"light.buero_fenster", {"Ist die Lampe am Fenster an?", "Mach die Lampe am Fenster an"}},
          {"switch.steckdose_3", {"Mach Steckdose 3 aus", "Schalte die Steckdose drei aus"}},
          {"! not_found", {"Mach Steckdose 4 aus"}},
          {"light.kueche_arbeitsplatte", {"Mach die Spots an"}},
          {"light.nachttisch_links", {"Mach das Licht am Bett an"}},
          {"light.lampe_a", {"Mach die Lampe A an"}},
          {"light.wohnzimmer_sofa", {"Mach die Leselampe an"}},
          {"light.schlafzimmer_leselampe", {"Mach die Leselampe im Schlafzimmer an"}},
          {"switch.kompressor", {"Mach den Kompressor an"}},
          {"light.schreibtisch", {"Mach das Licht am Schreibtisch an"}},
          {"? light.nachttisch_links light.nachttisch_rechts light.nachttische", {"Mach die Nachttischlampe an"}},
          {"light.nachttisch_links light.nachttisch_rechts", {"Mach die Nachttischlampen an"}},
          // Rooms.
          {"light.garage", {"Mach die Garage an", "Licht in der Garage aus"}},
          {"light.kueche_decke", {"Mach das Licht in meiner Küche an", "Küchenlicht an", "Licht in der Küche aus"}},
          {"light.kueche_decke light.kueche_arbeitsplatte light.kueche_insel", {"Alle Lampen in der Küche aus"}},
          {"light.bad_decke",
           {"device.on | target das Licht im Bad", "Mach das Licht in unserem Bad an", "Badlicht aus"}},
          {"? area.flur area.flur_oben", {"Mach das Licht im Flur an", "Flurlicht an", "licht im flur an"}},
          {"light.flur_oben_decke",
           {"Mach das Licht im Flur oben an", "Flurlicht oben an", "device.on | area area.flur_oben | target Licht",
            "device.on | area area.flur_oben | target Flurlicht"}},
          {"light.heizraum switch.werkstatt_lampe", {"Mach das Licht im Keller aus"}},
          {"! area_not_found", {"Mach das Licht in der Sauna an", "Wie warm ist es in der Sauna?"}},
          {"missing area", {"Licht an", "Ist das Licht an?", "Wie warm ist es?"}},
          {"missing target", {"Mach es aus"}},
          {"sensor.bad_temperatur", {"Wie warm ist es im Bad?"}},
          {"sensor.wohnzimmer_temperatur climate.wohnzimmer", {"Wie warm ist es im Wohnzimmer?"}},
          // Scenes.
          {"scene.filmabend", {"scene.activate | mode Filmabend"}},
          {"light.wohnzimmer_sofa", {"scene.activate | mode Leselicht"}},
          {"scene.abendmodus", {"Abendmodus an"}},
      });
  // The room of the speaker fills the gap that the table above leaves open. "Licht an" lacked an
  // area there and now means the ceiling light of the kitchen, and "das Fenster" is the one window
  // of this room.
  core::Expect(German().From("kueche"), {
                                            {"light.kueche_decke", {"Licht an", "Mach das Licht aus"}},
                                            {"binary_sensor.kuechenfenster", {"Ist das Fenster offen?"}},
                                        });
  // The same word fares differently by the order given. Switching Leselicht on finds no device,
  // while switching it off finds the sofa lamp, to which the mode Leselicht leads in the table
  // above as well.
  core::Expect(German().From("wohnzimmer"), {{"! not_found", {"Leselicht an"}},  // which is a mode
                                             {"light.wohnzimmer_sofa", {"Leselicht aus", "Leselampe an"}}});
  // Said in full, "Garage Tor" means this switch and not cover.garagentor, which "Mach das Tor
  // aus" finds in the table above.
  core::Expect(German().From("garage"), {{"switch.garage_tor", {"device.on | target Garage Tor"}}});
  // The speaker is given by id. The directory has the name Mira Sommer for p1, and by that name
  // "mein Zimmer" becomes the room called after Mira.
  core::Expect(German().From("", "p1"), {{"light.miras_lampe", {"Mach das Licht in meinem Zimmer an"}}});
  // Alex has no room in this home, so the answer is an error and not the room of somebody else
  // with the same surname. The id heiz begins like Heizraum, which must not make that room the
  // speaker's own.
  core::Expect(German().From("", "heiz"), {{"! area_not_found", {"Mach das Licht in meinem Zimmer an"}}});
  // What was used recently goes before the room of the speaker. "es" takes both devices in the
  // given order, while "Licht" takes just the lamp among them, light.wc, although the request
  // comes from the kitchen.
  core::Expect(German().From("kueche", "", {"switch.kompressor", "light.wc"}),
               {{"switch.kompressor light.wc", {"Mach es aus"}}, {"light.wc", {"Licht an"}}});
}

// As in German, a device that opens something is offered as a choice until it is named closely
// enough: "the hatch opener" and "the opener in the cellar" each lead to a question, both parts
// together to the device. "The living room lights" is the single entity light.living_room, while
// "all the lights" yields the left and the right one. "Turn on the light" finds a lamp here
// without any room, where the German home asks for the area.
TEST(HomeRequests, English) {
  core::Expect(
      English().From(""),
      {
          {"? switch.front_door_buzzer", {"Turn on the front door"}},
          {"switch.front_door_buzzer", {"Turn on the front door buzzer"}},
          {"? switch.cellar_hatch_opener", {"Turn on the hatch opener", "Turn on the opener in the cellar"}},
          {"switch.cellar_hatch_opener", {"Turn on the hatch opener in the cellar", "Turn on the cellar hatch opener"}},
          {"? script.unlock_front_door", {"scene.activate | mode front door"}},
          {"! no_openings", {"query.device_state | target the front door | state unlocked"}},
          {"binary_sensor.front_door", {"Is the front door closed?"}},
          {"binary_sensor.cellar_door", {"Is the cellar door closed?"}},
          {"binary_sensor.kitchen_window", {"Is the kitchen window open?"}},
          {"cover.garage_door", {"Is the garage door open?"}},
          {"? area.downstairs_bathroom area.upstairs_bathroom", {"Turn off the bathroom light"}},
          {"light.downstairs_bathroom",
           {"Turn off the downstairs bathroom light",
            "device.off | area area.downstairs_bathroom | target the bathroom light"}},
          {"light.living_room", {"Turn on the living room lights"}},
          {"light.living_room_left light.living_room_right", {"Turn on all the lights in the living room"}},
          {"fan.desk", {"Turn on the desk fan", "Is the desk fan on?"}},
          {"light.living_room_left", {"Turn on the light"}},
          {"scene.movie_night", {"scene.activate | mode movie night"}},
      });
}

// An order for the whole house has to be confirmed. A question about the same lamps changes
// nothing and needs no consent, and the three lamps of the kitchen are too few to ask about.
TEST(HomeRequests, AsksBeforeManyLampsChange) {
  const House& house = German();
  EXPECT_TRUE(house.Resolve("Mach überall das Licht aus").confirm);
  EXPECT_FALSE(house.Resolve("Sind die Lichter überall aus?").confirm);
  EXPECT_FALSE(house.Resolve("Alle Lampen in der Küche aus").confirm);
}

TEST(HomeRequests, TellHowLightsShallBe) {
  const House& house = German();
  // Shows either the settings for the light as JSON or, when the request was refused, the name of
  // the error, so that one table can hold both.
  const auto data = [&](std::string_view sentence) {
    const core::DeviceValue value = house.Resolve(sentence);
    return value.error.empty() ? json::Write(value.params.values()["data"]) : value.error;
  };
  // A given brightness is passed on as it is, while "dunkler" becomes a step of minus 20. Whether
  // a wish can be met depends on the lamp: the Schreibtischlampe takes warmweiß as 2700 kelvin but
  // has no blue, and the light in the Heizraum cannot be dimmed. The last two are refused for
  // their value, as 130 percent is out of range and kariert is no color.
  core::Expect(data, {
                         {R"({"brightness_pct":30})", {"Dimm die Stehlampe auf 30 Prozent"}},
                         {R"({"brightness_step_pct":-20})", {"Mach die Stehlampe dunkler"}},
                         {R"({"rgb_color":[0,0,255]})", {"Mach die Stehlampe blau"}},
                         {"no_color", {"Mach das Licht im Büro blau", "Mach die Schreibtischlampe blau"}},
                         {R"({"color_temp_kelvin":2700})", {"Mach die Schreibtischlampe warmweiß"}},
                         {"not_dimmable", {"Dimm das Licht im Heizraum auf 30 Prozent"}},
                         {"bad_value", {"light.set | target die Stehlampe | brightness 130 Prozent"}},
                         {"unknown_color", {"light.set | target die Stehlampe | color kariert"}},
                     });
}

// The tables above look at ids alone. This test covers what else comes with them and is needed for
// an answer: the expected state, the label and the description of a door or a choice.
TEST(HomeRequests, TellWhatWasFound) {
  const core::Params state = German().Resolve("query.device_state | target das Rollo | state zu").params;
  // The German "zu" arrives as "off", the state of something closed, so whoever compares it need
  // not know the language.
  EXPECT_EQ(state.Text("expect"), "off");
  EXPECT_EQ(state.Text("label"), "Rollo");
  const core::Params door = German().Resolve("Ist die Kellertür zu?").params;
  // The comparison is one of text, so the order of the keys and the absence of blanks count as
  // well. The noun is the word of the question, Kellertür, next to the room and the floor where
  // the door is.
  EXPECT_EQ(json::Write(door.values()["openings"]),
            R"([{"entity":"binary_sensor.kellertuer","floor":"Erdgeschoss","kind":"door","noun":"Kellertür",)"
            R"("room":"Flur","same_name":true}])");
  const core::DeviceValue halls = German().Resolve("Mach das Licht im Flur an");
  // The choice is between rooms, not lamps, so the answer belongs into the area slot. Two rooms
  // are called Flur, hence the label carries the floor to tell them apart.
  EXPECT_EQ(halls.candidate_slot, "area");
  EXPECT_EQ(halls.candidates.back().label, "Flur (1. OG)");
}

}  // namespace
}  // namespace kesp::wire

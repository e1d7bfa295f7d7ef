// The devices of the home: what became of an order, and what they report.
#include <optional>
#include <string_view>
#include <vector>

#include "base/contains.h"
#include "base/text.h"
#include "capability/capability.h"
#include "lang/speech/sentences.h"

namespace kesp::lang::speech {
namespace {

// By the capability.
constexpr Phrase kStates[] = {
    {"device.off", "aus", "off"},
    {"device.on", "an", "on"},
};
// Infinitives for the question in Asked. A capability that is not listed, such as light.set, is
// asked about with "ändern" or "change".
constexpr Phrase kVerbs[] = {
    {"device.off", "ausschalten", "turn off"},
    {"device.on", "einschalten", "turn on"},
};

// Looked up by the exact text of the unit. One that is not listed is spoken as it came, for
// example "600 ppm".
constexpr Phrase kUnits[] = {
    {"°C", "Grad", "degrees Celsius"},
    {"°F", "Grad", "degrees"},
};

// For rejected actions, by the "error" parameter. An error without an entry gets the general
// refusal in Said.
constexpr Phrase kRefusals[] = {
    {"confirm_needed",
     "So viele Lampen auf einmal schalte ich nur nach einer Rückfrage. Sag es mir bitte an einem Lautsprecher.",
     "I only switch that many lights after asking. Please tell me on a speaker."},
    {"no_home", "Ich kann noch keine Geräte steuern.", "I can't control devices yet."},
    {"no_room", "In welchem Raum? Sag den Raum bitte dazu, zum Beispiel „Licht im Büro aus“.",
     "Which room? Please say the room too, for example \"lights off in the office\"."},
};

// The last resort of Failed, after the sentences that can name a room or quote the user. The texts
// here must therefore make sense without any name.
constexpr Phrase kErrors[] = {
    {"area_not_found", "Den Raum kenne ich nicht.", "I don't know that room."},
    {"bad_value", "Das geht nur von 0 bis 100 Prozent.", "Brightness goes from 0 to 100 percent."},
    {"no_color", "Das Licht kann keine Farben.", "That light can't change color."},
    {"no_lights", "Ich finde dort kein Licht.", "I can't find a light there."},
    {"no_mode", "Das kenne ich nicht.", "I don't know that."},
    {"no_openings", "Dafür habe ich keinen Sensor.", "I don't have a sensor for that."},
    {"no_sensor", "Dafür habe ich dort keinen Sensor.", "I don't have a sensor for that there."},
    {"not_dimmable", "Das Licht lässt sich nicht dimmen.", "That light can't be dimmed."},
    {"not_found", "Das finde ich nicht.", "I can't find that."},
    {"unavailable", "Home Assistant antwortet gerade nicht.", "Home Assistant isn't responding right now."},
    {"unknown_color", "Die Farbe kenne ich nicht.", "I don't know that color."},
};

// Errors about something that the user named, by the parameter that holds it.
struct Unknown {
  // Compared with the action's "error" parameter.
  std::string_view error;
  // The parameter whose trimmed text is quoted. If it is blank, the row is passed over and the
  // search goes on.
  std::string_view param;
  // Both patterns get that one text as their single argument.
  Pattern<const std::string&> german;
  Pattern<const std::string&> english;
};
// The order counts where an error occurs twice. For not_found, "spoken_target" comes before
// "property", so a target " Toaster " with the property "warm" is told as „Toaster“, and the
// property is quoted just when there is no target.
constexpr Unknown kUnknown[] = {
    {"area_not_found", "spoken_area", "Ich kenne den Raum „{}“ nicht.", "I don't know the room \"{}\"."},
    {"no_mode", "spoken_mode", "Ich kenne „{}“ nicht.", "I don't know \"{}\"."},
    {"not_found", "spoken_target", "Ich finde „{}“ nicht.", "I can't find \"{}\"."},
    {"not_found", "property", "Ich finde „{}“ nicht.", "I can't find \"{}\"."},
    {"unknown_color", "spoken_color", "Die Farbe „{}“ kenne ich nicht.", "I don't know the color \"{}\"."},
};

// Builds the sentences for one action. The constructor works out once how the devices and their
// place are called, and Said or Asked then fits these words into a pattern for the status, the
// capability and the parameters. Nothing changes after construction. The class keeps references to
// the action and its parameters, so the action must outlive it.
class Device final : Grammar {
 public:
  // Number in words is not the same as the count. A label with a count of 0 or 1 is one thing, and
  // so is a generic "das Licht" with a count of 3, unless "plural" is set. Eight generic lights
  // with "plural" are not one, so they take plural verbs and are called "alle Lampen". With
  // "label_plural", a single device stays one but still takes a plural verb.
  Device(const Grammar& grammar, const core::Action& action)
      : Grammar(grammar),
        action_(action),
        params_(action.params),
        data_(Data()),
        label_(params_.Text("label")),
        count_(params_.Int("count")),
        is_one_(count_ == 1 || (count_ == 0 && !label_.empty()) ||
                (params_.Flag("generic") && !params_.Flag("plural"))),
        is_plural_(!is_one_ || params_.Flag("label_plural")),
        is_all_lights_(!is_one_ && params_.Flag("lights") && params_.Flag("generic")),
        name_(Called()),
        where_(Where()),
        what_(Joined({name_, where_})) {}

  // Statuses that are not handled here, such as kClarify, give an empty text and not nullopt. The
  // question for those comes from Asked.
  std::string Said() const {
    const core::Status& status = action_.status;
    if (status == core::status::kDone) return Done();
    if (status == core::status::kPartial) return Partly();
    if (status == core::status::kError) return Failed();
    if (status == core::status::kInbox) return Say("Hab ich in den Eingangskorb gelegt.", "I put it in your inbox.");
    if (status == core::status::kDiscarded) return Say("Okay, verworfen.", "Okay, dropped.");
    if (status != core::status::kRejected) return "";
    const std::string refusal = Find(kRefusals, params_.Text("error"));
    return refusal.empty() ? Say("Das mache ich so nicht.", "I won't do that.") : refusal;
  }

  // The number matters when a confirmation is asked for, so generic lights are told with their
  // count, "alle 8 Lampen", where name_ would just say "alle Lampen". This test also looks at the
  // count alone: three lights behind a singular "das Licht" are asked about as "alle 3 Lampen".
  // The English pattern swaps its arguments to put the verb before the object.
  std::string Asked() const {
    const bool are_all_lights = count_ > 1 && params_.Flag("lights") && params_.Flag("generic");
    const std::string name = are_all_lights ? Say("alle {} Lampen", "all {} lights", count_) : name_;
    const std::string verb = Find(kVerbs, action_.capability);
    return Say("Soll ich wirklich {} {}?", "Should I really {1} {0}?", Joined({name, where_}),
               verb.empty() ? Say("ändern", "change") : verb);
  }

 private:
  // A label is used for up to one device, since it could not stand for several. After that the
  // order goes from singular to "alle Lampen" to a plain count, and the later lines rely on the
  // earlier ones having returned. A singular with a count of 0 is called "Licht" even without the
  // "lights" flag.
  std::string Called() const {
    const bool are_lights = params_.Flag("lights");
    if (!label_.empty() && count_ <= 1) return label_;
    if (is_one_) return are_lights || count_ == 0 ? Say("Licht", "the light") : Say("Gerät", "the device");
    if (is_all_lights_) return Say("alle Lampen", "all the lights");
    return are_lights ? Say("{} Lampen", "{} lights", count_) : Say("{} Geräte", "{} devices", count_);
  }

  // As the user said it, unless the room was a guess and has to be told.
  std::string Where() const {
    // Comes before all other hints, so a spoken "überall" is not repeated beside "im ganzen Haus".
    if (params_.Flag("everywhere")) return Say("im ganzen Haus", "in the whole house");
    const std::string room = InRoom(params_.Text("room_name"));
    // These words are dropped below when their last word is already part of the name. With the
    // label "Lampe am Fenster" and the place "am Fenster", the word "Fenster" is found in the
    // name, which prevents "Lampe am Fenster am Fenster".
    const std::string said = PlaceSaid(action_);
    // Must come before the spoken place: when the room has to be told, it wins even over a
    // different place that the user named.
    if (params_.Flag("say_room") && !room.empty()) return room;
    // "Lampe am Fenster", "Lüfter Bad"
    if (!said.empty()) return Contains(text::Words(name_), text::Words(said).back()) ? "" : said;
    // A spoken area shows that the place belongs in the answer, but the resolved room name is
    // preferred to the user's word for it. The area itself is used when there is no room, as with
    // "Erdgeschoss".
    if (const std::string area = InRoom(params_.Text("spoken_area")); !area.empty()) return room.empty() ? area : room;
    // A room taken from the device is told just for a generic plural, where "alle Lampen" would
    // leave open which ones are meant. A single light stays "Licht", without the room.
    return params_.Flag("device_room") && params_.Flag("plural") && params_.Flag("generic") ? room : "";
  }

  // Without a "data" object the result is empty, so the lookups in State and Set need no check of
  // their own.
  core::Params Data() const { return core::Params(params_.values()["data"].ObjectOrEmpty()); }

  // Questions leave first, because they report a reading and not a change. The test mode is
  // checked before the sentences that claim something was done, so a dry run is not announced as a
  // real change.
  std::string Done() const {
    if (Is("query.device_state")) return Answered();
    const std::string state = State();
    if (state.empty()) return "Okay.";
    if (params_.Flag("dry_run")) return Tried(state);
    if (Is("scene.activate")) return Say("Okay, {}.", "Okay, {}.", state);
    return Is("light.set") ? Set(state) : Switched(state);
  }

  // What the devices shall be: "an", "auf 30 %", "heller", "blau"; of a scene its name.
  std::string State() const {
    // A scene has no state of its own, so its label takes that place and Done gives "Okay,
    // Filmabend."
    if (Is("scene.activate")) return label_;
    if (const std::string switched = Find(kStates, action_.capability); !switched.empty()) return switched;
    // Tests whether the value is there, not whether it is zero, so 0 is told as "auf 0 %".
    if (const auto percent = data_.Number("brightness_pct")) return Say("auf {} %", "at {}%", Number(*percent));
    // The size of the step is not told, just its direction: -20 becomes "dunkler" and 20 becomes
    // "heller".
    if (const auto step = data_.Number("brightness_step_pct")) {
      return *step < 0 ? Say("dunkler", "dimmer") : Say("heller", "brighter");
    }
    // Lowercase because the colour stands as an adjective in the sentence: "Blau" becomes "blau".
    // Without a colour the text is empty, and Done answers with a bare "Okay."
    return text::Lower(params_.Text("spoken_color"));
  }

  std::string Tried(const std::string& state) const {
    if (Is("scene.activate")) {
      return Say("Testmodus: {} wäre jetzt aktiv.", "Test mode: {} would now be active.", state);
    }
    // German needs the subjunctive in the right number, "wäre" or "wären". English has one form
    // for both and so leaves out argument 1.
    return Say("Testmodus: {} {} jetzt {}.", "Test mode: {0} would now be {2}.", what_, is_plural_ ? "wären" : "wäre",
               state);
  }

  std::string Switched(const std::string& state) const {
    // Comes first, as a sentence with "Okay" would suggest that something had changed.
    if (params_.Flag("already")) {
      return Say("{} {} schon {}.", "{} {} already {}.", text::Capitalized(what_), Are(), state);
    }
    // One thing or all lights get a whole sentence, "Okay, Licht ist an." A counted group gets the
    // short form, "3 Lampen aus."
    return is_one_ || is_all_lights_ ? Fully(state) : Briefly(state);
  }

  std::string Set(const std::string& state) const {
    if (params_.Flag("already")) return Switched(Say("aus", "off"));  // it does not go on to be darker
    // The keys are tested in the same order as in State, so the form of the sentence belongs to
    // the value that was put into words. A percentage uses the short form even for one light:
    // "Licht auf 30 %."
    if (data_.Has("brightness_pct")) return Briefly(state);
    if (data_.Has("brightness_step_pct")) return is_one_ ? Fully(state) : Briefly(state);
    // A colour remains. Are() fills the German pattern only, as the English one skips argument 1.
    return is_one_ ? Say("Okay, {} {} jetzt {}.", "Okay, {0} set to {2}.", what_, Are(), state)
                   : Say("{} sind jetzt {}.", "Okay, {} set to {}.", what_, state);
  }

  std::string Fully(const std::string& state) const {
    return Say("Okay, {} {} {}.", "Okay, {} {} {}.", what_, Are(), state);
  }

  // The two patterns pick different arguments: German keeps the name as it is, "alle Lampen im
  // Flur heller.", while English starts with a capital.
  std::string Briefly(const std::string& state) const {
    return Say("{0} {2}.", "{1} {2}.", what_, text::Capitalized(what_), state);
  }

  // Follows the grammar of the name and not the count, so one device labelled "Spots" takes
  // "sind".
  std::string Are() const { return is_plural_ ? Say("sind", "are") : Say("ist", "is"); }

  // Some of them.
  std::string Partly() const {
    const int64_t count = params_.Int("ok_count");
    const bool are_lights = params_.Flag("lights");
    // The place is joined to the noun, so that it stays inside the phrase: "2 von 3 Lampen im
    // Bad". "Geräten" is the dative that "von" asks for; "Lampen" looks the same in both cases.
    const std::string of = Say("{} von {} {}", "{} of {} {}", count, params_.Int("total_count"),
                               Joined({are_lights ? Say("Lampen", "lights") : Say("Geräten", "devices"), where_}));
    // Just switching on and off has a state word here. Other orders, such as light.set, fall back
    // to "Bei 2 von 3 Lampen hat es geklappt".
    const std::string state = Find(kStates, action_.capability);
    // The verb agrees with the number that worked and not with the total: "1 von 3 Geräten ist
    // an".
    std::string said = state.empty() ? Say("Bei {} hat es geklappt", "It worked for {}", of)
                       : count == 1  ? Say("{} ist {}", "{} is {}", of, state)
                                     : Say("{} sind {}", "{} are {}", of, state);
    // Devices that did not react and devices that are offline are separate lists, and both may be
    // appended to the same sentence. The full stop is therefore added at the very end. In each
    // clause the verb follows the number of names in its own list.
    if (const std::vector<std::string> idle = params_.Texts("no_effect_labels"); !idle.empty()) {
      said += idle.size() == 1 ? Say(", {} reagiert nicht", ", {} is not responding", And(idle))
                               : Say(", {} reagieren nicht", ", {} are not responding", And(idle));
    }
    if (const std::vector<std::string> offline = params_.Texts("offline_labels"); !offline.empty()) {
      said += offline.size() == 1 ? Say(", {} ist nicht erreichbar", ", {} is not reachable", And(offline))
                                  : Say(", {} sind nicht erreichbar", ", {} are not reachable", And(offline));
    }
    return said + ".";
  }

  // Goes from the particular to the general, and the first match wins: the device itself, then its
  // room, then the user's own words, then kErrors, and at last a sentence for unknown errors.
  std::string Failed() const {
    const std::string error = params_.Text("error");
    if (error == "offline") return Unreachable();
    // Read from "failure" and not from "error", so it is found even if "error" is empty or has no
    // entry in the tables.
    if (params_.Text("failure") == "unsupported") {
      return Say("{} kann ich nicht steuern.", "I can't control {1}.", text::Capitalized(what_), what_);
    }
    if (error == "no_effect") {
      return is_plural_ ? Say("{} reagieren nicht.", "{} are not responding.", text::Capitalized(what_))
                        : Say("{} reagiert nicht.", "{} is not responding.", text::Capitalized(what_));
    }
    // Just two errors have a wording with the room. Any other error falls through to the tables
    // below even when a room is known.
    if (const std::string room = InRoom(params_.Text("room_name")); !room.empty()) {
      const std::string first = text::Capitalized(room);
      if (error == "no_lights") {
        return Say("{0} gibt es keine Lampe, die ich schalten kann.", "There's no light I can switch {1}.", first,
                   room);
      }
      if (error == "no_openings") {
        return Say("{} habe ich dafür keinen Sensor.", "I don't have a sensor for that.", first);
      }
    }
    // Both conditions must hold, so a row with the right error but a blank parameter does not end
    // the search. Without a quotable text, not_found ends up as "Das finde ich nicht."
    for (const Unknown& unknown : kUnknown) {
      const std::string said(text::Trim(params_.Text(unknown.param)));
      if (unknown.error == error && !said.empty()) return Say(unknown.german, unknown.english, said);
    }
    const std::string known = Find(kErrors, error);
    return known.empty() ? Say("Das hat nicht geklappt. Home Assistant hat nicht reagiert.",
                               "That didn't work. Home Assistant didn't respond.")
                         : known;
  }

  // Shared by a failed order and by a question to which none of the devices could answer.
  std::string Unreachable() const {
    return Say("{} {} gerade nicht erreichbar.", "{} {} not reachable right now.", text::Capitalized(what_), Are());
  }

  // Nobody is told a state that was not read.
  std::string Answered() const {
    const std::string property = params_.Text("property");
    // Without "open" nothing was read about the openings, so the question goes on to the
    // missing-value answer unless there is a "value".
    if (property == "opening" && params_.Has("open")) return TellOpenings(*this, action_);
    // Needs a total above 0. This also keeps AreOn from taking 0 unreachable out of 0 for "all
    // unreachable".
    if (property.empty() && params_.Int("total") > 0) return AreOn();
    // An optional, so that a reading of 0 is told as a value and just an absent one leads to
    // "keinen Wert".
    const std::optional<double> value = params_.Number("value");
    return value ? Measured(property, Number(*value))
                 : Say("Dazu habe ich gerade keinen Wert.", "I don't have a reading right now.");
  }

  std::string Measured(std::string_view property, const std::string& value) const {
    // Carries its own leading space, so the patterns below have none before it and leave no gap
    // when there is no place.
    const std::string there = Led(" {}", " {}", where_);
    if (property == "humidity") {
      return Say("Die Luftfeuchtigkeit{} liegt bei {} %.", "Humidity is {1}%{0}.", there, value);
    }
    // German says "Grad" whatever the unit is. English goes on to the unit below, which gives
    // "21.5 degrees Celsius".
    if (property == "temperature" && german()) return Format("Es hat {} Grad{}.", value, there);
    const std::string unit = params_.Text("unit");
    const std::string spoken = Find(kUnits, unit);
    return Say("Es sind {}{}.", "It's {}{}.", Joined({value, spoken.empty() ? unit : spoken}), there);
  }

  std::string AreOn() const {
    const int64_t on = params_.Int("on");
    const int64_t total = params_.Int("total");
    const int64_t unreachable = params_.Int("unavailable");
    // Must come before the yes or no: if nothing could be read, neither answer would be true.
    if (unreachable == total) return Unreachable();
    // The mere presence of "which_on" marks the question for names, so an empty list still counts
    // as one.
    const std::string said = params_.Has("which_on") ? WhichAreOn(on, total) : WhetherAreOn(on, total);
    if (unreachable == 0) return said;
    // German gender: "Eine" stands for Lampe, "Eines" for Gerät. The English pattern has no place
    // for it.
    const std::string one = params_.Flag("lights") ? "Eine" : "Eines";
    return said + (unreachable == 1
                       ? Say(" {} ist gerade nicht erreichbar.", " One is not reachable right now.", one)
                       : Say(" {} sind gerade nicht erreichbar.", " {} are not reachable right now.", unreachable));
  }

  std::string WhetherAreOn(int64_t on, int64_t total) const {
    const bool asks_for_off = params_.Text("expect") == "off";
    // With one of four on, "are any on" is a yes, "are all on" a no and "are they off" a no. For
    // "off" the flag "all" plays no part, since a yes already requires that none is on.
    const bool is_yes = asks_for_off ? on == 0 : params_.Flag("all") ? on == total : on > 0;
    const std::string answer = is_yes ? Say("Ja", "Yes") : Say("Nein", "No");
    // A single device is named with its state. From two on, counts are told, and they describe the
    // real state whichever way the question was put.
    if (total == 1) {
      return on > 0 ? Say("{}, {} {} an.", "{}, {} {} on.", answer, what_, Are())
                    : Say("{}, {} {} aus.", "{}, {} {} off.", answer, what_, Are());
    }
    if (on == 0) return Say("{}, alle sind aus.", "{}, they're all off.", answer);
    if (on == total) return Say("{}, alle {} sind an.", "{}, all {} are on.", answer, total);
    return on == 1 ? Say("{}, 1 von {} ist an.", "{}, 1 of {} is on.", answer, total)
                   : Say("{}, {} von {} sind an.", "{}, {} of {} are on.", answer, on, total);
  }

  // "Welche Lampen sind an?"
  std::string WhichAreOn(int64_t on, int64_t total) const {
    constexpr size_t kMost = 6;  // that are told one by one
    std::vector<std::string> names;
    // The ids are turned into labels, and an id without a label is left out.
    for (const std::string& id : params_.Texts("which_on")) {
      const std::string& name = params_.values()["labels"][id].TextOrEmpty();
      if (!name.empty()) names.push_back(name);
    }
    if (on == 0) return Say("Alle sind aus.", "They're all off.");
    // With no label left, or more than kMost of them, the counts are told instead of a list.
    if (names.empty() || names.size() > kMost) return Say("{} von {} sind an.", "{} of {} are on.", on, total);
    return names.size() == 1 ? Say("{} ist an.", "{} is on.", names.front())
                             : Say("{} sind an.", "{} are on.", And(names));
  }

  bool Is(std::string_view capability) const { return action_.capability == capability; }

  // Fields are initialised in the order in which they are declared here, and later ones use
  // earlier ones: Called reads label_, count_, is_one_ and is_all_lights_, Where reads name_, and
  // what_ joins the last two. Moving one of them up would read a field that is not set yet.
  const core::Action& action_;
  const core::Params& params_;
  const core::Params data_;  // of the call to the home
  const std::string label_;
  const int64_t count_;
  const bool is_one_;     // in words, though "das Licht" may be several
  const bool is_plural_;  // likewise: "Spots", which are one device
  const bool is_all_lights_;
  const std::string name_;
  // May be empty; what_ is then the name alone.
  const std::string where_;
  const std::string what_;  // with the place
};

}  // namespace

// Returns nullopt for a capability that is not a device's. That differs from the empty text for a
// device action whose status has nothing to say.
Sentence SayDevice(const Grammar& grammar, const core::Action& action) {
  if (!capability::IsDeviceCapability(action.capability)) return std::nullopt;
  return Device(grammar, action).Said();
}

// Does not look at the status, so asking when a confirmation is due is up to the caller.
Sentence ConfirmDevice(const Grammar& grammar, const core::Action& action) {
  if (!capability::IsDeviceCapability(action.capability)) return std::nullopt;
  return Device(grammar, action).Asked();
}

}  // namespace kesp::lang::speech

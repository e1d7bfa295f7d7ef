// Which doors, windows and gates of the home are open.
#include <algorithm>
#include <string_view>
#include <vector>

#include "base/contains.h"
#include "base/json_fields.h"
#include "lang/speech/sentences.h"

namespace kesp::lang::speech {
namespace {

// By their kind.
constexpr Phrase kOne[] = {
    {"door", "Tür", "the door"},
    {"gate", "Tor", "the gate"},
    {"window", "Fenster", "the window"},
};
// Windows have no entry: Kinds() uses "Fenster" and "windows" for a kind it does not find here.
constexpr Phrase kSeveral[] = {
    {"door", "Türen", "doors"},
    {"gate", "Tore", "gates"},
};

// What a floor is called at home. Others are called by their names.
constexpr Phrase kFloors[] = {
    {"1. og", "oben", "upstairs"},
    {"basement", "im Keller", "in the basement"},
    {"dachgeschoss", "unterm Dach", ""},
    {"dg", "unterm Dach", ""},
    {"downstairs", "unten", "downstairs"},
    {"eg", "unten", "downstairs"},
    {"erdgeschoss", "unten", "downstairs"},
    {"first floor", "oben", "upstairs"},
    {"ground floor", "unten", "downstairs"},
    {"keller", "im Keller", "in the basement"},
    {"kellergeschoss", "im Keller", "in the basement"},
    {"kg", "im Keller", "in the basement"},
    {"obergeschoss", "oben", "upstairs"},
    {"og", "oben", "upstairs"},
    {"ug", "im Keller", "in the basement"},
    {"untergeschoss", "im Keller", "in the basement"},
    {"upstairs", "oben", "upstairs"},
};

// One door, window or gate as the action lists it. The lists of open and silent ones hold only
// ids, which Label() looks up among these.
struct Opening {
  std::string id;
  std::string kind;
  std::string noun;  // "Haustür"; empty for a plain door
  std::string room;
  std::string floor;
  bool has_namesake = false;  // another room is called the same
};
const json::Table& JsonTable(const Opening*);

// Two keys differ from their members: "entity" fills id and "same_name" fills has_namesake.
JSON_FIELDS(Opening,
            Field("entity", &Opening::id),
            Field("kind", &Opening::kind),
            Field("noun", &Opening::noun, kOmitEmpty),
            Field("room", &Opening::room, kOmitEmpty),
            Field("floor", &Opening::floor, kOmitEmpty),
            Field("same_name", &Opening::has_namesake, kOmitEmpty))

class Openings final : Grammar {
 public:
  // Members are initialized in the order of their declaration, so params_ has to stay declared
  // before the three lists that are read from it.
  Openings(const Grammar& grammar, const core::Action& action)
      : Grammar(grammar),
        action_(action),
        params_(action.params),
        all_(params_.List<Opening>("openings")),
        open_(params_.Texts("open")),
        silent_(params_.Texts("unknown")) {}

  // What is open comes first, followed by the sensors that are silent. "All closed" is told only
  // when both lists are empty, since a silent sensor could belong to an open window.
  std::string Said() const {
    if (!open_.empty()) return Joined({Answer(false, Open()), text::Capitalized(Silent())});
    if (silent_.empty()) return Answer(true, Closed());
    // When no sensor at all answers, German says outright that it isn't known. English keeps the
    // one sentence for both cases.
    return german() && silent_.size() >= all_.size()
               ? Format("{} Ich weiß es also nicht.", text::Capitalized(Silent()))
               : Say("Ich sehe nichts offen, aber {}", "I don't see anything open, but {}", Silent());
  }

 private:
  // "Ja, …" and "Nein, …" answer "Sind alle Fenster zu?", not "Welche Fenster sind offen?".
  std::string Answer(bool is_closed, const std::string& fact) const {
    // The first words of questions that want a yes or no. The word is lowered before the search,
    // so "Sind" matches and "Welche" does not.
    constexpr std::string_view kYesOrNo[] = {"", "are", "sind", "stehen"};
    if (!Contains(kYesOrNo, text::Lower(params_.Text("spoken_which")))) return text::Capitalized(fact);
    // Yes means that the state is the one asked for. With "expect" at "closed" and a window open,
    // false == true gives no. Anything but "closed" counts as asking whether something is open, so
    // all closed gives true == false, again no.
    const bool is_yes = is_closed == (params_.Text("expect") == "closed");
    return is_yes ? Say("Ja, {}", "Yes, {}", fact) : Say("Nein, {}", "No, {}", fact);
  }

  // A single opening gets a full sentence, several get a count and a list. The time is left out
  // where it is not known.
  std::string Open() const {
    if (open_.size() == 1) {
      const std::string since = Since(open_.front());
      return since.empty() ? Say("{} ist offen.", "{} is open.", Label(open_.front()))
                           : Say("{} ist {} offen.", "{} has been open {}.", Label(open_.front()), since);
    }
    std::vector<std::string> parts;
    for (const std::string& id : open_) parts.push_back(Label(id) + Led(" {}", " (open {})", Since(id)));
    // Kinds() looks at everything that was asked about, not just at what is open.
    return Say("{} {} sind offen: {}.", "{} {} are open: {}.", open_.size(), Kinds(), And(parts));
  }

  std::string Closed() const {
    // A single opening is named by its own label, which already holds its room, so Where() is
    // needed only for several.
    return all_.size() == 1 ? Say("{} ist zu.", "{} is closed.", Label(all_.front().id))
                            : Say("alle {} sind zu.", "all {} are closed.", Joined({Kinds(), Where()}));
  }

  // Those that do not tell their state; empty when all do.
  std::string Silent() const {
    std::vector<std::string> labels;
    for (const std::string& id : silent_) labels.push_back(Label(id));
    // Several silent sensors need the plural verb. The other branch also takes the empty list, for
    // which Led gives nothing.
    return labels.size() > 1 ? Say("{} melden sich gerade nicht.", "{} aren't responding right now.", And(labels))
                             : Led("{} meldet sich gerade nicht.", "{} isn't responding right now.", And(labels));
  }

  std::string Kinds() const {
    // With an empty list the predicate never runs, so front() is not touched. The check for empty
    // below does the same for the lookup.
    const bool are_mixed =
        std::ranges::any_of(all_, [&](const Opening& opening) { return opening.kind != all_.front().kind; });
    if (are_mixed) return Say("Fenster und Türen", "windows and doors");
    const std::string kinds = all_.empty() ? "" : Find(kSeveral, all_.front().kind);
    return kinds.empty() ? Say("Fenster", "windows") : kinds;
  }

  // The place for "alle Fenster … sind zu". What PlaceSaid finds goes first; "everywhere" stops
  // the search, so a scope such as "Haus" is not told. Otherwise the first of the three parameters
  // that yields a place wins.
  std::string Where() const {
    const std::string said = PlaceSaid(action_);
    if (!said.empty() || params_.Flag("everywhere")) return said;
    for (const std::string_view place : {"room_name", "spoken_area", "scope"}) {
      if (std::string where = InRoom(params_.Text(place)); !where.empty()) return where;
    }
    return "";
  }

  // "die Haustür", "das Fenster im Bad oben".
  std::string Label(std::string_view id) const {
    const auto found = std::ranges::find(all_, id, &Opening::id);
    // An id that is not in the list gets an Opening without kind or room, which Noun() then calls
    // "der Kontakt" or "the sensor".
    const Opening opening = found == all_.end() ? Opening() : *found;
    const std::string room = InRoom(opening.room);
    // The floor only tells rooms of the same name apart. It is left out when there is no room to
    // go with it, or no namesake.
    return Joined({Noun(opening), room, !room.empty() && opening.has_namesake ? Floor(opening.floor) : ""});
  }

  // The noun with its article. English uses the sensor's own noun only to spot a front door, as
  // "Haustür" starts with "haus"; otherwise the kind decides.
  std::string Noun(const Opening& opening) const {
    const std::string kind = Find(kOne, opening.kind);
    if (!german()) {
      const std::string noun = text::Lower(opening.noun);
      const bool is_front = opening.kind == "door" && (noun.starts_with("haus") || noun.contains("front"));
      return is_front ? "the front door" : kind.empty() ? "the sensor" : kind;
    }
    // The sensor's own noun goes before the kind, and "Kontakt" stands in when both are missing.
    const std::string noun = !opening.noun.empty() ? opening.noun : !kind.empty() ? kind : "Kontakt";
    const std::string end = text::Lower(noun);
    // The last part of a German compound sets its gender, so the ending is enough: "Haustür" takes
    // "die", "Fenster" and "Tor" take "das". Lowering lets "Tür" alone match too.
    if (end.ends_with("tür") || end.ends_with("türe")) return "die " + noun;
    return (end.ends_with("kontakt") ? "der " : "das ") + noun;
  }

  std::string Floor(const std::string& name) const {
    // The table's keys are in lower case, so "OG" is found as "og" and told as "oben". An unknown
    // name such as "Attic" becomes "im Attic" or "on the Attic".
    const std::string known = Find(kFloors, text::Lower(name));
    return known.empty() ? Led("im {}", "on the {}", name) : known;
  }

  // How long it has been open; empty when that is not known.
  std::string Since(std::string_view id) const {
    const int64_t* minutes = params_.values()["open_minutes"][id].Int();
    if (minutes == nullptr) return "";
    // Whole hours are compared, so 60 to 119 minutes are "über einer Stunde", while 25 and 150 go
    // to the base class. Grammar:: is needed because this method hides the one of the same name
    // there.
    return *minutes / 60 == 1 ? Say("seit über einer Stunde", "for over an hour") : Grammar::Since(*minutes);
  }

  // Both references point into the caller's action, which has to outlive this object.
  const core::Action& action_;
  const core::Params& params_;
  const std::vector<Opening> all_;
  const std::vector<std::string> open_;    // ids
  const std::vector<std::string> silent_;  // ids of those whose state is not known
};

}  // namespace

std::string TellOpenings(const Grammar& grammar, const core::Action& action) {
  return Openings(grammar, action).Said();
}

}  // namespace kesp::lang::speech

/*
 * Builds the index of a home and finds the rooms that a phrase may mean. The constructor works in
 * a fixed order: rooms first, then the things that point to them, then lamps and openings. Things
 * keep pointers into the snapshot and the rooms, so neither vector may move its elements
 * afterwards. A phrase is normalized and split into signs, and a room gets the best score that one
 * of its forms reaches.
 */
#include "home/index.h"

#include <algorithm>
#include <map>
#include <utility>

#include "base/contains.h"
#include "base/json_fields.h"
#include "people/phonetic.h"

namespace kesp::home {
namespace {

using Words = std::vector<std::string>;

// Compared after the speaker has been taken into account: 0.9 passes, but 0.75 less 0.2 does not.
constexpr double kMayBeMeant = 0.6;
constexpr std::string_view kAnyRoom = "#room";  // "Zimmer" and "Raum"

// Words of this length may have an ending more or less: "Galerien".
constexpr size_t kTellingWord = 4;
constexpr size_t kEnding = 2;

// Lengths are in bytes. "galerie" and "galerien" are alike, but "bad" is too short to be like
// anything longer. Signs such as "#room" must match exactly.
bool IsAlike(std::string_view a, std::string_view b) {
  if (IsSign(a) || IsSign(b)) return false;
  if (a.size() > b.size()) std::swap(a, b);
  return a.size() >= kTellingWord && b.size() <= a.size() + kEnding && b.starts_with(a);
}

// How well the signs of a phrase fit those of a name: 1 for all in any order, 0.9 when the name has more of them, and 0
// when one of the phrase is not in it.
double ScoreSigns(const Words& said, Words name) {
  // An empty phrase must not fit every name, so it starts at 0.
  double score = said.empty() ? 0 : 1;
  for (const std::string& sign : said) {
    // The very word is looked for first. One word that is merely alike holds the whole score at
    // kFullName, even if the others fit exactly.
    auto partner = std::ranges::find(name, sign);
    if (partner == name.end()) {
      partner = std::ranges::find_if(name, [&](std::string_view other) { return IsAlike(sign, other); });
      score = kFullName;
    }
    if (partner == name.end()) return 0;
    // A word of the name serves once, so "bad bad" does not fit "bad". This is why the name is
    // taken as a copy.
    name.erase(partner);
  }
  return name.empty() ? score : std::min(score, 0.9);
}

// The words of the room's core name, with the signs of its kind.
const Words& CoreSigns(const Room& room) { return room.forms[std::min<size_t>(1, room.forms.size() - 1)].signs; }

// Whether it is "Annas Zimmer", and Anna speaks.
bool IsOwn(const Room& room, std::span<const std::string> owner) {
  // The second test takes off a genitive s, so the owner "anna" fits "annas"; the first lets
  // "klaus" fit as it is.
  return std::ranges::any_of(CoreSigns(room), [&](std::string_view sign) {
    return Contains(owner, sign) || (sign.ends_with('s') && Contains(owner, sign.substr(0, sign.size() - 1)));
  });
}

// Whether it is "Pauls Bad" or a "Heizraum", which nobody calls "mein Zimmer".
bool IsNamedForOther(const Room& room) {
  // Looks at each sign together with the word before it. "pauls" before the sign of a kind counts
  // as an owner, while "grosses" does not because of its "es". Before "#room" any plain word is
  // enough, such as "heiz".
  const Words& signs = CoreSigns(room);
  for (size_t i = 1; i < signs.size(); ++i) {
    const std::string_view name = signs[i - 1];
    const bool owned = name.size() > 2 && name.ends_with('s') && !name.ends_with("es");
    if (IsSign(signs[i]) && !IsSign(name) && (owned || signs[i] == kAnyRoom)) return true;
  }
  return false;
}

// Those that the home does not have, though people may look for them.
std::vector<Exclusion> ExcludedLights(const Settings& settings, const Snapshot& loaded) {
  // Needs the home as it was loaded, because applying the settings drops these lights. It runs in
  // time because loose_ is declared before snapshot_, and members are initialized in that order.
  std::vector<Exclusion> lights;
  for (const Entity& entity : loaded.entities) {
    if (entity.Domain() != "light" || !Matches(settings.exclude, entity.id)) continue;
    lights.push_back({entity.id, entity.name, "excluded in the settings (exclude)"});
  }
  return lights;
}

}  // namespace

JSON_FIELDS(Exclusion,
            Field("entity", &Exclusion::entity),
            Field("name", &Exclusion::name),
            Field("reason", &Exclusion::reason))

JSON_FIELDS(Room,
            Field("id", &Room::id),
            Field("name", &Room::name),
            Field("core", &Room::core),
            Field("floor", &Room::floor, kOmitEmpty),
            Field("floor_name", &Room::floor_name, kOmitEmpty),
            Field("floor_from", &Room::floor_from, kOmitEmpty),
            Field("names", &Room::says),
            Field("main_light", &Room::main_light, kOmitEmpty),
            Field("main_from", &Room::main_from),
            Field("lamps", &Room::lamps, kNullEmpty),
            Field("excluded", &Room::excluded, kOmitEmpty),
            Field("openings", &Room::openings, kOmitEmpty))

Index::Index(const Settings& settings, const Vocabulary& vocabulary, Snapshot loaded)
    : loose_{.excluded = ExcludedLights(settings, loaded)},
      snapshot_(Apply(settings, std::move(loaded))),
      words_(vocabulary) {
  AddRooms();
  AddThings(settings);
  AddLamps(settings);
  AddOpenings();
}

void Index::AddThings(const Settings& settings) {
  // Turned round to go from id to alias, as one entity may have several.
  std::multimap<std::string_view, std::string_view> aliases;
  for (const auto& [alias, id] : settings.aliases) aliases.emplace(id, alias);

  things_.reserve(snapshot_.entities.size());
  for (const Entity& entity : snapshot_.entities) {
    // The size before the insertion is the position of the new thing. The key is a view of the id
    // in snapshot_, which is const and stays put.
    places_[entity.id] = things_.size();
    Thing& thing = things_.emplace_back(Thing{.entity = &entity, .room = FindRoom(entity.area)});
    thing.label = Label(entity, thing.room);
    // Such things can still be found by id and have a label, but no phrase can name them.
    if (entity.hidden || entity.Domain() == "sensor") continue;

    const auto add = [&](std::string_view text) {
      Name name(text, words_);
      if (!Contains(thing.names, name)) thing.names.push_back(std::move(name));
    };
    for (const std::string_view text : {std::string_view(entity.name), std::string_view(thing.label)}) add(text);
    // Drops the domain and its dot: "light.spot_3" gives "spot_3". The minimum keeps substr from
    // throwing on an id that has no dot.
    add(std::string_view(entity.id).substr(std::min(entity.id.size(), entity.Domain().size() + 1)));
    const auto [first, last] = aliases.equal_range(entity.id);
    for (auto alias = first; alias != last; ++alias) add(alias->second);
  }
}

const Thing* Index::Find(std::string_view entity) const {
  const auto place = places_.find(entity);
  return place == places_.end() ? nullptr : &things_[place->second];
}

// An entity whose area is empty or unknown gets null here and so counts as loose.
const Room* Index::FindRoom(std::string_view area) const {
  const auto room = std::ranges::find(rooms_, area, &Room::id);
  return room == rooms_.end() ? nullptr : &*room;
}

std::vector<RoomMatch> Index::Match(std::string_view phrase, std::span<const std::string> floors,
                                    std::span<const std::string> owner) const {
  const std::string bare = words_.Bare(people::Normalize(phrase));
  const Words signs = words_.Signs(bare);
  const Name said(bare, words_);
  std::vector<RoomMatch> matches;
  for (const Room& room : rooms_) {
    if (!IsOn(room, floors)) continue;
    double score = 0;
    for (const Room::Form& form : room.forms) {
      score = std::max({score, ScoreSigns(signs, form.signs), Score(said, form.name)});
    }
    // Adjusts only rooms that fit already. A phrase that reaches kFullName is not held against a
    // room named for somebody else.
    if (score > 0 && !owner.empty()) {
      score += IsOwn(room, owner) ? 0.1 : score < kFullName && IsNamedForOther(room) ? -0.2 : 0;
    }
    if (score >= kMayBeMeant) matches.push_back({&room, score});
  }
  // Stable, so rooms of equal score stay in the order of the home.
  std::ranges::stable_sort(matches, std::ranges::greater(), &RoomMatch::score);
  return matches;
}

std::vector<const Room*> Index::WithAlias(std::string_view phrase) const {
  const Words signs = words_.Signs(words_.Bare(people::Normalize(phrase)));
  std::vector<const Room*> rooms;
  for (const Room& room : rooms_) {
    // Only a score of 1 will do: an alias with one more word than the phrase gets at most 0.9.
    const auto is_it = [&](const Room::Form& form) { return form.alias && ScoreSigns(signs, form.signs) == 1; };
    if (std::ranges::any_of(room.forms, is_it)) rooms.push_back(&room);
  }
  return rooms;
}

}  // namespace kesp::home

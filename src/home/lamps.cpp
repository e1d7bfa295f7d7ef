// Which entities are the lamps of a room, and which one its main light.
#include <algorithm>

#include "base/contains.h"
#include "home/index.h"
#include "people/phonetic.h"

namespace kesp::home {
namespace {

using people::Joined;
using people::Normalize;

// What opens something is no lamp, though a "Skylight Opener" and an "Oberlicht Öffner" sound like one.
constexpr std::string_view kOpeners[] = {"oeffner", "oeffnen", "opener", "buzzer", "unlock"};

// The spaces around the name let whole words be found at its ends too. " auto" has no space after
// it, so "Lampe Automatik" is a helper as well.
bool IsHelper(const Entity& entity, const Vocabulary& vocabulary) {
  const std::string name = " " + Normalize(entity.name) + " ";
  return name.contains(" auto") || std::ranges::any_of(vocabulary.helper_words, [&](const std::string& word) {
           return name.contains(" " + word + " ");
         });
}

// Nouns are found inside longer words, as in "Stehlampe". The openers must be tested first,
// because their names may contain such a noun.
bool IsNamedLight(const Entity& entity, const Vocabulary& vocabulary) {
  const std::string name = Joined(entity.name);
  if (std::ranges::any_of(kOpeners, [&](std::string_view word) { return name.contains(word); })) return false;
  return std::ranges::any_of(vocabulary.light_nouns, [&](const std::string& noun) { return name.contains(noun); });
}

// The whole label must equal a ceiling word, so "Deckenlampe" counts and "Deckenlampe links" does
// not, unless the vocabulary has it.
bool IsCeilingLight(const Thing& thing, const Vocabulary& vocabulary) {
  const std::string name = Joined(thing.label);
  return std::ranges::any_of(vocabulary.ceiling_words, [&](const std::string& word) { return Joined(word) == name; });
}

// Why the thing is no lamp of its room; empty when it is one, and nothing when it has nothing to do with light.
std::optional<std::string> WhyNoLamp(const Thing& thing, const AreaSettings& wanted, const Vocabulary& vocabulary) {
  const Entity& entity = *thing.entity;
  // The order of these checks is the rule. An exclusion beats a listing, and a listing beats all
  // that follows, so even a hidden entity or a fan becomes a lamp when listed.
  if (Matches(wanted.exclude, entity.id)) return "excluded in the settings (areas.exclude)";
  if (Contains(wanted.lights, entity.id)) return "";
  const bool light = entity.Domain() == "light";
  // Other domains give no reason at all, which keeps sensors and the like out of the exclusions.
  if (!light && entity.Domain() != "switch") return std::nullopt;
  if (entity.hidden) return "hidden in Home Assistant";
  if (entity.satellite) return "part of a voice satellite";
  if (!entity.category.empty()) return entity.category + " entity of a device";
  if (light) return "";
  // Comes before the look at the name, since a helper may well have a lamp word in it.
  if (thing.helper) return "helper or automation switch";
  return IsNamedLight(entity, vocabulary) ? "" : "switch without a lamp name";
}

}  // namespace

void Index::AddLamps(const Settings& settings) {
  const Vocabulary& vocabulary = words_.vocabulary();
  // Must be done for all things before the rooms are handled, because WhyNoLamp reads `helper`.
  for (Thing& thing : things_) {
    const std::string_view domain = thing.entity->Domain();
    thing.helper = (domain == "switch" || domain == "input_boolean") && IsHelper(*thing.entity, vocabulary);
  }
  for (Room& room : rooms_) {
    const auto wanted = settings.areas.find(room.id);
    AddLamps(room, wanted == settings.areas.end() ? AreaSettings() : wanted->second);
    ChooseMainLight(room);
  }
  // No main light is chosen for the loose things: ChooseMainLight looks up the area of its room,
  // and they have none.
  AddLamps(loose_, {});
  // Loose switches that do not sound like a light would only clutter the list. Lights stay, and so
  // do those excluded by the settings, for which Find gives null.
  std::erase_if(loose_.excluded, [&](const Exclusion& exclusion) {
    const Thing* const thing = Find(exclusion.entity);  // null for what the home does not have
    return thing != nullptr && thing->entity->Domain() != "light" && !IsNamedLight(*thing->entity, vocabulary);
  });
}

// Without those that the home system hides behind the group.
std::vector<const Thing*> Index::VisibleMembers(const Thing& group) const {
  std::vector<const Thing*> members;
  for (const std::string& id : group.entity->Members()) {
    const Thing* const member = Find(id);
    // Skips ids that the home lacks and a group that lists itself, so the result may be empty.
    if (member != nullptr && member != &group && !member->entity->hidden) members.push_back(member);
  }
  return members;
}

void Index::AddLamps(Room& room, const AreaSettings& wanted) {
  // Things without a room have a null pointer, so the loose room must be looked for as null and
  // not by its address.
  const Room* const here = &room == &loose_ ? nullptr : &room;
  std::vector<Thing*> groups;
  for (Thing& thing : things_) {
    if (thing.room != here) continue;
    std::optional<std::string> reason = WhyNoLamp(thing, wanted, words_.vocabulary());
    // No value means that it has nothing to do with light; an empty text means that it is a lamp.
    if (!reason) continue;
    if (!reason->empty()) {
      room.excluded.push_back({thing.entity->id, thing.entity->name, *std::move(reason)});
    } else if (thing.entity->IsGroup()) {
      // Groups wait until the loop is done, since what becomes of them depends on which members
      // are lamps.
      groups.push_back(&thing);
    } else {
      thing.lamp = true;
      room.lamps.push_back(thing.entity->id);
    }
  }
  AddGroups(room, here, groups);
}

// A group is switched through its members, unless none of them is a lamp. One of all lights is the main light.
void Index::AddGroups(Room& room, const Room* here, std::span<Thing* const> groups) {
  // Taken before any group joins the lamps. Switches that serve as lamps are left out, so a group
  // need not hold them to be one of all lights.
  std::vector<const Thing*> lights;
  for (const std::string& lamp : room.lamps) {
    if (DomainOf(lamp) == "light") lights.push_back(Find(lamp));
  }
  std::vector<std::string> whole;
  for (Thing* const group : groups) {
    const std::string& id = group->entity->id;
    const std::vector<const Thing*> members = VisibleMembers(*group);
    const auto is_elsewhere = [&](const Thing* member) { return member->room != here; };
    const auto replaces_it = [&](const Thing* member) {
      return member->lamp || is_elsewhere(member) || member->entity->IsGroup();
    };
    // Also true without any visible members, so a group of unknown or hidden lights is a lamp
    // itself. A member that is a group, or is in another room, prevents it.
    if (std::ranges::none_of(members, replaces_it)) {
      group->lamp = true;
      room.lamps.push_back(id);
      continue;
    }
    const bool beyond = std::ranges::any_of(members, is_elsewhere);
    const auto is_member = [&](const Thing* light) { return Contains(members, light); };
    // With lights a and c, a group of a and c counts and one of a alone does not. A room with a
    // single light needs no such group.
    if (!beyond && lights.size() > 1 && std::ranges::all_of(lights, is_member)) whole.push_back(id);
    room.excluded.push_back({id, group->entity->name,
                             here == nullptr ? "light group without area"
                             : beyond        ? "light group reaching beyond the room"
                                             : "light group: its lamps are switched one by one"});
  }
  // Two groups of all lights leave the choice open.
  if (whole.size() == 1) room.main_light = whole.front();
}

// AddGroups has chosen the group of all lights, if there is one.
void Index::ChooseMainLight(Room& room) const {
  const auto choose = [&](std::string id, std::string_view why) {
    room.main_light = std::move(id);
    room.main_from = why;
  };
  // Rooms are made from the areas, so there is one to find, and the result is used without a
  // check.
  const auto area = std::ranges::find(snapshot_.areas, room.id, &Area::id);
  // A wished light that the home does not have is passed over, and the choice goes on below.
  const Thing* const wanted = area->main_light.empty() ? nullptr : Find(area->main_light);
  if (wanted != nullptr) return choose(wanted->entity->id, "settings (main_light)");
  // The id is passed as a copy, so it can be moved back into the same field.
  if (!room.main_light.empty()) return choose(room.main_light, "light group of the room");

  std::vector<std::string> ceiling;
  std::ranges::copy_if(room.lamps, std::back_inserter(ceiling),
                       [&](const std::string& lamp) { return IsCeilingLight(*Find(lamp), words_.vocabulary()); });
  // Tested before the number of lamps, so a single lamp named like a ceiling light gets this
  // reason.
  if (ceiling.size() == 1) return choose(ceiling.front(), "named like a ceiling light");
  if (room.lamps.size() == 1) return choose(room.lamps.front(), "the only lamp");
  if (room.lamps.empty()) return choose("", "no lamp");
  // At least two lamps are left here, and an empty id makes them all switch together.
  choose("", ceiling.empty() ? "no clear main light: all lamps" : "several ceiling lights: all lamps");
}

}  // namespace kesp::home

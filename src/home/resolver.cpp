#include "home/resolver.h"

#include <algorithm>

#include "base/contains.h"
#include "base/text.h"
#include "home/guard.h"
#include "home/light_change.h"
#include "home/named.h"
#include "home/opening_question.h"
#include "home/places.h"
#include "home/request.h"
#include "home/scenes.h"
#include "people/phonetic.h"

namespace kesp::home {
namespace {

constexpr size_t kLongest = 300;  // bytes; nobody calls a thing by more
constexpr size_t kLabels = 24;    // more things are not told one by one

std::map<std::string, std::string, std::less<>> ByJoined(const std::map<std::string, std::string>& aliases) {
  std::map<std::string, std::string, std::less<>> joined;
  for (const auto& [alias, id] : aliases) joined.emplace(people::Joined(alias), alias);
  return joined;
}

const Room* RoomOf(const Index& home, const std::string& name) {
  if (name.empty()) return nullptr;
  if (const Room* const room = home.FindRoom(name)) return room;
  const auto is_it = [normal = people::Normalize(name)](const Room& room) {
    return people::Normalize(room.name) == normal;
  };
  const auto room = std::ranges::find_if(home.rooms(), is_it);
  return room == home.rooms().end() ? nullptr : &*room;
}

// "on" or "off"; what is open counts as on.
std::string Expected(const Request& request) {
  const Vocabulary& words = request.words();
  const std::string_view state = request.Span("state");
  if (const std::string_view expected = words.StateOf(state); !expected.empty()) return std::string(expected);
  const std::vector<std::string> said = people::Tokens(state);
  const auto says = [&](const std::vector<std::string>& list) {
    return std::ranges::any_of(said, [&](const std::string& word) { return Contains(list, word); });
  };
  return says(words.open) ? "on" : says(words.closed) ? "off" : "";
}

// What measures the property in the scope. What is hidden only counts where nothing else does, and the chip of a voice
// satellite never.
Step<Found> Sensors(const Request& request, const std::string& property, Found found) {
  if (!found.scope && request.room != nullptr) {
    found.scope = ScopeOf(*request.room);
    found.device_room = true;
  }
  if (!found.scope) return AskFor("area", found);
  found.property = property;
  std::vector<const Thing*> hidden;
  for (const Thing& thing : request.home.things()) {
    const Entity& entity = *thing.entity;
    const bool measures = (entity.Domain() == "sensor" && entity.DeviceClass() == property) ||
                          (entity.Domain() == "climate" && entity.attributes.Find("current_" + property) != nullptr);
    if (!measures || entity.satellite || !found.scope->Has(thing.room)) continue;
    (entity.hidden ? hidden : found.things).push_back(&thing);
  }
  if (found.things.empty()) found.things = std::move(hidden);
  if (found.things.empty()) return Refuse("no_sensor", found);
  return found;
}

// What a question asks for beside the state of a device; nothing when it asks for that.
std::optional<Step<Found>> Asked(const Request& request, const std::optional<Place>& place) {
  const std::optional<OpeningQuestion> openings = AsOpeningQuestion(request);
  const std::string property(request.words().PropertyOf(request.Span("property")));
  if (!openings && property.empty()) {
    const bool unknown = !request.Span("property").empty() && request.Span("target").empty() && !place &&
                         request.words().StateOf(request.Span("property")).empty();
    if (!unknown) return std::nullopt;
    return Refuse("not_found", {.things = {}, .property = std::string(request.Span("property"))});
  }
  Found found;
  if (!openings && !place && !request.Span("target").empty()) {  // "Wie warm ist das Wohnzimmer?"
    const Place named = PlaceOf(request, request.Span("target"));
    if (named && named->score >= kFullName) found.scope = *named;
  }
  if (place && *place) found.scope = **place;
  if (place && !*place) {
    if (!openings || place->error().rooms.empty()) return AskWhere(place->error());
    found.scope = Scope{.name = std::string(request.Span("area")), .rooms = place->error().rooms};
  }
  return openings ? OpeningsOf(request, *openings, std::move(found)) : Sensors(request, property, std::move(found));
}

// The devices of before, if the request may mean them: "mach es aus", "Licht an".
std::vector<const Thing*> Recent(const Request& request, bool pronoun) {
  std::vector<const Thing*> recent;
  for (const std::string& id : request.query.recent) {
    const Thing* const thing = request.home.Find(id);
    if (thing == nullptr || !Fits(request, *thing)) continue;
    if (pronoun || thing->lamp || thing->entity->Domain() == "light") recent.push_back(thing);
  }
  return recent;
}

// "Leselicht" is a mode of the light that it sets, and no reading lamp, whose name is much alike: only the mode itself
// goes on, while "Leselicht aus" means the light. Nothing for what the settings do not call so.
std::optional<Step<Found>> AsMode(const Request& request, std::string_view target, const std::optional<Place>& place) {
  const Mode* const mode = target.empty() ? nullptr : ModeNamed(request, target);
  if (mode == nullptr) return std::nullopt;
  const Thing* const light = request.home.Find(mode->light);
  const bool is_there = !place || (*place && light != nullptr && (*place)->Has(light->room));
  if (!is_there) return std::nullopt;
  Found found = {.things = {}, .label = std::string(target)};
  if (request.query.capability == "device.on") return Refuse("not_found", found);
  if (light == nullptr) return std::nullopt;
  found.things = {light};
  return found;
}

Step<Found> Devices(const Request& request, const std::optional<Place>& place) {
  if (std::optional<Found> whole = WithWholeName(request, place)) return *std::move(whole);
  const std::string_view target = request.Span("target");
  if (std::optional<Step<Found>> mode = AsMode(request, target, place)) return *std::move(mode);
  const Wanted wanted = WantedBy(request.words(), target);
  Found found = {.things = {}, .generic = wanted.generic, .plural = wanted.plural};
  if (place && !*place) {
    // "Das Licht am Schreibtisch" is no light of a room.
    const std::string near = request.home.words().Bare(people::Normalize(request.Span("area")));
    if (wanted.generic && place->error().rooms.empty()) {
      Found light = {.things = {}, .plural = wanted.plural};
      if (std::optional<Step<Found>> named = LightNamed(request, {near}, std::move(light))) return *std::move(named);
    }
    return AskWhere(place->error());
  }
  if (place) found.scope = **place;
  // "Alle Lichter" are those of the house where nobody knows the room, and so are those of "Welche Lampen sind an?",
  // but "alles" may be what is in one room.
  const bool means_home = (wanted.all && request.room == nullptr) || !request.Span("which").empty();
  if (!place && wanted.generic && !wanted.text.empty() && means_home) found.scope = Scope{.everywhere = true};
  if (!place && wanted.generic && !wanted.plural) {
    found.things = Recent(request, wanted.pronoun);
    found.recent = !found.things.empty();
    if (found.recent) {
      // "Mach es wieder an" does not name the door opener that it would press once more.
      const Calling calling(request, {});
      const auto may_act = [&](const Thing* thing) { return calling.MayAct(*thing); };
      if (!std::ranges::all_of(found.things, may_act)) return AskWhich(found.things, found);
      return found;
    }
    if (wanted.pronoun) return AskFor("target", found);
  }
  return wanted.generic ? LightsOf(request, std::move(found)) : Named(request, wanted, std::move(found));
}

// The things with these ids, which is how answers to a question name them. Empty for any other words.
std::vector<const Thing*> Chosen(const Index& home, std::string_view ids) {
  std::vector<const Thing*> chosen;
  for (const std::string_view id : text::Words(ids)) {
    const Thing* const thing = home.Find(id);
    if (thing == nullptr) return {};
    chosen.push_back(thing);
  }
  return chosen;
}

Step<Found> Search(const Request& request) {
  const std::string_view target = request.Span("target");
  if (std::vector<const Thing*> chosen = Chosen(request.home, target); !chosen.empty()) {
    return Found{.things = std::move(chosen)};
  }
  if (request.query.capability == "scene.activate") return SceneOf(request, request.Span("mode"));

  std::optional<Place> place;
  const std::string_view area = request.Span("area");
  const bool is_unknown_here = request.room == nullptr && Contains(request.words().here, people::Normalize(area));
  if (!area.empty() && !is_unknown_here) place = PlaceOf(request, area);
  if (request.IsQuestion()) {
    if (std::optional<Step<Found>> asked = Asked(request, place)) return *std::move(asked);
  }
  return Devices(request, place);
}

// "Spots" may be one device, but they "sind an".
bool NamesSeveral(const Vocabulary& words, std::string_view label) {
  const std::string name = people::Normalize(label);
  return std::ranges::any_of(words.plurals, [&](const auto& entry) {
    const auto& [plural, singular] = entry;
    return plural != singular && name.ends_with(plural);
  });
}

core::DeviceValue ValueOf(const Request& request, Found found) {
  const std::vector<std::string> labels = Labels(found.things);
  const bool is_state = found.property.empty();
  if (is_state && found.label.empty() && found.things.size() == 1) {
    const Thing& only = *found.things.front();
    const bool is_light = only.lamp || only.entity->Domain() == "light";
    if (!found.generic || !is_light) found.label = labels.front();  // "Mach ihn aus" is told with the fan's name
  }
  const bool is_many = found.things.size() == 1 && !found.label.empty() && NamesSeveral(request.words(), found.label);
  core::DeviceValue value = {.params = ParamsOf(found), .certainty = found.certainty, .recent = found.recent};
  if (is_many) value.params.Set("label_plural", true);
  const bool asks_which = !request.Span("which").empty();
  if (is_state && (asks_which || (found.things.size() > 1 && found.things.size() <= kLabels))) {
    const Room* const room = found.things.front()->room;
    const bool is_one_room = std::ranges::all_of(found.things, [&](const Thing* thing) { return thing->room == room; });
    json::Object by_id;
    for (size_t i = 0; i < labels.size(); ++i) {
      const Entity& entity = *found.things[i]->entity;
      by_id.Set(entity.id, is_one_room ? labels[i] : entity.name);  // the whole name tells the room
    }
    value.params.Set("labels", std::move(by_id));
  }
  if (request.IsQuestion() && WantedBy(request.words(), request.Span("target")).all) value.params.Set("all", true);
  value.confirm = !request.IsQuestion() && found.things.size() > request.settings.ConfirmAbove();
  return value;
}

}  // namespace

Resolver::Resolver(const Settings& settings, const people::Directory& people, Home home)
    : settings_(settings), people_(people), home_(std::move(home)), aliases_(ByJoined(settings.aliases)) {}

core::DeviceValue Resolver::Resolve(const core::DeviceQuery& query) const {
  const std::shared_ptr<const Index> home = home_();
  if (home == nullptr) return Refuse("unavailable").error();
  const auto is_too_long = [](const auto& span) { return span.second.size() > kLongest; };
  if (std::ranges::any_of(query.spans, is_too_long)) return Refuse("not_found").error();

  const Request request = {.query = query,
                           .settings = settings_,
                           .people = people_,
                           .aliases = aliases_,
                           .home = *home,
                           .room = RoomOf(*home, query.room)};
  Step<Found> found = Search(request);
  if (found && query.capability == "light.set") found = WithLightChange(request, *std::move(found));
  if (!found) return std::move(found).error();
  const auto is_lock = [](const Thing* thing) { return thing->entity->Domain() == "lock"; };
  if (request.IsQuestion()) {
    // A lock is neither on nor open, and "closed" tells nothing of it.
    if (std::ranges::any_of(found->things, is_lock)) return Refuse("no_openings", *found).error();
    if (found->expect.empty()) found->expect = Expected(request);
  }
  return ValueOf(request, *std::move(found));
}

}  // namespace kesp::home

/*
 * Finds the things of the home that a phrase means, or the question to ask when several fit.
 * WantedBy reduces the phrase to a text and flags; Similar scores the things against a text, and
 * Choose takes the best unless the next one is too close. Named alternates between rooms and
 * things, from strict to lenient: a fully named room, a well scored thing, a loosely named room,
 * then the text without its word for light. LightsOf turns a scope into its lights.
 */
#include "home/named.h"

#include <algorithm>

#include "base/contains.h"
#include "base/text.h"
#include "home/guard.h"
#include "people/phonetic.h"

namespace kesp::home {
namespace {

constexpr double kMayBeNamed = 0.6;
// Added before the comparison with kMayBeNamed: a thing at 0.5 is dropped elsewhere but reaches
// 0.65 in the room of the request.
constexpr double kHere = 0.15;       // what speaks for a thing in the room from which it was asked
constexpr double kAlikeGap = 0.05;   // of several things that a plural means
constexpr size_t kShortestRoom = 3;  // in front of a generic word: "Badlicht"

constexpr std::string_view kSwitched[] = {"fan", "switch", "input_boolean"};
// Neither switched nor asked whether they are on.
constexpr std::string_view kNoDevices[] = {"sensor", "scene", "script"};

struct Scored {
  const Thing* thing;
  double score;
};

bool IsLight(const Thing& thing) { return thing.lamp || thing.entity->Domain() == "light"; }

// For "light.set" just the domain "light" passes, so a lamp on a switch is left out here, although
// IsLight accepts it.
bool Switches(const Request& request, const Thing& thing) {
  const std::string_view domain = thing.entity->Domain();
  return domain == "light" || (Contains(kSwitched, domain) && request.query.capability != "light.set");
}

// The alias as answers say it: "Spots" for "die Spots".
std::string Spoken(const Vocabulary& words, std::string_view alias) {
  std::vector<std::string_view> said = text::Words(alias);
  while (said.size() > 1 && Contains(words.fillers, people::Normalize(said.front()))) said.erase(said.begin());
  return text::Capitalized(text::Join(std::vector<std::string>(said.begin(), said.end()), " "));
}

// What the phrase names beside a light: "bad" for "badlicht", "bad licht" and "licht bad", which was "Licht im Bad".
std::vector<std::string> BesideLight(const Vocabulary& words, std::string_view text) {
  std::vector<std::string> rest;
  for (const std::string_view generic : words.generic) {
    // Also keeps the index in the next line in range. With "licht", "badlicht" has 8 letters and
    // just passes; two letters before the noun are too few for a room.
    if (text.size() < generic.size() + kShortestRoom) continue;
    if (text.starts_with(generic) && text[generic.size()] == ' ') rest.emplace_back(text.substr(generic.size() + 1));
    if (!text.ends_with(generic)) continue;
    const std::string_view front = text::Trim(text.substr(0, text.size() - generic.size()));
    rest.emplace_back(front);
    // "wohnungslicht" yields both "wohnungs" and "wohnung", as the letter may link the two nouns
    // or belong to the room.
    if (front.ends_with('n') || front.ends_with('s'))
      rest.emplace_back(front.substr(0, front.size() - 1));  // "Küchen-"
  }
  std::erase_if(rest, [&](const std::string& word) { return Contains(words.lamp_kinds, word); });
  return rest;
}

// The lights of the room that the phrase names so well; nothing when it names none.
std::optional<Step<Found>> LightsOfNamed(const Request& request, const Wanted& wanted, const Found& found,
                                         double enough) {
  std::vector<std::string> phrases = BesideLight(request.words(), wanted.text);
  // The whole phrase goes first, so a room that has the word for light in its own name wins over
  // the shortened forms.
  phrases.insert(phrases.begin(), wanted.text);
  for (const std::string& phrase : phrases) {
    const Place place = PlaceOf(request, phrase);
    Found lights = found;
    lights.generic = true;
    if (found.scope) {  // "das Küchenlicht in der Küche", "das Flurlicht oben"
      std::vector<const Room*> rooms = place ? place->rooms : place.error().rooms;
      // A known scope settles what would otherwise be asked: of several halls that fit, those
      // within the scope stay, and if more than one is left, the lights of all of them are taken.
      std::erase_if(rooms, [&](const Room* room) { return !found.scope->Has(room); });
      if (rooms.empty() || (place ? place->score : place.error().score) < enough) continue;
      lights.scope->rooms = std::move(rooms);
      lights.scope->everywhere = false;
      return LightsOf(request, lights);
    } else if (place && place->score >= enough) {
      lights.scope = *place;
      return LightsOf(request, lights);
    } else if (!place && !place.error().rooms.empty() && place.error().score >= std::max(enough, kWellNamed)) {
      // Several rooms fit and no scope decides between them. That leads to a question only when
      // they are well named; a vaguer match falls through to the next phrase.
      return AskWhere(place.error());
    }
  }
  return std::nullopt;
}

std::vector<Scored> Similar(const Request& request, const Calling& calling, const std::optional<Scope>& scope) {
  std::vector<Scored> similar;
  for (const Thing& thing : request.home.things()) {
    if (thing.names.empty() || (scope && !scope->Has(thing.room)) || !Fits(request, thing)) continue;
    if (thing.helper && !calling.MayAct(thing)) continue;  // "Mach die Heizung an" never means its child lock
    const bool here = !scope && request.room != nullptr && thing.room == request.room;
    const double score = calling.ScoreOf(thing) + (here ? kHere : 0);
    if (score >= kMayBeNamed) similar.push_back({&thing, score});
  }
  // Best first, as Close and Choose expect; the stable sort leaves equal scores in the order of
  // the home.
  std::ranges::stable_sort(similar, std::ranges::greater(), &Scored::score);
  return similar;
}

// The things that score as well as the best one but for the gap, in their order.
std::vector<const Thing*> Close(const std::vector<Scored>& similar, double gap) {
  std::vector<const Thing*> close;
  for (const Scored& each : similar) {
    if (each.score >= similar.front().score - gap) close.push_back(each.thing);
  }
  return close;
}

// Expects at least one entry, best first. A plural takes the near equals: beside a best score of
// 0.9, one of 0.87 joins and one of 0.8 does not. When these are all groups or things that MayAct
// rejects, it goes on as for a single thing.
Step<Found> Choose(const Calling& calling, const std::vector<Scored>& similar, Found found) {
  if (found.plural) {
    for (const Thing* const thing : Close(similar, kAlikeGap)) {
      if (!thing->entity->IsGroup() && calling.MayAct(*thing)) found.things.push_back(thing);
    }
    if (!found.things.empty()) return found;
  }
  const Scored& best = similar.front();
  const double gap = similar.size() > 1 ? best.score - similar[1].score : 1;
  const bool is_well_named = best.score >= kWellNamed;
  // A best thing that is not well named must lead by kWideGap instead of kClearGap. One that
  // MayAct rejects leads to a question even without a rival.
  if (gap < (is_well_named ? kClearGap : kWideGap) || !calling.MayAct(*best.thing)) {
    return AskWhich(Close(similar, kClearGap), found);
  }
  found.things = {best.thing};
  if (!is_well_named) found.certainty = core::certainty::kRelevant;
  return found;
}

}  // namespace

Wanted WantedBy(const Vocabulary& words, std::string_view phrase) {
  Wanted wanted;
  std::vector<std::string> kept;
  bool has_pronoun = false;
  for (const std::string& word : people::Tokens(phrase)) {
    if (Contains(words.all, word)) {
      wanted.plural = true;
      // A word that is also in `any` asks for several without asking for all; with more than one
      // such word the last decides.
      wanted.all = !Contains(words.any, word);
    } else if (Contains(words.pronouns, word)) {
      has_pronoun = true;
    } else if (!Contains(words.fillers, word)) {
      kept.push_back(word);
    }
  }
  // Decided before the loop rewrites endings. A lone generic word keeps its form there, yet still
  // sets `plural`.
  const bool is_generic = kept.size() == 1 && Contains(words.generic, kept.front());
  for (std::string& word : kept) {
    const auto is_plural = [&](const auto& entry) { return word.ends_with(entry.first); };
    const auto plural = std::ranges::find_if(words.plurals, is_plural);
    if (plural == words.plurals.end()) continue;
    wanted.plural = true;
    // An entry from "lampen" to "lampe" would turn "stehlampen" into "stehlampe".
    if (!is_generic) word = word.substr(0, word.size() - plural->first.size()) + plural->second;
  }
  wanted.text = text::Join(kept, " ");
  wanted.generic = kept.empty() || is_generic;
  wanted.pronoun = kept.empty() && has_pronoun;
  return wanted;
}

bool Fits(const Request& request, const Thing& thing) {
  if (request.IsQuestion()) return !Contains(kNoDevices, thing.entity->Domain());
  return request.query.capability == "light.set" ? IsLight(thing) : Switches(request, thing);
}

std::optional<Found> WithWholeName(const Request& request, const std::optional<Place>& place) {
  const Vocabulary& words = request.words();
  const auto is_elsewhere = [&](const Thing& thing) {
    return place && *place && thing.room != nullptr && !(*place)->Has(thing.room);
  };
  const std::optional<Scope> near = place && *place ? std::optional(**place) : std::nullopt;
  const std::string_view target = request.Span("target");
  const std::string_view where = request.Span(request.Span("where").empty() ? "area" : "where");
  // The first round takes target and place as one name, the second the target alone. Without a
  // place the first text is empty and is skipped.
  for (const std::string& said : {where.empty() ? "" : Format("{} {}", target, where), std::string(target)}) {
    const bool is_whole = !where.empty() && said.size() > target.size();
    const std::string phrase = words.WithoutFillers(people::Normalize(said));
    // The target alone must not decide when a place was said but not understood, or the place
    // would be silently dropped.
    if (phrase.empty() || Contains(words.generic, phrase) || (!is_whole && place && !*place)) continue;

    if (const std::string* const alias = request.AliasOf(phrase)) {
      const Thing* const thing = request.home.Find(request.IdOf(*alias));
      if (thing != nullptr && !is_elsewhere(*thing) && !Contains(kNoDevices, thing->entity->Domain())) {
        // Where the words for the place were part of the name, they give no scope.
        return Found{.things = {thing}, .label = Spoken(words, *alias), .scope = is_whole ? std::nullopt : near};
      }
    }
    const Calling calling(request, {phrase}, near);
    std::vector<const Thing*> called;
    for (const Thing& thing : request.home.things()) {
      if (thing.names.empty() || is_elsewhere(thing) || !Fits(request, thing)) continue;
      if (calling.ScoreOf(thing) < kFullName || !calling.IsNameOf(thing) || !calling.MayAct(thing)) continue;
      called.push_back(&thing);
    }
    // Two things called the same decide nothing here; without a single match in either round the
    // caller has to go on.
    if (called.size() == 1) return Found{.things = called, .scope = is_whole ? std::nullopt : near};
  }
  return std::nullopt;
}

Step<Found> LightsOf(const Request& request, Found found) {
  // Without a scope the room of the request steps in, and `device_room` notes that it was not
  // said.
  if (!found.scope && request.room != nullptr) {
    found.scope = ScopeOf(*request.room);
    found.device_room = true;
  }
  if (!found.scope) {
    const Thing* const light = found.plural ? nullptr : request.home.Find(request.settings.default_light);
    if (light == nullptr) return AskFor("area", found);
    found.things = {light};
    return found;
  }
  found.plural = found.plural || found.scope->everywhere;
  const Room* const room = found.scope->only();
  // The main light stands for its room when a command is about one light; a plural and a question
  // go to all lamps of the room.
  if (room != nullptr && !found.plural && !request.IsQuestion()) {
    if (const Thing* const main = request.home.Find(room->main_light)) {
      found.things = {main};
      return found;
    }
  }
  const auto add = [&](const Room& each) {
    for (const std::string& id : each.lamps) {
      const Thing* const lamp = request.home.Find(id);
      if (Switches(request, *lamp)) found.things.push_back(lamp);
    }
  };
  // Walks the home and not the scope, so the order is that of the home, and a room listed twice in
  // the scope adds its lamps once.
  for (const Room& each : request.home.rooms()) {
    if (found.scope->Has(&each)) add(each);
  }
  if (found.scope->everywhere) add(request.home.loose());
  if (found.things.empty()) return Refuse("no_lights", found);
  return found;
}

std::optional<Step<Found>> LightNamed(const Request& request, std::vector<std::string> names, Found found) {
  const Calling calling(request, std::move(names), found.scope);
  std::vector<Scored> similar = Similar(request, calling, found.scope);
  // Removed before the choice, so that a well named thing that is no light neither wins nor
  // narrows the gap.
  std::erase_if(similar, [](const Scored& each) { return !IsLight(*each.thing); });
  if (similar.empty() || similar.front().score < kNamed) return std::nullopt;
  return Choose(calling, similar, std::move(found));
}

Step<Found> Named(const Request& request, const Wanted& wanted, Found found) {
  if (std::optional<Step<Found>> lights = LightsOfNamed(request, wanted, found, kFullName)) return *std::move(lights);
  const Calling calling(request, {wanted.text}, found.scope);
  const std::vector<Scored> similar = Similar(request, calling, found.scope);
  if (!similar.empty() && similar.front().score >= kNamed) return Choose(calling, similar, std::move(found));
  if (std::optional<Step<Found>> lights = LightsOfNamed(request, wanted, found, kNamed)) return *std::move(lights);
  // "Nachttischlampe" for "Nachttisch links".
  std::vector<std::string> beside = BesideLight(request.words(), wanted.text);
  if (std::optional<Step<Found>> light = LightNamed(request, std::move(beside), found)) return *std::move(light);
  return Refuse("not_found", found);
}

}  // namespace kesp::home

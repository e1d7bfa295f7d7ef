/*
 * Turns a spoken phrase into the rooms it means, or into a question back. PlaceOf tries one
 * reading after another and returns at the first that holds: ids from an earlier question,
 * aliases, words for the whole home or for here, exact names, and last the scored match, which
 * Pick accepts or leaves unclear. AskWhere makes candidates of an unclear result, with ids in the
 * form that PlaceOf looks for first, so that an answer leads straight back to its room. Scopes
 * point to rooms of the index and must not outlive it.
 */
#include "home/places.h"

#include <algorithm>
#include <map>

#include "base/contains.h"
#include "base/text.h"
#include "people/phonetic.h"

namespace kesp::home {
namespace {

using people::Normalize;

// Marks the id of a chosen room: "flur" alone may as well be the word for any hall.
constexpr std::string_view kChosen = "area.";

// The words of the speaker's name, if it is said that the room is theirs.
std::vector<std::string> OwnerIn(const Request& request, std::string_view phrase) {
  const std::vector<std::string> said = people::Tokens(phrase);
  const auto is_possessive = [&](const std::string& word) { return Contains(request.words().possessives, word); };
  if (request.query.speaker.empty() || std::ranges::none_of(said, is_possessive)) return {};
  const people::Entity* const speaker = request.people.Get(request.query.speaker);
  // A speaker whom the directory does not know is taken by the text of the query itself.
  return people::Tokens(speaker == nullptr ? request.query.speaker : speaker->name);
}

Scope Guessed(const RoomMatch& match, bool guessed) {
  Scope scope = ScopeOf(*match.room);
  scope.guessed = guessed;
  scope.score = match.score;
  return scope;
}

// Takes the best match if it leads by enough, and a well named one needs less: 0.92 before 0.80 is
// taken, as 0.12 reaches kClearGap, but 0.85 before 0.73 is not, as that needs kWideGap. A single
// match counts as leading by 1, so it only has to reach kNamed.
Place Pick(const Request& request, const std::vector<RoomMatch>& matches) {
  if (matches.empty() || matches.front().score < kNamed) return std::unexpected(Unclear());
  const RoomMatch& best = matches.front();
  const double gap = matches.size() > 1 ? best.score - matches[1].score : 1;
  if (gap >= (best.score >= kWellNamed ? kClearGap : kWideGap)) return Guessed(best, best.score < kFullName);

  std::vector<RoomMatch> close;
  // The best is among these and may be alone: beside 0.85, a second of 0.73 is too far off. Then
  // the question back offers a single room, unless the place of the asking device settles it
  // below.
  std::ranges::copy_if(matches, std::back_inserter(close),
                       [&](const RoomMatch& match) { return match.score >= best.score - kClearGap; });
  if (request.room != nullptr) {
    const auto here = std::ranges::find(close, request.room, &RoomMatch::room);
    if (here != close.end()) return Guessed(*here, true);
    const auto is_near = [&](const RoomMatch& match) {
      // Without this check, rooms that have no floor would all count as being on the same one.
      return !request.room->floor.empty() && match.room->floor == request.room->floor;
    };
    if (std::ranges::count_if(close, is_near) == 1) return Guessed(*std::ranges::find_if(close, is_near), true);
  }
  Unclear unclear = {.score = best.score};
  for (const RoomMatch& match : close) unclear.rooms.push_back(match.room);
  return std::unexpected(std::move(unclear));
}

// All rooms that are on these floors. They are called like the floor itself if it is a single one.
Place FloorsOf(const Index& home, std::span<const std::string> floors, std::string_view phrase) {
  Scope scope = {.name = std::string(phrase), .rooms = home.OnFloor(floors)};
  if (scope.rooms.empty()) return std::unexpected(Unclear());
  const Room& first = *scope.rooms.front();
  const bool is_one = std::ranges::all_of(scope.rooms, [&](const Room* room) { return room->floor == first.floor; });
  // A floor whose id begins with "~" does not lend its name; the scope is then called by the
  // phrase.
  if (is_one && !first.floor.starts_with('~')) scope.name = first.floor_name;
  return scope;
}

}  // namespace

Place PlaceOf(const Request& request, std::string_view phrase) {
  const Index& home = request.home;
  if (phrase.starts_with(kChosen)) {
    Scope chosen;
    // Several ids may stand here, as in "area.bad area.flur". Unknown ones are passed over, and if
    // none is left the phrase is read like any other.
    for (const std::string_view id : text::Words(phrase)) {
      const Room* const room = id.starts_with(kChosen) ? home.FindRoom(id.substr(kChosen.size())) : nullptr;
      if (room != nullptr) chosen.rooms.push_back(room);
    }
    if (chosen.rooms.size() == 1) return Guessed({chosen.rooms.front(), 1}, true);
    if (!chosen.rooms.empty()) return chosen;
  }
  const std::string normal = Normalize(phrase);
  for (const std::string& said : {request.words().WithoutFillers(normal), home.words().Bare(normal)}) {
    const std::string* const alias = request.AliasOf(said);
    if (alias == nullptr) continue;
    // An alias may also belong to a device. Its id gives no scope then, and the search goes on.
    if (const std::optional<Scope> scope = ScopeWithId(home, request.IdOf(*alias))) return *scope;
  }
  if (home.words().IsEverywhere(normal)) return Scope{.name = std::string(phrase), .everywhere = true};
  if (request.room != nullptr && Contains(request.words().here, normal)) return ScopeOf(*request.room);
  if (home.words().Bare(normal).empty()) return std::unexpected(Unclear());

  std::vector<RoomMatch> matches;
  // All of these score 1, so two rooms that share an alias have no gap between them, and Pick
  // decides by the asking device's room or floor, or asks.
  for (const Room* const room : home.WithAlias(phrase)) matches.push_back({room, 1});
  if (!matches.empty()) return Pick(request, matches);

  // "Flur" is that room, although the "Diele" is a hall as well.
  const auto is_it = [bare = home.words().Bare(normal)](const Room& room) { return Normalize(room.name) == bare; };
  const auto called = std::ranges::find_if(home.rooms(), is_it);
  // Two rooms of the same name must not be settled by which comes first, so they go on to the
  // scored match.
  if (std::ranges::count_if(home.rooms(), is_it) == 1) return ScopeOf(*called);

  const std::vector<std::string> owner = OwnerIn(request, phrase);
  matches = home.Match(phrase, {}, owner);
  // A full name wins by any lead, however small, where Pick would demand a gap.
  const bool is_clear = !matches.empty() && matches.front().score >= kFullName &&
                        (matches.size() == 1 || matches.front().score > matches[1].score);
  if (is_clear) return Guessed(matches.front(), false);

  // TakeFloors cuts the floor's words out of this copy. If nothing remains, the floor itself was
  // meant; otherwise the remainder is matched again, on those floors only.
  std::string rest(phrase);
  const std::vector<std::string> floors = home.TakeFloors(rest);
  if (!floors.empty() && rest.empty()) return FloorsOf(home, floors, phrase);
  if (!floors.empty()) matches = home.Match(rest, floors, owner);
  return Pick(request, matches);
}

End AskWhere(const Unclear& unclear) {
  if (unclear.rooms.empty()) return Refuse("area_not_found");
  std::map<std::string, int> counts;
  for (const Room* const room : unclear.rooms) ++counts[Normalize(room->name)];
  core::DeviceValue value = {.certainty = core::certainty::kAmbiguous, .candidate_slot = "area"};
  for (const Room* const room : unclear.rooms) {
    if (value.candidates.size() == kChoices) break;
    // Two rooms called "Bad" are offered with their floors, as "Bad (Keller)". The count covers
    // all unclear rooms, also those beyond the kChoices that are offered.
    const bool tells_floor = counts[Normalize(room->name)] > 1 && !room->floor_name.empty();
    value.candidates.push_back(
        {tells_floor ? Format("{} ({})", room->name, room->floor_name) : room->name, std::string(kChosen) + room->id});
  }
  return End(std::move(value));
}

std::optional<Scope> ScopeWithId(const Index& home, std::string_view id) {
  if (const Room* const room = home.FindRoom(id)) return ScopeOf(*room);
  const std::vector<Floor>& floors = home.snapshot().floors;
  const auto floor = std::ranges::find(floors, id, &Floor::id);
  if (floor == floors.end()) return std::nullopt;
  // A floor without rooms still gives a scope, with an empty list, unlike FloorsOf, which reports
  // it as unclear.
  Scope scope = {.name = floor->name};
  for (const Room& room : home.rooms()) {
    if (room.floor == id) scope.rooms.push_back(&room);
  }
  return scope;
}

}  // namespace kesp::home

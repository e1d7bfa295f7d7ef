/*
 * Carries what a request has found so far into the values that go back to the caller. Each kind of
 * ending, whether a refusal, a missing slot or a choice between things, is built on ParamsOf, so
 * answers have the same parameters whichever step stopped the search. Labels keeps things apart by
 * name, both in questions back and in final answers.
 */
#include "home/request.h"

#include <algorithm>

#include "base/contains.h"
#include "base/text.h"
#include "people/phonetic.h"

namespace kesp::home {

std::string_view Request::Span(std::string_view name) const {
  const auto span = query.spans.find(std::string(name));
  return span == query.spans.end() ? std::string_view() : text::Trim(span->second);
}

const std::string* Request::AliasOf(std::string_view phrase) const {
  // The map's keys went through the same Joined, so both sides must keep using it or no alias is
  // found.
  const auto alias = aliases.find(people::Joined(phrase));
  return alias == aliases.end() ? nullptr : &alias->second;
}

// A thing without a room is only in a scope that is everywhere.
bool Scope::Has(const Room* room) const { return everywhere || (room != nullptr && Contains(rooms, room)); }

Scope ScopeOf(const Room& room) { return {.name = room.name, .rooms = {&room}}; }

core::Params ParamsOf(const Found& found) {
  json::Array ids;
  for (const Thing* const thing : found.things) ids.emplace_back(thing->entity->id);
  // The check for emptiness matters, as all_of is true for an empty list and would report lights
  // where nothing was found.
  const bool lights = !found.things.empty() && std::ranges::all_of(found.things, [](const Thing* thing) {
    return thing->lamp || thing->entity->Domain() == "light";
  });
  const Scope scope = found.scope.value_or(Scope());
  // Null for several rooms, for none and for everywhere; "room_name" is then empty.
  const Room* const room = scope.only();
  core::Params params = {
      {"entities", std::move(ids)},
      {"count", found.things.size()},
      {"label", found.label},
      {"generic", found.generic},
      {"plural", found.plural},
      {"lights", lights},
      {"scope", found.device_room ? "" : scope.name},
      {"room_name", room == nullptr ? "" : room->Display()},
      {"say_room", scope.guessed},
      {"everywhere", scope.everywhere},
      {"device_room", found.device_room},
  };
  // These are left out when empty, so a reader must expect them to be absent.
  if (!found.data.empty()) params.Set("data", found.data);
  if (!found.property.empty()) params.Set("property", found.property);
  if (!found.expect.empty()) params.Set("expect", found.expect);
  if (!found.openings.empty()) params.Set("openings", found.openings);
  return params;
}

End Refuse(std::string_view error, const Found& found) {
  // The things are dropped on purpose: a refusal keeps label, scope and property, but lists no
  // entities.
  return End(
      {.params = ParamsOf({.things = {}, .label = found.label, .scope = found.scope, .property = found.property}),
       .certainty = core::certainty::kNotUnderstood,
       .error = std::string(error)});
}

End AskFor(std::string_view slot, const Found& found) {
  return End({.params = ParamsOf(found), .certainty = core::certainty::kSure, .missing = {std::string(slot)}});
}

End AskWhich(std::span<const Thing* const> things, const Found& found) {
  // Cut before the labels are made, so only the things offered are compared for equal names.
  things = things.first(std::min(things.size(), kChoices));
  std::vector<std::string> labels = Labels(things);
  if (things.size() == 1) labels = {things.front()->entity->name};  // "Meinst du Garage Tor?"
  core::DeviceValue value = {.params = ParamsOf({.things = {}, .label = found.label, .scope = found.scope}),
                             .certainty = core::certainty::kAmbiguous,
                             .candidate_slot = "target"};
  // The id goes with each label, and a later request that has it as its target is resolved by id,
  // without a search by name.
  for (size_t i = 0; i < things.size(); ++i) value.candidates.push_back({labels[i], things[i]->entity->id});
  return End(std::move(value));
}

// Two things labelled "Lampe" both get their whole entity names, while a "Spot" beside them keeps
// its short label. Labels that differ only in spelling that Normalize evens out count as equal.
std::vector<std::string> Labels(std::span<const Thing* const> things) {
  std::map<std::string, int> counts;
  for (const Thing* const thing : things) ++counts[people::Normalize(thing->label)];
  std::vector<std::string> labels;
  for (const Thing* const thing : things) {
    labels.push_back(counts[people::Normalize(thing->label)] > 1 ? thing->entity->name : thing->label);
  }
  return labels;
}

}  // namespace kesp::home

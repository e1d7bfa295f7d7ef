/*
 * Answers who is meant by a name, an id or a pronoun, from a directory that it only refers to and
 * that must outlive it. Resolve first lets the directory search, then may overrule the result in
 * two cases: the text is somebody's id, or it is a pronoun and somebody was mentioned recently.
 * Whoever is chosen is described by class and channels, and a result that is not sure also lists
 * the others who may be meant. Each such choice carries a text that can be resolved again.
 */
#include "wire/people.h"

#include "messaging/names.h"

namespace kesp::wire {
namespace {

using people::Entity;
using people::Resolution;

// What somebody is to the speaker.
std::string ClassOf(const Entity& person, std::string_view speaker) {
  namespace role = people::role;
  // The first match wins, so the order ranks the roles: somebody who is both team and customer is
  // "team".
  if (person.id == speaker || person.HasRole(role::kSelf)) return "self";
  if (person.HasRole(role::kTeam)) return "team";
  if (person.HasRole(role::kCustomer) || person.HasRole(role::kSupplier)) return "customer";
  return person.HasRole(role::kFamily) || person.HasRole(role::kFriend) ? "private_trusted" : "private";
}

// Whoever has `text` as an id; `found` is whom it means as a name. Many ids are names, too: a typed "anna" must not
// pick one of several people who are called so. Null for nobody.
const Entity* ById(const people::Directory& directory, std::string_view text, const Resolution& found) {
  const Entity* entity = directory.Get(text);
  if (entity == nullptr || entity->kind == people::kind::kList) return nullptr;
  // Relies on the order of the stages: those up to kLearnedAlias count as a match by name.
  const bool is_name = found.stage <= people::Stage::kLearnedAlias;
  // For "anna" the search finds two people and settles on none, so the id is refused. "p17" is
  // nobody's name, so the id counts.
  return is_name && found.entity != entity ? nullptr : entity;
}

}  // namespace

std::string People::NameOf(std::string_view id) const {
  const people::Entity* const entity = directory_.Get(id);
  return entity != nullptr ? entity->name : "";
}

// Aliases follow directly after the name of their person.
std::vector<std::string> People::Names() const {
  std::vector<std::string> names;
  for (const Entity* person : directory_.Entities(people::kind::kPerson)) {
    names.push_back(person->name);
    names.insert(names.end(), person->aliases.begin(), person->aliases.end());
  }
  return names;
}

core::PersonValue People::Resolve(std::string_view name, core::PersonPurpose purpose, std::string_view speaker,
                                  std::span<const std::string> recent) const {
  const auto find = [&](std::string_view text) {
    return directory_.Resolve(text, people::kind::kPerson, {.speaker = speaker, .recent = recent, .purpose = purpose});
  };
  // This result also decides below whether an id or a pronoun may overrule it.
  const Resolution found = find(name);
  core::PersonValue person = {.person_class = "unknown",
                              .certainty = found.certainty,
                              .stage = std::string(people::ToText(found.stage)),
                              .reason = found.reason};
  const Entity* chosen = found.entity;
  if (const Entity* known = ById(directory_, name, found)) {
    chosen = known;
    person.certainty = core::certainty::kSure;
    person.stage = people::ToText(people::Stage::kExact);
    person.reason.clear();
  } else if (const Entity* last = recent.empty() ? nullptr : directory_.Get(recent.front());
             last != nullptr && found.stage == people::Stage::kPronoun) {
    // Only the first of the recent ids is tried. If the directory no longer knows it, the result
    // of the search stands.
    chosen = last;
    person.certainty = core::certainty::kMinor;
    person.stage = "pronoun_log";
  }

  if (chosen != nullptr) {
    person.id = chosen->id;
    person.name = chosen->name;
    person.person_class = ClassOf(*chosen, speaker);
    // Channels are kept in their canonical spelling, so that they can be compared with a channel
    // named in a request.
    for (const people::Channel& channel : chosen->channels) person.channels.push_back(messaging::Canon(channel.kind));
  }
  // A sure result has no candidates, so nobody is asked to choose.
  if (person.certainty == core::certainty::kSure) return person;
  for (const people::Candidate& other : found.candidates) {
    if (other.entity == chosen) continue;
    const std::string& id = other.entity->id;
    // An id is offered only if typing it leads back to the same person. For Anna Berg the id
    // "anna" does not, so her full name is offered; "anna_2" can stand for Anna Vogel.
    const bool is_clear = ById(directory_, id, find(id)) == other.entity;
    person.candidates.push_back({.label = other.entity->name, .value = is_clear ? id : other.entity->name});
  }
  return person;
}

}  // namespace kesp::wire

// Which entities are the doors, windows and gates of a home.
#include <algorithm>

#include "base/text.h"
#include "home/index.h"
#include "people/phonetic.h"

namespace kesp::home {
namespace {

constexpr struct {
  std::string_view device_class;
  std::string_view kind;
} kKinds[] = {
    {"window", "window"}, {"door", "door"}, {"garage_door", "gate"},
    {"garage", "gate"},   {"gate", "gate"}, {"opening", "opening"},
};

// What the name says it is; no kind for nothing.
Opening OpeningNamed(std::string_view label, const Vocabulary& vocabulary) {
  for (const std::string_view word : text::Words(label)) {
    const auto* const noun = vocabulary.OpeningNounOf(word);
    if (noun == nullptr) continue;
    const bool compound = !vocabulary.opening_nouns.contains(people::Normalize(word));
    return {noun->second, compound ? std::string(text::Bare(word)) : ""};
  }
  return {};
}

std::optional<Opening> OpeningOf(const Thing& thing, const Vocabulary& vocabulary) {
  const Entity& entity = *thing.entity;
  const bool cover = entity.Domain() == "cover";
  if (!cover && entity.Domain() != "binary_sensor") return std::nullopt;
  if (entity.hidden || !entity.category.empty()) return std::nullopt;

  Opening opening = OpeningNamed(thing.label, vocabulary);
  const std::string_view device_class = entity.DeviceClass();
  const auto* const known = std::ranges::find(kKinds, device_class, [](const auto& row) { return row.device_class; });
  if (known == std::end(kKinds)) {
    // What is surely a door is one, though its id begins like those of a voice satellite beside it.
    const bool may_be = !cover && !entity.satellite && device_class.empty() && !opening.kind.empty();
    return may_be ? std::optional(std::move(opening)) : std::nullopt;
  }
  if (cover && known->kind == "opening") return std::nullopt;
  if (opening.kind.empty()) opening.kind = known->kind;
  return opening;
}

}  // namespace

void Index::AddOpenings() {
  for (Thing& thing : things_) thing.opening = OpeningOf(thing, words_.vocabulary());

  // A group would count once more what its members tell, unless it alone tells of a hidden one: better count an open
  // window twice than call the house closed.
  std::vector<Thing*> groups;
  for (Thing& thing : things_) {
    if (!thing.opening) continue;
    const auto is_opening = [](const Thing* member) { return member->opening.has_value(); };
    const auto is_hidden = [this](const std::string& id) {
      const Thing* const member = Find(id);
      return member != nullptr && member->entity->hidden;
    };
    if (std::ranges::any_of(VisibleMembers(thing), is_opening) &&
        std::ranges::none_of(thing.entity->Members(), is_hidden)) {
      groups.push_back(&thing);
    }
  }
  for (Thing* const group : groups) group->opening.reset();

  for (const Thing& thing : things_) {
    if (!thing.opening) continue;
    Room& room = thing.room == nullptr ? loose_ : rooms_[static_cast<size_t>(thing.room - rooms_.data())];
    room.openings.push_back(thing.entity->id);
  }
}

}  // namespace kesp::home

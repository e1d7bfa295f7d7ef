/*
 * Decides whether an order may act on a thing, given the phrases by which somebody called it. Each
 * phrase becomes a `Name` that is scored against the names of the thing. `MayAct` lets questions
 * and unguarded things pass; for the others a phrase has to match the entity's name or an alias in
 * full, or the label if the thing is near. What is guarded follows from the domain, from words in
 * the name and id, and from the members of a scene or group.
 */
#include "home/guard.h"

#include <algorithm>

#include "base/contains.h"
#include "people/phonetic.h"

namespace kesp::home {
namespace {

// In normalized form. The words for doors and gates are those of the vocabulary.
constexpr std::string_view kOpens[] = {
    "schloss",     "summer",   "oeffner", "oeffnen", "offen",  "alarm", "riegel", "entriegel", "entsperr", "aufsperr",
    "aufschliess", "unscharf", "lock",    "buzzer",  "opener", "open",  "unlock", "latch",     "disarm"};

constexpr std::string_view kMayOpen[] = {"switch", "input_boolean", "scene"};  // domains
constexpr std::string_view kLocked[] = {"alarm_control_panel", "lock"};        // likewise

bool BeginsOrEnds(std::string_view word, std::string_view part) {
  return word.starts_with(part) || word.ends_with(part);
}

}  // namespace

Calling::Calling(const Request& request, std::vector<std::string> said, std::optional<Scope> near)
    : request_(request), said_(std::move(said)), near_(std::move(near)) {
  // Reads `said_`, as the parameter has been moved from by now.
  for (const std::string& phrase : said_) names_.emplace_back(phrase, request.home.words());
}

double Calling::ScoreOf(const Thing& thing) const {
  double best = 0;
  for (const Name& name : names_) best = std::max(best, Score(name, thing.names));
  return best;
}

bool Calling::MayAct(const Thing& thing) const {
  // A guarded switch labelled "Door" in the hall obeys "Door" when the request comes from the hall
  // or names the hall in full. Otherwise it takes the entity's name or an alias.
  return request_.IsQuestion() || !IsGuarded(thing) || IsLongNameOf(thing) || (IsNear(thing) && Is(thing.label));
}

bool Calling::Is(std::string_view text) const {
  const Name name(text, request_.home.words());
  return std::ranges::any_of(names_, [&](const Name& said) { return Score(said, name) >= kFullName; });
}

bool Calling::IsLongNameOf(const Thing& thing) const {
  return Is(thing.entity->name) || std::ranges::any_of(request_.settings.aliases, [&](const auto& alias) {
           return alias.second == thing.entity->id && Is(alias.first);
         });
}

bool Calling::IsNear(const Thing& thing) const {
  // Without this, a thing without a room would count as near to a request without one, as two null
  // pointers are equal.
  if (thing.room == nullptr) return false;
  return thing.room == request_.room || (near_ && near_->only() == thing.room && near_->score >= kFullName);
}

bool Calling::IsGuarded(const Thing& thing) const {
  if (thing.entity->Domain() == "script" || MayOpen(thing)) return true;
  const auto has_helper_word = [&](const std::string& phrase) {
    // The spaces at both ends let only whole words match: " heat " is not found in " the heater ".
    const std::string words = " " + people::Normalize(phrase) + " ";
    return std::ranges::any_of(request_.words().helper_words,
                               [&](const std::string& word) { return words.contains(" " + word + " "); });
  };
  return thing.helper && std::ranges::none_of(said_, has_helper_word);
}

bool Calling::MayOpen(const Thing& thing) const {
  if (thing.lamp || !Contains(kMayOpen, thing.entity->Domain())) return false;
  // A scene names what it sets, and a group its switches.
  return IsNamedLikeOpener(thing) || std::ranges::any_of(thing.entity->Members(), [&](const std::string& id) {
           // Judged by the id alone and before the lookup, so that a lock counts even if the home
           // does not list it.
           if (Contains(kLocked, DomainOf(id))) return true;
           const Thing* const member = request_.home.Find(id);
           if (member == nullptr || member->lamp) return false;
           const std::string_view domain = member->entity->Domain();
           // A member that is a switch or scene is judged by its own name and id; its members in
           // turn are not followed.
           return domain == "cover" ? member->opening && member->opening->kind != "window"
                                    : Contains(kMayOpen, domain) && IsNamedLikeOpener(*member);
         });
}

bool Calling::IsNamedLikeOpener(const Thing& thing) const {
  const Vocabulary& words = request_.words();
  return std::ranges::any_of(people::Tokens(thing.entity->name + " " + thing.entity->id), [&](const std::string& word) {
    const auto* const noun = words.OpeningNounOf(word);  // knows that a ventilator ends like a gate by chance
    const auto begins = [&](const auto& opening) {
      return opening.second != "window" && word.starts_with(opening.first);
    };
    // The parts in `kOpens` count at either end of a word: "unlock" ends with "lock", whereas
    // "blocker" has it in the middle and does not match.
    return (noun != nullptr && noun->second != "window") || std::ranges::any_of(words.opening_nouns, begins) ||
           std::ranges::any_of(kOpens, [&](std::string_view part) { return BeginsOrEnds(word, part); });
  });
}

}  // namespace kesp::home

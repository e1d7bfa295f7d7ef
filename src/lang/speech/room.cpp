// The places of a home as they are spoken of.
#include <algorithm>
#include <span>
#include <string_view>

#include "base/contains.h"
#include "lang/speech/grammar.h"

namespace kesp::lang::speech {
namespace {

// By the ends of their words.
constexpr std::string_view kFeminineRooms[] = {
    "küche", "garage",  "werkstatt", "diele",      "stube",  "toilette", "terrasse", "halle",    "kammer",   "treppe",
    "sauna", "veranda", "galerie",   "bibliothek", "loggia", "etage",    "wohnung",  "ankleide", "einfahrt",
};

// One is on them, not in them.
constexpr std::string_view kGermanSurfaces[] = {"balkon", "dachboden", "terrasse", "treppe", "veranda"};
// Compared with the last word of a name only, by its end: "floor" covers "the ground floor", and
// "deck" covers "sundeck" too.
constexpr std::string_view kEnglishSurfaces[] = {"balcony", "deck", "floor", "patio", "porch", "stairs", "terrace"};

// Without their endings.
constexpr std::string_view kRoomAdjectives[] = {"klein", "groß",   "gross",  "neu",  "alt",   "ober",
                                                "unter", "hinter", "vorder", "erst", "zweit", "dritt"};

// Need no preposition.
constexpr std::string_view kPlaces[] = {"draußen", "drinnen",    "oben",   "unten",    "überall",
                                        "outside", "downstairs", "inside", "upstairs", "everywhere"};

// Looked for only in phrases of several words, which then keep the preposition they came with.
constexpr std::string_view kPrepositions[] = {"am", "auf", "im", "in", "on", "unterm"};
// Dropped from the front of a name, since the phrase gets an article of its own: "unserem Keller"
// is "im Keller".
constexpr std::string_view kDeterminers[] = {"das", "dem", "den",    "der", "die",     "meinem",
                                             "my",  "our", "meiner", "the", "unserem", "unserer"};

// Without a blank, find() gives npos and the whole text is the first word. The result points into
// `text`, which has to outlive it.
std::string_view FirstWord(std::string_view text) { return text.substr(0, text.find(' ')); }

// Any word may match, not just the last, so "Küche EG" is feminine. The endings have to be in
// lower case, as the name is lowered before it is compared.
bool HasEnding(std::string_view name, std::span<const std::string_view> endings) {
  const std::string lower = text::Lower(name);
  return std::ranges::any_of(text::Words(lower), [&](std::string_view word) {
    return std::ranges::any_of(endings, [&](std::string_view ending) { return word.ends_with(ending); });
  });
}

// "Omas Zimmer", "Anna's office": a capital letter, and the mark of an owner.
bool IsOwner(std::string_view word) {
  // A capital anywhere in the word makes it differ from its lower case. Places are excepted, or
  // "Upstairs" would count as somebody's name.
  const std::string lower = text::Lower(word);
  return lower != word && !Contains(kPlaces, lower);
}

// "kleines" is "kleinen"; empty for what is no adjective of rooms.
std::string Declined(std::string_view word) {
  // No word can have two of these endings, as their last letters differ, so their order is free.
  // "obere" loses its "e" and leaves "ober", which is on the list; "zimmer" leaves "zimm", which
  // is not.
  const std::string lower = text::Lower(word);
  for (const std::string_view ending : {"en", "es", "er", "e"}) {
    if (!lower.ends_with(ending)) continue;
    const std::string stem = lower.substr(0, lower.size() - ending.size());
    return Contains(kRoomAdjectives, stem) ? stem + "en" : "";
  }
  return "";
}

// Surface and gender are looked up apart from each other, because a word can be on both lists:
// "Terrasse" takes "auf der", "Balkon" "auf dem", "Küche" "in der". What is on neither takes "im".
std::string InGermanRoom(const std::string& name) {
  const bool is_surface = HasEnding(name, kGermanSurfaces);
  const bool is_feminine = HasEnding(name, kFeminineRooms);
  const std::string in = is_surface ? (is_feminine ? "auf der " : "auf dem ") : is_feminine ? "in der " : "im ";
  const std::string_view first = FirstWord(name);
  // A word on its own has nobody as its owner, so "Flurs" stays "im Flurs" in spite of its s.
  if (first.size() == name.size()) return in + name;
  // Has to come before the owner: "Kleines" has a capital and ends in s, and "Kleines Bad" would
  // lose its article.
  if (const std::string adjective = Declined(first); !adjective.empty()) {
    return in + adjective + name.substr(first.size());
  }
  // An owner takes the place of the article, which leaves the bare preposition: "auf Annas
  // Balkon", "in Omas Zimmer".
  const bool is_owned = (first.ends_with('s') || first.ends_with('\'')) && IsOwner(first);
  return (!is_owned ? in : is_surface ? "auf " : "in ") + name;
}

std::string InEnglishRoom(const std::string& name) {
  const std::string_view first = FirstWord(name);
  const bool is_alone = first.size() == name.size();
  // Words in "es" are left out, so that the German adjective in "Kleines Bad" is not taken for an
  // owner.
  const bool is_owned =
      !is_alone && IsOwner(first) && (first.ends_with("'s") || (first.ends_with('s') && !first.ends_with("es")));
  // Without a blank, rfind() gives npos, and npos + 1 wraps around to 0: the whole name is its
  // last word.
  const bool is_surface = HasEnding(name.substr(name.rfind(' ') + 1), kEnglishSurfaces);
  return (is_surface ? "on " : "in ") + (is_owned ? name : "the " + name);
}

// A phrase that names a place with its preposition: "Im Bad" is "im Bad".
std::string Place(const std::string& phrase) {
  const std::string_view first = FirstWord(phrase);
  return ToldBack(text::Lower(first) + phrase.substr(first.size()));
}

}  // namespace

// The order matters: the determiner goes first, so that what follows it is judged as if it stood
// alone, and only a name without a preposition of its own reaches the rules of the language. A
// blank room gives an empty text.
std::string Grammar::InRoom(std::string_view room) const {
  std::string name = text::OneLine(room);
  std::string first = text::Lower(FirstWord(name));
  // A determiner with nothing behind it is kept, as it is then the whole name.
  if (first.size() < name.size() && Contains(kDeterminers, first)) {
    name.erase(0, first.size() + 1);
    first = text::Lower(FirstWord(name));
  }
  if (name.empty()) return "";
  // Places count only when they stand alone: "Oben" is complete, but "Upstairs bathroom" still
  // needs "in the". The explicit span gives both arrays, which differ in length, one type.
  const bool is_alone = name.find(' ') == std::string::npos;
  if (Contains(is_alone ? std::span<const std::string_view>(kPlaces) : kPrepositions, first)) return Place(name);
  return german() ? InGermanRoom(name) : InEnglishRoom(name);
}

std::string PlaceSaid(const core::Action& action) { return Place(action.params.Text("spoken_where")); }

}  // namespace kesp::lang::speech

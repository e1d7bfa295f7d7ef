/*
 * Recognises questions about whether doors, windows and the like are open, and finds the openings
 * they mean. AsOpeningQuestion splits the target into a kind, the words before it and flags, adds
 * what the state says, and returns nothing when the request does not read as such a question.
 * OpeningsOf takes that result and lets Meant narrow the openings by front door, name or room.
 * Meant may also write the scope it derives into the Found that OpeningsOf returns.
 */
#include "home/opening_question.h"

#include <algorithm>
#include <map>

#include "base/contains.h"
#include "base/text.h"
#include "people/phonetic.h"

namespace kesp::home {
namespace {

using people::Joined;
using people::Normalize;

// Words that pick nothing. Those that begin with kAny ask for any at all.
constexpr std::string_view kSkipped[] = {"ein", "eine", "eins", "einer", "eines", "noch", "und",  "oder",
                                         "and", "or",   "a",    "any",   "one",   "some", "still"};
constexpr std::string_view kAny = "irgend";
constexpr size_t kPart = 3;         // a shorter part of a compound is one by chance
constexpr double kAlikeGap = 0.05;  // of several openings that a name means

bool SaysOneOf(const std::vector<std::string>& said, const std::vector<std::string>& words) {
  return std::ranges::any_of(said, [&](const std::string& word) { return Contains(words, word); });
}

bool NamesFrontDoor(const Vocabulary& words, std::string_view phrase) {
  // Compared without blanks, so that "front door" is also found in "frontdoor".
  const std::string joined = Joined(phrase);
  return std::ranges::any_of(words.front_door, [&](const std::string& door) { return joined.contains(Joined(door)); });
}

// What stands before the noun in a compound: "garagen" of "garagentor". Empty for a plain noun.
std::string FrontOf(const Vocabulary& words, const std::string& compound) {
  size_t size = 0;
  for (const auto& [noun, kind] : words.opening_nouns) {
    // The longest noun wins, which leaves the shortest front. "garagentor" with the noun "tor" has
    // 10 letters, at least 3 + 3, and leaves "garagen"; a plain "tor" is too short and gives "".
    if (noun.size() >= kPart && compound.size() >= noun.size() + kPart && compound.ends_with(noun)) {
      size = std::max(size, noun.size());
    }
  }
  return size == 0 ? "" : compound.substr(0, compound.size() - size);
}

// "tueren" and "doors" are many.
bool IsPlural(const Vocabulary& words, std::string_view noun) {
  return (noun.ends_with('n') || noun.ends_with('s')) &&
         words.opening_nouns.contains(std::string(noun.substr(0, noun.size() - 1)));
}

json::Array Described(const Index& home, const std::vector<const Thing*>& openings) {
  // Counts all rooms, not just those with an opening: two rooms called "Bad" make `same_name` true
  // for an opening in either.
  std::map<std::string, int> cores;
  for (const Room& room : home.rooms()) ++cores[Normalize(room.core)];
  json::Array described;
  for (const Thing* const thing : openings) {
    const Room* const room = thing->room;
    described.push_back(json::Object{{"entity", thing->entity->id},
                                     {"kind", thing->opening->kind},
                                     {"noun", thing->opening->noun},
                                     {"room", room == nullptr ? "" : room->core},
                                     {"floor", room == nullptr ? "" : room->floor_name},
                                     {"same_name", room != nullptr && cores[Normalize(room->core)] > 1}});
  }
  return described;
}

std::vector<const Thing*> OpeningsIn(const Index& home, const std::optional<Scope>& scope) {
  std::vector<const Thing*> openings;
  for (const Thing& thing : home.things()) {
    if (thing.opening && (!scope || scope->Has(thing.room))) openings.push_back(&thing);
  }
  return openings;
}

// Those among them that are called so, and fit best.
std::vector<const Thing*> Called(const Index& home, const std::vector<const Thing*>& openings, const std::string& text,
                                 double enough) {
  const Name said(text, home.words());
  std::vector<std::pair<double, const Thing*>> scored;
  // Starts at `enough`, so that nothing is returned when no score reaches it. With a best of 0.9
  // the line is drawn at 0.85, or at `enough` if that is higher.
  double best = enough;
  for (const Thing* const thing : openings) {
    const double score = std::max(Score(said, thing->names), Score(said, Name(thing->opening->noun, home.words())));
    scored.emplace_back(score, thing);
    best = std::max(best, score);
  }
  std::vector<const Thing*> called;
  for (const auto& [score, thing] : scored) {
    if (score >= std::max(enough, best - kAlikeGap)) called.push_back(thing);
  }
  return called;
}

// The rooms of which the words before the noun speak: "Küchenfenster", "cellar door".
std::optional<Scope> RoomsBefore(const Request& request, const std::string& front) {
  // Words that fit several rooms give all of them instead of a question. A place that means
  // everywhere is no limit and yields nothing.
  const Place place = PlaceOf(request, front);
  if (place) return place->everywhere ? std::nullopt : std::optional(*place);
  if (place.error().rooms.empty()) return std::nullopt;
  return Scope{.name = front, .rooms = place.error().rooms};
}

bool IsFrontDoor(const Vocabulary& words, const Thing& opening) {
  return opening.opening->kind == "door" &&
         (NamesFrontDoor(words, opening.opening->noun) || NamesFrontDoor(words, opening.entity->name));
}

// Adds the scope to what was found where the question or the room from which it was asked gives one.
std::vector<const Thing*> Meant(const Request& request, const OpeningQuestion& question, Found& found) {
  std::vector<const Thing*> openings = OpeningsIn(request.home, found.scope);
  // Returns before the room of the request is considered, so without a scope the front door is
  // found from whichever room the question comes.
  if (question.front_door) {
    std::erase_if(openings, [&](const Thing* thing) { return !IsFrontDoor(request.words(), *thing); });
    return openings;
  }
  bool is_named = false;
  if (!question.front.empty()) {
    // One that is called just so is meant wherever it is: the cellar door may be in the hall.
    std::vector<const Thing*> called;
    if (!question.plural) called = Called(request.home, openings, question.text, kFullName);
    if (!called.empty()) return called;
    const std::optional<Scope> rooms = RoomsBefore(request, question.front);
    // Words that are no room are taken for a name: in a compound, and otherwise when there is no
    // scope.
    is_named = !rooms && (question.compound || !found.scope);  // "das kleine Fenster im Bad" is any there
    if (!found.scope) found.scope = rooms;
  }
  // The room of the request steps in for a single opening without a name; a plural or a name
  // without a scope searches the whole home.
  if (!found.scope && !question.plural && !is_named && request.room != nullptr) {
    found.scope = ScopeOf(*request.room);
    found.device_room = true;
  }
  // Read again, as the scope may have been set since the first list.
  openings = OpeningsIn(request.home, found.scope);
  std::erase_if(openings,
                [&](const Thing* thing) { return !question.kind.empty() && thing->opening->kind != question.kind; });
  return is_named ? Called(request.home, openings, question.text, kNamed) : openings;
}

}  // namespace

std::optional<OpeningQuestion> AsOpeningQuestion(const Request& request) {
  const Vocabulary& words = request.words();
  const std::string target(request.Span("target"));
  OpeningQuestion question = {.front_door = NamesFrontDoor(words, target)};
  std::vector<std::string> named;
  bool has_noun = false;
  for (const std::string& word : people::Tokens(target)) {
    if (Contains(words.all, word)) {
      question.plural = true;
    } else if (Contains(words.anything, word)) {
      question.plural = has_noun = true;
    } else if (word.starts_with(kAny)) {
      question.plural = true;
    } else if (!Contains(words.fillers, word) && !Contains(kSkipped, word)) {
      named.push_back(word);
    }
  }
  question.text = text::Join(named, " ");
  if (std::ranges::any_of(named, [&](const std::string& word) { return words.IsDarkNoun(word); })) return std::nullopt;
  const auto is_opening = [&](const std::string& word) { return words.IsOpeningNoun(word); };
  // The last noun counts, as the words before it describe it: "cellar door" leaves "cellar" as the
  // front.
  if (const auto last = std::find_if(named.rbegin(), named.rend(), is_opening); last != named.rend()) {
    const std::string noun = *last;
    has_noun = true;
    question.kind = words.OpeningNounOf(noun)->second;
    question.front = FrontOf(words, noun);
    question.compound = !question.front.empty();
    question.plural = question.plural || IsPlural(words, noun);
    // The base() of a reverse iterator lies one past its element, so next() comes first to hit the
    // noun itself.
    named.erase(std::next(last).base());
    const auto is_plain = [&](const std::string& word) { return words.opening_nouns.contains(word); };
    // A second noun means more than one kind. Starting anew clears `kind` and `front_door`, so
    // that Meant lets all kinds through.
    if (std::erase_if(named, is_plain) > 0) question = {.text = question.text, .plural = true};  // "Türen und Fenster"
    // Separate words replace the front taken from the compound, while `compound` keeps its value.
    if (!named.empty()) question.front = text::Join(named, " ");
  }

  const std::string state = Format("{} {}", request.Span("state"), request.Span("property"));
  const std::vector<std::string> said = people::Tokens(state);
  const bool open = SaysOneOf(said, words.open);
  const bool closed = SaysOneOf(said, words.closed);
  // With both said, as in "open or closed", the open ones are looked for.
  question.closed = closed && !open;
  question.other = !open && !closed && !said.empty();
  question.plural = question.plural || !request.Span("which").empty();
  // Other words for which the vocabulary knows a state or a property make it no question about
  // openings; unknown ones stay, and OpeningsOf refuses them.
  if (question.other && !(words.StateOf(state).empty() && words.PropertyOf(state).empty())) return std::nullopt;
  if (has_noun) return question;
  if (said.empty()) return std::nullopt;
  // With neither noun nor name the state has to carry the question; one that is neither open nor
  // closed needs a plural as well.
  if (named.empty()) return question.other && !question.plural ? std::nullopt : std::optional(question);

  const Place place = PlaceOf(request, target);
  // Without a noun, the target has to be a place named in full or the name of an opening.
  if (!place || place->score < kFullName) {
    // "Is the garage open?" where the home has a garage door, but no garage.
    if (question.other || Called(request.home, OpeningsIn(request.home, {}), question.text, kNamed).empty()) {
      return std::nullopt;
    }
    question.front = question.text;
    // Makes Meant search by name even when a scope is given, unless the words turn out to be
    // rooms.
    question.compound = true;
    return question;
  }
  question.place = *place;
  // A place that is not one single room is asked about as a whole.
  question.plural = question.plural || place->only() == nullptr;
  return question;
}

Step<Found> OpeningsOf(const Request& request, const OpeningQuestion& question, Found found) {
  // Set before the first refusal, which is handed `found` with these fields.
  found.property = "opening";
  found.expect = question.closed ? "closed" : "open";
  found.plural = question.plural;
  if (question.other) return Refuse("no_openings", found);
  if (question.place) found.scope = question.place;

  std::vector<const Thing*> openings = Meant(request, question, found);
  if (openings.empty()) return Refuse("no_openings", found);
  // Has to come before the move in the next line takes the list away.
  found.openings = Described(request.home, openings);
  found.things = std::move(openings);
  return found;
}

}  // namespace kesp::home

// How the rooms of an index are called, and on which floor they are.
#include <algorithm>
#include <map>
#include <span>

#include "base/contains.h"
#include "base/text.h"
#include "home/index.h"
#include "people/phonetic.h"

namespace kesp::home {
namespace {

using people::Normalize;
using Words = std::vector<std::string>;

constexpr size_t kFloorWords = 3;  // at most, in a floor's name that stands inside a phrase
constexpr size_t kKindWords = 3;   // likewise, in the word for a kind of room
constexpr size_t kSays = 6;        // names of a room, those with its floor aside
constexpr std::string_view kUpAndDown[] = {"oben", "unten", "upstairs", "downstairs"};

Words NormalWords(std::string_view text) {
  Words words;
  for (const std::string_view word : text::Words(text)) words.push_back(Normalize(word));
  return words;
}

std::string Joined(const std::vector<std::string_view>& words, size_t first, size_t end) {
  std::string text;
  for (size_t i = first; i < end; ++i) {
    if (i > first) text += ' ';
    text += words[i];
  }
  return text;
}

// For each area the floor with which the names of its entities begin: one alone, and not by chance.
std::map<std::string_view, std::string_view> FloorsOfThings(const Snapshot& home, const Vocabulary& vocabulary) {
  struct Begin {
    std::string_view written;
    size_t count = 0;
  };
  std::map<std::string_view, std::map<std::string, Begin>> begins;
  for (const Entity& entity : home.entities) {
    const std::vector<std::string_view> words = text::Words(entity.name);
    if (words.size() < 2) continue;
    std::string word = Normalize(words.front());
    if (!vocabulary.floor_words.contains(word)) continue;
    Begin& begin = begins[entity.area][std::move(word)];
    begin = {words.front(), begin.count + 1};
  }
  std::map<std::string_view, std::string_view> floors;
  for (const auto& [area, found] : begins) {
    if (found.size() == 1 && found.begin()->second.count > 1) floors[area] = found.begin()->second.written;
  }
  return floors;
}

}  // namespace

void Index::AddRooms() {
  for (const Floor& floor : snapshot_.floors) {
    Words& names = floors_.emplace_back(Words{Normalize(floor.id), Normalize(floor.name)});
    std::ranges::transform(floor.aliases, std::back_inserter(names), Normalize);
  }
  std::map<std::string_view, std::string_view> floors = FloorsOfThings(snapshot_, words_.vocabulary());
  std::map<std::string, size_t> cores;
  for (const Area& area : snapshot_.areas) {
    rooms_.push_back(MakeRoom(area, floors[area.id]));
    ++cores[Normalize(rooms_.back().core)];
  }
  for (Room& room : rooms_) {
    room.shares_core = cores[Normalize(room.core)] > 1;
    if (room.floor.starts_with('~')) floors_.push_back({room.floor.substr(1)});  // from now on, phrases may name it
  }
}

Room Index::MakeRoom(const Area& area, std::string_view floor_of_things) const {
  Room room = {.id = area.id, .name = area.name, .core = area.name};
  const std::vector<std::string_view> words = text::Words(area.name);
  std::string prefix;
  if (const size_t floor = FloorAt(NormalWords(area.name), true); floor < words.size()) {
    prefix = Joined(words, 0, floor);
    room.core = Joined(words, floor, words.size());
  }
  AddFloor(room, area, prefix, floor_of_things);

  const auto add = [&](std::string_view name, bool alias) {
    const std::string text = Normalize(name);
    if (!text.empty()) room.forms.push_back({text, words_.Signs(words_.Bare(text)), Name(text, words_), alias});
  };
  for (const std::string& name : {room.name, room.core, room.id}) add(name, false);
  for (const std::string& alias : area.aliases) add(alias, true);
  room.says = Says(room, area);
  return room;
}

// The place of the floor with this name among all, or else of one whose name means the same; their number for none.
size_t Index::FloorCalled(const std::string& name) const {
  const auto exact = std::ranges::find_if(floors_, [&](const Words& names) { return Contains(names, name); });
  if (exact != floors_.end()) return static_cast<size_t>(exact - floors_.begin());
  const auto same = std::ranges::find_if(floors_, [&, floor = words_.FloorOf(name)](const Words& names) {
    return std::ranges::any_of(names, [&](const std::string& other) { return words_.FloorOf(other) == floor; });
  });
  return static_cast<size_t>(same - floors_.begin());
}

// The home system knows the floor best, then the name of the room, then those of the things in it.
void Index::AddFloor(Room& room, const Area& area, std::string_view prefix, std::string_view floor_of_things) const {
  const std::string_view written = prefix.empty() ? floor_of_things : prefix;
  const std::string word = Normalize(written);
  const auto known = std::ranges::find(snapshot_.floors, area.floor, &Floor::id);
  if (known == snapshot_.floors.end() && word.empty()) return;

  Words names;
  const size_t place =
      known != snapshot_.floors.end() ? static_cast<size_t>(known - snapshot_.floors.begin()) : FloorCalled(word);
  if (place < floors_.size()) {
    room.floor = snapshot_.floors[place].id;
    room.floor_name = snapshot_.floors[place].name;
    names = floors_[place];
  } else {
    room.floor = "~" + word;
    room.floor_name = written;
  }
  room.floor_from = known != snapshot_.floors.end() ? "home assistant"
                    : prefix.empty()                ? "entity names"
                                                    : "name prefix";

  if (!word.empty()) names.push_back(word);
  for (const std::string& name : names) {
    room.floors.push_back(name);
    room.floors.push_back(words_.FloorOf(name));
  }
}

std::vector<std::string> Index::Says(const Room& room, const Area& area) const {
  Words says;
  const auto add = [&](std::string name) {
    const auto same = [&](std::string_view other) { return text::EqualIgnoringCase(name, other); };
    if (!name.empty() && std::ranges::none_of(says, same)) says.push_back(std::move(name));
  };
  for (const std::string& name : {room.core, room.name}) add(text::OneLine(name));
  for (const std::string& alias : area.aliases) add(text::OneLine(alias));

  const std::vector<std::string_view> words = text::Words(room.core);
  const Words signs = words_.Signs(Normalize(room.core));
  if (signs.empty() || !IsSign(signs.back())) return says;
  const Words& kind = words_.vocabulary().room_words.at(signs.back().substr(1));

  // The words at the end that say the kind of room, such as "living room", or the one that is a compound with it.
  size_t first = words.size() - std::min(words.size(), kKindWords);
  while (first + 1 < words.size() && words_.Signs(Normalize(Joined(words, first, words.size()))).size() > 1) ++first;
  const std::string last = Normalize(Joined(words, first, words.size()));
  std::string plain = Joined(words, first, words.size());
  for (const std::string& word : kind) {
    const std::string normal = Normalize(word);
    if (last.size() > normal.size() && last.ends_with(normal)) plain = text::Capitalized(word);
  }
  if (signs.size() > 1) add(plain);
  for (const std::string& word : kind) {
    if (says.size() >= kSays) break;
    if (Flat(Normalize(word)) == Flat(last)) continue;
    add(text::OneLine(Joined(words, 0, first) + " " + text::Capitalized(word)));
  }
  for (const std::string_view where : kUpAndDown) {
    if (const std::string floor(where); IsOn(room, {&floor, 1})) add(plain + " " + floor);
  }
  return says;
}

// How many of the normalized words name a floor together, counted from the first. Only where a name begins is a number
// surely that of a floor: "2. OG Bad", but "Kinderzimmer 2 oben".
size_t Index::FloorAt(std::span<const std::string> words, bool begins) const {
  for (size_t count = std::min(words.size(), kFloorWords); count > 0; --count) {
    const std::string name = text::Join(words.first(count), " ");
    if (words_.IsFloor(begins ? words_.FloorOf(name) : name)) return count;
    if (std::ranges::any_of(floors_, [&](const Words& names) { return Contains(names, name); })) return count;
  }
  return 0;
}

// A name that a floor here has means that one alone; any other means all of its kind: "oben" a first and a second
// floor.
bool Index::IsOn(const Room& room, std::span<const std::string> floors) const {
  return std::ranges::all_of(floors, [&](const std::string& name) {
    if (Contains(room.floors, name)) return true;
    const bool is_other = std::ranges::any_of(floors_, [&](const Words& names) { return Contains(names, name); });
    return !is_other && Contains(room.floors, words_.FloorOf(name));
  });
}

std::vector<std::string> Index::TakeFloors(std::string& phrase) const {
  const std::string bare = words_.Bare(Normalize(phrase));
  const Words words = NormalWords(bare);
  Words rest, floors;
  for (size_t i = 0; i < words.size();) {
    const size_t count = FloorAt(std::span(words).subspan(i), i == 0);
    if (count > 0) floors.push_back(text::Join(std::span(words).subspan(i, count), " "));
    if (count == 0) rest.push_back(words[i]);
    i += std::max<size_t>(count, 1);
  }
  phrase = text::Join(rest, " ");
  return floors;
}

std::vector<const Room*> Index::OnFloor(std::span<const std::string> floors) const {
  std::vector<const Room*> rooms;
  for (const Room& room : rooms_) {
    if (IsOn(room, floors)) rooms.push_back(&room);
  }
  return rooms;
}

// "OG Flur Decke" and "Flur oben Decke" are the "Decke" there.
std::string Index::Label(const Entity& entity, const Room* room) const {
  const std::vector<std::string_view> words = text::Words(entity.name);
  const Words normal = NormalWords(entity.name);
  size_t first = 0;
  const auto skip = [&](size_t count) {
    if (first + count < words.size()) first += count;
  };
  skip(FloorAt(normal, true));
  if (room != nullptr) {
    const std::string name = text::Join(std::span(normal).subspan(first), " ") + " ";
    const auto begins = [&](const Room::Form& form) { return name.starts_with(form.text + " "); };
    if (const auto form = std::ranges::find_if(room->forms, begins); form != room->forms.end()) {
      skip(text::Words(form->text).size());
      skip(FloorAt(std::span(normal).subspan(first), false));
    }
  }
  return Joined(words, first, words.size());
}

}  // namespace kesp::home

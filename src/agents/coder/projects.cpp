#include "agents/coder/projects.h"

#include <algorithm>
#include <utility>

#include "base/contains.h"
#include "base/expression.h"
#include "base/text.h"
#include "people/phonetic.h"
#include "people/similarity.h"

namespace kesp::agents::coder {
namespace {

// The code of each word; an umlaut sounds like its vowel.
std::string Sound(std::string_view text) {
  std::string words;
  while (!text.empty()) {
    const char32_t character = text::Next(text);
    text::Append(words, text::IsLetter(character) || text::IsDigit(character) ? character : U' ');
  }
  return people::PhoneticCode(words);
}

// What the name may be, the longest first: any word around it may belong to it, as in "The Game".
std::vector<std::string> Readings(std::string_view spoken) {
  static const Expression kMarks(R"(^[\s.,!?:;"'„“”-]+|[\s.,!?:;"'„“”-]+$)");
  static const Expression kLabel(R"((?i)[\s-]+(?:projekt|project|repository|repo)$)");
  static const Expression kBefore(R"((?i)^(?:projekt|project|repository|repo|software|der|die|das|dem|den|the|)"
                                  R"(in|im|bei|beim|für|fürs|for|lieber|rather)\s+(.+))");
  std::vector<std::string> readings;
  for (std::string name = kMarks.Replace(spoken, "");;) {
    readings.push_back(name);
    if (std::string bare = kLabel.Replace(name, ""); bare != name) readings.push_back(std::move(bare));
    const auto rest = kBefore.Find(name);
    if (!rest) return readings;
    name = std::string((*rest)[1]);
  }
}

// How well a name fits that was not heard exactly: 3 when it sounds alike, 2 when a letter or two differ, 1 when it
// only begins so, else 0.
int Likeness(std::string_view folded, std::string_view sound, std::string_view name, std::string_view name_sound) {
  constexpr size_t kShortest = 4;  // bytes that are enough to tell names apart
  constexpr size_t kLong = 8;
  if (!sound.empty() && sound == name_sound && folded.size() + 1 >= kShortest) return 3;
  if (folded.size() < kShortest) return 0;
  if (people::DamerauLevenshtein(folded, name) <= (folded.size() < kLong ? 1 : 2)) return 2;
  return name.starts_with(folded) ? 1 : 0;
}

}  // namespace

std::string Trim(std::string_view spoken) { return text::OneLine(Readings(spoken).back()); }

Projects::Projects(std::vector<Project> list) : list_(std::move(list)) {
  for (size_t place = 0; place < list_.size(); ++place) {
    const auto add = [&](const std::string& name, bool is_own) {
      if (std::string folded = people::Joined(name); !folded.empty()) {
        names_.push_back({place, is_own, std::move(folded), Sound(name)});
      }
    };
    add(list_[place].name, true);
    static const Expression kArticle(R"((?i)^(?:der|die|das|the)[\s_-]+(.+))");
    if (const auto bare = kArticle.Find(list_[place].name)) add(std::string((*bare)[1]), false);  // "the-game"
    for (const std::string& alias : list_[place].aliases) add(alias, false);
  }
}

Meant Projects::Resolve(std::string_view spoken) const {
  const std::vector<std::string> readings = Readings(spoken);
  for (const std::string& reading : readings) {
    Meant meant = Exactly(reading);
    if (meant.project != nullptr || !meant.candidates.empty()) return meant;
  }
  return Nearly(readings.back());
}

// A project's own name goes before the aliases of others, or nobody could choose it.
Meant Projects::Exactly(std::string_view spoken) const {
  const auto written = std::ranges::find(list_, spoken, &Project::name);
  if (written != list_.end()) return {.project = &*written, .exact = true};
  const std::string folded = people::Joined(spoken);
  for (const bool is_own : {true, false}) {
    std::vector<size_t> places;
    for (const Name& name : names_) {
      if (name.is_own == is_own && name.folded == folded) places.push_back(name.project);
    }
    if (!places.empty()) return OneOf(places, true);
  }
  return {};
}

Meant Projects::Nearly(std::string_view spoken) const {
  const std::string folded = people::Joined(spoken);
  const std::string sound = Sound(spoken);
  int best = 1;
  std::vector<size_t> places;
  for (const Name& name : names_) {
    const int alike = Likeness(folded, sound, name.folded, name.sound);
    const int likeness = alike == 0 ? 0 : 2 * alike + (name.is_own ? 1 : 0);
    if (likeness < best) continue;
    if (likeness > best) places.clear();
    best = likeness;
    places.push_back(name.project);
  }
  return OneOf(places, false);
}

// The places come in ascending order, and may repeat.
Meant Projects::OneOf(const std::vector<size_t>& places, bool exact) const {
  constexpr size_t kMost = 3;
  Meant meant;
  for (const size_t place : places) {
    const std::string& name = list_[place].name;
    if (meant.candidates.size() < kMost && !Contains(meant.candidates, name)) meant.candidates.push_back(name);
  }
  if (meant.candidates.size() != 1) return meant;
  return {.project = &list_[places.front()], .exact = exact};
}

}  // namespace kesp::agents::coder

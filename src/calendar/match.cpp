#include "calendar/match.h"

#include <algorithm>
#include <functional>
#include <iterator>
#include <utility>

#include "base/contains.h"
#include "base/text.h"
#include "people/phonetic.h"
#include "people/similarity.h"

namespace kesp::calendar {
namespace {

constexpr double kLeast = 0.78;  // below it an event is not meant

bool IsNumber(std::string_view word) { return text::IsDigit(static_cast<unsigned char>(word.front())); }

// The words of a text, with letters and digits apart: "LH4711" is also written "LH 4711".
std::vector<std::string> Words(std::string_view text) {
  std::vector<std::string> words;
  for (const std::string& token : people::Tokens(text)) {
    std::string word;
    for (const char character : token) {
      if (!word.empty() && IsNumber(word) != IsNumber({&character, 1})) words.push_back(std::exchange(word, ""));
      word += character;
    }
    words.push_back(std::move(word));
  }
  return words;
}

// All that tells of an event. Of a mail address the name in it counts, too.
std::vector<std::string> Words(const core::Event& event) {
  std::string text = Format("{} {} {}", event.title, event.location, event.organizer);
  for (const std::string& attendee : event.attendees) {
    text += Format(" {} {}", attendee, std::string_view(attendee).substr(0, attendee.find('@')));
  }
  return Words(text);
}

}  // namespace

Query::Query(std::string_view spoken, std::span<const std::string> generic)
    : generic_(Words(text::Join(generic, " "))) {
  for (const std::string_view said : text::Words(spoken)) {
    std::vector<std::string> words = Words(said);
    std::erase_if(words, [this](const std::string& word) {
      return (word.size() < 2 && !IsNumber(word)) || Contains(generic_, word);
    });
    if (!words.empty()) text_ += Format("{}{}", text_.empty() ? "" : " ", said);
    std::ranges::move(words, std::back_inserter(words_));
  }
}

double Query::Score(const core::Event& event) const {
  if (words_.empty()) return 1;
  const std::vector<std::string> words = Words(event);
  double score = 1;
  for (const std::string& spoken : words_) {
    double best = 0;
    for (const std::string& word : words) best = std::max(best, Alike(spoken, word));
    score = std::min(score, best);
    if (score < kLeast) break;
  }
  return score;
}

double Query::Alike(std::string_view spoken, std::string_view word) const {
  constexpr size_t kStem = 4;  // from so many bytes on a word says something when it is only a part of another
  constexpr size_t kLong = 5;
  if (spoken == word) return 1;
  if (IsNumber(spoken) || IsNumber(word)) return 0;  // another flight, another room
  if (spoken.size() >= kStem && word.starts_with(spoken)) return 0.92;
  if (word.size() >= kStem && spoken.starts_with(word)) {
    // "Zahnarzttermin" is "Zahnarzt", but "Autowerkstatt" is hardly "Auto waschen".
    std::string_view rest = spoken.substr(word.size());
    if (Contains(generic_, rest) || (rest.starts_with('s') && Contains(generic_, rest.substr(1)))) return 0.92;
    return 0.85;
  }
  if (spoken.size() >= kLong && word.contains(spoken)) return 0.9;

  const bool sounds_alike =
      spoken.size() >= kStem && word.size() >= kStem && people::PhoneticCode(spoken) == people::PhoneticCode(word);
  if (sounds_alike) return 0.85;
  if (spoken.size() < kLong) return 0;
  const int ratio = people::Ratio(spoken, word);
  if (ratio >= 85) return 0.82;
  const bool goes_on = word.size() > spoken.size() + 2;
  if (goes_on && people::Ratio(spoken, word.substr(0, spoken.size())) >= 85) return 0.8;
  return ratio >= 80 ? 0.78 : 0;
}

std::vector<Candidate> Find(const Query& query, std::span<const core::Event> events) {
  std::vector<Candidate> found;
  for (size_t i = 0; i < events.size(); ++i) {
    const double score = query.Score(events[i]);
    if (score >= kLeast) found.push_back({.index = i, .score = score});
  }
  std::ranges::stable_sort(found, std::greater(), &Candidate::score);
  return found;
}

}  // namespace kesp::calendar

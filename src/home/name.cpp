/*
 * Prepares names once and scores pairs of them by the strongest likeness that holds. The
 * constructor brings a text into several forms, and Score tries them from exact to loose: equal
 * forms and contained words return at once, while sound, spelling and part compete for the highest
 * value. The score has a direction, since it looks for the words and numbers of `said` in `name`
 * and not the reverse.
 */
#include "home/name.h"

#include <algorithm>

#include "base/number_words.h"
#include "base/text.h"
#include "people/phonetic.h"
#include "people/similarity.h"

namespace kesp::home {
namespace {

// Shorter texts sound like, or are held by, too many others.
constexpr size_t kTellingSound = 5;
constexpr size_t kTellingPart = 4;

constexpr int kAlike = 80;  // percent

// A number, or a letter that counts as one: "Lampe B". The "s" is that of "Anna's".
bool Counts(std::string_view word) { return text::IsNumber(word) || (word.size() == 1 && word != "s"); }

// std::ranges::includes expects sorted ranges, and unique drops repeats only when they are
// neighbours.
void SortEachOnce(std::vector<std::string>& words) {
  std::ranges::sort(words);
  const auto [first, last] = std::ranges::unique(words);
  words.erase(first, last);
}

}  // namespace

Name::Name(std::string_view text, const RoomWords& words) {
  const std::string normal = people::Normalize(text);
  for (const std::string_view word : text::Words(normal)) {
    const std::optional<int> number = SimpleNumber(word);
    const std::string written = number ? std::to_string(*number) : std::string(word);
    joined_ += written;
    words_.push_back(Flat(written));
  }
  // Built before the words are sorted, so that their order still counts here: "Steckdose fünf"
  // gives "steckdose 5", and "steckdose5" when joined.
  text_ = text::Join(words_, " ");
  joined_ = Flat(joined_);
  letters_ = text::Characters(joined_);
  sound_ = people::PhoneticCode(joined_);
  kinds_ = words.Kinds(normal);
  SortEachOnce(words_);
  std::ranges::copy_if(words_, std::back_inserter(numbers_), Counts);
}

double Score(const Name& said, const Name& name) {
  // Without this, two empty texts would be equal, and an empty `said` would be contained in every
  // name.
  if (said.joined_.empty() || name.joined_.empty()) return 0;
  if (said.text_ == name.text_) return 1;
  if (said.joined_ == name.joined_) return 0.98;
  if (std::ranges::includes(name.words_, said.words_)) return 0.9;
  // A name without a kind of room passes, as an empty list is part of any other.
  const bool other_room = !said.kinds_.empty() && !std::ranges::includes(said.kinds_, name.kinds_);
  if (other_room || !std::ranges::includes(name.numbers_, said.numbers_)) return 0;

  double score = 0;
  // "Badlicht" sounds like "Bettlicht": there, the kind of room must be the same one.
  if (said.joined_.size() >= kTellingSound && !said.sound_.empty() && said.sound_ == name.sound_ &&
      (said.kinds_.empty() || said.kinds_ == name.kinds_)) {
    score = 0.85;
  }
  if (people::RatioAtLeast(kAlike, said.letters_, name.letters_)) {
    score = std::max(score, 0.9 * people::Ratio(said.joined_, name.joined_) / 100);
  }
  if (said.joined_.size() >= kTellingPart && name.joined_.contains(said.joined_)) {
    // "lampe" in "stehlampewohnzimmer" is 5 of 19 letters, which gives 0.6 + 0.3 * 5 / 19, about
    // 0.68.
    const double part = static_cast<double>(said.joined_.size()) / static_cast<double>(name.joined_.size());
    score = std::max(score, 0.6 + 0.3 * part);
  }
  return score;
}

double Score(const Name& said, std::span<const Name> names) {
  double best = 0;
  for (const Name& name : names) best = std::max(best, Score(said, name));
  return best;
}

}  // namespace kesp::home

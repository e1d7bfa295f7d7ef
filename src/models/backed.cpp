#include "models/backed.h"

#include <algorithm>
#include <optional>
#include <ranges>
#include <utility>

#include "base/contains.h"
#include "base/number_words.h"
#include "base/text.h"
#include "people/similarity.h"

namespace kesp::models {
namespace {

// The names under which models give what belongs into a slot, the likeliest first.
struct Neighbours {
  std::string_view slot;
  std::string_view names[4];
};
constexpr Neighbours kNeighbours[] = {
    {"title", {"content", "text", "topic", "event"}}, {"content", {"text", "title", "topic", "body"}},
    {"text", {"content", "title", "body"}},           {"time", {"duration"}},
    {"topic", {"title", "content", "text"}},          {"event", {"title", "content"}},
};

// Without such a word, the others say the opposite.
bool TurnsAround(std::u32string_view word) {
  constexpr std::u32string_view kTurning[] = {U"nicht", U"nie", U"niemals", U"ohne", U"not", U"never", U"without"};
  return Contains(kTurning, word) || word.starts_with(U"kein") || word.ends_with(U"n't");
}

// Models add them to "um acht".
constexpr std::u32string_view kHourWords[] = {U"uhr", U"o'clock"};

// By which speakers mean themselves.
constexpr std::u32string_view kSelf[] = {U"ich", U"mich", U"mir", U"i", U"i'm", U"me", U"my", U"myself"};

// What of a character is compared.
char32_t Plain(char32_t character) {
  if (std::u32string_view(U"\"`´‘’‚‛“”„‟«»‹›ʼ").contains(character)) return U'\'';
  if (std::u32string_view(U"‐‑–—").contains(character)) return U'-';
  return text::IsSpace(character) ? U' ' : text::Lower(character);
}

// What of a text is compared: white space counts once. `places` gets where each character stands in the text, and its
// end.
std::u32string Plain(std::string_view text, std::vector<size_t>* places = nullptr) {
  std::u32string plain;
  for (std::string_view rest = text; !rest.empty();) {
    const size_t place = text.size() - rest.size();
    const char32_t character = Plain(text::Next(rest));
    if (character == U' ' && plain.ends_with(U' ')) continue;
    plain += character;
    if (places != nullptr) places->push_back(place);
  }
  if (places != nullptr) places->push_back(text.size());
  return plain;
}

bool IsPartOfWord(char32_t character) { return text::IsLetter(character) || text::IsDigit(character); }

struct Word {
  std::string_view said;
  std::u32string plain;  // what of it is compared
};

// "10" for "zehn", and "1" also for an article: "eine Stunde".
std::u32string PlainWord(std::string_view word) {
  constexpr std::string_view kOne[] = {"ein", "eine", "einen", "einem", "einer", "a", "an"};
  const std::string lower = text::Lower(word);
  const std::optional<int> number = Contains(kOne, lower) ? 1 : NumberOf(lower);
  return Plain(number ? Format("{}", *number) : word);
}

std::vector<Word> BareWords(std::string_view text) {
  std::vector<Word> words;
  for (const std::string_view word : text::Words(text)) {
    if (const std::string_view bare = text::Bare(word); !bare.empty()) words.push_back({bare, PlainWord(bare)});
  }
  return words;
}

// How two words are compared.
using Alike = bool (*)(std::u32string_view, std::u32string_view);

bool IsSame(std::u32string_view meant, std::u32string_view said) { return meant == said; }

// Models correct what they should copy: "Zahnarzt" for "Zahnartz", "anzurufen" for "anrufen".
bool IsNear(std::u32string_view meant, std::u32string_view said) {
  constexpr size_t kShortest = 5;  // among shorter words, one other letter is another word
  constexpr int kPercent = 75;
  const bool may_vary = std::min(meant.size(), said.size()) >= kShortest && std::ranges::none_of(said, text::IsDigit);
  return meant == said || (may_vary && people::RatioAtLeast(kPercent, meant, said));
}

class Sentence final {
 public:
  explicit Sentence(std::string_view text) : text_(text), words_(BareWords(text)), plain_(Plain(text, &places_)) {}

  // The words that are meant, as they were said; empty for what was not. With `gaps`, others may stand between them.
  std::string Find(std::string_view meant, bool gaps) const {
    const std::vector<Word> words = BareWords(meant);
    if (words.empty()) return "";
    std::string found = FindWhole(Plain(meant));
    if (found.empty()) found = FindWords(words, IsSame, gaps);
    return found.empty() ? FindWords(words, IsNear, false) : found;
  }

  bool HasSelf() const {
    return std::ranges::any_of(words_, [](const Word& word) { return Contains(kSelf, word.plain); });
  }

 private:
  // Where a word begins: "haben" does not name Ben.
  std::string FindWhole(const std::u32string& meant) const {
    for (size_t place = 0; (place = plain_.find(meant, place)) != plain_.npos; ++place) {
      if (place > 0 && IsPartOfWord(plain_[place - 1]) && IsPartOfWord(meant.front())) continue;
      return std::string(text_.substr(places_[place], places_[place + meant.size()] - places_[place]));
    }
    return "";
  }

  std::string FindWords(const std::vector<Word>& meant, Alike alike, bool gaps) const {
    std::string found;
    for (size_t start = 0; start < words_.size() && found.empty(); ++start) found = FindFrom(start, meant, alike, gaps);
    return found;
  }

  // With the first word at this place.
  std::string FindFrom(size_t place, const std::vector<Word>& meant, Alike alike, bool gaps) const {
    if (!alike(meant.front().plain, words_[place].plain)) return "";
    std::string found;
    const char* end = words_[place].said.data();
    for (const Word& word : meant) {
      const size_t from = place;
      const auto is_here = [&] { return place < words_.size() && alike(word.plain, words_[place].plain); };
      if (Contains(kHourWords, word.plain) && !is_here()) continue;
      while (place < words_.size() && !is_here()) {
        if (!gaps || TurnsAround(words_[place].plain)) return "";
        ++place;
      }
      if (place == words_.size()) return "";
      const std::string_view said = words_[place].said;
      found += place > from ? " " : std::string_view(end, said.data());  // with the marks between neighbours
      found += said;
      end = said.data() + said.size();
      ++place;
    }
    return found;
  }

  const std::string_view text_;
  const std::vector<Word> words_;
  std::vector<size_t> places_;  // in the text, of the characters below
  const std::u32string plain_;
};

// What the model gave for a slot, under its own name or under one that the capability has not.
std::string_view Given(const core::Intent& intent, const capability::Capability& capability, std::string_view slot) {
  const auto given = [&](std::string_view name) {
    const auto span = intent.spans.find(std::string(name));
    return span == intent.spans.end() ? std::string_view() : text::Trim(span->second);
  };
  const auto neighbours = std::ranges::find(kNeighbours, slot, &Neighbours::slot);
  if (!given(slot).empty() || neighbours == std::end(kNeighbours)) return given(slot);
  for (const std::string_view name : neighbours->names) {
    const bool is_slot = Contains(capability.slots | std::views::transform(&capability::Slot::name), name);
    if (!name.empty() && !is_slot && !given(name).empty()) return given(name);
  }
  return "";
}

// What fills the slot, empty when the sentence does not back it.
std::string Value(const capability::Slot& slot, std::string_view meant, const Sentence& sentence) {
  if (!slot.choices.empty()) {
    const auto is_meant = [&](std::string_view choice) { return text::EqualIgnoringCase(choice, meant); };
    const auto choice = std::ranges::find_if(slot.choices, is_meant);
    return choice == slot.choices.end() ? "" : *choice;
  }
  // "Can you make sure I call her?" means a reminder for "me".
  const bool is_self = slot.type == "person" && Contains(kSelf, Plain(meant)) && sentence.HasSelf();
  constexpr std::string_view kWithGaps[] = {"title", "time", "duration"};  // "Ruf Mama morgen an"
  std::string said = sentence.Find(meant, Contains(kWithGaps, slot.name));
  if (slot.name == "title") said.erase(said.find_last_not_of(".,;!") + 1);  // those of the sentence
  return said.empty() && is_self ? std::string(meant) : said;
}

}  // namespace

Backed Back(const core::Intent& intent, const capability::Capability& capability, std::string_view sentence) {
  Backed backed{.intent = {.capability = capability.id, .verbatim = intent.verbatim}};
  const bool is_message = capability.id == "message.send";
  // Two that the catalogue lacks: the prompt's first example shows a channel, and what is to be switched at eight must
  // not lose its time.
  std::vector<capability::Slot> slots = capability.slots;
  if (is_message) slots.push_back({.name = "channel"});
  if (capability::IsDeviceCapability(capability.id)) slots.push_back({.name = "time"});

  const Sentence said(sentence);
  for (const capability::Slot& slot : slots) {
    const std::string_view meant = Given(intent, capability, slot.name);
    if (meant.empty()) continue;
    if (std::string value = Value(slot, meant, said); !value.empty()) {
      backed.intent.spans.emplace(slot.name, std::move(value));
    } else {
      backed.dropped.push_back(capability.id + "." + slot.name);
    }
  }
  for (const std::string& feature : intent.features) {
    if (is_message && Contains(kFeatures, feature)) backed.intent.features.push_back(feature);
  }
  return backed;
}

}  // namespace kesp::models

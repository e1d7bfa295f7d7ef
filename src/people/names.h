// All names of everybody, and who is meant by one as a speech recogniser wrote it.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace kesp::people {

// How a spoken name led to somebody, the best way first: none scores higher than one before it.
enum class Stage {
  kSelf,            // speakers mean themselves
  kExact,           // the name, also without titles and company words
  kAlias,           // another name or a relation word
  kCompanyContact,  // somebody of the company that was named; scores as the company did
  kPronunciation,
  kPartial,  // first or last name
  kLearnedAlias,
  kPhoneticFuzzy,  // sounds the same and is spelt alike
  kFuzzy,          // is spelt alike
  kPhonetic,       // sounds the same
  kPronoun,        // no name, but a word for somebody mentioned before
  kNone,
};

// The word for a stage in records and answers, such as "exact" or "phonetic_fuzzy".
std::string_view ToText(Stage stage);

// In hundredths.
int Score(Stage stage);

// Holders of names are numbers that the caller gives out. Once filled, any thread may search.
class NameIndex final {
 public:
  // The best stage at which each holder was found, by its number; kNone for the others.
  using Found = std::vector<Stage>;

  // A name that normalizes to nothing is left out; of several stages for one name and holder the best one counts.
  void Add(std::string_view name, size_t holder, Stage stage);

  // Notes the holders of exactly this name, which must be normalized, at the stages of their names.
  void FindExact(const std::string& name, Found& found) const;

  // Notes the holders of names that sound like this normalized one or are spelt nearly the same.
  void FindSimilar(const std::string& name, Found& found) const;

 private:
  struct Key {
    size_t holder;
    Stage stage;
  };
  struct Name {
    std::u32string characters;
    std::string code;
    std::vector<Key> keys;
  };

  std::vector<Name> names_;
  std::unordered_map<std::string, size_t> by_text_;  // place in names_
};

}  // namespace kesp::people

// The words that a language's patterns and lists name. A token is looked up here once; from then on it is compared by
// number, and a question for a list is one bit.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <unordered_map>

namespace kesp::fastpath {

struct Language;

// The lists of a lexicon (language.h) that hold single words.
enum class List : uint8_t {
  kCorrections,
  kHedges,
  kNegations,
  kCourtesies,
  kQuestionWords,
  kQuestionVerbs,
  kImperatives,
  kIntentWords,
  kConjunctions,
  kConditions,
  kDeleteVerbs,
  kCancelled,
  kEventWords,
  kBeing,
  kDayWords,
  kClockWords,
  kTimeWords,
  kNumbers,
  kHourWords,
  kDanglingEnds,
  kRecurrence,
  kNoContent,
  kNounTimes,
  kNounDays,
  kTimeFillers,
  kTextLeads,
  kHandling,
  kFate,
  kFinished,
  kOpenTimes,
  kNoItem,
  kOwnKeywords,  // the first words of own capture keywords
};

static_assert(static_cast<int>(List::kOwnKeywords) < 32, "a bit of Word::lists each");

// The word sets of a language's slot checks, a bit each.
using Traits = uint64_t;

struct Word {
  uint32_t id = 0;  // 0 for every word that no pattern and no list names
  uint32_t lists = 0;
  Traits traits = 0;

  bool In(List list) const { return (lists >> static_cast<int>(list) & 1) != 0; }
  bool Is(Traits any) const { return (traits & any) != 0; }
};

// Filled by one thread, then read by any.
class Vocabulary final {
 public:
  // With the words of the language's lexicon and word sets; those of its patterns come as they are compiled.
  explicit Vocabulary(const Language& language);

  // The number of a word, which is added if it is new.
  uint32_t Add(std::string_view word);
  void Add(std::string_view word, List list);
  void Add(std::string_view word, Traits traits);

  Word Find(std::string_view word) const;

 private:
  struct Hash {
    using is_transparent = void;
    size_t operator()(std::string_view word) const { return std::hash<std::string_view>()(word); }
  };

  Word& Entry(std::string_view word);

  std::unordered_map<std::string, Word, Hash, std::equal_to<>> words_;
};

}  // namespace kesp::fastpath

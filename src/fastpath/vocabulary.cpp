/*
 * Fills a hash map from the words of a language, giving each a number and gathering the bits of
 * all the lists and sets that name it. All ways to add go through Entry, so a word keeps its
 * number however often it is named. Words must be added before tokens are looked up, as a found
 * entry is handed out by value and does not follow later changes.
 */
#include "fastpath/vocabulary.h"

#include "base/text.h"
#include "fastpath/language.h"

namespace kesp::fastpath {
namespace {

// Ties each bit to the lexicon's words for it. A list without a row gets no bits from the
// constructor, as with kOwnKeywords.
constexpr std::pair<List, Words Lexicon::*> kLists[] = {
    {List::kCorrections, &Lexicon::corrections},
    {List::kHedges, &Lexicon::hedges},
    {List::kNegations, &Lexicon::negations},
    {List::kCourtesies, &Lexicon::courtesies},
    {List::kQuestionWords, &Lexicon::question_words},
    {List::kQuestionVerbs, &Lexicon::question_verbs},
    {List::kImperatives, &Lexicon::imperatives},
    {List::kIntentWords, &Lexicon::intent_words},
    {List::kConjunctions, &Lexicon::conjunctions},
    {List::kConditions, &Lexicon::conditions},
    {List::kDeleteVerbs, &Lexicon::delete_verbs},
    {List::kCancelled, &Lexicon::cancelled},
    {List::kEventWords, &Lexicon::event_words},
    {List::kBeing, &Lexicon::being},
    {List::kDayWords, &Lexicon::day_words},
    {List::kClockWords, &Lexicon::clock_words},
    {List::kTimeWords, &Lexicon::time_words},
    {List::kNumbers, &Lexicon::numbers},
    {List::kHourWords, &Lexicon::hour_words},
    {List::kDanglingEnds, &Lexicon::dangling_ends},
    {List::kRecurrence, &Lexicon::recurrence},
    {List::kNoContent, &Lexicon::no_content},
    {List::kNounTimes, &Lexicon::noun_times},
    {List::kNounDays, &Lexicon::noun_days},
    {List::kTimeFillers, &Lexicon::time_fillers},
    {List::kTextLeads, &Lexicon::text_leads},
    {List::kHandling, &Lexicon::handling},
    {List::kFate, &Lexicon::fate},
    {List::kFinished, &Lexicon::finished},
    {List::kOpenTimes, &Lexicon::open_times},
    {List::kNoItem, &Lexicon::no_item},
};

// These hold phrases of several words, so their words get a number but no list bit.
constexpr Words Lexicon::* kPhrases[] = {&Lexicon::correction_phrases, &Lexicon::hedge_phrases, &Lexicon::calculations};

}  // namespace

Vocabulary::Vocabulary(const Language& language) {
  for (const auto& [list, words] : kLists) {
    for (const std::string_view word : language.lexicon.*words) Add(word, list);
  }
  for (const auto phrases : kPhrases) {
    for (const std::string_view phrase : language.lexicon.*phrases) {
      // Gives the word a number other than 0, so that tokens can be told apart by it.
      for (const std::string_view word : text::Words(phrase)) Add(word);
    }
  }
  for (const WordSet& set : language.word_sets) {
    for (const std::string_view word : set.words) Add(word, set.trait);
  }
}

uint32_t Vocabulary::Add(std::string_view word) { return Entry(word).id; }
// Bits are added to those already there, so a word in two lists answers to both. The shift is
// unsigned because the highest list may use bit 31.
void Vocabulary::Add(std::string_view word, List list) { Entry(word).lists |= 1U << static_cast<int>(list); }
void Vocabulary::Add(std::string_view word, Traits traits) { Entry(word).traits |= traits; }

// An unknown word gets number 0 and no bits and is not added; so lookups change nothing and may
// run side by side.
Word Vocabulary::Find(std::string_view word) const {
  const auto found = words_.find(word);
  return found == words_.end() ? Word() : found->second;
}

Word& Vocabulary::Entry(std::string_view word) {
  const auto found = words_.find(word);
  if (found != words_.end()) return found->second;
  // The size is read before the new word goes in, so numbers start at 1 and leave 0 for unknown
  // words. The reference stays good when the map grows, as its elements do not move.
  return words_.emplace(word, Word{.id = static_cast<uint32_t>(words_.size() + 1)}).first->second;
}

}  // namespace kesp::fastpath

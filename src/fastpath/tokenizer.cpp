/*
 * Reads a text once from front to back and makes a token of each word and each comma, semicolon or
 * colon, while "!", "?" and full stops only mark the token before them. Tokenize then merges
 * phrases into single tokens, and after that looks up each norm and fills in the running counts,
 * which would be wrong if tokens were merged later. Trim is a separate step: it moves the bounds
 * of the utterance and erases no token. Every token's raw text is a view into the text given,
 * which has to outlive the utterance.
 */
#include "fastpath/tokenizer.h"

#include <algorithm>
#include <utility>

#include "base/contains.h"
#include "base/text.h"

namespace kesp::fastpath {
namespace {

constexpr std::string_view kBlanks = " \t";
constexpr std::string_view kLooseEnds = "-'/";  // no part of a word at its ends

// The signs listed here keep "z.b", "e-mail" and "30%" in one piece; those that turn out to be
// loose at the ends are cut off in AddWord.
bool IsWordCharacter(char32_t character) {
  return text::IsLetter(character) || text::IsDigit(character) ||
         std::u32string_view(U"-./'%&+@’€").contains(character);
}

bool IsDigit(char c) { return c >= '0' && c <= '9'; }

// "3." and "12.03.", whose full stops end no sentence.
bool IsNumericDate(std::string_view word) {
  // "12.3" has one full stop and none at its end, so it is no date; "1.2.2025" has two and is one.
  return (word.ends_with('.') || std::ranges::count(word, '.') >= 2) && std::ranges::any_of(word, IsDigit) &&
         word.find_first_not_of("0123456789.") == word.npos;
}

// What the pairs make of a word.
std::string_view Replaced(std::string_view word, const std::vector<std::pair<std::string_view, std::string_view>>& by) {
  // The first pair that fits wins. The result points into the table or into `word` itself, so it
  // must not outlive either.
  const auto found = std::ranges::find(by, word, &std::pair<std::string_view, std::string_view>::first);
  return found == by.end() ? word : found->second;
}

std::string WithStraightApostrophes(std::string word) {
  constexpr std::string_view kCurved = "’";
  // The search resumes at the straight apostrophe just put in, which cannot match, so the loop
  // moves on.
  for (size_t at = word.find(kCurved); at != word.npos; at = word.find(kCurved, at)) {
    word.replace(at, kCurved.size(), "'");
  }
  return word;
}

// How many characters of the text, which begins with one of a word, belong to it. In a time of day ":" does too.
size_t WordLength(std::string_view text) {
  std::string_view rest = text;
  while (!rest.empty()) {
    std::string_view behind = rest;
    const char32_t character = text::Next(behind);
    const size_t at = text.size() - rest.size();
    // "10:30" stays whole, as a digit stands on both sides of the colon; in "9 Uhr: gut" the word
    // ends before it.
    const bool in_clock = character == ':' && at > 0 && IsDigit(text[at - 1]) && !behind.empty() && IsDigit(behind[0]);
    if (!in_clock && !IsWordCharacter(character)) break;
    rest = behind;
  }
  return text.size() - rest.size();
}

bool HasWords(Tokens run, const std::vector<std::string_view>& words) {
  // Runs of unequal length are never equal, which Merge relies on near the end of the tokens.
  return std::ranges::equal(run, words, {}, [](const Token& token) { return std::string_view(token.norm); });
}

enum class End { kFront, kBack };

// The length of the first phrase that stands at this end of the run, if the run holds more than it; otherwise 0.
size_t PhraseAt(End end, Tokens run, const Words& phrases) {
  for (const std::string_view phrase : phrases) {
    const std::vector<std::string_view> words = text::Words(phrase);
    // A run that is no longer than the phrase is left alone, so trimming cannot empty it. The
    // order of the list decides, not the length: a short phrase listed first hides a longer one
    // that begins with it.
    if (run.size() <= words.size()) continue;
    const size_t begin = end == End::kFront ? 0 : run.size() - words.size();
    if (HasWords(run.Part(begin, begin + words.size()), words)) return words.size();
  }
  return 0;
}

// Makes one token wherever the phrase stands within a sentence.
void Merge(Utterance& utterance, const std::vector<std::string_view>& phrase, std::string_view word) {
  std::vector<Token>& tokens = utterance.tokens;
  size_t kept = 0;
  for (size_t i = 0; i < tokens.size(); ++kept) {
    // Close to the end the run is cut short and then cannot equal the phrase.
    const Tokens run(tokens.data() + i, std::min(phrase.size(), tokens.size() - i));
    // A sentence may end behind the phrase but not inside it: "to. do" stays two tokens.
    const bool found = HasWords(run, phrase) && std::ranges::none_of(run.first(run.size() - 1), &Token::ends_sentence);
    // From here on tokens[i] is moved from, so a phrase of one word must read its end from `token`
    // below; the last token of a longer run is still untouched.
    Token token = std::move(tokens[i]);
    if (found) {
      const Token& last = run.size() == 1 ? token : run.back();
      token.norm = word;
      // The raw text reaches from the first word to the last, with whatever stands between them.
      token.raw = utterance.text.substr(token.start, last.end() - token.start);
      token.ends_sentence = last.ends_sentence;
      token.question = last.question;
    }
    i += found ? phrase.size() : 1;
    // `kept` never overtakes `i`, so no token is overwritten before it was read.
    tokens[kept] = std::move(token);
  }
  tokens.resize(kept);
}

}  // namespace

// One pass over a text.
class Tokenizer::Reader final {
 public:
  Reader(const Spelling& spelling, Utterance& utterance) : spelling_(spelling), utterance_(utterance) {}

  void Read() {
    const std::string_view text = utterance_.text;
    for (size_t at = 0; at < text.size();) {
      std::string_view rest = text.substr(at);
      const char32_t character = text::Next(rest);
      // The length of this one character in bytes; a word replaces it with its own below.
      // Characters that fit no branch, a leading full stop among them, are skipped.
      size_t length = text.size() - at - rest.size();
      if (character == '!' || character == '?') {
        EndSentence(character == '?');
      } else if (character == ',' || character == ';' || character == ':') {
        utterance_.tokens.push_back(
            {.norm = character == ':' ? ":" : ",", .raw = text.substr(at, 1), .start = at, .punctuation = true});
      } else if (character != '.' && IsWordCharacter(character)) {
        length = WordLength(text.substr(at));
        AddWord(text.substr(at, length), at);
      }
      at += length;
    }
  }

 private:
  void EndSentence(bool question) {
    // A mark with no word right before it says nothing: in "Ja, ?" the question mark is dropped.
    if (utterance_.tokens.empty() || utterance_.tokens.back().punctuation) return;
    Token& last = utterance_.tokens.back();
    last.ends_sentence = true;
    // "?!" stays a question whichever of the two comes last.
    last.question = last.question || question;
  }

  void AddWord(std::string_view word, size_t start) {
    std::string_view raw = text::TrimEnd(word, ".");
    const bool date = IsNumericDate(word);
    // "morgen." loses its full stop and ends a sentence. "3." is a date and "z.B." an
    // abbreviation, so neither does. Abbreviations are compared in lower case without the last
    // full stop and must be listed that way.
    const bool ends_sentence = raw.size() < word.size() && !date && !IsAbbreviation(raw);
    raw = text::Trim(date ? word : raw, kLooseEnds);
    if (raw.empty()) {
      // In "Ende -." nothing remains of the second word, but its full stop still ends the sentence
      // of "Ende".
      if (ends_sentence && !utterance_.tokens.empty()) utterance_.tokens.back().ends_sentence = true;
      return;
    }
    std::string norm = Normalized(raw);
    const std::string_view mark = Replaced(norm, spelling_.punctuation);
    // Replaced returns the norm itself when no pair fits, so a difference means a spoken mark,
    // such as "doppelpunkt" for ":". The table is asked after normalizing and so must hold
    // normalized words.
    const bool punctuation = mark != norm;
    if (punctuation) norm = mark;
    std::string_view rest = raw;
    const char32_t first = text::Next(rest);
    // The start is moved by what was trimmed in front: in "'hallo'" the token begins one byte
    // after the word does.
    utterance_.tokens.push_back({.norm = std::move(norm),
                                 .raw = raw,
                                 .start = start + static_cast<size_t>(raw.data() - word.data()),
                                 .punctuation = punctuation,
                                 .ends_sentence = ends_sentence,
                                 .capitalized = text::Lower(first) != first});
  }

  bool IsAbbreviation(std::string_view word) const { return Contains(spelling_.abbreviations, text::Lower(word)); }

  std::string Normalized(std::string_view word) const {
    std::string lower = text::Lower(word);
    if (spelling_.straight_apostrophes) lower = WithStraightApostrophes(std::move(lower));
    return std::string(Replaced(lower, spelling_.words));
  }

  const Spelling& spelling_;
  Utterance& utterance_;
};

Utterance Tokenizer::Tokenize(std::string_view text) const {
  Utterance utterance{.text = text};
  // For a text of blanks alone the search gives npos, which substr would throw on; the minimum
  // turns it into an empty rest.
  const std::string_view start = text.substr(std::min(text.find_first_not_of(kBlanks), text.size()));
  utterance.ellipsis = start.starts_with("…") || start.starts_with("...");
  Reader(language_.spelling, utterance).Read();
  for (const auto& [phrase, word] : language_.spelling.merges) {
    // A cheap filter that spares most phrases the pass over all tokens. A prefix is enough here,
    // as Merge compares whole words; each merge sees what earlier ones left.
    const auto may_begin = [&](const Token& token) { return phrase.starts_with(token.norm); };
    if (std::ranges::any_of(utterance.tokens, may_begin)) Merge(utterance, text::Words(phrase), word);
  }

  // Serves only as running totals. Each token stores what came before it, so a run's count is a
  // subtraction: in "a: b. c" the "c" has one colon and one sentence end before it.
  Token counts;
  for (Token& token : utterance.tokens) {
    token.word = vocabulary_.Find(token.norm);
    token.punctuation_before = counts.punctuation_before;
    token.colons_before = counts.colons_before;
    token.ends_before = counts.ends_before;
    counts.punctuation_before += token.punctuation;
    counts.colons_before += token.IsColon();
    counts.ends_before += token.ends_sentence;
  }
  utterance.end = utterance.tokens.size();
  return utterance;
}

void Tokenizer::Trim(Utterance& utterance) const {
  std::vector<Token>& tokens = utterance.tokens;
  const Lexicon& lexicon = language_.lexicon;
  // Every round drops one opener with the punctuation behind it, so "can you please, add milk"
  // takes two. Only a request makes the utterance polite, a greeting does not.
  for (;;) {
    const size_t asked = PhraseAt(End::kFront, utterance.Spoken(), lexicon.polite_prefixes);
    const size_t length = asked > 0 ? asked : PhraseAt(End::kFront, utterance.Spoken(), lexicon.greetings);
    if (length == 0) break;
    utterance.polite = utterance.polite || asked > 0;
    utterance.begin += length;
    while (utterance.begin + 1 < utterance.end && tokens[utterance.begin].punctuation) ++utterance.begin;
  }
  while (const size_t length = PhraseAt(End::kBack, utterance.Spoken(), lexicon.trailing_fillers)) {
    // The index stays within the run, because PhraseAt finds a phrase only where at least one more
    // token stands before it.
    if (tokens[utterance.end - length - 1].IsColon()) break;  // "Write Anna: thank you"
    const Token& dropped = tokens[utterance.end - 1];
    utterance.end -= length;
    while (utterance.begin + 1 < utterance.end && tokens[utterance.end - 1].punctuation) --utterance.end;
    Token& last = tokens[utterance.end - 1];
    // The marks behind the filler pass to the new last word: "add milk, thank you?" becomes "add
    // milk?". The counts of the tokens kept stay right, since they cover only what stands before
    // each.
    last.ends_sentence = last.ends_sentence || dropped.ends_sentence;
    last.question = last.question || dropped.question;
  }
}

std::optional<std::vector<std::string>> Tokenizer::PlainWords(std::string_view text) const {
  const Utterance utterance = Tokenize(text);
  std::vector<std::string> words;
  for (const Token& token : utterance.tokens) {
    // Nothing was trimmed, so courtesies count as words here. A text such as "!" yields no token
    // at all and is caught below by the check for emptiness.
    if (token.punctuation || token.ends_sentence) return std::nullopt;
    words.push_back(token.norm);
  }
  if (words.empty()) return std::nullopt;
  return words;
}

}  // namespace kesp::fastpath

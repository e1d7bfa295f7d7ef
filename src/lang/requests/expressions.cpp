/*
 * Decides cheaply which of many expressions are worth trying on a sentence. A Filter keeps each
 * expression beside a widened copy, and the copies together form one set, built on first use. A
 * Sentence runs that set once and keeps the places that may fit; a Phrase looks up its own place
 * there and runs its exact expression only when it is listed. Widening may let through too much,
 * but must never lose a fit.
 */
#include "lang/requests/expressions.h"

#include <algorithm>
#include <functional>

#include "base/contains.h"
#include "base/text.h"

namespace kesp::lang::requests {
namespace {

// "{3,300}" and the classes of letters make an automaton of thousands of states. Without an upper limit, and with every
// character from "A" on in place of the letters, the expression fits a little more and costs a fraction.
std::string Widened(std::string_view pattern) {
  std::string wide;
  bool in_class = false;
  for (size_t i = 0; i < pattern.size(); ++i) {
    const std::string_view rest = pattern.substr(i);
    if (const std::string_view letters = rest.starts_with(R"(\p{Lu})") ? rest.substr(0, 6) : rest.substr(0, 5);
        letters == R"(\p{Lu})" || letters == R"(\p{L})") {
      // Inside a class only the range is written, since the brackets are there already; outside it
      // needs its own.
      wide += in_class ? R"(A-\x{10FFFF})" : R"([A-\x{10FFFF}])";
      i += letters.size() - 1;
    } else if (rest[0] == '\\' && rest.size() > 1) {
      // An escape is copied as a pair, so that "\[" does not count as the start of a class.
      wide += rest.substr(0, 2);
      ++i;
    } else if (rest[0] == '{' && !in_class) {
      // "{0,4}" becomes "*", "{3,9}" and "{2}" become "+". A "?" behind the braces is copied next
      // and keeps its meaning.
      wide += rest[1] == '0' ? "*" : "+";
      i += rest.find('}');
    } else {
      if (rest[0] == '[' || rest[0] == ']') in_class = rest[0] == '[';
      wide += rest[0];
    }
  }
  return wide;
}

std::string Literal(std::string_view text) {
  std::string literal;
  for (const char character : text::Valid(text)) {
    if (std::string_view(R"(\.+*?()|[]{}^$)").contains(character)) literal += '\\';
    literal += character;
  }
  return literal;
}

}  // namespace

// A text that is too long gets no candidates, so no phrase fits it and no expression runs over it.
Sentence::Sentence(std::string_view text, const Filter& filter)
    : filter_(filter),
      text_(text::Trim(text)),
      candidates_(text_.size() > kLongest ? std::vector<int>() : filter.set().In(text_)) {}

bool Phrase::MayFit(const Sentence& sentence) const { return std::ranges::binary_search(sentence.candidates_, place_); }

std::optional<Match> Phrase::Find(const Sentence& sentence) const {
  if (!MayFit(sentence)) return std::nullopt;
  return expression_->Find(sentence.text());
}

bool Phrase::In(const Sentence& sentence) const { return MayFit(sentence) && expression_->In(sentence.text()); }

std::optional<Match> Phrases::Find(const Sentence& sentence) const {
  for (const Phrase& phrase : *this) {
    if (std::optional<Match> match = phrase.Find(sentence)) return match;
  }
  return std::nullopt;
}

bool Phrases::In(const Sentence& sentence) const {
  return std::ranges::any_of(*this, [&](const Phrase& phrase) { return phrase.In(sentence); });
}

Phrases Filter::Add(std::vector<std::string> patterns) {
  Phrases phrases;
  for (std::string& pattern : patterns) {
    // The place is the index in both containers and the number the set reports, so the two must
    // grow together. The phrase keeps a pointer to its expression, which stays valid because a
    // deque does not move its elements when it grows at the end.
    const int place = static_cast<int>(patterns_.size());
    patterns_.push_back(Widened(pattern));
    phrases.push_back(Phrase(expressions_.emplace_back(std::move(pattern)), place));
  }
  return phrases;
}

// The set comes first, as each sentence needs it; the context is asked before each single
// expression.
void Filter::Warm(const Context& context) const {
  set().In("");
  for (const Expression& expression : expressions_) {
    if (!context.Alive()) return;
    expression.In("");
  }
}

const ExpressionSet& Filter::set() const {
  std::call_once(once_, [this] { set_ = std::make_unique<const ExpressionSet>(patterns_); });
  return *set_;
}

std::string Group(const Match& match, std::string_view name) { return std::string(text::Trim(match[name])); }

bool IsOneOf(std::string_view word, const std::vector<std::string_view>& words) {
  return Contains(words, text::Lower(word));
}

std::string AnyOf(std::vector<std::string> texts) {
  // Alternatives are tried from left to right, so a longer name must stand before one it begins
  // with.
  std::ranges::sort(texts, std::greater(), &std::string::size);
  for (std::string& text : texts) text = Literal(text);
  return "(?:" + text::Join(texts, "|") + ")";
}

// The words are not escaped, unlike those of AnyOf, so they may hold syntax of their own.
std::string AnyPhrase(std::span<const std::string_view> phrases) {
  std::vector<std::string> patterns;
  for (const std::string_view phrase : phrases) {
    const std::vector<std::string_view> words = text::Words(phrase);
    patterns.push_back(text::Join(std::vector<std::string>(words.begin(), words.end()), R"(\s+)"));
  }
  return "(?:" + text::Join(patterns, "|") + ")";
}

}  // namespace kesp::lang::requests

// The expressions of one language's recognisers. A sentence fits very few of them, so it is looked over once for all
// together, in a few microseconds, and only those that may fit are tried in earnest.
#pragma once

#include <deque>
#include <memory>
#include <mutex>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/context.h"
#include "base/expression.h"

namespace kesp::lang::requests {

class Filter;

// A text, and which expressions of a language may fit it. It points to both. None fits what nobody would say in one go.
class Sentence final {
 public:
  static constexpr size_t kLongest = 16 * 1024;  // bytes; more than a quarter of an hour of speech

  Sentence(std::string_view text, const Filter& filter);

  // Another text, often a part of this one, looked over for the same expressions.
  Sentence Part(std::string_view text) const { return Sentence(text, filter_); }

  // Without the white space at its ends.
  std::string_view text() const { return text_; }

 private:
  friend class Phrase;

  const Filter& filter_;
  const std::string_view text_;
  const std::vector<int> candidates_;  // ascending
};

// One expression of a filter, which must outlive it.
class Phrase final {
 public:
  std::optional<Match> Find(const Sentence& sentence) const;
  bool In(const Sentence& sentence) const;

 private:
  friend class Filter;
  Phrase(const Expression& expression, int place) : expression_(&expression), place_(place) {}

  bool MayFit(const Sentence& sentence) const;

  const Expression* expression_;
  int place_;
};

// Ways to say one thing, tried in their order. An empty list fits nothing.
class Phrases final : public std::vector<Phrase> {
 public:
  using std::vector<Phrase>::vector;

  // The match of the first phrase that fits.
  std::optional<Match> Find(const Sentence& sentence) const;
  bool In(const Sentence& sentence) const;
};

// Filled by one thread; from the first sentence on any thread may use it, and nothing may be added.
class Filter final {
 public:
  // Expressions in RE2's syntax (base/expression.h), each written out in full.
  Phrases Add(std::vector<std::string> patterns);

  // Compiles what the first requests would have to wait for, until all is done or the context ends.
  void Warm(const Context& context) const;

 private:
  friend class Sentence;

  const ExpressionSet& set() const;

  std::deque<Expression> expressions_;
  std::vector<std::string> patterns_;  // the same ones, each widened to a cheaper one that fits wherever it does
  mutable std::once_flag once_;
  mutable std::unique_ptr<const ExpressionSet> set_;
};

// What a group of this name holds, without the white space at its ends.
std::string Group(const Match& match, std::string_view name);

// Whether the word is one of these, which are in lower case.
bool IsOneOf(std::string_view word, const std::vector<std::string_view>& words);

// What may follow the last word of a sentence, a question and a request.
inline const std::string kEnd = R"(\s*[.!?]?$)";
inline const std::string kQuestionEnd = R"(\s*\??$)";
inline const std::string kRequestEnd = R"(\s*[.!]?$)";

// An expression that fits one of these texts as they stand, the longest first. They may come from outside.
std::string AnyOf(std::vector<std::string> texts);

// An expression that fits one of these words or phrases, with any white space in a phrase.
std::string AnyPhrase(std::span<const std::string_view> phrases);

}  // namespace kesp::lang::requests

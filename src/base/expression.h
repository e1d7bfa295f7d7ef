// Regular expressions whose time grows with the length of the text alone.
#pragma once

#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/error.h"

namespace kesp {

// Where an expression matched. Its views point into the searched text; the expression must outlive it.
class Match final {
 public:
  // The whole match (0) or a numbered group; empty when the group took no part.
  std::string_view operator[](size_t group) const { return group < groups_.size() ? groups_[group] : ""; }

  // The group of this name. A name may stand several times: the first group of that name which took part.
  std::string_view operator[](std::string_view name) const { return (*this)[Find(name)]; }

  // Where the match begins in the searched text.
  size_t start() const { return static_cast<size_t>(groups_[0].data() - text_); }

  // Whether the group took part, even with an empty text.
  bool Has(size_t group) const { return group < groups_.size() && groups_[group].data() != nullptr; }
  bool Has(std::string_view name) const { return Has(Find(name)); }

 private:
  friend class Expression;
  struct Name {
    size_t group;
    std::string text;
  };

  // The number of the group of this name which took part; one beyond the last when there is none.
  size_t Find(std::string_view name) const;

  const char* text_ = nullptr;
  const std::vector<Name>* names_ = nullptr;
  std::vector<std::string_view> groups_;
};

// An expression with Perl's syntax as far as it needs no backtracking: Unicode classes as \p{L}, named groups as
// (?P<name>…), while \b, \d, \s and \w know ASCII alone. It compiles on first use, so a constant costs nothing until
// then; a pattern that cannot compile ends the program, so one from a file is checked first. All operations may run at
// once from any thread.
class Expression final {
 public:
  // Whether the pattern can compile; the error says what is wrong with it.
  static Result<> Check(const std::string& pattern);

  explicit Expression(std::string pattern);
  ~Expression();

  Expression(const Expression&) = delete;
  Expression& operator=(const Expression&) = delete;

  // Whether the expression occurs anywhere in `text`.
  bool In(std::string_view text) const;

  // The first match at or after the offset `from`, leftmost alternative first. "^" means the start of `text` still.
  std::optional<Match> Find(std::string_view text, size_t from = 0) const;

  // Every match, from left to right, none overlapping. An empty match counts unless it touches the one before it.
  std::vector<Match> FindAll(std::string_view text) const;

  // `text` with `replacement` inserted literally for every match.
  std::string Replace(std::string_view text, std::string_view replacement) const;

 private:
  struct Compiled;

  const Compiled& compiled() const;

  const std::string pattern_;
  mutable std::once_flag once_;
  mutable std::unique_ptr<const Compiled> compiled_;
};

// Many expressions looked for at once, in about the time that one takes. Otherwise like Expression.
class ExpressionSet final {
 public:
  explicit ExpressionSet(std::vector<std::string> patterns);
  ~ExpressionSet();

  ExpressionSet(const ExpressionSet&) = delete;
  ExpressionSet& operator=(const ExpressionSet&) = delete;

  // The places in the list of all patterns that occur anywhere in `text`, in ascending order.
  std::vector<int> In(std::string_view text) const;

 private:
  struct Compiled;

  const std::vector<std::string> patterns_;
  mutable std::once_flag once_;
  mutable std::unique_ptr<const Compiled> compiled_;
};

}  // namespace kesp

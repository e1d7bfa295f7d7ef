/*
 * Wraps RE2 for single expressions and for sets of them. The constructors only store patterns; the
 * first search compiles them under a once_flag, and later searches from any thread share the
 * result. Searches go through Find, which turns RE2's groups into a Match; FindAll repeats it, and
 * Replace builds on FindAll. A pattern that cannot compile at that point aborts the process,
 * whereas Check reports it as an error.
 */
#include "base/expression.h"

#include <re2/re2.h>
#include <re2/set.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>

#include "base/text.h"

namespace kesp {
namespace {

constexpr int64_t kMemory = 8 << 20;  // of one expression, its automata included; beyond it searches only get slower

RE2::Options Options() {
  RE2::Options options;
  options.set_max_mem(kMemory);
  options.set_log_errors(false);
  return options;
}

[[noreturn]] void Refuse(std::string_view pattern, const std::string& error) {
  std::fprintf(stderr, "expression %s: %s\n", text::Quote(pattern).c_str(), error.c_str());
  std::abort();
}

}  // namespace

struct Expression::Compiled {
  explicit Compiled(const std::string& pattern) : program(pattern, Options()) {
    if (!program.ok()) Refuse(pattern, program.error());
    for (const auto& [group, name] : program.CapturingGroupNames()) names.emplace_back(group, name);
  }

  // Searches `text` from `from` on. What it finds goes into the first `count` of `groups`.
  bool Search(std::string_view text, size_t from, re2::StringPiece* groups, int count) const {
    return program.Match({text.data(), text.size()}, from, text.size(), RE2::UNANCHORED, groups, count);
  }

  RE2 program;
  std::vector<Match::Name> names;  // in the order of their groups
};

size_t Match::Find(std::string_view name) const {
  for (const Name& entry : *names_) {
    // A group of the right name that took no part is passed over, so a later group of the same
    // name can answer.
    if (entry.text == name && Has(entry.group)) return entry.group;
  }
  return groups_.size();
}

Result<> Expression::Check(const std::string& pattern) {
  const RE2 program(pattern, Options());
  if (!program.ok()) return Error(program.error());
  return {};
}

Expression::Expression(std::string pattern) : pattern_(std::move(pattern)) {}
Expression::~Expression() = default;

const Expression::Compiled& Expression::compiled() const {
  // Threads that arrive during the first compilation wait here, and afterwards `compiled_` is only
  // read.
  std::call_once(once_, [this] { compiled_ = std::make_unique<const Compiled>(pattern_); });
  return *compiled_;
}

bool Expression::In(std::string_view text) const { return compiled().Search(text, 0, nullptr, 0); }

std::optional<Match> Expression::Find(std::string_view text, size_t from) const {
  // Without an address, an empty group that matched would look the same as one that took no part,
  // and Has would deny it.
  if (text.data() == nullptr) text = "";  // a group that took part has an address
  const Compiled& expression = compiled();
  thread_local std::vector<re2::StringPiece> groups;  // kept, since most searches find nothing
  // One more than the capturing groups, since place 0 holds the whole match.
  groups.resize(1 + static_cast<size_t>(expression.program.NumberOfCapturingGroups()));
  if (!expression.Search(text, from, groups.data(), static_cast<int>(groups.size()))) return std::nullopt;

  Match match;
  match.text_ = text.data();
  // Points into the compiled expression, which is why a Match may not outlive its Expression.
  match.names_ = &expression.names;
  match.groups_.reserve(groups.size());
  for (const re2::StringPiece& group : groups) match.groups_.emplace_back(group.data(), group.size());
  return match;
}

std::vector<Match> Expression::FindAll(std::string_view text) const {
  std::vector<Match> matches;
  size_t from = 0;
  size_t end = std::string_view::npos;  // of the match before
  // With "x*" on "axxü": empty at 0 counts, "xx" at 1 counts, empty at 3 touches it and is
  // dropped, empty at 5 counts and ends the loop.
  while (std::optional<Match> match = Find(text, from)) {
    const size_t length = (*match)[0].size();
    const bool touches = match->start() == end;
    end = match->start() + length;
    if (length > 0 || !touches) matches.push_back(*std::move(match));
    // An empty match would be found again at the same offset, so the search moves on by one
    // character, not one byte: from 3 to 5 across "ü".
    if (length == 0) {
      if (end == text.size()) break;
      std::string_view rest = text.substr(end);
      text::Next(rest);
      from = text.size() - rest.size();
    } else {
      from = end;
    }
  }
  return matches;
}

std::string Expression::Replace(std::string_view text, std::string_view replacement) const {
  std::string replaced;
  size_t copied = 0;
  for (const Match& match : FindAll(text)) {
    // Copies the text between the previous match and this one; the tail after the last match
    // follows at the end.
    replaced += text.substr(copied, match.start() - copied);
    replaced += replacement;
    copied = match.start() + match[0].size();
  }
  return replaced += text.substr(copied);
}

struct ExpressionSet::Compiled {
  explicit Compiled(const std::vector<std::string>& patterns) : set(Options(), RE2::UNANCHORED) {
    std::string error;
    for (const std::string& pattern : patterns) {
      // The set numbers its patterns from 0 in the order they are added, so its results are places
      // in the list.
      if (set.Add(pattern, &error) < 0) Refuse(pattern, error);
    }
    // Too little memory for the set shows in the first search or never.
    RE2::Set::ErrorInfo search = {RE2::Set::kOutOfMemory};
    // `search` starts as out of memory, so a failed Compile, which skips the trial search, is
    // refused below as well.
    if (set.Compile()) set.Match("", nullptr, &search);
    if (search.kind != RE2::Set::kNoError) Refuse(text::Join(patterns, "|"), "out of memory");
  }

  RE2::Set set;
};

ExpressionSet::ExpressionSet(std::vector<std::string> patterns) : patterns_(std::move(patterns)) {}
ExpressionSet::~ExpressionSet() = default;

std::vector<int> ExpressionSet::In(std::string_view text) const {
  std::call_once(once_, [this] { compiled_ = std::make_unique<const Compiled>(patterns_); });
  std::vector<int> found;
  compiled_->set.Match({text.data(), text.size()}, &found);
  // The header promises ascending order, whatever order the set reports.
  std::ranges::sort(found);
  return found;
}

}  // namespace kesp

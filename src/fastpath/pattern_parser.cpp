/*
 * Turns the text of a pattern into nodes by recursive descent, with one parser for the pattern and
 * a further one for each rule compiled on the way. Bracketed parts come back as branches of node
 * numbers; Link chains a sequence once it is complete, after Merge has joined phrases in it. The
 * parsers share the nodes, names, words and finished rules of one Patterns. Each puts its own text
 * in front of an error, so a fault inside a rule shows the way to it. Add then works out the
 * length and outer words that Match tests first.
 */
#include <algorithm>
#include <iterator>
#include <ranges>

#include "base/text.h"
#include "fastpath/pattern.h"

namespace kesp::fastpath {
namespace {

constexpr int kMaxDepth = 17;  // of rules inside rules
constexpr std::string_view kSigns = " ()[]{}|<>:,";

}  // namespace

// Reads one text, which is a pattern or a rule in round brackets.
class Patterns::Parser final {
 public:
  Parser(Patterns& patterns, std::string text, int depth)
      : patterns_(patterns), text_(std::move(text)), depth_(depth) {}

  Result<NodeId> Parse() { return Wrap("pattern " + text::Quote(text_), All()); }

 private:
  using Sequence = std::vector<NodeId>;
  using Branches = std::vector<Sequence>;

  Result<NodeId> All() {
    // Without nesting a '|' is an error, so there is exactly one branch. Text that is left over
    // begins with a closing bracket that nothing opened.
    const Branches branches = TRY(Alternatives(false));
    if (at_ < text_.size()) return Unexpected();
    return Link(branches.front());
  }

  Result<Branches> Alternatives(bool nested) {
    Branches branches(1);
    // Stops at a closing bracket without consuming it; the caller checks that it is the right one.
    // A '|' opens a new branch at once, so "(a|)" has an empty second one.
    for (SkipBlanks(); at_ < text_.size() && !std::string_view(")]}").contains(text_[at_]); SkipBlanks()) {
      if (text_[at_] != '|') {
        TRY(Element(branches.back()));
      } else if (nested) {
        ++at_;
        branches.emplace_back();
      } else {
        return Error("'|' outside of (...)");
      }
    }
    return branches;
  }

  Result<> Element(Sequence& sequence) {
    switch (text_[at_]) {
      case '(': return Group(sequence);
      case '[': return Optional(sequence);
      case '<': return Rule(sequence);
      case '{': return Named(sequence);
      case ',':
      case ':': sequence.push_back(Word(text_.substr(at_++, 1))); return {};
    }
    const size_t end = std::min(text_.find_first_of(kSigns, at_), text_.size());
    // A sign that opens nothing, such as the '>' in "a > b", would give an empty word and never
    // move on.
    if (end == at_) return Unexpected();
    sequence.push_back(Word(text_.substr(at_, end - at_)));
    at_ = end;
    return {};
  }

  Result<> Group(Sequence& sequence) {
    const Branches branches = TRY(Inside(")"));
    // A single branch joins the surrounding sequence without a node of its own, so Merge also
    // finds a phrase across the brackets, as in "to (do)".
    if (branches.size() == 1) {
      std::ranges::copy(branches.front(), std::back_inserter(sequence));
    } else {
      sequence.push_back(Choice(branches));
    }
    return {};
  }

  Result<> Optional(Sequence& sequence) {
    Branches branches = TRY(Inside("]"));
    // The empty branch comes last, so the part is left out only after its content has been tried.
    branches.emplace_back();
    sequence.push_back(Choice(branches));
    return {};
  }

  Result<> Rule(Sequence& sequence) {
    const size_t end = text_.find('>', at_);
    if (end == text_.npos) return Error("unclosed <");
    const std::string name = text_.substr(at_ + 1, end - at_ - 1);
    at_ = end + 1;
    const NodeId start = TRY(RuleNodes(name));
    // An empty rule has no node to refer to and adds nothing.
    if (start == 0) return {};
    // A node stands in one sequence only, so the reference is a copy of the rule's head or a node around the rule.
    const bool single = patterns_.nodes_[start].next == 0;
    sequence.push_back(single ? New(Node(patterns_.nodes_[start])) : New({.kind = Kind::kChoice, .inside = start}));
    return {};
  }

  Result<NodeId> RuleNodes(const std::string& name) {
    const auto rule = patterns_.rules_.find(name);
    if (rule == patterns_.rules_.end()) return Error("unknown rule <" + name + ">");
    if (const auto known = patterns_.rule_nodes_.find(name); known != patterns_.rule_nodes_.end()) return known->second;
    // A rule is noted as known only once it is complete, so one that names itself is not found
    // above and goes one level deeper each time. This limit ends that.
    if (depth_ == kMaxDepth) return Error("rule recursion too deep at <" + name + ">");
    // The brackets allow a rule to hold '|' at its top level, which All refuses.
    const NodeId start = TRY(Parser(patterns_, "(" + rule->second + ")", depth_ + 1).Parse());
    patterns_.rule_nodes_.emplace(name, start);
    return start;
  }

  // A slot, or a capture of what stands behind "=".
  Result<> Named(Sequence& sequence) {
    const size_t end = text_.find_first_of("}=", at_);
    if (end == text_.npos) return Error("unclosed {");
    const std::string name(text::Trim(std::string_view(text_).substr(at_ + 1, end - at_ - 1)));
    // Stays on '}' or '='; in a capture, Inside then skips the '=' as if it were an opening
    // bracket.
    at_ = end;
    const uint32_t number = TRY(Name(name));
    // Kept as a value and added last, since parsing the inside makes nodes_ grow. The name has its
    // place already, so an outer capture is listed before those inside it.
    Node node{.name = number};
    if (text_[end] == '}') {
      ++at_;
      node.kind = Kind::kSlot;
      node.slot = FindKind(patterns_.language_, name);
      if (node.slot == nullptr) return Error("unknown slot kind " + text::Quote(name));
    } else {
      const Branches branches = TRY(Inside("}"));
      node.kind = Kind::kCapture;
      node.inside = branches.size() == 1 ? Link(branches.front()) : Choice(branches);
    }
    sequence.push_back(New(node));
    return {};
  }

  Result<Branches> Inside(std::string_view closing) {
    ++at_;
    Branches branches = TRY(Alternatives(true));
    SkipBlanks();
    // At the end of the text the comparison is with an empty string, so a missing bracket is
    // reported here too.
    if (text_.compare(at_, 1, closing) != 0) return Error(Format("expected '{}' at {}", closing, at_));
    ++at_;
    return branches;
  }

  Result<uint32_t> Name(const std::string& name) {
    std::vector<std::string>& names = patterns_.names_;
    const auto known = std::ranges::find(names, name);
    if (known != names.end()) return static_cast<uint32_t>(known - names.begin());
    // Captures is an array of this size, and a higher place would lie outside it.
    if (names.size() == kMaxNames) return Error("too many names at " + text::Quote(name));
    names.push_back(name);
    return static_cast<uint32_t>(names.size() - 1);
  }

  NodeId New(const Node& node) {
    patterns_.nodes_.push_back(node);
    return static_cast<NodeId>(patterns_.nodes_.size() - 1);
  }

  NodeId Word(std::string_view word) { return New({.kind = Kind::kWord, .word = patterns_.vocabulary_.Add(word)}); }

  NodeId Choice(const Branches& branches) {
    NodeId first = 0;
    // From the last branch to the first, so that each node can point to the alternative behind it
    // and the first one written is the first one tried.
    for (const Sequence& branch : std::views::reverse(branches)) {
      first = New({.kind = Kind::kChoice, .inside = Link(branch), .otherwise = first});
    }
    return first;
  }

  // Chains the nodes and gives the first.
  NodeId Link(Sequence sequence) {
    for (const auto& [phrase, word] : patterns_.language_.spelling.merges) Merge(sequence, phrase, word);
    for (size_t i = 1; i < sequence.size(); ++i) patterns_.nodes_[sequence[i - 1]].next = sequence[i];
    return sequence.empty() ? 0 : sequence.front();
  }

  // The tokenizer makes one word of the phrase, so patterns must do the same.
  void Merge(Sequence& sequence, std::string_view phrase, std::string_view word) {
    std::vector<uint32_t> words;
    for (const std::string_view part : text::Words(phrase)) words.push_back(patterns_.vocabulary_.Add(part));
    const auto is_word = [this](NodeId id, uint32_t number) {
      return patterns_.nodes_[id].kind == Kind::kWord && patterns_.nodes_[id].word == number;
    };
    for (auto found = sequence.begin();
         (found = std::search(found, sequence.end(), words.begin(), words.end(), is_word)) != sequence.end();) {
      *found = Word(word);
      found = sequence.erase(found + 1, found + static_cast<ptrdiff_t>(words.size()));
    }
  }

  void SkipBlanks() { at_ = std::min(text_.find_first_not_of(' ', at_), text_.size()); }

  Error Unexpected() const {
    std::string_view rest = std::string_view(text_).substr(at_);
    return Error(Format("unexpected {} at {}", text::Quote(text::Next(rest)), at_));
  }

  Patterns& patterns_;
  const std::string text_;
  const int depth_;
  size_t at_ = 0;
};

// When parsing fails no pattern is added and no number used up, though nodes, names and words that
// were read before the error remain.
Result<size_t> Patterns::Add(std::string_view pattern) {
  const NodeId start = TRY(Parser(*this, std::string(pattern), 0).Parse());
  const auto [min, max] = LengthOf(start);
  Pattern& added = patterns_.emplace_back(start, min, max);
  AddSequence(start, End::kFirst, added.first);
  AddSequence(start, End::kLast, added.last);
  return patterns_.size() - 1;
}

}  // namespace kesp::fastpath

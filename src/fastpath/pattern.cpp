/*
 * Matches compiled patterns against tokens by backtracking, and works out beforehand which
 * utterances cannot fit. Match compares length and outer words with what LengthOf and AddSequence
 * found for the pattern, and starts a Search only if they agree. Search walks the nodes from left
 * to right; a chain of Then frames on the call stack tells it where to go on when a choice or
 * capture ends. A way that fails puts its captures back before the next is tried, so the first way
 * through decides the result.
 */
#include "fastpath/pattern.h"

#include <algorithm>
#include <limits>

namespace kesp::fastpath {

// Depth first, as far as a pattern is long: a call for each choice, capture and slot, none for a word.
class Patterns::Search final {
 public:
  Search(const Patterns& patterns, Tokens tokens, Captures& captures)
      : patterns_(patterns), tokens_(tokens), captures_(captures) {}

  bool Covers(NodeId start) { return Try(start, 0, nullptr); }

 private:
  // What follows the sequence that is being matched; it lives in the caller's frame.
  struct Then {
    NodeId next = 0;
    const Then* outer = nullptr;
    const Node* capture = nullptr;  // ends with the sequence
    size_t begin = 0;               // of the capture
  };

  // Whether the nodes from `id` on and all that follows them cover the tokens from `at` on.
  bool Try(NodeId id, size_t at, const Then* then) {
    while (true) {
      // End of a sequence. With no frame left, the tokens must be used up too. A capture that took
      // no token fails here, so {x=[a]} cannot match nothing.
      if (id == 0) {
        if (then == nullptr) return at == tokens_.size();
        if (then->capture != nullptr) return at > then->begin && Capture(*then->capture, then->begin, at, then);
        id = then->next;
        then = then->outer;
        continue;
      }
      const Node& node = patterns_.nodes_[id];
      switch (node.kind) {
        case Kind::kWord:
          if (at == tokens_.size() || tokens_[at].word.id != node.word) return false;
          id = node.next;
          ++at;
          break;
        // `next` comes from the first alternative, because the parser links only that one into the
        // sequence.
        case Kind::kChoice: return TryEach(id, at, Then{.next = node.next, .outer = then});
        case Kind::kCapture: {
          const Then end{.next = node.next, .outer = then, .capture = &node, .begin = at};
          return Try(node.inside, at, &end);
        }
        case Kind::kSlot: return TrySlot(node, at, then);
      }
    }
  }

  bool TryEach(NodeId alternative, size_t at, const Then& then) {
    for (; alternative != 0; alternative = patterns_.nodes_[alternative].otherwise) {
      if (Try(patterns_.nodes_[alternative].inside, at, &then)) return true;
    }
    return false;
  }

  bool TrySlot(const Node& node, size_t at, const Then* then) {
    const SlotKind& kind = *node.slot;
    const size_t left = tokens_.size() - at;
    // A max of 0 is no limit, so the slot may run to the last token.
    const size_t max = kind.max == 0 ? left : std::min(kind.max, left);
    // With nothing behind the slot only what reaches the end can succeed.
    const size_t min = IsLast(node, then) ? std::max(kind.min, left) : std::max<size_t>(kind.min, 1);
    const Node& next = patterns_.nodes_[node.next];
    const bool before_word = node.next != 0 && next.kind == Kind::kWord;
    const Then rest{.next = node.next, .outer = then};
    // Shortest first: "{words} b" on "a b a b" tries "a", which leaves "a b" uncovered, skips "a
    // b" because no b follows, and settles on "a b a". `length > 0` stops a last slot that has no
    // tokens left.
    for (size_t length = min; length <= max && length > 0; ++length) {
      const Tokens run = tokens_.Part(at, at + length);
      // Gives up instead of going on, since a longer run would hold the same punctuation.
      if (!kind.punctuation && run.HasPunctuation()) return false;
      // At `length == left` no token follows the run, so this must be tested before the index is
      // used.
      if (before_word && (length == left || tokens_[at + length].word.id != next.word)) continue;
      if (kind.check != nullptr && !kind.check(run)) continue;
      if (Capture(node, at, at + length, &rest)) return true;
    }
    return false;
  }

  // Notes the capture and goes on with what follows it; where that fails, an earlier capture of the name holds again.
  bool Capture(const Node& node, size_t begin, size_t end, const Then* then) {
    // A name may be captured again further on, and the later range stays: "{one} [{one}]" on "a b"
    // ends with one=b.
    Range& range = captures_[node.name];
    const Range before = range;
    range = {.begin = static_cast<uint32_t>(begin), .end = static_cast<uint32_t>(end)};
    if (Try(then->next, end, then->outer)) return true;
    range = before;
    return false;
  }

  // A slot at the end of a group is last only if nothing follows the groups around it either,
  // hence the walk through the frames.
  static bool IsLast(const Node& node, const Then* then) {
    if (node.next != 0) return false;
    while (then != nullptr && then->next == 0) then = then->outer;
    return then == nullptr;
  }

  const Patterns& patterns_;
  const Tokens tokens_;
  Captures& captures_;
};

Patterns::Patterns(const Language& language, Rules rules, Vocabulary& vocabulary)
    : language_(language), rules_(std::move(rules)), vocabulary_(vocabulary) {}

bool Patterns::Match(size_t pattern, Tokens tokens, Captures& captures) const {
  const Pattern& candidate = patterns_[pattern];
  if (tokens.empty() || tokens.size() < candidate.min || tokens.size() > candidate.max) return false;
  if (!candidate.first.Allows(tokens.front().word.id) || !candidate.last.Allows(tokens.back().word.id)) return false;
  // Ranges left from a pattern tried before would otherwise pass for captures of this one.
  captures = {};
  return Search(*this, tokens, captures).Covers(candidate.start);
}

bool Patterns::BeginsWith(size_t pattern, uint32_t word) const { return patterns_[pattern].first.Names(word); }

std::string_view Patterns::Rule(std::string_view name) const {
  const auto rule = rules_.find(std::string(name));
  return rule == rules_.end() ? std::string_view() : rule->second;
}

void Patterns::Edge::Add(uint32_t word) {
  if (words.size() <= word) words.resize(word + 1);
  words[word] = true;
}

// Goes inward from the chosen end for as long as the nodes may match nothing. For "[a|c] b" the
// first words are a, c and b, while the last is b alone.
bool Patterns::AddSequence(NodeId id, End end, Edge& edge) const {
  if (id == 0) return true;
  const NodeId next = nodes_[id].next;
  if (end == End::kFirst) return AddNode(id, end, edge) && AddSequence(next, end, edge);
  return AddSequence(next, end, edge) && AddNode(id, end, edge);
}

bool Patterns::AddNode(NodeId id, End end, Edge& edge) const {
  const Node& node = nodes_[id];
  bool may_be_empty = false;
  switch (node.kind) {
    case Kind::kWord: edge.Add(node.word); break;
    case Kind::kSlot: edge.open = true; break;
    case Kind::kCapture: AddSequence(node.inside, end, edge); break;
    case Kind::kChoice:
      // `|=` does not stop at an alternative that may be empty, so the words of the later ones are
      // added too.
      for (; id != 0; id = nodes_[id].otherwise) may_be_empty |= AddSequence(nodes_[id].inside, end, edge);
      break;
  }
  return may_be_empty;
}

std::pair<size_t, size_t> Patterns::LengthOf(NodeId start) const {
  constexpr size_t kNoLimit = std::numeric_limits<uint32_t>::max();
  size_t least = 0;
  size_t most = 0;
  for (NodeId id = start; id != 0; id = nodes_[id].next) {
    const Node& node = nodes_[id];
    std::pair<size_t, size_t> length = {1, 1};
    if (node.kind == Kind::kSlot) {
      length = {std::max<size_t>(node.slot->min, 1), node.slot->max == 0 ? kNoLimit : node.slot->max};
    } else if (node.kind != Kind::kWord) {
      length = LengthOf(node.inside);
      for (NodeId other = node.otherwise; other != 0; other = nodes_[other].otherwise) {
        const auto [min, max] = LengthOf(nodes_[other].inside);
        length = {std::min(length.first, min), std::max(length.second, max)};
      }
      // Keeps to the rule that a capture holds a token: "{x=[a]} b" needs at least two, so Match
      // turns "b" away by its length.
      if (node.kind == Kind::kCapture) length.first = std::max<size_t>(length.first, 1);
    }
    least += length.first;
    most = std::min(most + length.second, kNoLimit);
  }
  return {least, most};
}

}  // namespace kesp::fastpath

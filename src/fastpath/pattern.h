// Patterns: how people say one thing, in a small language.
//
//   word            a token whose norm is this word; "," and ":" are words of their own
//   (a b|c)         one of several sequences, tried in this order
//   [a]             a sequence that may be missing; it may hold alternatives too
//   <name>          the rule of this name, as if it stood in round brackets
//   {name}          a slot: as few tokens as its kind allows and the rest of the pattern lets it have
//   {name=a b}      a capture of what the sequence matches, at least one token
//
// A pattern must cover all tokens. The order of alternatives decides which captures are found.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

#include "base/error.h"
#include "fastpath/language.h"
#include "fastpath/token.h"
#include "fastpath/vocabulary.h"

namespace kesp::fastpath {

// The patterns of a language, compiled into one list of nodes. Add belongs to one thread; once all are in, any thread
// may match.
class Patterns final {
 public:
  using Rules = std::unordered_map<std::string, std::string>;

  // What one match captured: for each name that a pattern uses, where it begins and ends among the tokens. An empty
  // range is no capture.
  struct Range {
    uint32_t begin = 0;
    uint32_t end = 0;
  };
  static constexpr size_t kMaxNames = 64;
  using Captures = std::array<Range, kMaxNames>;

  // Words of patterns join the vocabulary. Neither the language nor the vocabulary may go before the patterns do.
  Patterns(const Language& language, Rules rules, Vocabulary& vocabulary);

  // Compiles a pattern and gives its number, counted from 0. The error quotes the pattern. A slot needs a kind.
  Result<size_t> Add(std::string_view pattern);

  // Whether the pattern covers all tokens; only then are the captures those of the match. A pattern that cannot fit by
  // its length or by the first or last word costs next to nothing; none allocates, and none takes more than a few steps
  // for each token.
  bool Match(size_t pattern, Tokens tokens, Captures& captures) const;

  // Whether the pattern names this word as one with which a match can begin. A slot names none.
  bool BeginsWith(size_t pattern, uint32_t word) const;

  // The rule of this name, without its brackets; empty when there is none.
  std::string_view Rule(std::string_view name) const;

  // The names of captures, in the order of their places in Captures.
  std::span<const std::string> names() const { return names_; }

 private:
  // A sequence is its first node, and the others by `next`; 0 ends it.
  using NodeId = uint32_t;
  enum class Kind : uint8_t {
    kWord,
    kChoice,   // `inside`, or the alternatives that `otherwise` leads to. An optional part has an empty alternative
    kCapture,  // of `inside`
    kSlot,
  };
  struct Node {
    Kind kind = Kind::kWord;
    NodeId next = 0;
    NodeId inside = 0;
    NodeId otherwise = 0;
    uint32_t word = 0;  // number in the vocabulary
    uint32_t name = 0;  // place in names_
    const SlotKind* slot = nullptr;
  };

  // The words at one end of what a sequence matches.
  struct Edge {
    std::vector<bool> words;  // by their numbers
    bool open = false;        // it may also be any other word

    void Add(uint32_t word);
    bool Names(uint32_t word) const { return word < words.size() && words[word]; }
    bool Allows(uint32_t word) const { return open || Names(word); }
  };

  // What all matches of a pattern have in common.
  struct Pattern {
    NodeId start = 0;
    size_t min = 0;  // tokens
    size_t max = 0;
    Edge first;
    Edge last;
  };

  class Parser;  // of one text
  class Search;  // of one pattern in one utterance

  enum class End { kFirst, kLast };

  // Add what can stand at this end of the sequence or the node, and say whether it may match nothing.
  bool AddSequence(NodeId start, End end, Edge& edge) const;
  bool AddNode(NodeId node, End end, Edge& edge) const;
  std::pair<size_t, size_t> LengthOf(NodeId start) const;  // of a sequence, least and most

  const Language& language_;
  const Rules rules_;
  Vocabulary& vocabulary_;
  std::vector<Node> nodes_ = {{}};                      // the first one is none, so that 0 can be an end
  std::unordered_map<std::string, NodeId> rule_nodes_;  // each rule stands in the list once
  std::vector<Pattern> patterns_;
  std::vector<std::string> names_;
};

}  // namespace kesp::fastpath

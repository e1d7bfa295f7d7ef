// What was said, as all checks read it.
#pragma once

#include <array>
#include <cstddef>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "pipeline/words/lexicon.h"
#include "pipeline/words/token.h"

namespace kesp::pipeline::verify {

using words::Span;
using words::Token;

// Small tables of the checks serve both languages.
inline constexpr std::array<std::string_view, 8> kConnectors = {"und",  "and",  "noch", "plus",
                                                                "then", "also", "dann", "außerdem"};
inline constexpr std::array<std::string_view, 19> kDeterminers = {
    "a",   "an",  "my",  "our",  "the",   "that", "this",  "der",   "die",   "das",
    "dem", "den", "ein", "eine", "einen", "mein", "meine", "unser", "unsere"};
inline constexpr std::array<std::string_view, 2> kFor = {"für", "for"};  // "Aufgabe für Max"
// Whom or what was named before: "Wo bleibt Max? Ruf ihn an."
inline constexpr std::array<std::string_view, 12> kReferences = {"es",  "ihm", "ihn", "ihr", "ihnen", "sie",
                                                                 "her", "him", "it",  "its", "them",  "there"};

// The greetings, fillers and polite phrases with which people begin: "Hallo kesp, kannst du bitte …".
struct Lead {
  size_t count = 0;  // of its words
  bool polite = false;
};
Lead LeadPolite(std::span<const Token> tokens, const words::Lexicon& lexicon);

struct Utterance {
  // The text outlives this object.
  Utterance(std::string_view text, const words::Lexicon& lexicon);

  Utterance(const Utterance&) = delete;
  Utterance& operator=(const Utterance&) = delete;

  // The words that stand wholly in a part of the text.
  std::span<const Token> Within(const Span& part) const;

  // The sentence in which this offset lies; an empty one between two.
  Span SentenceOf(size_t position) const;

  // The words behind the lead.
  std::span<const Token> command() const { return std::span(tokens).subspan(lead.count); }

  const std::string_view text;
  const std::vector<Token> tokens;
  const std::vector<Span> sentences;
  const Lead lead;
  const std::optional<words::CaptureName> capture;  // that it opens with: "Bitte neue Aufgabe: …"
};

}  // namespace kesp::pipeline::verify

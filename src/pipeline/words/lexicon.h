// The words of one language by which sentences are judged.
#pragma once

#include <cstddef>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "core/ports/phrases.h"
#include "pipeline/words/phrases.h"
#include "pipeline/words/token.h"

namespace kesp::pipeline::words {

// What names a capture at the start of an utterance: "Neue Aufgabe", "Merk dir".
struct CaptureName {
  std::string capability;
  std::string kind;  // of capture; empty for a built-in one
  size_t end = 0;    // of the name in the utterance
};

// Made once for each language; any thread may use it at any time.
class Lexicon final {
 public:
  // `kinds` has the capability of each kind of capture that the user has defined, by its id.
  explicit Lexicon(const core::WordLists& lists, const std::map<std::string, std::string>& kinds = {});

  Lexicon(const Lexicon&) = delete;
  Lexicon& operator=(const Lexicon&) = delete;

  // The list of this key, such as "verify:day"; one that is never found when the language has none.
  const Phrases& operator[](std::string_view key) const;

  // The tokens behind the greetings and fillers with which people begin: "Guten Morgen, kesp, …".
  std::span<const Token> WithoutGreeting(std::span<const Token> tokens) const;

  // Between a greeting and the name there may be at most three words, and only such as say nothing of their own.
  std::optional<CaptureName> CaptureKeyword(std::string_view text) const;

  // Whether the text has no word that could be dictated: "Merk dir bitte".
  bool OnlyCommand(std::string_view text) const;

 private:
  struct Capture {
    std::string capability;
    std::string kind;
    Phrases names;
  };

  const Phrases numbers_;
  std::map<std::string, Phrases, std::less<>> lists_;
  std::vector<Capture> captures_;
};

}  // namespace kesp::pipeline::words

// Signs that an utterance means something else than the words which a template matched: a correction, a doubt, a
// second command. Where one is found the utterance is refused.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "fastpath/language.h"
#include "fastpath/taken.h"
#include "fastpath/token.h"
#include "fastpath/vocabulary.h"

namespace kesp::fastpath {

struct GuardInfo {
  std::string_view id;
  std::string_view name;
  std::string_view description;
};

// "G01" to "G15", in this order.
std::span<const GuardInfo> GuardCatalogue();

// "C01", which is no guard: a dictation may be long and run over several sentences.
extern const GuardInfo kCaptureCommand;

// The part of a capture template's match that was dictated, up to the end of the utterance.
struct Dictation {
  std::string_view capture;  // its name
  Tokens run;
  size_t first_sentence = 0;  // tokens of `run`
  bool long_one = false;      // runs past its first sentence, or the utterance is longer than others may be

  bool RunsOn() const { return first_sentence < run.size(); }
};

std::optional<Dictation> FindDictation(const Taken& taken);

// The match as if the utterance ended with the dictation's first sentence.
Taken Head(const Taken& taken, const Dictation& dictation);

// All checks only read and may run at once.
class Guards final {
 public:
  // Keeps the references. The vocabulary must know the words of the lexicon.
  Guards(const Language& language, const Vocabulary& vocabulary);

  // Too many words or sentences for anything but a dictation.
  std::optional<Refusal> Length(Tokens tokens) const;

  // What the words say beside the command.
  std::optional<Refusal> Meaning(const Taken& taken) const;

  // How the dictation's later sentences begin.
  std::optional<Refusal> Later(const Dictation& dictation) const;

 private:
  struct Phrase {
    std::string_view text;
    std::vector<uint32_t> words;

    bool Begins(Tokens tokens) const;
  };

  // The first phrase that stands anywhere in the tokens with only such words in it as count.
  static const Phrase* Find(const std::vector<Phrase>& phrases, Tokens tokens,
                            const std::function<bool(const Token&)>& counts);

  const Language& language_;
  std::vector<Phrase> corrections_;
  std::vector<Phrase> hedges_;
  std::vector<Phrase> calculations_;
};

}  // namespace kesp::fastpath

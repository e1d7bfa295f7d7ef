// What a template took of an utterance, and why it may have to give it back.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "fastpath/language.h"
#include "fastpath/token.h"

namespace kesp::fastpath {

struct Capture {
  std::string_view name;
  const SlotKind* kind = nullptr;  // of the same name; null when there is none
  Tokens run;
};

struct Taken {
  const Utterance& utterance;
  const Template& form;
  size_t pattern = 0;  // which one of the template matched, counted from 0
  Tokens tokens;       // all that was matched; for the guards of a dictation only up to the end of its first sentence
  std::vector<Capture> captures;

  // Null when the match has no capture of this name.
  const Capture* Find(std::string_view name) const;
};

// Not understood here, so that another path takes over.
struct Refusal {
  std::string guard;   // code of the guard, "G01" to "G15"; empty when no template matched
  std::string reason;  // short, for traces
};

// In the quotation marks of reasons: „Dienstag“.
std::string Quote(std::string_view text);

}  // namespace kesp::fastpath

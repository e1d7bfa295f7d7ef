// Speech to text.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/context.h"
#include "base/duration.h"
#include "base/error.h"

namespace kesp::voice {

struct Recording {
  std::string_view data;                // lives as long as the call
  std::string name = {};                // of its file; the ending tells services what it is
  std::string language = {};            // "de" or "en" when the speaker's language is known
  std::vector<std::string> hints = {};  // names and words that may occur
};

struct Transcript {
  std::string text;      // empty when nobody spoke
  std::string language;  // "de", "en", or empty when unknown
};

class Recognizer {
 public:
  virtual ~Recognizer() = default;

  // May be called from many requests at once.
  virtual Result<Transcript> Transcribe(const Context& ctx, const Recording& recording) const = 0;
};

// "de" or "en" for a language tag of those two, such as "en-US"; empty for others.
std::string LanguageOf(std::string_view tag);

// Several services, asked in order: the next one when one fails. Each has `limit`, and 1 s more for each 256 KiB.
std::unique_ptr<Recognizer> InOrder(std::vector<std::unique_ptr<Recognizer>> recognizers, Duration limit);

}  // namespace kesp::voice

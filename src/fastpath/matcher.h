// The fast path of one language: understands the common short commands by their wording, in microseconds, and refuses
// when it is not sure.
#pragma once

#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "base/error.h"
#include "base/time.h"
#include "core/intent.h"
#include "fastpath/guards.h"
#include "fastpath/intent_builder.h"
#include "fastpath/keywords.h"
#include "fastpath/language.h"
#include "fastpath/pattern.h"
#include "fastpath/taken.h"
#include "fastpath/time_extractor.h"
#include "fastpath/tokenizer.h"
#include "fastpath/vocabulary.h"

namespace kesp::fastpath {

// How an utterance was decided.
struct Report {
  bool matched = false;
  std::string form;  // id of the template that decided; empty when none did or the utterance was too long for it
  std::string guard;
  std::string reason;
  bool dictation = false;  // the rule C01 let it be long
};

struct Outcome {
  core::Understanding understanding;  // one intent, or none on the path "none"
  Report report;
};

// Never changes once compiled, so any thread may use it at any time.
class Matcher final {
 public:
  struct Options {
    // Names that take the place of a rule's alternatives, such as those of the home's devices for "devalias". They are
    // plain text, never patterns; a longer one is tried first. An empty list leaves the rule as it is.
    std::unordered_map<std::string, std::vector<std::string>> names;
    const TimeExtractor* time = nullptr;  // must outlive the matcher
    std::vector<CaptureKind> capture_kinds;
    std::vector<Reserved> reserved;
  };

  // The language must outlive the matcher. The error names the template or the keyword.
  static Result<std::unique_ptr<const Matcher>> Compile(const Language& language, const Options& options);

  // `context` is the kind of the open dialogue, empty for none.
  Outcome Match(std::string_view text, std::string_view context, const Time& reference) const;

  const Language& language() const { return language_; }
  const Tokenizer& tokenizer() const { return tokenizer_; }
  const Vocabulary& vocabulary() const { return vocabulary_; }

  // The rule as it was compiled; empty when there is none.
  std::string_view Rule(std::string_view name) const { return patterns_.Rule(name); }

  // The templates that can begin with this word, in the order in which they are tried.
  std::vector<const Template*> BeginningWith(std::string_view word) const;

 private:
  struct Form {
    Template source;
    std::vector<size_t> patterns = {};  // their numbers

    Group group() const { return source.group; }
  };

  Matcher(const Language& language, const Options& options);

  // In each group these are tried before those already there. The error begins with `what` and a template's id.
  Result<> Add(const std::vector<Template>& templates, std::string_view what);

  // What the first of the forms that fits takes.
  std::optional<Taken> Take(const Utterance& utterance, std::span<const Form> forms, std::string_view context) const;

  // Whether the template may keep it. `too_long` holds back everything but a dictation.
  Outcome Judge(const Taken& taken, std::optional<Refusal> too_long, const Time& reference) const;

  const Language& language_;
  Vocabulary vocabulary_;
  const Tokenizer tokenizer_;
  Patterns patterns_;
  std::vector<Form> forms_;  // in the order in which they are tried
  const Guards guards_;
  const IntentBuilder builder_;
};

}  // namespace kesp::fastpath

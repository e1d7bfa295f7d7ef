// What a matcher makes of a sentence or a keyword, as rows of a corpus have it.
#pragma once

#include <string>

#include "core/intent_corpus.h"
#include "fastpath/matcher.h"

namespace kesp::fastpath {

// The intent, the guard that refused it, or "-" when no template matched.
inline std::string Told(const Outcome& outcome) {
  if (outcome.report.matched) return core::Told(outcome.understanding.intents.front());
  return outcome.report.guard.empty() ? "-" : outcome.report.guard;
}

// Why the language lets nobody use this word as a capture keyword; empty when it does.
inline std::string KeywordError(const Language& language, std::string_view keyword) {
  const CaptureKind kind = {.id = "k", .capability = "capture.k", .keywords = {std::string(keyword)}};
  const auto matcher = Matcher::Compile(language, {.capture_kinds = {kind}});
  return matcher ? "" : matcher.error().text();
}

}  // namespace kesp::fastpath

// What a matcher makes of a sentence or a keyword, as rows of a corpus have it.
#pragma once

#include <string>

#include "base/file.h"
#include "base/text.h"
#include "core/corpus_for_tests.h"
#include "fastpath/matcher.h"

namespace kesp::fastpath {

// The intent, the guard that refused it, or "-" when no template matched.
inline std::string Told(const Outcome& outcome) {
  if (outcome.report.matched) return core::Told(outcome.understanding.intents.front());
  return outcome.report.guard.empty() ? "-" : outcome.report.guard;
}

// Matches the sentences of a file, one a line, with something put in at each place. All spans must be parts of what was
// said, and whole characters of a text that has only such.
inline void ExpectWholeSpans(const Matcher& matcher, const std::string& sentences) {
  const std::string text = file::Read(sentences).value();
  for (const std::string_view sentence : text::Split(text::Trim(text), "\n")) {
    for (size_t at = 0; at <= sentence.size(); ++at) {
      for (const std::string_view part : {"\xFF", "„", "(", ". ", "99999999999999999999"}) {
        const std::string broken = std::string(sentence).insert(at, part);
        for (const core::Intent& intent : matcher.Match(broken, "", {}).understanding.intents) {
          for (const auto& [name, span] : intent.spans) {
            EXPECT_TRUE(!span.empty() && broken.contains(span)) << name << " of " << broken;
            if (text::Valid(broken) == broken) EXPECT_EQ(text::Valid(span), span) << name << " of " << broken;
          }
        }
      }
    }
  }
}

// Why the language lets nobody use this word as a capture keyword; empty when it does.
inline std::string KeywordError(const Language& language, std::string_view keyword) {
  const CaptureKind kind = {.id = "k", .capability = "capture.k", .keywords = {std::string(keyword)}};
  const auto matcher = Matcher::Compile(language, {.capture_kinds = {kind}});
  return matcher ? "" : matcher.error().text();
}

}  // namespace kesp::fastpath

// A language's time grammar as the fast path wants it, for tests and benchmarks:
//
//   const TimeExtractorForTests<ExtractTime> time;
#pragma once

#include "fastpath/time_extractor.h"

namespace kesp::fastpath {

template <auto kExtract>
class TimeExtractorForTests final : public TimeExtractor {
 public:
  std::optional<Phrase> FindTime(std::string_view text, core::TimeKind kind, const Time& reference) const override {
    const auto found = kExtract(text, reference, kind, {});
    if (!found) return std::nullopt;
    const size_t start = static_cast<size_t>(found->phrase.data() - text.data());
    return Phrase{.start = start, .end = start + found->phrase.size()};
  }
};

}  // namespace kesp::fastpath

// The time phrases of one language, as the pipeline and the fast path ask for them.
#pragma once

#include <optional>
#include <string_view>

#include "core/ports/time_resolver.h"
#include "fastpath/time_extractor.h"
#include "lang/time/extract.h"
#include "lang/time/options.h"
#include "lang/time/result.h"

namespace kesp::lang::time {

// What a language understands, as lang/de/time.h has it.
struct Grammar {
  Result (*parse)(std::string_view phrase, const Time& now, core::TimeKind kind, const Options& options);
  std::optional<Extraction> (*extract)(std::string_view text, const Time& now, core::TimeKind kind,
                                       const Options& options);
  std::optional<core::Window> (*window)(std::string_view phrase, const Time& now, const Options& options);
  Result (*moved)(std::string_view phrase, const core::Event& event, const Time& now, const Options& options);
};

// Never changes, so any thread may use it at any time.
class Times final : public core::TimeResolver, public fastpath::TimeExtractor {
 public:
  explicit Times(const Grammar& grammar, Options options = {});

  std::optional<Extraction> Extract(std::string_view text, const Time& reference, core::TimeKind kind) const override;
  core::TimeValue Resolve(std::string_view phrase, const Time& reference, core::TimeKind kind) const override;
  std::optional<core::Window> WindowOf(std::string_view phrase, const Time& reference) const override;
  core::TimeValue Moved(std::string_view phrase, const core::Event& event, const Time& reference) const override;
  std::optional<Phrase> FindTime(std::string_view text, core::TimeKind kind, const Time& reference) const override;

 private:
  const Grammar grammar_;
  const Options options_;
};

}  // namespace kesp::lang::time

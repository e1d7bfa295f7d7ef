// Finds the time phrase in what a template took for a title.
#pragma once

#include <cstddef>
#include <optional>
#include <string_view>

#include "base/time.h"
#include "core/ports/time_resolver.h"

namespace kesp::fastpath {

class TimeExtractor {
 public:
  struct Phrase {
    size_t start;
    size_t end;
  };

  virtual ~TimeExtractor() = default;

  // Where in `text` a time of this kind is named, if it is. The reference may be the unset time. May be called from
  // many requests at once, and on texts of any length.
  virtual std::optional<Phrase> FindTime(std::string_view text, core::TimeKind kind, const Time& reference) const = 0;
};

}  // namespace kesp::fastpath

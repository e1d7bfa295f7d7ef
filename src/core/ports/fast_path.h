// The rules of one language that understand an utterance without a model.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/time.h"
#include "core/intent.h"

namespace kesp::core {

// What the fast path is told of an open dialogue.
struct ActiveContext {
  std::string kind;                // "question" back or conversation with an "agent"; empty when nothing is open
  std::vector<std::string> items;  // the candidates of the question
  Time reference;                  // what "tomorrow" is counted from
};

class FastPath {
 public:
  struct Outcome {
    std::optional<Understanding> understanding;
    std::string guard;  // what held an understanding back, such as "G03"; empty when there was none to hold
  };

  virtual ~FastPath() = default;

  // May be called from many requests at once.
  virtual Outcome Match(std::string_view text, const ActiveContext& context) const = 0;
};

}  // namespace kesp::core

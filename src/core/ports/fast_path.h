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
  std::string kind;                // "question" while a question back is open that the answer did not close
  std::vector<std::string> items;  // its candidates
  Time reference;                  // what "tomorrow" is counted from
};

class FastPath {
 public:
  // An understanding, or the guard that held it back.
  struct Outcome {
    std::optional<Understanding> understanding;
    std::string guard;  // such as "G03"
  };

  virtual ~FastPath() = default;

  // May be called from many requests at once.
  virtual Outcome Match(std::string_view text, const ActiveContext& context) const = 0;
};

}  // namespace kesp::core

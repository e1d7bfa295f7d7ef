// The dialogue sessions by their keys.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "core/session.h"

namespace kesp::core {

// Each operation is atomic; all may run at once.
class Sessions {
 public:
  virtual ~Sessions() = default;

  // Nothing when there is none, or when it had expired at `now`.
  virtual std::optional<Session> Get(std::string_view key, const Time& now) = 0;
  virtual void Put(std::string key, Session session) = 0;
  virtual void Delete(std::string_view key) = 0;
};

}  // namespace kesp::core

// The dialogue sessions by their keys.
#pragma once

#include <functional>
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

  // Reads, changes and stores a session in one step. `change` gets an empty one where Get gives nothing. It must not
  // call back, nor wait for anything: all others wait for it.
  virtual void Update(std::string_view key, const Time& now, const std::function<void(Session&)>& change) = 0;

  // Stores a session whatever was there.
  virtual void Put(std::string key, Session session) = 0;

  virtual void Delete(std::string_view key) = 0;
};

}  // namespace kesp::core

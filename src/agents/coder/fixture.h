// A coding agent out of a file: for trying things out, and for tests.
#pragma once

#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "agents/coder/provider.h"

namespace kesp::agents::coder {

// Its sessions stay as they are, and it takes work as its projects say.
class Fixture final : public Provider {
 public:
  // Sessions tell how long "ago" they came to their state.
  static Result<std::unique_ptr<Fixture>> Load(const std::string& path, Now now = SystemNow);

  // Whatever it is asked from now on fails with this error. For a fixture that nobody uses yet.
  void Fail(Error error) { error_ = std::move(error); }

  Result<Snapshot> Look(const Context& ctx) override;
  Result<Receipt> Submit(const Context& ctx, const Request& request) override;

  // What it has taken, in order.
  std::vector<Request> Taken() const;

 private:
  struct Planned {
    Session session;
    Duration ago;
    Duration active;
  };

  Fixture(std::vector<Project> projects, std::vector<Planned> sessions, Now now);

  const std::vector<Project> projects_;
  const std::vector<Planned> sessions_;
  const Now now_;
  std::optional<Error> error_;
  mutable std::mutex mutex_;  // guards `taken_`
  std::vector<Request> taken_;
};

}  // namespace kesp::agents::coder

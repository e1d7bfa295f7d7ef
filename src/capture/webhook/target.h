// Hands each capture to an HTTP endpoint as one JSON document.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/http/client.h"
#include "capability/target.h"
#include "capture/capture.h"
#include "capture/key_log.h"

namespace kesp::capture::webhook {

// Calls with one key can reach the endpoint twice when its answer got lost; it knows them by the header
// "Idempotency-Key".
class Target final : public capability::Target {
 public:
  static constexpr Duration kTimeout = std::chrono::seconds(5);

  struct Options {
    std::string name;
    std::string url;
    std::string token = {};                                     // sent as the bearer of the call; none when empty
    Duration timeout = kTimeout;                                // of each call; kTimeout when not above zero
    std::optional<std::vector<capability::Trait>> traits = {};  // what the endpoint can keep; the usual when absent
    Names names = {};
    std::unique_ptr<KeyLog> done = std::make_unique<KeyLog>();
    Now now = SystemNow;
  };

  // Fails for a trait that no capture needs.
  static Result<std::unique_ptr<Target>> New(Options options);

  // Gives the id that the endpoint answered with, a text or a number; empty when it named none.
  Result<std::string> Execute(const Context& ctx, std::string_view key, const core::Action& action) override;

  std::string Name() const override { return options_.name; }
  std::vector<capability::Trait> Traits() const override;

 private:
  explicit Target(Options options);

  Result<std::string> Post(const Context& ctx, std::string_view key, std::string document) const;

  const Options options_;
  const http::Client client_;
};

}  // namespace kesp::capture::webhook

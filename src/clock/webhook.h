// Tells an HTTP endpoint of what begins to ring.
#pragma once

#include <functional>
#include <string>

#include "base/context.h"
#include "base/http/client.h"
#include "clock/item.h"

namespace kesp::clock {

// All operations may run at once from any thread.
class Webhook final {
 public:
  struct Options {
    std::string url;
    std::string token = {};                             // sent as the bearer of the call; none when empty
    std::function<std::string(const Item&)> text = {};  // what is said when it rings
    http::Client client{{.limit = std::chrono::seconds(10)}};
  };

  explicit Webhook(Options options) : options_(std::move(options)) {}

  // Posts the first ring of an item as one JSON document; those after it are left out.
  Result<> Send(const Context& ctx, const Ring& ring) const;

 private:
  const Options options_;
};

}  // namespace kesp::clock

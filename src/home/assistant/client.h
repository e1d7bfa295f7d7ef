// A Home Assistant server as the home system, by its REST interface.
#pragma once

#include <string>
#include <vector>

#include "base/http/client.h"
#include "home/device.h"

namespace kesp::home::assistant {

// Entities have their last change as the attribute "last_changed", save for those of a whole home: these have only the
// attributes that tell what they are. Errors never repeat the token.
class Client final : public Device {
 public:
  struct Options {
    std::string url;
    std::string token;
    Duration limit = std::chrono::seconds(10);  // of each request
  };

  explicit Client(Options options);

  Result<Snapshot> Load(const Context& ctx) override;
  Result<std::vector<Entity>> Send(const Context& ctx, const Call& call) override;
  std::vector<Result<Entity>> States(const Context& ctx, std::span<const std::string> ids) override;

 private:
  Result<std::string> Ask(const Context& ctx, http::Request request) const;
  Result<std::vector<Entity>> AllStates(const Context& ctx) const;
  Result<Entity> State(const Context& ctx, const std::string& id) const;
  Result<std::string> AskRegistry(const Context& ctx) const;

  const std::string url_;
  const std::string token_;
  const http::Client http_;
};

}  // namespace kesp::home::assistant

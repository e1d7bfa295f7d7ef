// A home from a file as a home system, to try things out.
#pragma once

#include <map>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

#include "home/device.h"
#include "home/fixture.h"

namespace kesp::home {

// Orders change the states of the entities, as a real home would, for as long as this lives.
class FileHome final : public Device {
 public:
  // Takes the home and the behaviours; the settings are for those who load it.
  explicit FileHome(const Fixture& fixture) : fake_(fixture.fake), home_(fixture.home) {}

  Result<Snapshot> Load(const Context& ctx) override;
  Result<std::vector<Entity>> Send(const Context& ctx, const Call& call) override;
  std::vector<Result<Entity>> States(const Context& ctx, std::span<const std::string> ids) override;

 private:
  Entity* Find(std::string_view id);  // null when there is none; `mutex_` is held

  const std::map<std::string, std::string> fake_;

  std::mutex mutex_;  // guards what follows
  Snapshot home_;
  std::map<std::string, std::string> late_;  // states by id, which the next look at states will find
};

}  // namespace kesp::home

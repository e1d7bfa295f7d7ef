// The home system that carries orders out and tells states.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "base/context.h"
#include "base/json.h"
#include "home/snapshot.h"

namespace kesp::home {

// One order to a service of the home system, such as "turn_on" of "light".
struct Call {
  std::string domain;
  std::string service;
  json::Object data;  // names the entities as "entity_id"
};

// The payload of an error that says that the home system has no such entity.
struct UnknownEntity : Error::Detail {};

// All operations may run at once from any thread.
class Device {
 public:
  virtual ~Device() = default;

  // The whole home as it is now, before any settings.
  virtual Result<Snapshot> Load(const Context& ctx) = 0;

  // Carries the call out, never twice, and gives those entities that are known to have changed by it.
  virtual Result<std::vector<Entity>> Send(const Context& ctx, const Call& call) = 0;

  // The entities of these ids with their states, one result for each in their order. A state tells nothing of areas.
  virtual std::vector<Result<Entity>> States(const Context& ctx, std::span<const std::string> ids) = 0;
};

}  // namespace kesp::home

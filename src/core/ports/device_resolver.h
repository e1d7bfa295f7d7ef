// Which devices of the home a request means.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "core/action.h"
#include "core/grades.h"
#include "core/question.h"

namespace kesp::core {

struct DeviceQuery {
  std::string capability;
  std::map<std::string, std::string> spans;  // of the intent
  std::string room;                          // of the request
  std::vector<std::string> recent;           // the entities acted on last
  std::string speaker;
};

struct DeviceValue {
  Params params;  // of the device call
  Certainty certainty;
  std::vector<std::string> missing;  // slots still needed
  std::string error;                 // a code such as "area_not_found"; empty when resolved
  std::vector<Choice> candidates;    // which may be meant
  std::string candidate_slot;        // the slot that the choice fills
  bool confirm = false;              // needs a yes before it runs
  bool recent = false;               // rests on the entities acted on last
  std::string capability = {};  // what was asked for after all: "scene.activate" where a scene shall go on; else empty
};

class DeviceResolver {
 public:
  virtual ~DeviceResolver() = default;

  // May be called from many requests at once.
  virtual DeviceValue Resolve(const DeviceQuery& query) const = 0;
};

}  // namespace kesp::core

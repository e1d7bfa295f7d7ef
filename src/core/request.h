// One utterance to be handled, and where it came from.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"
#include "base/time.h"

namespace kesp::core {

// Whether the device can take a question back.
using Mode = std::string;
namespace mode {
inline constexpr char kInteractive[] = "interactive";
inline constexpr char kOneWay[] = "one-way";
}  // namespace mode

struct Origin {
  std::string connector;  // the kind of input that made the request
  std::string device_id;  // the device's own id inside that connector, one of several behind one token
  std::string name;
  std::string area;
  std::string session;                // the connector's own conversation id
  std::vector<std::string> features;  // such as "late" (takes late answers) and "satellite"

  bool Has(std::string_view feature) const;
};
const json::Table& JsonTable(const Origin*);

// Every component called for a request finds it in its context: ctx.Get<Request>().
struct Request {
  std::string id;
  std::string text;
  std::string language;  // as the device sent it, such as "de" or "en-US"
  std::string device;
  std::string speaker;
  Mode mode;
  Time recorded_at;
  std::string room;
  bool room_public = false;  // others share the room: private content is not spoken there
  Origin origin;
  std::string audio;  // name of the stored recording
};
const json::Table& JsonTable(const Request*);

}  // namespace kesp::core

// Notices on the user's phone, through a topic of ntfy.
#pragma once

#include <string>

#include "base/http/client.h"

namespace kesp::capture {

struct Notice {
  std::string text;
  std::string title;
  std::string tags = "alarm_clock";
  bool urgent = true;
  std::string link = {};   // opened by a tap; none when empty
  std::string label = {};  // of the button that opens it
};

// All operations may run at once from any thread.
class Push final {
 public:
  struct Options {
    std::string url;
    std::string token = {};                                           // none is sent when empty
    int attempts = 4;                                                 // while the service is away
    std::function<Result<>(const Context&, Duration)> pause = Sleep;  // between them
    http::Client client{{.limit = std::chrono::seconds(10)}};
  };

  explicit Push(Options options) : options_(std::move(options)) {}

  // What the service refuses for good fails with a final capability::Failure. So does what it took three times without
  // an answer, as that is on the phone each time, most likely.
  Result<> Send(const Context& ctx, const Notice& notice) const;

 private:
  Result<> Try(const Context& ctx, const Notice& notice) const;

  const Options options_;
};

}  // namespace kesp::capture

// Calendars that others publish: an address to subscribe to, or a file.
#pragma once

#include <string>
#include <vector>

#include "base/http/client.h"
#include "base/zone.h"
#include "calendar/source.h"

namespace kesp::calendar {

class Feed final : public Source {
 public:
  struct Options {
    std::string url;                            // of http or https; all else is the path of a file
    Zone zone = Zone::Local();                  // in which events are shown, and of days and times that name none
    Duration limit = std::chrono::seconds(10);  // of a listing, from the call to the last event
  };

  explicit Feed(Options options);

  // "ics:" with the server, or "ics:file": addresses of feeds are secrets.
  std::string Name() const override { return name_; }

  // Fetches the whole feed each time. Its events have no id.
  Result<std::vector<core::Event>> List(const Context& ctx, const core::Window& window) override;

 private:
  Result<std::string> Fetch(const Context& ctx) const;
  Result<std::string> ReadFile() const;

  const Options options_;
  const std::string name_;
  const http::Client client_;
};

}  // namespace kesp::calendar

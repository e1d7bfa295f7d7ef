/*
 * Turns a spoken destination into a link that opens a route in Google Maps or Apple Maps. Execute
 * checks the destination, has Link build the address and offers it as a push notice if a sender is
 * set.
 */
#include "capture/maps/map_links.h"

#include <algorithm>

#include "base/http/url.h"
#include "base/text.h"

namespace kesp::capture {
namespace {

struct Mode {
  std::string_view name;
  std::string_view google;
  std::string_view apple;
};
constexpr Mode kModes[] = {
    {"transit", "transit", "r"},
    {"walk", "walking", "w"},
    {"bike", "bicycling", "c"},
};
constexpr Mode kCar = {"", "driving", "d"};

// Any name not in the table, including an empty one, means the car.
Mode ModeOf(std::string_view name) {
  const auto* mode = std::ranges::find(kModes, name, &Mode::name);
  return mode != std::end(kModes) ? *mode : kCar;
}

}  // namespace

Result<std::string> MapLinks::Execute(const Context& ctx, std::string_view, const core::Action& action) {
  // Kept in a variable because the trimmed destination is only a view into it.
  const std::string spoken = action.params.Text("destination");
  const std::string_view destination = text::Trim(spoken);
  if (destination.empty()) return Error("maps: no destination");
  const std::string link = Link(destination, action.params.Text("mode"));
  const Notice notice = {.text = Format("Route: {}", destination),
                         .title = "Route",
                         .tags = "world_map",
                         .urgent = false,
                         .link = link,
                         .label = "Navigation starten"};
  // A push that fails is no error: the bare link is returned, and the prefix "push:" marks one
  // that was sent.
  const bool is_pushed = options_.push && options_.push->Send(ctx, notice);
  return is_pushed ? "push:" + link : link;
}

std::string MapLinks::Link(std::string_view destination, std::string_view mode) const {
  const std::string to = http::EncodeValue(destination);
  // Empty without a configured origin; the parameter is then left out of the link altogether.
  const std::string from = http::EncodeValue(options_.origin);
  if (text::EqualIgnoringCase(options_.provider, "google")) {
    return Format("https://www.google.com/maps/dir/?api=1&destination={}{}{}&travelmode={}", to,
                  from.empty() ? "" : "&origin=", from, ModeOf(mode).google);
  }
  // Used for every provider other than "google".
  return Format("https://maps.apple.com/?daddr={}&dirflg={}{}{}", to, ModeOf(mode).apple,
                from.empty() ? "" : "&saddr=", from);
}

}  // namespace kesp::capture

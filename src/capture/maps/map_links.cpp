#include "capture/maps/map_links.h"

#include <algorithm>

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

Mode ModeOf(std::string_view name) {
  const auto* mode = std::ranges::find(kModes, name, &Mode::name);
  return mode != std::end(kModes) ? *mode : kCar;
}

// As a value in a URL's query.
std::string Encode(std::string_view text) {
  std::string encoded;
  for (const char byte : text) {
    const bool is_plain = ('a' <= byte && byte <= 'z') || ('A' <= byte && byte <= 'Z') ||
                          ('0' <= byte && byte <= '9') || std::string_view("-_.~").contains(byte);
    if (is_plain) {
      encoded += byte;
    } else if (byte == ' ') {
      encoded += '+';
    } else {
      encoded += Format("%{:02X}", static_cast<unsigned char>(byte));
    }
  }
  return encoded;
}

}  // namespace

Result<std::string> MapLinks::Execute(const Context& ctx, std::string_view, const core::Action& action) {
  const std::string spoken = action.params.Text("destination");
  const std::string_view destination = text::Trim(spoken);
  if (destination.empty()) return Error("maps: no destination");
  const std::string link = Link(destination, action.params.Text("mode"));
  if (options_.ntfy_url.empty() || !Push(ctx, destination, link)) return link;
  return "push:" + link;
}

std::string MapLinks::Link(std::string_view destination, std::string_view mode) const {
  const std::string to = Encode(destination);
  const std::string from = Encode(options_.origin);
  if (text::EqualIgnoringCase(options_.provider, "google")) {
    return Format("https://www.google.com/maps/dir/?api=1&destination={}{}{}&travelmode={}", to,
                  from.empty() ? "" : "&origin=", from, ModeOf(mode).google);
  }
  return Format("https://maps.apple.com/?daddr={}&dirflg={}{}{}", to, ModeOf(mode).apple,
                from.empty() ? "" : "&saddr=", from);
}

Result<> MapLinks::Push(const Context& ctx, std::string_view destination, const std::string& link) const {
  http::Request request = {"POST", options_.ntfy_url, {}, Format("Route: {}", destination)};
  request.headers = {
      {"Title", "Route"},
      {"Click", link},
      {"Tags", "world_map"},
      {"Actions", "view, Navigation starten, " + link},
  };
  if (!options_.ntfy_token.empty()) request.headers.push_back({"Authorization", "Bearer " + options_.ntfy_token});
  const http::Reader answer = TRY(options_.client.Open(ctx, std::move(request)));
  if (answer.status() >= 300) return Error(Format("ntfy: HTTP {}", answer.status()));
  return {};
}

}  // namespace kesp::capture

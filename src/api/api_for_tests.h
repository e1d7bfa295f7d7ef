// The API on the loopback with a pipeline behind it, and devices that call it.
#pragma once

#include <cstdlib>
#include <functional>
#include <string>
#include <string_view>
#include <utility>

#include "api/api.h"
#include "api/late_answers.h"
#include "base/http/client.h"
#include "base/http/server.h"
#include "base/text.h"
#include "pipeline/road/house_for_tests.h"

namespace kesp::api {

// By their names, which are their tokens, too.
inline Devices DevicesForTests() {
  Devices devices;
  for (Device device : std::initializer_list<Device>{
           {.name = "kitchen", .mode = core::mode::kInteractive, .speaker = "anna", .room = "Küche", .language = "de"},
           {.name = "kitchenette", .mode = core::mode::kInteractive, .language = "en", .features = {"speak"}},
           {.name = "watch", .mode = core::mode::kOneWay, .speaker = "anna"},
           {.name = "hall", .mode = core::mode::kInteractive, .connector = "homeassistant", .trust_origin = true},
           {.name = "browser", .mode = core::mode::kInteractive, .speaker = "anna", .connector = "browser"},
           {.name = "mute", .mode = core::mode::kInteractive, .connector = "browser", .scopes = {{}}},
           {.name = "owner", .mode = core::mode::kInteractive, .scopes = {{scope::kAdmin}}},
           {.name = "tester", .mode = core::mode::kInteractive, .test_only = true},
           {.name = "change-me", .mode = core::mode::kInteractive},
       }) {
    const std::string token = device.name;
    devices.emplace(token, std::move(device));
  }
  return devices;
}

// The status with what the device is told: "200 Okay.", or "400 field audio missing".
inline std::string Told(const http::Response& response) {
  const json::Value body = json::Parse(response.body).value_or(json::Value());
  const json::Value& told = body["card"].IsNull() ? body["error"] : body["card"]["spoken"];
  return Format("{} {}", response.status, told.TextOrEmpty());
}

class ApiForTests final {
 public:
  // `change` completes the components.
  explicit ApiForTests(const std::function<void(Components&)>& change = [](Components&) {})
      : api_(DevicesForTests(), MakeComponents(change)) {
    if (!port_) std::abort();
  }

  pipeline::House& house() { return house_; }
  LateAnswers& late() { return late_; }

  std::string Url(std::string_view path) const { return Format("http://127.0.0.1:{}{}", *port_, path); }

  // The request as this device sends it, to a path in place of a whole URL. It has no token when the name is empty.
  http::Response Call(std::string_view device, http::Request request) const {
    request.url = Url(request.url);
    http::Authorize(request, device);
    Result<http::Response> response = client_.Fetch({}, std::move(request));
    return response ? *std::move(response) : http::Response{.status = 0, .body = response.error().text()};
  }

 private:
  Components MakeComponents(const std::function<void(Components&)>& change) {
    Components components{
        .pipeline = house_.pipeline(), .cards = house_.cards(), .tasks = house_.tasks(), .late = &late_};
    components.now = [this] { return house_.now; };
    change(components);
    return components;
  }

  pipeline::House house_;
  LateAnswers late_;
  Api api_;
  http::Server server_{
      [this](const Context& ctx, http::Incoming& request, http::Reply& reply) { api_.Serve(ctx, request, reply); }};
  const Result<uint16_t> port_ = server_.Listen("127.0.0.1:0");
  const http::Client client_;
};

}  // namespace kesp::api

#include "capture/maps/map_links.h"

#include <gtest/gtest.h>

#include <stdexcept>

#include "base/http/server.h"
#include "base/http/service_for_tests.h"
#include "base/log.h"
#include "base/queue.h"
#include "base/text.h"

namespace kesp::capture {
namespace {

using namespace std::chrono_literals;

constexpr char kLink[] = "https://maps.apple.com/?daddr=Caf%C3%A9+%26+Bar&dirflg=w";

core::Action Route(core::Params params) { return {.capability = "nav.route", .params = std::move(params)}; }

TEST(MapLinks, LeadToTheDestination) {
  struct Case {
    const char* provider;
    const char* origin;
    core::Params params;
    const char* link;
  };
  const Case cases[] = {
      {"Google",
       "",
       {{"destination", " Café & Bar\n"}, {"mode", "walk"}},
       "https://www.google.com/maps/dir/?api=1&destination=Caf%C3%A9+%26+Bar&travelmode=walking"},
      {"google",
       "A-1_b.~",
       {{"destination", "x,y"}, {"mode", "bike"}},
       "https://www.google.com/maps/dir/?api=1&destination=x%2Cy&origin=A-1_b.~&travelmode=bicycling"},
      {"google",
       "",
       {{"destination", "x"}, {"mode", "transit"}},
       "https://www.google.com/maps/dir/?api=1&destination=x&travelmode=transit"},
      {"google",
       "",
       {{"destination", "x"}, {"mode", "Walk"}},
       "https://www.google.com/maps/dir/?api=1&destination=x&travelmode=driving"},
      {"", "", {{"destination", "Café & Bar"}, {"mode", "walk"}}, kLink},
      {"apple",
       "home",
       {{"destination", "x"}, {"mode", "bike"}},
       "https://maps.apple.com/?daddr=x&dirflg=c&saddr=home"},
      {"apple", "", {{"destination", "x"}, {"mode", "transit"}}, "https://maps.apple.com/?daddr=x&dirflg=r"},
      {"other", "", {{"destination", "x"}, {"mode", 7}}, "https://maps.apple.com/?daddr=x&dirflg=d"},
  };
  for (const auto& [provider, origin, params, link] : cases) {
    MapLinks maps({.provider = provider, .origin = origin});
    EXPECT_EQ(maps.Execute(Context(), "", Route(params)).value(), link);
  }
  for (const core::Params& params : {core::Params(), {{"destination", " \t"}}, {{"destination", true}}}) {
    EXPECT_EQ(MapLinks({}).Execute(Context(), "", Route(params)).error().text(), "maps: no destination");
  }
}

// A topic that answers as its address says.
class MapPushTest : public testing::Test {
 protected:
  MapPushTest() {
    server_.emplace([this](const Context& ctx, http::Incoming& request, http::Reply& reply) {
      const std::string path = request.Path();
      bodies_.TryPush(request.ReadAll().value_or("cut off"));
      headers_.TryPush(request.headers);
      if (path == "/silent") (void)Sleep(ctx, 20s);
      if (path == "/moved") reply.headers.push_back({"Location", "/200"});
      reply.status = path == "/moved" ? 302 : std::atoi(path.c_str() + 1);
      if (!path.ends_with("/cut")) return;
      reply.body = "{";
      (void)reply.Flush();
      throw std::runtime_error("out of memory");
    });
    address_ = Format("http://127.0.0.1:{}", server_->Listen("127.0.0.1:0").value());
  }

  static std::string Pushed(Push::Options options) {
    options.attempts = 1;
    return MapLinks({.push = Push(std::move(options))})
        .Execute(Context().Within(20s), "", Route({{"destination", " Café & Bar "}, {"mode", "walk"}}))
        .value();
  }

  Queue<std::string> bodies_{100};
  Queue<http::Headers> headers_{100};
  std::optional<http::Server> server_;
  std::string address_;
};

TEST_F(MapPushTest, OffersTheLinkOnThePhone) {
  for (const std::string token : {"", "secret"}) {
    EXPECT_EQ(Pushed({.url = address_ + "/200", .token = token}), std::string("push:") + kLink);
    EXPECT_EQ(bodies_.Pop(Context()).value(), "Route: Café & Bar");
    const http::Headers headers = headers_.Pop(Context()).value();
    EXPECT_EQ(http::Find(headers, "Title"), "Route");
    EXPECT_EQ(http::Find(headers, "Click"), kLink);
    EXPECT_EQ(http::Find(headers, "Tags"), "world_map");
    EXPECT_EQ(http::Find(headers, "Actions"), std::string("view, Navigation starten, ") + kLink);
    EXPECT_EQ(http::Find(headers, "Authorization"), token.empty() ? "" : "Bearer secret");
  }
}

TEST_F(MapPushTest, WhatTheTopicAcceptedIsOnThePhone) {
  const log::Capture logged;  // of the server's exception
  EXPECT_EQ(Pushed({.url = address_ + "/200/cut"}), std::string("push:") + kLink);
  EXPECT_EQ(Pushed({.url = address_ + "/403/cut"}), kLink);
  server_.reset();
}

TEST_F(MapPushTest, AFailedPushLeavesTheLink) {
  for (const char* path : {"/403", "/500", "/moved"}) EXPECT_EQ(Pushed({.url = address_ + path}), kLink) << path;
  EXPECT_EQ(Pushed({.url = address_ + "/silent", .client = http::Client({.limit = 50ms})}), kLink);
  server_.reset();
  EXPECT_EQ(Pushed({.url = address_ + "/200"}), kLink) << "nobody there";
  EXPECT_EQ(Pushed({.url = "no address"}), kLink);
}

TEST(Push, TriesAgainButDoesNotFloodThePhone) {
  const struct {
    http::Fault fault;
    long arrived;
  } cases[] = {{http::Refusal(503), 5}, {http::Refusal(400), 1}, {http::kMute, 3}};
  for (const auto& [fault, arrived] : cases) {
    http::TestService topic([](const http::Request&) { return http::Response(); });
    for (int i = 0; i < 10; ++i) topic.Fail("Tea", fault);
    const Push push({.url = topic.url(), .attempts = 5, .pause = [](const Context&, Duration) { return Result<>(); }});
    const Result<> sent = push.Send(Context().Within(20s), {.text = "Tea"});
    ASSERT_FALSE(sent);
    EXPECT_EQ(topic.Count(), arrived);
    EXPECT_EQ(capability::IsFinal(sent.error()), arrived < 5) << "whoever sends it must not begin anew";
  }
}

}  // namespace
}  // namespace kesp::capture

/*
 * Checks against a local HTTP service what the webhook posts, that a second ring posts nothing,
 * and how a refusal is reported.
 */
#include "clock/webhook.h"

#include <gtest/gtest.h>

#include "base/http/service_for_tests.h"

namespace kesp::clock {
namespace {

TEST(Webhook, HearsOfTheFirstRing) {
  http::TestService service([](const http::Request&) { return http::Response{.status = 204}; });
  const Webhook webhook(
      {.url = service.url(), .token = "secret", .text = [](const Item& item) { return item.name + "!"; }});
  const Time end = ParseRfc3339("2026-03-02T06:54:00+01:00").value();
  // Snoozed by nine minutes, so `at` is 06:45 and `end` 06:54; the body must carry the latter.
  const Item item = {.id = "alarm-1",
                     .kind = kind::kAlarm,
                     .name = "Sport",
                     .end = end,
                     .at = end - std::chrono::minutes(9),
                     .snoozed = true,
                     .device = "bedroom",
                     .language = "de"};
  ASSERT_TRUE(webhook.Send({}, {.item = item}));
  // Succeeds without a call, which is why one request is expected below.
  ASSERT_TRUE(webhook.Send({}, {.item = item, .count = 2}));
  const std::vector<http::Request> requests = service.Requests();
  ASSERT_EQ(requests.size(), 1u);
  // `device_name` and `area` are empty here and so missing from the document.
  EXPECT_EQ(requests[0].body, R"({"id":"alarm-1","kind":"alarm","name":"Sport","at":"2026-03-02T06:54:00+01:00",)"
                              R"("device":"bedroom","lang":"de","text":"Sport!","late":false})");
  EXPECT_EQ(http::Find(requests[0].headers, "Authorization"), "Bearer secret");

  service.Fail("", http::Refusal(302));
  EXPECT_EQ(webhook.Send({}, {.item = item}).error().text(), "ring webhook: status 302");
}

}  // namespace
}  // namespace kesp::clock

/*
 * Runs the program against a real NATS server, both as a device that speaks over the bus and as a
 * listener that counts the events in the stream. The bus is killed and started again on the way,
 * and the count shows that no event of that time is lost. Each sentence that changes the shopping
 * list adds one event, so the expected counts simply go up.
 */
#include <gmock/gmock.h>

#include <chrono>
#include <string>

#include "app/server_for_tests.h"
#include "base/json.h"
#include "bus/nats.h"
#include "bus/server_for_tests.h"

namespace kesp::app {
namespace {

using namespace std::chrono_literals;
using testing::HasSubstr;

Context Soon() { return Context().Within(20s); }

std::string Ask(bus::Nats& nats, std::string_view text) {
  const std::string said = json::Write(json::Object{{"text", text}});
  const Result<bus::Message> card = nats.Request(Soon(), {.subject = "kesp.input.kitchen", .data = said});
  // A failed request gives its error text, which then shows up in the failed comparison.
  return card ? json::Parse(card->data).value()["spoken"].TextOrEmpty() : card.error().text();
}

// How many events the stream holds, once there are so many.
int64_t Events(bus::Nats& nats, int64_t count) {
  int64_t events = 0;
  // Ends early once the count is reached, otherwise after 20 seconds with the last number seen.
  // More events than asked for are returned as they are, so that a duplicate can fail the test.
  for (const Context soon = Soon(); soon.Alive() && events < count; std::this_thread::sleep_for(10ms)) {
    const Result<bus::Message> info = nats.Request(soon, {.subject = "$JS.API.STREAM.INFO.KESP_EVENTS"});
    if (info) events = *json::Parse(info->data).value()["state"]["messages"].Int();
  }
  return events;
}

TEST(Bus, DevicesSpeakOverItAndOthersHearWhatHappens) {
  bus::ServerForTests bus;
  const auto nats = bus::Nats::Connect({.url = bus.Url(), .pause = 50ms}).value();
  ServerForTests kesp(kLocal, {"KESP_NATS_URL=" + bus.Url()});
  ASSERT_TRUE(kesp.Start()) << kesp.Log();
  EXPECT_THAT(kesp.Log(), HasSubstr("\"nats connected\" input_devices=1"));
  EXPECT_EQ(Ask(*nats, "Setz Milch auf die Einkaufsliste"), "Steht drauf.");
  EXPECT_EQ(Events(*nats, 1), 1);

  const auto health = [&kesp] {
    return json::Parse(kesp.Call(kBrowser, {.url = "/healthz"}).body).value()["connections"]["nats"];
  };
  EXPECT_EQ(health()["server"].TextOrEmpty(), bus.Url());
  bus.Kill();
  // Said right after the kill, when the program may not have noticed the loss yet. The next
  // sentence comes after the health check has reported it, so both cases are covered.
  EXPECT_EQ(kesp.Call(kBrowser, Say("Setz Brot auf die Einkaufsliste")).status, 200);
  while (health()["ok"] == json::Value(true)) std::this_thread::sleep_for(10ms);
  EXPECT_EQ(kesp.Call(kBrowser, Say("Setz Eier auf die Einkaufsliste")).status, 200);
  bus.Start();
  // Milk from before the kill, then bread and eggs from the time without a bus.
  EXPECT_EQ(Events(*nats, 3), 3);
  EXPECT_EQ(Ask(*nats, "Setz Salz auf die Einkaufsliste"), "Steht drauf.");

  // What it has just done still leaves.
  EXPECT_EQ(kesp.Call(kBrowser, Say("Setz Öl auf die Einkaufsliste")).status, 200);
  EXPECT_EQ(kesp.End(SIGTERM), 0);
  // Salt was the fourth event and oil the fifth, sent although the program was told to end right
  // after it.
  EXPECT_EQ(Events(*nats, 5), 5);

  bus.Kill();
  // A bus lost while running is bridged, but one that is missing at the start is an error.
  EXPECT_FALSE(kesp.Start());
  EXPECT_THAT(kesp.Log(), HasSubstr("error: bus of KESP_NATS_URL: nats at "));
}

}  // namespace
}  // namespace kesp::app

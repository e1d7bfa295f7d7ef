/*
 * Runs the input against a NATS server and a house made for tests, and speaks to it as devices
 * would. Requests go out on a device's subject, and the tests look at the raw reply, at the card
 * in it, or at the request that reached the pipeline's translate service. They cover bad input,
 * ids, trusted origins, stopping and the faults of the devices file.
 */
#include "api/bus_input.h"

#include <gmock/gmock.h>

#include <atomic>
#include <chrono>
#include <functional>
#include <stdexcept>
#include <string>
#include <utility>
#include <vector>

#include "base/log.h"
#include "bus/server_for_tests.h"
#include "pipeline/road/house_for_tests.h"

namespace kesp::api {
namespace {

using namespace std::chrono_literals;
using testing::HasSubstr;
using testing::StartsWith;

// The kitchen has a feature but no trust, the hall has trust but no features, and the shelf relies
// on the defaults alone.
constexpr std::string_view kDevices = R"({"devices": {}, "nats": {
    "kitchen": {"mode": "interactive", "speaker": "anna", "features": ["speak"]},
    "hall": {"mode": "interactive", "speaker": "anna", "trust_origin": true},
    "shelf": {}}})";

// A house whose devices speak over NATS, and what the pipeline was asked.
class BusInputTest : public testing::Test {
 protected:
  core::Card Say(std::string_view device, std::string message) {
    return json::Read<core::Card>(Send(device, std::move(message))).value();
  }

  // Gives the reply as it was sent, so that errors can be compared letter by letter.
  std::string Send(std::string_view device, std::string message) {
    const Context soon = Context().Within(10s);
    const std::string subject = Format("kesp.input.{}", device);
    return nats_->Request(soon, {.subject = subject, .data = std::move(message)}).value().data;
  }

  Time Now() {
    // Throws once and resets itself, so that the request after the broken one works again. The
    // flag is atomic because the input's task reads it while the test sets it.
    if (breaks_.exchange(false)) throw std::runtime_error("broken");
    return house_.now;
  }

  const bus::ServerForTests server_;
  const std::unique_ptr<bus::Nats> nats_ = bus::Nats::Connect({.url = server_.Url()}).value();
  std::function<void()> meanwhile_ = [] {};
  std::vector<core::Request> heard_;  // what the rules leave to a model
  std::atomic<bool> breaks_ = false;
  // Stands in for the model: notes the request, runs what the test wants to happen meanwhile, and
  // understands nothing. It uses the members above, which therefore have to be declared before the
  // house.
  pipeline::House house_{[this](pipeline::Parts& parts) {
    parts.services.translate = [this](const Context&, const core::Inquiry& inquiry) {
      heard_.push_back(inquiry.request);
      meanwhile_();
      return core::Understanding();
    };
  }};
  RequestIds ids_{house_.cards(), nullptr};
  // Declared last and so destroyed first, while the house, the ids and the connection that it
  // refers to still exist.
  const std::unique_ptr<BusInput> input_ = BusInput::Open(*nats_, ParseBusDevices(kDevices).value(),
                                                          {.pipeline = house_.pipeline(),
                                                           .cards = house_.cards(),
                                                           .tasks = house_.tasks(),
                                                           .now = [this] { return Now(); }},
                                                          ids_)
                                               .value();
};

TEST_F(BusInputTest, ASentenceGetsItsCard) {
  const core::Card card = Say("kitchen", R"({"text": " Notiz: Milch holen ", "recorded_at": "2026-03-11T09:02:00Z"})");
  EXPECT_EQ(pipeline::Told(card), "note.create done: Notiz gespeichert.");
  EXPECT_EQ(card.request_id.size(), 32u);
  EXPECT_EQ(card.device, "nats:kitchen");
  EXPECT_EQ(card.recorded_at, house_.now);  // not in two minutes
  // In turn: nothing, no JSON, no text, only blanks, and a text that is a number. All get the same
  // answer.
  for (const std::string message : {"", "Licht an", "{}", R"({"text": "  "})", R"({"text": 7})"}) {
    EXPECT_EQ(Send("kitchen", message), R"({"error":"invalid request"})") << message;
  }
  breaks_ = true;
  EXPECT_EQ(Send("kitchen", R"({"text": "Licht an"})"), R"({"error":"internal error"})");
  // The exception ended one request and not the task that serves the kitchen.
  EXPECT_EQ(Say("kitchen", R"({"text": "Notiz: Milch"})").status, core::status::kDone);
}

// Two devices that count their requests from 1.
TEST_F(BusInputTest, AnIdBelongsToOneDevice) {
  const core::Card milk = Say("kitchen", R"({"id": "1", "text": "Notiz: Milch"})");
  const core::Card eggs = Say("hall", R"({"id": "1", "text": "Notiz: Eier"})");
  EXPECT_EQ(milk.text, "Notiz: Milch");
  EXPECT_EQ(eggs.text, "Notiz: Eier");
  // The same id from the same device brings back the first card. Four sentences therefore leave
  // two cards.
  EXPECT_EQ(Say("kitchen", R"({"id": "1", "text": "Notiz: Milch"})").request_id, milk.request_id);
  EXPECT_EQ(Say("hall", R"({"id": "1", "text": "Notiz: Eier"})").request_id, eggs.request_id);
  EXPECT_EQ(house_.cards().RecentCards(10).size(), 2u);
}

TEST_F(BusInputTest, OnlyTrustedDevicesSayWhereTheySpeak) {
  // Asks something that the rules leave to the model, so that the request ends up in heard_. The
  // reply has come by then, which makes its last entry the one just asked.
  const auto heard = [this](std::string_view device, std::string_view more) {
    Send(device, Format(R"({{"text": "Wie hoch ist der Mount Everest", {}}})", more));
    const core::Request& request = heard_.back();
    const core::Origin& origin = request.origin;
    return Format("{} {} {} | {} {} {} {}", request.device, request.speaker, request.room, origin.connector,
                  origin.name, origin.area, origin.features.size());
  };
  const std::string_view origin = R"("speaker": "ben", "origin": {"connector": "x", "name": "wall", "area": "Flur"})";
  // Speaker and origin are ignored: "anna" and the one feature come from the device's entry.
  EXPECT_EQ(heard("kitchen", origin), "nats:kitchen anna  | nats kitchen  1");
  // The speaker, name and area are taken over, but the connector "x" gives way to "nats".
  EXPECT_EQ(heard("hall", origin), "nats:hall ben Flur | nats wall Flur 0");
  // A name alone is too little, so the origin stays that of the hall.
  EXPECT_EQ(heard("hall", R"("origin": {"name": "wall"})"), "nats:hall anna  | nats hall  0");
}

TEST_F(BusInputTest, WhatHasBegunIsAnsweredBeforeTheEnd) {
  // Tells the test that the request has reached the model. Without it, Stop might come before the
  // sentence does.
  Queue<int> begun(1);
  meanwhile_ = [begun]() mutable {
    begun.TryPush(1);
    // Keeps the request under way while the test calls Stop.
    std::this_thread::sleep_for(100ms);
  };
  std::string answer;
  Tasks tasks;
  tasks.Go("device", [&](const Context&) { answer = Send("kitchen", R"({"text": "Wie hoch ist der Everest"})"); });
  (void)begun.Pop({});
  input_->Stop(Context().Within(10s));
  tasks.Join();
  EXPECT_THAT(answer, HasSubstr("request_id"));
  // With the subscription gone, the server itself reports that there is no one to answer.
  const Result<bus::Message> late = nats_->Request({}, {.subject = "kesp.input.kitchen", .data = "{}"});
  EXPECT_TRUE(late.error().Is<bus::NobodyListens>());
}

TEST(BusDevices, FaultsOfTheFileAreNamed) {
  // A file without a "nats" part is fine and names no devices.
  EXPECT_TRUE(ParseBusDevices(R"({"devices": {}})").value().empty());
  const std::pair<std::string_view, std::string_view> kCases[] = {
      {R"({"nats": {"a": {"mode": "on"}}})", R"(nats device "a" has mode "on"; use "one-way" or "interactive")"},
      {R"({"nats": {"*": {}}})", R"(nats device "*": use a name without blanks, "*" and ">")"},
      {R"({"nats": ["a"]})", "nats: "},
  };
  for (const auto& [file, error] : kCases) {
    // Only the beginning is compared, since after "nats: " the JSON reader goes on in its own
    // words.
    EXPECT_THAT(ParseBusDevices(file).error().text(), StartsWith(error));
  }
}

}  // namespace
}  // namespace kesp::api

/*
 * Tries Events against a NATS server that the tests can hang, kill and start again. Events go out
 * through Events, but what came of them is read back past it, from the server's own stream API or
 * a plain subscription, so that a loss or a double shows. Publish does not wait, so the counts are
 * polled until they are reached or ten seconds have passed.
 */
#include "bus/events.h"

#include <gmock/gmock.h>

#include <chrono>
#include <string>

#include "base/log.h"
#include "bus/server_for_tests.h"

namespace kesp::bus {
namespace {

using namespace std::chrono_literals;
using testing::HasSubstr;

Context Soon() { return Context().Within(10s); }

// A question to the server about its streams.
json::Value Api(Nats& nats, std::string_view what, std::string data = "") {
  // The server reports a failed question, such as one about a missing stream, in the "error" field
  // of its answer and not as a failed request, so callers can look for it there.
  const Message answer = nats.Request(Soon(), {.subject = Format("$JS.API.STREAM.{}", what), .data = data}).value();
  return json::Parse(answer.data).value();
}

int64_t Count(Nats& nats, std::string_view stream = "KESP_EVENTS") {
  return *Api(nats, Format("INFO.{}", stream))["state"]["messages"].Int();
}

// Waits until the events' stream holds so many.
void Await(Nats& nats, int64_t count) {
  // The loop also ends with too many messages or when the time is up; the exact comparison below
  // then tells.
  for (const Context soon = Soon(); soon.Alive() && Count(nats) < count;) std::this_thread::sleep_for(1ms);
  EXPECT_EQ(Count(nats), count);
}

// The server stands first, so it is destroyed last and is still there for the round trip with
// which the connection ends.
class EventsTest : public testing::Test {
 protected:
  ServerForTests server_;
  std::unique_ptr<Nats> nats_ = Nats::Connect({.url = server_.Url(), .pause = 50ms}).value();
};

TEST_F(EventsTest, AnOutageLosesAndDoublesNothing) {
  const auto events = Events::Open(Soon(), *nats_, {}).value();
  events->Publish("kesp.event.card.done", "r0", json::Write(json::Object{{"text", "Milch"}}));
  events->Publish("kesp.event.card.done", "r0", json::Write(json::Object{{"text", "Milch"}}));
  Await(*nats_, 1);

  for (const bool killed : {false, true}) {
    killed ? server_.Kill() : server_.Hang();
    const Monotonic::time_point start = Monotonic::now();
    for (int place = 0; place < 100; ++place) {
      // The id holds the round, as in "false 7" and "true 7". With equal ids the second round
      // would pass for repeats of the first and not be stored.
      events->Publish("kesp.event.card.done", Format("{} {}", killed, place),
                      json::Write(json::Object{{"place", place}}));
    }
    EXPECT_LT(Monotonic::now() - start, 100ms);
    EXPECT_FALSE(events->HandOut(Soon(), "kesp.command.agent.delegate", "r1#0", "Hotel"));
    killed ? server_.Start() : server_.GoOn();
    ASSERT_TRUE(nats_->Connected(Soon()));
    // One event from before the outages, then a hundred from each.
    Await(*nats_, killed ? 201 : 101);
  }
  // Work that was refused during an outage must not turn up after it.
  EXPECT_EQ(Count(*nats_, "KESP_COMMANDS"), 0);
  EXPECT_TRUE(events->HandOut(Soon(), "kesp.command.agent.delegate", "r2#0", "Hotel"));
  EXPECT_EQ(Count(*nats_, "KESP_COMMANDS"), 1);
}

TEST_F(EventsTest, WhatWaitsAtTheEndStillLeaves) {
  Queue<Message> watched = nats_->Subscribe("kesp.event.>").value();
  log::Capture capture;
  {
    // The destructor at the end of this block has to let the 500 events leave.
    const auto events = Events::Open(Soon(), *nats_, {}).value();
    events->Publish("kesp.event.card.done", "large", std::string(2 << 20, 'x'));  // more than the server takes
    for (int place = 0; place < 500; ++place) {
      events->Publish("kesp.event.card.done", std::to_string(place), json::Write(json::Object{{"place", place}}));
    }
  }
  EXPECT_EQ(Count(*nats_), 500);
  const std::vector<log::Record> log = capture.Take();
  // A single record: the large event is given up after one refusal, and ending says nothing more.
  ASSERT_EQ(log.size(), 1u);
  EXPECT_EQ(log.front().message, "nats refuses an event");
  for (int place = 0; place < 500; ++place) {
    const Message event = watched.Pop(Soon()).value();
    ASSERT_EQ(event.subject + " " + event.data, Format("kesp.event.card.done {{\"place\":{}}}", place));
  }
}

TEST_F(EventsTest, StreamsAreSetToTheirTemplateOrUsedAsTheyAre) {
  const auto open = [this](const Events::Streams& streams) {
    const auto events = Events::Open(Soon(), *nats_, streams);
    return events ? (*events)->Health()["streams"].TextOrEmpty() : events.error().text();
  };
  EXPECT_EQ(open({.existing = true}),
            "nats: stream KESP_EVENTS does not exist; create it or let kesp create the streams");
  Api(*nats_, "CREATE.KESP_EVENTS", R"({"name":"KESP_EVENTS","subjects":["kesp.event.>"],"max_msgs":1})");
  // The stream made by hand passes although its max_msgs is not the template's; only the second
  // one is missed.
  EXPECT_EQ(open({.existing = true}),
            "nats: stream KESP_COMMANDS does not exist; create it or let kesp create the streams");
  EXPECT_EQ(open({}), "created");
  const json::Value events = Api(*nats_, "INFO.KESP_EVENTS")["config"];
  EXPECT_EQ(events["max_msgs"], json::Value(-1));
  // JetStream states ages in nanoseconds: 90 days are 7776000000000000.
  EXPECT_EQ(events["max_age"], json::Value(Duration(90 * 24h).count()));
  EXPECT_EQ(Api(*nats_, "INFO.KESP_COMMANDS")["config"]["retention"], json::Value("workqueue"));
  EXPECT_EQ(open({.existing = true}), "existing");
  EXPECT_THAT(open({.replicas = 7}), HasSubstr("nats: stream KESP_EVENTS: "));
}

// Others then hear what happens while they listen, and nothing is kept.
TEST_F(EventsTest, WithoutStreamsEventsOnlyPassBy) {
  Queue<Message> watched = nats_->Subscribe("kesp.>").value();
  const auto events = Events::Open(Soon(), *nats_, {.on = false}).value();
  events->Publish("kesp.event.card.done", "r1", R"("Milch")");
  EXPECT_EQ(watched.Pop(Soon()).value().data, "\"Milch\"");
  EXPECT_TRUE(events->HandOut(Soon(), "kesp.command.agent.delegate", "r2#0", "Hotel"));
  EXPECT_EQ(watched.Pop(Soon()).value().data, "\"Hotel\"");
}

// As one in a container does that is started anew.
TEST_F(EventsTest, AServerThatHasLostItsStreamsGetsThemBack) {
  const auto events = Events::Open(Soon(), *nats_, {}).value();
  Api(*nats_, "DELETE.KESP_EVENTS");
  events->Publish("kesp.event.card.done", "r1", R"("Milch")");
  // Until the stream is back, INFO answers with an error and has no state for Count to read.
  for (const Context soon = Soon(); soon.Alive() && !Api(*nats_, "INFO.KESP_EVENTS")["error"].IsNull();) {
    std::this_thread::sleep_for(1ms);
  }
  Await(*nats_, 1);
}

}  // namespace
}  // namespace kesp::bus

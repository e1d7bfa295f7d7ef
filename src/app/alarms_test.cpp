// What people sleep by: the program rings on time, also when it is killed meanwhile.
#include <gmock/gmock.h>

#include <chrono>
#include <string>
#include <thread>

#include "app/server_for_tests.h"
#include "base/http/service_for_tests.h"
#include "base/json.h"
#include "base/time.h"

namespace kesp::app {
namespace {

using namespace std::chrono_literals;

// Runs the real server on a data folder that outlives each kill, and listens as the browser device
// to what it is told. A second HTTP service stands in for the notification topic and counts what
// reaches it.
class AlarmsTest : public testing::Test {
 protected:
  std::string Get(std::string_view path) const { return server_.Call(kBrowser, {.url = std::string(path)}).body; }

  // What the device is told next with these words; nothing after half a minute.
  std::string Hear(std::string_view words) const {
    // 300 rounds with a pause of 100 ms make the half minute; the time of the calls comes on top.
    for (int i = 0; i < 300; ++i) {
      const json::Value late = json::Parse(Get("/v1/late")).value();
      for (const json::Value& told : *late.List()) {
        if (told["text"].TextOrEmpty().contains(words)) return told["text"].TextOrEmpty();
      }
      std::this_thread::sleep_for(100ms);
    }
    return "";
  }

  std::string Tell(std::string_view text) const { return server_.Call(kBrowser, Say(text)).body; }

  // The server's settings contain the folder's path and the topic's URL, so both are declared
  // before it. They also outlive it, as members go in reverse order.
  const TempFolder data_;
  http::TestService topic_{[](const http::Request&) { return http::Response(); }};
  ServerForTests server_{kLocal,
                         {"KESP_DATA_DIR=" + data_.path(), "KESP_NTFY_URL=" + topic_.url(), "KESP_RING_EVERY_SEC=1",
                          "KESP_RING_REPEAT=1000"}};
};

TEST_F(AlarmsTest, GoOnAfterAKill) {
  // One line of the clock's file, as if an earlier run had left a running alarm there.
  const auto item = [](std::string_view id, std::string_view name, Duration from_now) {
    const std::string end = Rfc3339(SystemNow() + from_now);
    return Format(R"({{"id": "{}", "kind": "alarm", "name": "{}", "end": "{}", "at": "{}", "state": "running",)"
                  R"("device": "browser", "lang": "de"}})"
                  "\n",
                  id, name, end, end);
  };
  // One alarm ended two hours ago while nothing ran, one is due in a second, and the last line
  // breaks off in the middle as after an interrupted write. The server must start in spite of it.
  ASSERT_TRUE(file::Replace(data_.Path("clock.jsonl"), item("alarm-1", "Verpasst", -2h) + item("alarm-2", "Zug", 1s) +
                                                           R"({"id": "alarm-3", "kind": "al)"));
  ASSERT_TRUE(server_.Start()) << server_.Log();
  EXPECT_THAT(Hear("„Verpasst“"), testing::EndsWith("hat nicht geklingelt."));
  for (int ring = 1; ring <= 2; ++ring) EXPECT_THAT(Hear("„Zug“"), testing::StartsWith("Wecker"));
  EXPECT_TRUE(topic_.Await(Context().Within(30s), "Zug"));
  // SIGKILL cannot be caught, so the server gets no chance to save anything on its way out.
  server_.End(SIGKILL);

  ASSERT_TRUE(server_.Start()) << server_.Log();
  EXPECT_THAT(Hear("„Zug“"), testing::StartsWith("Wecker"));
  // The alarm rang at least twice before the kill and again after the restart, yet the topic got
  // one message for "Verpasst" and one for "Zug".
  EXPECT_EQ(topic_.Count(), 2) << "what was missed, and only the first ring";
  EXPECT_EQ(Tell("Stopp"), "✅ Wecker aus.");
  EXPECT_EQ(Tell("Timer 10 Minuten"), "✅ 10 Minuten, läuft.");
  server_.End(SIGKILL);

  ASSERT_TRUE(server_.Start()) << server_.Log();
  const json::Value timers = json::Parse(Get("/v1/timers")).value();
  // The stopped alarm and the missed one must not come back; only the timer set just before the
  // kill is left.
  ASSERT_EQ(timers["items"].List()->size(), 1u);
  const std::string id = timers["items"].List()->front()["id"].TextOrEmpty();
  EXPECT_EQ(server_.Call(kBrowser, {.method = "POST", .url = Format("/v1/timers/{}/pause", id)}).status, 200);
  // A moment has passed between setting and pausing, so a little less than 10 minutes is left,
  // which is told as 9.
  EXPECT_THAT(Tell("Wie lange läuft der Timer noch?"), testing::HasSubstr("Pausiert, noch 9 Minuten"));
}

// A program that cannot serve its devices leaves the reminder to the next one.
TEST_F(AlarmsTest, WaitUntilTheirDevicesAreServed) {
  const std::string journal = data_.Path("journal.jsonl");
  ASSERT_TRUE(
      file::Replace(journal, Format(R"({{"id": "journal-1", "capability": "reminder.create", "device": "browser",)"
                                    R"("params": {{"title": "Müll", "time": {{"start": "{}"}}}}}})",
                                    Rfc3339(SystemNow()))));
  // The address without its scheme. The topic service already listens there, so the second server
  // cannot take it and its start fails.
  const std::string taken = topic_.url().substr(std::string_view("http://").size());
  ServerForTests second({"-insecure-example-tokens", "-addr", taken}, {"KESP_DATA_DIR=" + data_.path()});
  EXPECT_FALSE(second.Start());
  ASSERT_TRUE(server_.Start()) << server_.Log();
  // The reminder was already due while the second server tried to start on the same folder. It
  // must still be told here, so the failed start may not have used it up.
  EXPECT_EQ(Hear("Müll"), "Erinnerung: Müll");
}

}  // namespace
}  // namespace kesp::app

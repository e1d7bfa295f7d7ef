// Whom timers, alarms and reminders reach.
#include <gmock/gmock.h>

#include <atomic>
#include <chrono>
#include <string>
#include <string_view>
#include <thread>
#include <vector>

#include "base/hash.h"
#include "base/http/service_for_tests.h"
#include "base/log.h"
#include "base/temp_folder_for_tests.h"
#include "wire/application.h"
#include "wire/components.h"

namespace kesp::wire {
namespace {

using namespace std::chrono_literals;
using testing::UnorderedElementsAre;

class ClockTest : public testing::Test {
 protected:
  std::unique_ptr<Application> Build(Options options = {}) {
    options.data_dir = folder_.Path("data");
    options.timezone = "Europe/Berlin";
    options.now = [this] { return Time(now_); };
    return wire::Build(std::move(options)).value();
  }

  static std::string Say(const Application& app, std::string_view text, std::string_view language = "de") {
    return app.pipeline
        .Handle({}, {.id = NewId(),
                     .text = std::string(text),
                     .language = std::string(language),
                     .device = "kitchen:sat1",
                     .mode = core::mode::kInteractive,
                     .origin = {.name = "Küche"}})
        .spoken;
  }

  void After(Duration span, Application& app) {
    now_ += std::chrono::floor<std::chrono::seconds>(span).count();
    app.clock->Tick();
    if (app.reminders) app.reminders->Tick();
  }

  // The next text that its device is told.
  static std::string Hear(Application& app) {
    for (int i = 0; i < 1000; ++i) {
      const std::vector<api::LateAnswer> answers = app.late.Take("kitchen");
      if (!answers.empty()) return Format("{}: {}", answers.at(0).origin.name, answers.at(0).text);
      std::this_thread::sleep_for(10ms);
    }
    return "";
  }

  // The title and the text of each push, once there are so many.
  std::vector<std::string> Pushes(long count) {
    const Result<> come = topic_.Await(Context().Within(10s), "", count);
    std::vector<std::string> pushes;
    for (const http::Request& push : topic_.Requests()) {
      pushes.push_back(Format("{}: {}", http::Find(push.headers, "Title"), push.body));
    }
    return pushes;
  }

  const TempFolder folder_;
  const log::Capture log_;
  std::atomic<int64_t> now_ = ParseRfc3339("2026-03-11T18:00:00+01:00")->seconds();  // also asked for by other threads
  http::TestService topic_{[](const http::Request&) { return http::Response(); }};
};

TEST_F(ClockTest, RingsOnItsDeviceAndOnceOnThePhone) {
  http::TestService webhook([](const http::Request&) { return http::Response(); });
  const auto app = Build({.ntfy_url = topic_.url(), .ring_webhook_url = webhook.url(), .ring_repeats = 2});
  EXPECT_EQ(Say(*app, "Pizza-Timer 10 Minuten"), "Pizza-Timer, 10 Minuten, läuft.");
  After(10min, *app);
  EXPECT_EQ(Hear(*app), "Küche: Der Pizza-Timer ist abgelaufen.");
  After(1min, *app);
  EXPECT_EQ(Hear(*app), "Küche: Der Pizza-Timer ist abgelaufen.");
  After(1min, *app);

  EXPECT_EQ(Say(*app, "Wake me at seven", "en-US"), "Your alarm is set for 7 AM tomorrow.");
  After(12h + 48min, *app);
  EXPECT_EQ(Hear(*app), "Küche: Your alarm – it's 7 AM.");
  EXPECT_THAT(Pushes(2),
              UnorderedElementsAre("Timer: Der Pizza-Timer ist abgelaufen.", "Alarm: Your alarm – it's 7 AM."));
  ASSERT_TRUE(webhook.Await(Context().Within(10s), "Your alarm", 1));
  EXPECT_EQ(webhook.Count(), 2);
}

TEST_F(ClockTest, RemindsOnItsDeviceAndOnThePhone) {
  const auto app = Build({.ntfy_url = topic_.url(), .event_heads_up = 15min});
  topic_.Fail("Müll", http::Refusal(503));
  Say(*app, "Erinnere mich in einer Stunde an den Müll");
  After(1h, *app);
  EXPECT_EQ(Hear(*app), "Küche: Erinnerung: Müll");
  Say(*app, "Remind me in one hour to call mum", "en-US");
  After(1h, *app);
  EXPECT_EQ(Hear(*app), "Küche: Reminder: call mum");
  Say(*app, "Trag heute um 21 Uhr Kino ein");
  After(50min, *app);
  EXPECT_EQ(Hear(*app), "Küche: In 10 Minuten: Kino");
  EXPECT_THAT(Pushes(4), UnorderedElementsAre("Erinnerung: Müll", "Erinnerung: Müll", "Reminder: call mum",
                                              "Erinnerung: In 10 Minuten: Kino"));
}

// Also without a folder, and when nobody could ring at the time.
TEST_F(ClockTest, TellsLaterWhatFellDue) {
  const auto app = wire::Build({.timezone = "Europe/Berlin", .now = [this] { return Time(now_); }}).value();
  EXPECT_EQ(Say(*app, "Erinnere mich um 19 Uhr an den Müll"), "Ich erinnere dich heute um 19 Uhr.");
  EXPECT_EQ(Say(*app, "Weck mich um halb acht"), "Wecker für morgen 7:30 gestellt.");
  After(3h, *app);
  EXPECT_EQ(Hear(*app), "Küche: Erinnerung von 19 Uhr: Müll");
  After(12h, *app);
  EXPECT_EQ(Hear(*app), "Küche: Dein Wecker von 7:30 hat nicht geklingelt.");
}

// Nobody is promised what nobody would hear.
TEST_F(ClockTest, RemindsOnlyWhereSomebodyHears) {
  const auto app = Build({.remind_late = false});
  EXPECT_EQ(Say(*app, "Erinnere mich in einer Stunde an den Müll"),
            "Notiert – Erinnerungen kann ich noch nicht zustellen.");
  After(1h, *app);
  EXPECT_THAT(app->late.Take("kitchen"), testing::IsEmpty());
}

TEST_F(ClockTest, TextsGoWhereTheirUserWantsThem) {
  const struct {
    std::string_view mode;
    bool has_topic;
    std::string_view channel;
  } cases[] = {
      {"", true, "ntfy"},       {" ntfy ", true, "ntfy"}, {"late:kitchen", true, "late:kitchen"},
      {"off", true, "none"},    {"", false, "none"},      {"ntfy", false, "none"},
      {"late:", false, "none"},
  };
  for (const auto& [mode, has_topic, channel] : cases) {
    const auto app = Build({.ntfy_url = has_topic ? topic_.url() : "", .send_to_me = std::string(mode)});
    const SendToMe send = SenderToMe(*app);
    EXPECT_EQ(send ? send({}, "42 Euro").value() : "none", channel) << mode;
    EXPECT_EQ(app->late.Take("kitchen").size(), channel.starts_with("late") ? 1u : 0u) << mode;
  }
  EXPECT_THAT(Pushes(2), UnorderedElementsAre("kesp: 42 Euro", "kesp: 42 Euro"));
}

}  // namespace
}  // namespace kesp::wire

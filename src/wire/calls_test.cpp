// Who dials, and what reaches the user by phone.
#include <gmock/gmock.h>

#include <string>
#include <string_view>

#include "base/log.h"
#include "base/queue.h"
#include "base/temp_folder_for_tests.h"
#include "calls/dialer.h"
#include "wire/devices.h"
#include "wire/talk_for_tests.h"

namespace kesp::wire {
namespace {

using namespace std::chrono_literals;

// Says what it was to read out.
class Speaker final : public calls::Dialer {
 public:
  explicit Speaker(Queue<std::string> said) : said_(std::move(said)) {}

  std::string Name() const override { return "speaker"; }
  bool CanAnnounce() const override { return true; }
  Result<std::string> Dial(const Context&, const calls::Call&) override { return Error("no"); }
  Result<std::string> Announce(const Context&, const calls::Announcement& announcement) override {
    said_.TryPush(Format("{} {}: {}", announcement.key, announcement.language, announcement.text));
    return "a1";
  }

 private:
  Queue<std::string> said_;
};

class CallsFileTest : public testing::Test {
 protected:
  std::string File(std::string_view content) const {
    file::Replace(folder_.Path("calls.json"), content).value();
    return folder_.Path("calls.json");
  }

  const TempFolder folder_;
  log::Capture log_;
};

TEST_F(CallsFileTest, SaysWhoDials) {
  const std::pair<std::string_view, std::string_view> cases[] = {
      {R"({"contacts": [{"kind": "cards"}]})", "unknown contact source \"cards\""},
      {R"({"contacts": ["directory"]})", "unknown contact source \"\""},
      {R"({"dialer": {"kind": "modem"}})", "unknown dialer \"modem\""},
      {R"({"dialer": {"kind": "asterisk-nats"}})", "asterisk-nats: url is required"},
  };
  for (const auto& [content, error] : cases) {
    const std::string path = File(content);
    EXPECT_EQ(Build({.calls_path = path}).error().text(), Format("calls {}: {}", path, error));
  }

  {
    const calls::DialerPlugin replacing("dry-run", [](const json::Value&) { return calls::MakeDryRun(); });
    EXPECT_EQ(Build({}).error().text(), "calls: dialer \"dry-run\" is built in and cannot be replaced by a plugin");
  }

  // Where things are only tried out, nothing rings.
  const std::string real = File(R"({"dialer": {"kind": "asterisk-nats", "url": "nats://127.0.0.1:1"}})");
  EXPECT_EQ(Build({.calls_path = real}).value()->calls->dialer().Name(), "asterisk-nats");
  Talk talk(ForTests({.calls_path = real}));
  EXPECT_EQ(talk.Say("Ruf Mama an"), "Helga Sommer, privat, anrufen?");
  EXPECT_EQ(talk.Say("Ja"), "Probelauf: Ich würde jetzt Helga Sommer anrufen. Es wird nicht wirklich gewählt.");
}

TEST_F(CallsFileTest, RingsForDevicesAndReminders) {
  Queue<std::string> said(10);
  const calls::DialerPlugin speaker("speaker", [&](const json::Value& entry) -> Result<std::shared_ptr<calls::Dialer>> {
    if (!entry["works"].Flag()) return Error("broken");
    return std::make_shared<Speaker>(said);
  });
  EXPECT_THAT(Build({.calls_path = File(R"({"dialer": {"kind": "speaker"}})")}).error().text(),
              testing::EndsWith("calls.json: dialer \"speaker\": broken"));

  Time now = *ParseRfc3339("2026-03-11T18:00:00+01:00");
  const auto app = Build({.calls_path = File(R"({"remind_call": true, "dialer": {"kind": "speaker", "works": true}})"),
                          .data_dir = folder_.Path("data"),
                          .remind_late = false,
                          .now = [&now] { return now; }})
                       .value();
  const api::Components components = ComponentsOf(*app);
  EXPECT_EQ(components.targets.at("call.start"), "speaker");
  EXPECT_FALSE(components.ring({}, "kitchen:1", "Essen!", "de").value());
  EXPECT_EQ(said.Pop(Context().Within(10s)).value(), "kitchen:1 de: Essen!");

  app->pipeline.Handle({}, {.id = "r1", .text = "Erinnere mich in einer Stunde an den Müll", .language = "de"});
  now = now + 1h;
  app->reminders->Tick();
  EXPECT_THAT(said.Pop(Context().Within(10s)).value(),
              testing::MatchesRegex("remind:[^:]+:1773252000 de: Erinnerung: Müll"));
}

}  // namespace
}  // namespace kesp::wire

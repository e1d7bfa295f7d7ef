/*
 * Runs the whole application against an HTTP service that plays the outside agent. Sentences go in
 * through Talk, and the tests compare what the user hears with what reached the gateway, whose
 * service can also count, hold back or fail requests. They follow questions that need a second
 * turn, messages that wait for a yes, answers that come late, and channels whose agent does not
 * exist.
 */
#include <gmock/gmock.h>

#include <chrono>

#include "base/file.h"
#include "base/http/service_for_tests.h"
#include "base/log.h"
#include "base/temp_folder_for_tests.h"
#include "wire/talk_for_tests.h"

namespace kesp::wire {
namespace {

using namespace std::chrono_literals;
using testing::HasSubstr;

// A gateway whose agent answers what it knows by heart.
class TestGateway final {
 public:
  std::string url() const { return service_.url(); }
  http::TestService& service() { return service_; }

 private:
  static http::Response Answer(const http::Request& request) {
    // The first entry found in the input wins, so the order matters. Capitals count: "Hotel" finds
    // the German question and "hotel" the English one. The empty word fits any input and must stay
    // last, since the result of find_if is used without a check.
    constexpr std::pair<std::string_view, std::string_view> kAnswers[] = {
        {"Channel: signal", "SENT 42"},
        {"Hotel", "**Welche** Stadt?"},
        {"hotel", "**Which** city?"},
        {"", "Das [Roma](https://roma.example) hat Zimmer."},
    };
    const json::Value turn = json::Parse(request.body).value();
    const auto& [word, text] = *std::ranges::find_if(
        kAnswers, [&](const auto& known) { return turn["input"].TextOrEmpty().contains(known.first); });
    const json::Object part = {{"type", "output_text"}, {"text", text}};
    const json::Object item = {{"type", "message"}, {"content", json::Array{part}}};
    return {.body = json::Write(json::Object{{"output", json::Array{item}}})};
  }

  http::TestService service_{Answer};
};

// The paths are relative, so the tests must run in the folder that contains config.
Options OptionsFor(const TestGateway& gateway) {
  return {.directory_path = "config/directory.example.json",
          .channels_path = "config/channels.example.json",
          .zededa_url = gateway.url()};
}

TEST(AgentsOfKesp, WorkAndSend) {
  TestGateway gateway;
  Talk talk(OptionsFor(gateway));
  EXPECT_EQ(talk.Say("Frag Zededa nach einem Hotel"), "Welche Stadt?");
  // The input must hold the new sentence alone: if it repeated the earlier one, "Hotel" would
  // match again and the question would come back. The markup of the link is gone, as this is to be
  // spoken.
  EXPECT_EQ(talk.Say("Rom"), "Das Roma hat Zimmer.");
  EXPECT_EQ(talk.Say("Ask Zededa to find a hotel", "en"), "Which city?");
  EXPECT_EQ(talk.Say("Rome", "en"), "Das Roma hat Zimmer.");

  EXPECT_EQ(talk.Say("Schreib Mira per Signal: ich komme später"),
            "Per Signal an Mira Sommer: „ich komme später“. Abschicken?");
  EXPECT_EQ(talk.Say("Ja"), "Nachricht an Mira Sommer per Signal geschickt.");
  gateway.service().Fail("Channel: signal", http::kMute);
  EXPECT_EQ(talk.Say("Text Mira on Signal: on my way", "en"), "Via Signal to Mira Sommer: “on my way”. Send it?");
  // With no answer from the gateway, the user hears neither that the message was sent nor that it
  // failed.
  EXPECT_EQ(talk.Say("Yes", "en"), "Zededa has your message to Mira Sommer. I'll let you know once it's sent.")
      << "it may have been sent";
  // One request for each of the two messages: the failed one is not tried again, as that could
  // send it twice.
  EXPECT_EQ(gateway.service().Count("Channel: signal"), 2) << "each is sent once";
}

// Not even when the coding agent is to tell them.
TEST(AgentsOfKesp, TellOthersNothingWithoutAYes) {
  TestGateway gateway;
  Options options = OptionsFor(gateway);
  options.coder_path = "config/coder.example.json";
  Talk talk(std::move(options));
  for (const std::string_view said : {"Zededa soll Mira schreiben, dass ich später komme",
                                      "Sag Zededa, er soll Mira schreiben, dass ich später komme",
                                      "Claude soll Mira schreiben, dass ich später komme",
                                      "Sag Claude, er soll Mira schreiben, dass ich später komme"}) {
    // Each sentence must end in a draft that is read back, whoever was asked to pass it on. Nobody
    // says yes in this test.
    EXPECT_THAT(talk.Say(said), HasSubstr("Per Signal an Mira Sommer: „Ich komme später")) << said;
  }
  for (const std::string_view said :
       {"Tell Zededa to text Mira that I'm late", "Tell Claude to text Mira that I'm late"}) {
    EXPECT_THAT(talk.Say(said, "en"), HasSubstr("Via Signal to Mira Sommer: “I'm late")) << said;
  }
  // Here the message is a feature to be built, not something to send, so the coding agent's
  // question comes instead of a draft.
  EXPECT_THAT(talk.Say("Sag Claude, er soll eine Nachricht an alle Kunden einbauen"), HasSubstr("In welchem Projekt"));
  // Counts requests of any kind, so the drafts above have not reached the gateway in another form
  // either.
  EXPECT_EQ(gateway.service().Count(), 0);
}

TEST(AgentsOfKesp, TellLateWhatTakesLong) {
  TestGateway gateway;
  Options options = OptionsFor(gateway);
  const TempFolder folder;
  options.channels_path = folder.Path("channels.json");
  // The user is put off after a millisecond, so the interim answer comes without a long wait. The
  // file names no channels, and its deadline must count all the same.
  ASSERT_TRUE(file::Replace(options.channels_path, R"({"deadlines": {"interim": "1ms"}})"));
  Talk talk(std::move(options));
  const struct {
    std::string_view work;
    std::optional<http::Response> instead;
    std::string_view told;
  } cases[] = {
      {"nach dem Wetter", {}, "Das Roma hat Zimmer."},
      {"nach dem Hund", http::Response{.status = 502},
       "Bei „dem Hund“ ist etwas schiefgegangen. Hab ich in den Eingangskorb gelegt."},
  };
  for (const auto& [work, instead, told] : cases) {
    http::Event answered;
    // Holds the answer back until the event is set. The hour is just an upper bound, and without
    // `instead` the gateway answers as usual.
    gateway.service().Fail("", {.wait = 1h, .until = &answered, .instead = instead});
    EXPECT_EQ(talk.Say(Format("Frag Zededa {}", work)), "Moment, ich frag Zededa.");
    // Set after the interim answer has been heard; earlier, the real answer could win the race and
    // be spoken at once.
    answered.Set();
    // The late answer comes from another thread, so the test asks every 10 ms and gives up after
    // 10 seconds.
    const Context soon = Context().Within(10s);
    std::vector<api::LateAnswer> late;
    while (late.empty() && Sleep(soon, 10ms)) late = talk.app().late.Take("kitchen");
    ASSERT_EQ(late.size(), 1u);
    EXPECT_EQ(late.front().text, told);
  }
}

// What they name for agents that are not there is left out, and told.
TEST(AgentsOfKesp, AreThoseOfTheChannels) {
  TestGateway gateway;
  Options options = OptionsFor(gateway);
  const TempFolder folder;
  options.channels_path = folder.Path("channels.json");
  ASSERT_TRUE(file::Replace(options.channels_path, R"({
      "channels": {"sms": {"agent": "butler"}, "Signal": {"agent": "zededa"}},
      "calendar": {"agent": "zededa", "query": true}})"));
  // Joins the warnings since the last call. Take must empty the capture, or the second build below
  // would show the warning of the first.
  const auto told = [](log::Capture& log) {
    std::string messages;
    for (const log::Record& record : log.Take()) {
      if (record.level == log::Level::kWarn) messages += record.message + ".";
    }
    return messages;
  };
  log::Capture log;
  auto app = Build(options).value();
  // One warning, for "sms", whose agent "butler" does not exist; the gateway's channel stays.
  EXPECT_EQ(told(log), "channel without agent: messages stay drafts.");
  EXPECT_FALSE(app->channels->Find("mira", "sms"));
  // The file writes "Signal" with a capital, but the channel is found in lower case.
  EXPECT_TRUE(app->channels->Find("mira", "signal"));
  EXPECT_EQ(app->targets.For("query.calendar")->Name(), "calendar");

  app = Build(ForTests(options)).value();
  // In test mode the channels are dropped without a warning, even those whose agent is configured.
  EXPECT_EQ(told(log), "") << "no agent is there on purpose";
  EXPECT_FALSE(app->channels->Find("mira", "signal"));

  options.calendar_path = "config/calendar.example.json";
  app = Build(options).value();
  // A calendar file of its own wins over the section in the channels file, and the user is told.
  EXPECT_THAT(told(log), HasSubstr("calendar.json replaces the calendar section of channels.json"));
  options.zededa_url = "nats:agents.zededa";
  // An address on the bus without a bus connection must stop Build, not wait to fail at the first
  // request.
  EXPECT_THAT(Build(options).error().text(), HasSubstr("needs a NATS connection (KESP_NATS_URL)"));
}

}  // namespace
}  // namespace kesp::wire

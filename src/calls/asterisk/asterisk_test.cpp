// Both ways to an Asterisk server.
#include <gmock/gmock.h>

#include <array>
#include <chrono>
#include <map>
#include <memory>
#include <mutex>
#include <utility>

#include "base/http/stream.h"
#include "base/log.h"
#include "base/tasks.h"
#include "base/temp_folder_for_tests.h"
#include "bus/nats.h"
#include "bus/server_for_tests.h"
#include "calls/asterisk/bus.h"
#include "calls/asterisk/manager.h"

namespace kesp::calls::asterisk {
namespace {

using namespace std::chrono_literals;
using testing::HasSubstr;

// The manager interface of a server. It answers each action with the text set for it, and stalls where that is empty.
class ManagerForTests final {
 public:
  // Callers are served one after another, as Talk() runs within the loop. Accept() gives nothing
  // once closing_ is set, which ends the task.
  ManagerForTests() {
    tasks_.Go("manager", [this](const Context&) {
      while (std::optional<http::Stream> caller = listener_.Accept(closing_).value()) Talk(*caller);
    });
  }
  // Has to come before the members go: it lets the loop end while the listener still exists.
  ~ManagerForTests() { closing_.Set(); }

  uint16_t port() const { return listener_.port(); }

  // What it heard from its last caller, once that has gone.
  std::string Heard() const {
    const std::lock_guard lock(mutex_);
    return heard_;
  }

  // "greeting" comes before all actions.
  void Answer(const std::string& action, const std::string& answer) {
    // Replaces the default answer. Set it before the client dials, since the answer is looked up
    // when the action arrives.
    const std::lock_guard lock(mutex_);
    answers_[action] = answer;
  }

 private:
  // Counts on a caller that waits for each answer: all that has come by the time of a blank line
  // is taken as one action.
  void Talk(http::Stream& caller) {
    // One deadline for the whole conversation, so a silent caller cannot hold the server for good.
    const Monotonic::time_point soon = Monotonic::now() + 10s;
    if (!caller.Write(Hear(""), soon)) return;
    std::string said;
    for (;;) {
      std::array<char, 1000> piece;
      const Result<size_t> size = caller.Read(piece, soon);
      if (!size || *size == 0) return;
      said.append(piece.data(), *size);
      if (!said.contains("\r\n\r\n")) continue;
      // Takes the text and leaves it empty for the next action.
      const std::string answer = Hear(std::exchange(said, ""));
      // "hang up" closes the connection without a word. An empty answer sends nothing and goes
      // back to reading, which is the stall the client sees.
      if (answer == "hang up" || !caller.Write(answer, soon)) return;
    }
  }

  // Notes an action, or the beginning of a connection, and gives the answer.
  std::string Hear(const std::string& said) {
    const std::lock_guard lock(mutex_);
    // An empty text stands for a new connection and clears the record, so Heard() covers the last
    // caller only.
    heard_ = said.empty() ? "" : heard_ + said;
    // "Action: " is 8 characters long. In "Action: Login" the line ends at 13, and the 5
    // characters from 8 on are "Login". An action without an entry gets an empty answer and so
    // stalls.
    return answers_[said.empty() ? "greeting" : said.substr(8, said.find('\r') - 8)];
  }

  mutable std::mutex mutex_;  // guards the next two
  // Originate is answered with noise first: an event that has a "Response" field of its own,
  // another event, and a line without a colon. The client has to get past them to the real
  // response.
  std::map<std::string, std::string> answers_ = {
      {"greeting", "Asterisk Call Manager/5.0.2\r\n"},
      {"Login", "Response: Success\r\nMessage: Authentication accepted\r\n\r\n"},
      {"Originate",
       "Event: Newchannel\r\nResponse: Other\r\n\r\nEvent: Hold\r\n\r\nresponse\r\nResponse: Success\r\n\r\n"},
      {"Logoff", "Response: Goodbye\r\n\r\n"},
  };
  std::string heard_;

  // Port 0 lets the system pick a free one, so several servers can exist at once. port() tells
  // which it is.
  http::Listener listener_ = http::Listener::Open("127.0.0.1:0", {}).value();
  http::Event closing_;
  // Declared last and so destroyed first, while the listener, the event and the texts that its
  // task uses still exist.
  Tasks tasks_;
};

class ManagerTest : public testing::Test {
 protected:
  // The space and the line break around the secret must not reach the login, which is expected to
  // send just "geheim".
  ManagerTest() { file::Replace(folder_.Path("secret"), " geheim\n").value(); }

  // Built anew on each call, because a test may change the server, and with it the port, or the
  // patience in between.
  ManagerConfig Config() const {
    return {.host = "127.0.0.1",
            .port = server_->port(),
            .user = "kesp",
            .secret_file = folder_.Path("secret"),
            .own_channel = "PJSIP/me",
            .context = "out",
            .caller_id = "kesp <1>",
            .variables = {{"LINE", "2"}},
            .announce_context = "say",
            .timeout_ms = patience_ms_};
  }

  // Gives the id, or the error with a mark if it is final. The key "r ü#0" becomes "r---#0": the
  // space and both bytes of "ü" each turn into a dash, while "#" stays.
  std::string Dial() const {
    const Result<std::string> id = MakeManager(Config()).value()->Dial({}, {.key = "r ü#0", .number = "+4930123"});
    return id ? *id : id.error().text() + (capability::IsFinal(id.error()) ? " (it may ring)" : "");
  }

  const TempFolder folder_;
  std::unique_ptr<ManagerForTests> server_ = std::make_unique<ManagerForTests>();
  int64_t patience_ms_ = 10'000;
};

TEST_F(ManagerTest, RingsTheOwnPhoneFirst) {
  EXPECT_EQ(Dial(), "kesp-r---#0");
  // The own phone is the channel, and the number is the extension it is connected to. The 30000 is
  // a setting apart from timeout_ms, which is 10000 here.
  EXPECT_EQ(server_->Heard(),
            "Action: Login\r\nActionID: kesp-r---#0-login\r\nUsername: kesp\r\nSecret: geheim\r\nEvents: off\r\n\r\n"
            "Action: Originate\r\nActionID: kesp-r---#0\r\nChannel: PJSIP/me\r\nContext: out\r\nExten: +4930123\r\n"
            "Priority: 1\r\nAsync: true\r\nTimeout: 30000\r\nCallerID: kesp <1>\r\nVariable: LINE=2\r\n\r\n"
            "Action: Logoff\r\n\r\n");
}

TEST_F(ManagerTest, ReadsTextsOut) {
  const auto dialer = MakeManager(Config()).value();
  ASSERT_TRUE(dialer->Announce({}, {.key = "k", .text = "Tee, Kaffee", .language = "de"}));
  EXPECT_THAT(server_->Heard(), HasSubstr("\r\nContext: say\r\nExten: s\r\n"));
  // The comma in the text becomes a space, hence two spaces between the words.
  EXPECT_THAT(server_->Heard(), HasSubstr("\r\nVariable: KESP_TEXT=Tee  Kaffee\r\nVariable: KESP_LANG=de\r\n\r\n"));
  // A line break would let the text add lines to the action, here even an action of its own. It is
  // refused, not replaced as the comma is.
  EXPECT_EQ(dialer->Announce({}, {.text = "a\nAction: Logoff"}).error().text(),
            "asterisk-ami originate: invalid value");

  ManagerConfig mute = Config();
  // The settings stay valid without this context: the dialer is made and can call, but not
  // announce.
  mute.announce_context.clear();
  EXPECT_FALSE(MakeManager(mute).value()->CanAnnounce());
}

TEST_F(ManagerTest, TellsWhatWentWrong) {
  // What matters is how far the client came. A lost connection at the login is not final, as
  // nothing was ordered yet. Once Originate is out, silence or a hang-up leaves open whether a
  // phone rings, so the error is final. A clear refusal is not. A failed Logoff changes nothing,
  // and the id is still returned.
  const struct {
    std::string action, answer, error;
  } cases[] = {
      {"greeting", "SSH-2.0-OpenSSH_9.2 Debian\r\n", "asterisk-ami: no manager banner"},
      {"Login", "Response: Error\r\nMessage: Authentication failed\r\n\r\n",
       "asterisk-ami login: Authentication failed"},
      {"Originate", "Response: Error\r\nMessage: Extension does not exist.\r\n\r\n",
       "asterisk-ami originate: Extension does not exist."},
      {"Login", "hang up", "asterisk-ami login: connection closed"},
      {"Originate", "hang up", "asterisk-ami originate: connection closed (it may ring)"},
      {"Originate", "", "asterisk-ami originate: deadline passed (it may ring)"},
      {"Logoff", "hang up", "kesp-r---#0"},
  };
  for (const auto& [action, answer, error] : cases) {
    // A new server for each case, or the answer set for the one before would still hold.
    server_ = std::make_unique<ManagerForTests>();
    server_->Answer(action, answer);
    // Only the stall has to wait until the patience ends, so it gets a second. The others keep
    // ten, lest a slow machine turn their error into a passed deadline.
    patience_ms_ = answer.empty() ? 1'000 : 10'000;
    EXPECT_EQ(Dial(), error);
  }
  ManagerConfig nowhere = Config();
  nowhere.port = 1;
  EXPECT_THAT(MakeManager(nowhere).value()->Dial({}, {.key = "k", .number = "110"}).error().text(),
              HasSubstr("asterisk-ami: Failed to connect"));
}

TEST_F(ManagerTest, EndsWithItsCaller) {
  server_->Answer("Originate", "");
  ManagerConfig patient = Config();
  // Ten minutes, well past the ten seconds of the server, so that the client's own deadline plays
  // no part.
  patient.timeout_ms = 600'000;
  const auto dialer = MakeManager(patient).value();
  // Declared before the tasks, as one of them holds a reference to it and must be gone first.
  Cancellation call{Context()};
  Tasks tasks;
  tasks.Go("caller", [&](const Context& ctx) {
    (void)Sleep(ctx, 50ms);
    call.Cancel();
  });
  EXPECT_FALSE(dialer->Dial(call.context(), {.key = "k", .number = "110"}));
}

TEST_F(ManagerTest, NeedsItsSettings) {
  ManagerConfig config = Config();
  // The secret is read when the dialer is made, so a missing file is noticed there and not at the
  // first call.
  config.secret_file = folder_.Path("missing");
  EXPECT_THAT(MakeManager(config).error().text(), HasSubstr("asterisk-ami secret: "));
  // The file is still missing, but now the error names the settings: they are checked before the
  // secret is read.
  config.user.clear();
  EXPECT_EQ(MakeManager(config).error().text(), "asterisk-ami: host, user, own_channel and context are required");
  EXPECT_EQ(MakeBus({}).error().text(), "asterisk-nats: url is required");
}

TEST(Bus, AsksItsService) {
  log::Capture log;
  bus::ServerForTests server;
  const auto dialer = MakeBus({.url = server.Url(), .originator = "kesp", .announce_subject = "say"}).value();
  const auto dial = [&] {
    const Result<std::string> id = dialer->Dial({}, {.key = "k", .number = "+4930123"});
    return id ? *id : id.error().text();
  };
  // Stopped before the first call, so that the attempt to connect fails. The call after the
  // restart shows that this does no lasting harm.
  server.Kill();
  EXPECT_THAT(dial(), HasSubstr("asterisk-nats: "));  // and the next one connects anew
  server.Start();
  // The server is back, but no service listens yet. The subject is the default one, as the config
  // above sets none.
  EXPECT_THAT(dial(), HasSubstr("asterisk-nats: nats: nobody listens on asterisk.calls.commands.originate"));

  const auto service = bus::Nats::Connect({.url = server.Url()}).value();
  // Both are shared with the service tasks without a lock. Change "answer" only between calls, and
  // read "heard" only after a call has returned: it is set before the reply goes out.
  std::string heard;
  std::string answer;
  Tasks tasks;
  for (const char* const subject : {"asterisk.calls.commands.originate", "say"}) {
    // The subscription is made in the capture, before the task starts. Made inside the task, it
    // might come too late for the first call, which would find nobody listening.
    tasks.Go("service", [&, queue = service->Subscribe(subject).value()](const Context& ctx) mutable {
      while (const Result<bus::Message> request = queue.Pop(ctx)) {
        heard = request->data;
        (void)service->Publish(ctx, {.subject = request->reply, .data = answer});
      }
    });
  }
  const std::pair<std::string, std::string> cases[] = {
      {R"({"ok": true, "action_id": "a1"})", "a1"},
      {R"({"ok": false, "error": "no trunk"})", "asterisk-nats: no trunk"},
      {R"({"ok": false})", "asterisk-nats: refused"},
  };
  for (const auto& [said, id] : cases) {
    answer = said;
    EXPECT_EQ(dial(), id);
  }
  // No caller_id is configured, so the request leaves the field out instead of sending it empty.
  EXPECT_EQ(heard, R"({"to":"+4930123","originator":"kesp"})");
  answer = "yes";
  EXPECT_THAT(dial(), HasSubstr("asterisk-nats: invalid reply: "));
  answer = cases[0].first;
  EXPECT_TRUE(dialer->Announce({}, {.key = "k", .text = "Tee, Kaffee", .language = "de"}));
  EXPECT_EQ(heard, R"({"originator":"kesp","text":"Tee, Kaffee","lang":"de","key":"k"})");
}

}  // namespace
}  // namespace kesp::calls::asterisk

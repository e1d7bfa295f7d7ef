/*
 * Runs the `kesp matrix` commands through Call and checks what they print, send and leave on disk.
 * Login, whoami and logout talk to a TestHomeserver, whose request counts show whether a failed
 * login ever reached it. The device commands talk to Talk instead, which plays a running kesp on a
 * socket: it writes prepared JSON lines and records what the command sends back.
 */
#include <gmock/gmock.h>
#include <sys/stat.h>

#include <filesystem>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "app/call_for_tests.h"
#include "base/file.h"
#include "base/http/stream.h"
#include "base/tasks.h"
#include "base/temp_folder_for_tests.h"
#include "base/text.h"
#include "messaging/matrix/homeserver_for_tests.h"

namespace kesp::app {
namespace {

using messaging::matrix::TestHomeserver;
using testing::EndsWith;
using testing::HasSubstr;
using testing::StartsWith;

class Matrix : public testing::Test {
 protected:
  // Written with a line end, which the login has to strip before it sends the password.
  Matrix() { EXPECT_TRUE(file::Replace(password_, "hush\r\n")); }

  Outcome LogIn(std::string_view password, std::string_view out) {
    return Call({"matrix", "login", "-homeserver", url_, "-user", "alex", "-password-file", password, "-out", out});
  }

  Outcome WithToken(std::string_view command) {
    return Call({"matrix", command, "-homeserver", url_, "-token-file", token_});
  }

  // Names of the files that a login left, without the password's.
  std::vector<std::string> Left() const {
    // The order in which a directory lists its entries is unspecified, so tests that expect
    // several names compare them unordered.
    std::vector<std::string> names;
    for (const auto& entry : std::filesystem::directory_iterator(folder_.path())) {
      if (entry.path() != password_) names.push_back(entry.path().filename());
    }
    return names;
  }

  // Order matters: url_ is made from home_, and both paths from folder_, before the constructor's
  // body writes the password file.
  TestHomeserver home_;
  const std::string url_ = home_.url();
  const TempFolder folder_;
  const std::string password_ = folder_.Path("password");
  const std::string token_ = folder_.Path("token");
};

TEST_F(Matrix, ALoginLeavesATokenUntilItIsLoggedOut) {
  const Outcome login = LogIn(password_, token_);
  EXPECT_EQ(login.status, 0) << login.err;
  EXPECT_THAT(login.out, StartsWith("user_id @alex:home.example\ndevice_id "));
  // The device id file and the printed line both end in a line break, so the file's whole content
  // must be the end of the output.
  EXPECT_THAT(login.out, EndsWith(file::Read(token_ + ".device").value()));
  for (const std::string& path : {token_, token_ + ".device"}) {
    struct stat info = {};
    ASSERT_EQ(::stat(path.c_str(), &info), 0);
    // The mask drops the bits for the kind of file and leaves the permissions: read and write for
    // the owner, nothing for others.
    EXPECT_EQ(info.st_mode & 0777, 0600u);
  }
  EXPECT_EQ(WithToken("whoami").out, login.out);
  EXPECT_EQ(WithToken("logout").out, "logged out (this device only); remove " + token_ + "\n");
  // The token is still in its file, but the homeserver has to refuse it now.
  EXPECT_THAT(WithToken("whoami").err, StartsWith("error: whoami: "));
}

// Each login that leaves no token would be a session that nobody can use or end.
TEST_F(Matrix, ALoginThatFailsLeavesNothing) {
  // token_ does not exist yet, so reading the password fails before any file is created.
  EXPECT_THAT(LogIn(token_, token_).err, StartsWith("error: password file: "));
  ASSERT_TRUE(file::Replace(folder_.Path("wrong"), "loud"));
  // This one gets as far as the homeserver, with both files already created; the check after it
  // shows that they were removed again.
  EXPECT_THAT(LogIn(folder_.Path("wrong"), token_).err, StartsWith("error: login: "));
  EXPECT_THAT(Left(), testing::ElementsAre("wrong"));
  // Remembered here because the next three logins have to fail before they send a request.
  const long asked = home_.service().Count();

  ASSERT_TRUE(file::Replace(token_, "an older one"));
  EXPECT_EQ(LogIn(password_, token_).err,
            "error: " + token_ + " exists: log out first or choose another -out (kesp never overwrites a token)\n");
  EXPECT_EQ(file::Read(token_).value(), "an older one");
  // Here "new" is created first and then "new.device" turns out to exist. "new" must be gone
  // afterwards, while the left-over file stays.
  ASSERT_TRUE(file::Replace(folder_.Path("new.device"), "left over"));
  EXPECT_THAT(LogIn(password_, folder_.Path("new")).err, HasSubstr("new.device exists: "));
  EXPECT_THAT(Left(), testing::UnorderedElementsAre("wrong", "token", "new.device"));
  // Nothing can be created in /proc, which gives an error other than "exists"; it has to name the
  // path all the same.
  EXPECT_THAT(LogIn(password_, "/proc/token").err, HasSubstr("/proc/token"));
  EXPECT_EQ(home_.service().Count(), asked);

  {
    // With a limit of 0 bytes an empty file can still be created but not filled, as on a full
    // disk. The login therefore succeeds and storing its token fails. The block keeps the limit
    // from the checks below.
    const FileSizeLimit full_disk(0);
    EXPECT_EQ(LogIn(password_, folder_.Path("late")).status, 1);
  }
  // The session that could not be stored was ended again.
  EXPECT_EQ(home_.service().Count("/logout"), 1);
  EXPECT_THAT(Left(), testing::UnorderedElementsAre("wrong", "token", "new.device"));
}

TEST_F(Matrix, PasswordsTravelOverTlsOnly) {
  for (const std::string_view url : {"http://localhost.example.org", "http://localhost@example.org",
                                     "http://127.0.0.1.example.org", "example.org", "http://matrix.example.org"}) {
    EXPECT_EQ(
        Call({"matrix", "login", "-homeserver", url, "-user", "alex", "-password-file", password_, "-out", token_}).err,
        "error: -homeserver must be https (plain http only on localhost)\n")
        << url;
  }
  EXPECT_THAT(Call({"matrix"}).err, StartsWith("error: usage: kesp matrix "));
  EXPECT_EQ(Call({"matrix", "whoami"}).err, "error: -homeserver is required\n");
  EXPECT_EQ(Call({"matrix", "whoami", "-homeserver", url_}).err, "error: whoami needs -token-file\n");
  // Needs an acceptable URL to get this far, since the homeserver is checked before the command's
  // name.
  EXPECT_THAT(Call({"matrix", "lgoin", "-homeserver", url_}).err, HasSubstr("unknown matrix command \"lgoin\""));
}

// Calls a command that finds a running kesp, which says these lines. Gives what the command printed, and then what it
// sent.
std::string Talk(std::vector<std::string_view> command, std::string_view lines) {
  const TempFolder folder;
  const std::string path = folder.Path("socket");
  // Opened before the command runs, so that its attempt to connect finds the socket.
  http::Listener listener = http::Listener::OpenAt(path).value();
  std::string sent;
  Tasks kesp;
  kesp.Go("kesp", [&](const Context&) {
    const http::Event never;
    http::Stream stream = *listener.Accept(never).value();
    // A deadline for the whole conversation, so that a command that hangs makes the test fail
    // instead of blocking it.
    const Monotonic::time_point soon = Monotonic::now() + std::chrono::seconds(10);
    ASSERT_TRUE(stream.Write(lines, soon));
    std::string piece(1000, '\0');
    // A length of 0 means that the command has closed its end, which finishes the record.
    while (const size_t length = stream.Read(piece, soon).value()) {
      sent.append(piece, 0, length);
      // With no lines to say, the stream closes after the first piece that arrives, while the
      // command still waits for an answer.
      if (lines.empty()) return;  // it is stopped
    }
  });
  command.insert(command.begin(), "matrix");
  command.insert(command.end(), {"-socket", path});
  const Outcome outcome = Call(command);
  // The other thread appends to `sent`, so it may be read only after the join.
  kesp.Join();
  // What was printed comes first and what was sent last, which lets tests look at the start for
  // one and at the end for the other.
  return outcome.out + outcome.err + sent;
}

TEST(MatrixDevices, ShowWhatKespSaysOfThem) {
  // The first account leaves out trusts_account, which then reads as no; the second has no
  // device_id and loses the whole device block. The reasons come out sorted, although the JSON has
  // no_key first.
  EXPECT_EQ(Talk({"status", "-account", "home"},
                 R"({"event":"status","status":[{"account":"home","user_id":"@alex:home.example","device_id":"KESP",)"
                 R"("fingerprint":"AbCd EfG","verified_by_owner":true,"cross_signing":true,"encrypted_rooms":3,)"
                 R"("undecryptable":{"no_key":5,"before_device":2},"send_trust":"all","store":"/data/home.db",)"
                 R"("state":"ok"},{"account":"work","user_id":"@boss:work.example","store":"/data/work.db",)"
                 R"("state":"error: no answer"}]})"
                 "\n"),
            R"(account          home (@alex:home.example)
state            ok
device           KESP
session key      AbCd EfG
verified by you  yes
trusts account   no (cross-signing on the account: yes)
encrypted rooms  3 in scope
send keys to     all
undecryptable    before_device 2, no_key 5 (since start)
store            /data/home.db

account          work (@boss:work.example)
state            error: no answer
undecryptable    0 (since start)
store            /data/work.db
{"cmd":"status","account":"home"}
)");
}

TEST(MatrixDevices, AreVerifiedByWhatIsExpected) {
  // The closing error ends the command the same way whether or not the emoji matched, so the cases
  // differ only in the "confirm" that was sent.
  constexpr std::string_view kLines =
      R"({"event":"sas","emojis":"🐶☁💡","names":["Dog","Cloud","Light Bulb"],"decimals":[1000,2345,9191]})"
      "\n"
      R"({"event":"error","error":"that is all"})"
      "\n";
  // Separators, case and the blank in "Light Bulb" do not matter. Another order, a part of the
  // list, or separators alone do not match.
  const std::pair<std::string_view, bool> cases[] = {
      {"Dog, Cloud, Light Bulb", true},
      {"dog·cloud - LIGHTBULB", true},
      {"1000 2345 9191", true},
      {"1000-2345-9191", true},
      {"Cloud, Dog, Light Bulb", false},
      {"Dog, Cloud", false},
      {"1000 2345", false},
      {" - ", false},
  };
  for (const auto& [expected, same] : cases) {
    const std::string told = Talk({"verify", "-request", "-expect", expected}, kLines);
    EXPECT_THAT(told, StartsWith("\n  🐶  ☁  💡\n  Dog · Cloud · Light Bulb\n  (1000 2345 9191)\n\n"));
    EXPECT_THAT(told, EndsWith(Format("error: that is all\n{{\"cmd\":\"verify\",\"request\":true}}\n"
                                      "{{\"cmd\":\"\",\"confirm\":{}}}\n",
                                      same)))
        << expected;
  }
}

// A homeserver that stands between two sessions knows which emoji the other one shows.
TEST(MatrixDevices, CannotWriteOnTheTerminal) {
  // Both ids carry an escape sequence, and the second also imitates the accepted line followed by
  // emoji. They must come out as visible text on one line, with the real "accepted." behind them.
  const std::string told = Talk({"verify"}, R"({"event":"device","device_id":"KESP\u001b[8m","fingerprint":"AbCd"})"
                                            "\n"
                                            R"({"event":"request","from":"PHONE accepted.\n\n  🐶  ☁  💡\u001b[8m"})"
                                            "\n"
                                            R"({"event":"done"})"
                                            "\n");
  EXPECT_THAT(told, StartsWith("device KESP\\x1b[8m\nsession key AbCd\n"));
  EXPECT_THAT(told, HasSubstr("\nRequest from your session PHONE accepted.\\n\\n  🐶  ☁  💡\\x1b[8m accepted.\n"));
}

TEST(MatrixDevices, AreResetOnlyByWhoIsSure) {
  EXPECT_THAT(Call({"matrix", "reset", "-socket", "/none"}).err, HasSubstr("add -yes"));
  // The empty -config overrides a KESP_MESSAGING from the environment, so without a socket that
  // answers there is nothing left to work with.
  EXPECT_THAT(Call({"matrix", "reset", "-yes", "-socket", "/none", "-config", ""}).err,
              HasSubstr("kesp is not running"));
  EXPECT_THAT(Talk({"reset", "-yes"}, "{\"event\":\"done\"}\n"), StartsWith("Device signed out and store deleted. "));
  // A connection that closes without "done" must count as an error, not as a finished reset.
  EXPECT_THAT(Talk({"reset", "-yes"}, ""), HasSubstr("error: the connection to kesp ended"));
}

}  // namespace
}  // namespace kesp::app

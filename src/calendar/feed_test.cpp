/*
 * Tries feeds against a real calendar server, against a test service that fails on demand, and
 * with files. Read turns a listing into one string, either the titles with their source or the
 * error with its kind, so that each case is a single comparison. Several cases put "secret" into
 * the address to see that it does not come out again.
 */
#include "calendar/feed.h"

#include <gmock/gmock.h>
#include <signal.h>

#include <array>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <string>

#include "base/file.h"
#include "base/http/service_for_tests.h"
#include "base/temp_folder_for_tests.h"

namespace kesp::calendar {
namespace {

using namespace std::chrono_literals;
using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

// Kept apart from the end, so that a test can leave a calendar unfinished.
constexpr std::string_view kBegin = "BEGIN:VCALENDAR\r\nVERSION:2.0\r\nPRODID:kesp\r\n";
constexpr std::string_view kEnd = "END:VCALENDAR\r\n";

// From 08:00 to 09:00 UTC on that day. The title serves as UID too, so two events of one feed need
// different titles.
std::string EventOn(std::string_view day, std::string_view title) {
  return Format(
      "BEGIN:VEVENT\r\nUID:{1}\r\nDTSTAMP:20260101T000000Z\r\nDTSTART:{0}T080000Z\r\nDTEND:{0}T090000Z\r\n"
      "SUMMARY:{1}\r\nEND:VEVENT\r\n",
      day, title);
}

// The titles of a listing, or what went wrong and the kind of it, by which people are told.
std::string Read(std::string url, Duration limit = 10s) {
  // May 2026 in UTC; events of other months must not appear in the result.
  const core::Window may = {Time::At(CivilSecond(2026, 5, 1), Zone()), Time::At(CivilSecond(2026, 6, 1), Zone())};
  Feed feed({.url = std::move(url), .zone = Zone(), .limit = limit});
  const Result<std::vector<core::Event>> events = feed.List({}, may);
  if (!events) {
    const std::string kind = capability::FailureKind(events.error());
    return Format("{}{}{}", events.error().text(), kind.empty() ? "" : ", ", kind);
  }
  std::string titles;
  for (const core::Event& event : *events) titles += Format("{} ({})\n", event.title, event.source);
  return titles;
}

// A server for calendars, with the user "mia" and her password "geheim".
class CalendarServer final {
 public:
  CalendarServer() {
    file::Replace(folder_.Path("users"), "mia:geheim\n").value();
    // The shell prints its process id and then becomes the server by exec, so the id read below is
    // the server's own. Port 0 has the system choose a free one, which is learned from the log;
    // 2>&1 brings that log into the pipe.
    const std::string command = Format(
        "echo $$; exec /usr/bin/python3 -m radicale --server-hosts 127.0.0.1:0 --logging-level info"
        " --auth-type htpasswd --auth-htpasswd-encryption plain --auth-htpasswd-filename {0}/users"
        " --storage-filesystem-folder {0}/calendars 2>&1",
        folder_.path());
    output_.reset(popen(command.c_str(), "r"));
    pid_ = std::atoi(NextLine().c_str());
    constexpr std::string_view kPlace = "Listening on '[127.0.0.1]:";
    // Ends when the server is ready or its output is over. NextLine keeps the line break, so an
    // empty string means the end and not a blank line.
    for (std::string line = NextLine(); !line.empty() && !line.contains("server ready"); line = NextLine()) {
      const size_t place = line.find(kPlace);
      if (place != std::string::npos) port_ = std::atoi(line.c_str() + place + kPlace.size());
    }
  }
  ~CalendarServer() {
    // Comes before the members are destroyed: pclose waits for the process, which would go on
    // serving without the signal. The folder goes last, when the server no longer uses it. An id
    // of 0 must not be signalled, as kill would then reach the whole process group of the test.
    if (pid_ > 0) kill(pid_, SIGTERM);
  }

  CalendarServer(const CalendarServer&) = delete;
  CalendarServer& operator=(const CalendarServer&) = delete;

  std::string Address(std::string_view login) const { return Format("http://{}@127.0.0.1:{}/mia/home/", login, port_); }
  std::string Name() const { return Format("127.0.0.1:{}", port_); }

 private:
  std::string NextLine() {
    // A longer line arrives in pieces of 999 characters.
    std::array<char, 1000> line = {};
    return fgets(line.data(), line.size(), output_.get()) != nullptr ? line.data() : "";
  }

  const TempFolder folder_;
  std::unique_ptr<FILE, int (*)(FILE*)> output_{nullptr, pclose};
  pid_t pid_ = 0;
  int port_ = 0;
};

TEST(Feed, ReadsWhatACalendarServerPublishes) {
  const CalendarServer server;
  const std::string address = server.Address("mia:geheim");
  // The event in June is stored as well, but lies outside the window that Read asks for.
  const std::string calendar =
      Format("{}{}{}{}", kBegin, EventOn("20260504", "Zahnarzt"), EventOn("20260604", "Juni"), kEnd);
  const Result<http::Response> stored = http::Client().Fetch(
      {}, {.method = "PUT", .url = address, .headers = {{"Content-Type", "text/calendar"}}, .body = calendar});
  ASSERT_EQ(stored.value().status, 201) << stored->body;

  EXPECT_EQ(Read(address), Format("Zahnarzt (ics:{})\n", server.Name()));
  // A wrong password gives a kind of its own, apart from a server that is away.
  EXPECT_EQ(Read(server.Address("mia:falsch")), "ics: HTTP 401, auth");
}

TEST(Feed, TellsWhatAServerAnsweredInstead) {
  // Has no end of the calendar, yet its event is to be listed.
  const std::string may = Format("{}{}", kBegin, EventOn("20260504", "Mai"));
  // 17 MiB of padding push the second event past the 16 MiB that a feed may have, so only the
  // first one is left.
  const std::string long_one =
      may + "X-PADDING:" + std::string(17 << 20, 'x') + "\r\n" + EventOn("20260505", "cut off");
  http::TestService service([&](const http::Request&) { return http::Response{.body = may}; });
  const std::string title = Format("Mai (ics:{})\n", service.url().substr(7));
  const struct {
    const char* what;
    http::Fault fault;
    std::string read;
  } cases[] = {
      {"all is well", {}, title},
      {"not found", http::Refusal(404), "ics: HTTP 404, unavailable"},
      {"nothing new", http::Refusal(204), ""},
      {"moved", {.instead = http::Response{.status = 302, .headers = {{"Location", "/new"}}}}, title},
      {"a page to sign in", http::Refusal(200, "<html>Sign in</html>"), "ics: no calendar, but something else"},
      {"too long", http::Refusal(200, long_one), title},
      {"silence", http::kSilence, "ics fetch failed, timeout"},
      {"hung up", http::kHangUp, "ics fetch failed, unavailable"},
  };
  for (const auto& c : cases) {
    service.Fail("/secret", c.fault);
    // A fault that waits gets a short limit, or the test would sit out ten seconds; the others get
    // ample time.
    const Duration limit = c.fault.wait > Duration() ? 50ms : 10s;
    EXPECT_EQ(Read(service.url() + "/secret.ics?key=secret", limit), c.read) << c.what;
  }
  // The answer breaks off while it is read, after it was opened well. That error names the server,
  // but must not name the path.
  service.Fail("/secret", http::kCut);
  const std::string half = Read(service.url() + "/secret");
  EXPECT_THAT(half, AllOf(HasSubstr("GET " + service.url()), Not(HasSubstr("secret"))));
}

TEST(Feed, ReadsFiles) {
  const TempFolder folder;
  file::Replace(folder.Path("a.ics"), Format("{}{}{}", kBegin, EventOn("20260504", "Mai"), kEnd)).value();
  EXPECT_EQ(Read(folder.Path("a.ics")), "Mai (ics:file)\n");
  EXPECT_EQ(Read("/nowhere/b.ics"), "open /nowhere/b.ics: No such file or directory");
  // Neither http nor https, so it is taken for a file, and its address is still kept out of the
  // error.
  EXPECT_EQ(Read("webcal://example.org/secret"), "open …: No such file or directory");
}

}  // namespace
}  // namespace kesp::calendar

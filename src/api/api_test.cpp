#include "api/api.h"

#include <gmock/gmock.h>

#include "api/api_for_tests.h"
#include "base/log.h"

namespace kesp::api {
namespace {

using testing::HasSubstr;

constexpr char kTestsOnly[] = "this token is only valid in test mode (/test/…)";

std::string ErrorOf(const http::Response& response) {
  const Result<json::Value> body = json::Parse(response.body);
  return body ? (*body)["error"].TextOrEmpty() : "";
}

// Who may do what, on the way that every call takes.
TEST(Api, LetsInWhoHasTheRight) {
  const ApiForTests api;
  struct Case {
    std::string device;
    std::string method;
    std::string path;
    int status;  // 0 for any that is no refusal of the token
    std::string error = {};
  };
  const Case cases[] = {
      {"", "GET", "/v1/cards", 401, "unauthorized"},
      {"stranger", "GET", "/v1/cards", 401, "unauthorized"},
      {"", "GET", "/v1/cards?token=kitchen", 401, "unauthorized"},
      {"", "POST", "/v1/speak?token=browser", 401, "unauthorized"},
      {"", "POST", "/v1/input/text?token=kitchen", 0},
      {"stranger", "POST", "/v1/input/text?token=kitchen", 401, "unauthorized"},
      {"tester", "GET", "/v1/cards", 403, kTestsOnly},
      {"mute", "POST", "/v1/input/text", 403, "this token lacks the scope input"},
      {"kitchen", "GET", "/v1/cards", 0},
      {"kitchen", "PATCH", "/v1/journal/1", 403, "this token lacks the scope notebook:write"},
      {"kitchen", "POST", "/v1/speak", 403, "this token lacks the scope speak"},
      {"kitchenette", "POST", "/v1/speak", 0},
      {"kitchenette", "POST", "/v1/ring", 403, "this token lacks the scope ring"},
      {"browser", "POST", "/v1/ring", 0},
      {"owner", "POST", "/v1/ring", 0},
      {"", "GET", "/healthz", 200},
      {"stranger", "GET", "/healthz", 401, "unauthorized"},
      {"tester", "GET", "/healthz", 200},
      {"", "GET", "/ui", 200},
      {"", "GET", "/", 302},
      {"kitchen", "GET", "/v1/nothing", 404},
      {"kitchen", "DELETE", "/v1/cards", 405},
  };
  for (const Case& one : cases) {
    const http::Response response = api.Call(one.device, {one.method, one.path});
    const std::string what = one.device + " " + one.method + " " + one.path + ": " + response.body;
    if (one.status == 0) {
      EXPECT_THAT(response.status, testing::AllOf(testing::Ge(200), testing::Ne(401), testing::Ne(403))) << what;
    } else {
      EXPECT_EQ(response.status, one.status) << what;
      EXPECT_EQ(ErrorOf(response), one.error) << what;
    }
    EXPECT_EQ(Find(response.headers, "X-Content-Type-Options"), "nosniff") << what;
  }

  const http::Request lenient = {.url = "/v1/cards", .headers = {{"authorization", "bearer   kitchen "}}};
  EXPECT_NE(api.Call("", lenient).status, 401);
}

// Who tries kesp with the example devices has other pages open.
TEST(Api, KeepsPublicTokensFromPagesOfOtherSites) {
  const ApiForTests api;
  const std::string own = api.Url("").substr(7);  // without "http://"
  const struct {
    std::string host, origin;
    bool may;
  } cases[] = {
      {own, "", true},
      {own, "http://" + own, true},
      {own, "https://evil.example", false},
      {own, "http://127.0.0.1:1", false},
      {own, "null", false},
      {"evil.example:8740", "", false},
      {"evil.example:8740", "http://evil.example:8740", false},
      {"evil.example", "", false},
      {"localhost:8740", "http://localhost:8740", true},
      {"[::1]:8740", "http://[::1]:8740", true},
      {"attic:8740", "http://attic:8740", true},
  };
  for (const auto& [host, origin, may] : cases) {
    http::Headers headers = {{"Host", host}};
    if (!origin.empty()) headers.push_back({"Origin", origin});
    EXPECT_EQ(api.Call("change-me", {.url = "/v1/cards", .headers = headers}).status, may ? 200 : 403)
        << host << origin;
    EXPECT_EQ(api.Call("kitchen", {.url = "/v1/cards", .headers = headers}).status, 200) << host << origin;
  }
}

TEST(Api, TellsDetailsToThoseWhoReadEverything) {
  const ApiForTests api([](Components& components) {
    components.targets = {{"note.create", "journal"}};
    components.providers = {
        {"tts", {"openai https://me:secret@voice.example:8443/v1?key=secret", "me@eleven.example/v1"}},
        {"stt", {"https://ear.example/secret@1", "https://me:se/cret@ear.example"}}};
    components.roles = [] {
      return json::Object{{"answer", json::Object{{"status", "failing"}, {"kind", "credit"}}},
                          {"web", json::Object{{"status", "ok"}, {"kind", "server"}}}};
    };
  });
  const std::string brief = R"({"degraded":{"answer":"credit"},"ok":true,"status":"degraded","test":false})";
  const auto report = [&](std::string_view device) { return *json::Parse(api.Call(device, {.url = "/healthz"}).body); };
  for (const std::string_view device : {"", "kitchen", "tester"})
    EXPECT_EQ(json::Write(report(device)), brief) << device;

  const json::Value whole = report("browser");
  EXPECT_EQ(json::Write(whole["providers"]),
            R"({"stt":["ear.example","ear.example"],"tts":["openai voice.example:8443","eleven.example"]})");
  EXPECT_EQ(json::Write(whole["targets"]), R"({"note.create":"journal"})");
  EXPECT_EQ(whole["provider_health"]["web"]["kind"], "server");
  EXPECT_EQ(whole["stt"], false);
}

TEST(Api, KeepsItsOwnTroublesToTheLog) {
  const ApiForTests api([](Components& components) {
    components.test = true;
    components.reset = [] { return Result<>(Error("open /home/anna: Permission denied")); };
  });
  log::Capture log;
  const http::Response response = api.Call("tester", {"POST", "/v1/reset"});
  EXPECT_EQ(response.status, 500);
  EXPECT_EQ(response.body, "{\n  \"error\": \"internal error\"\n}\n");
  EXPECT_THAT(log.Take().front().fields, testing::Contains(log::Field("err", "open /home/anna: Permission denied")));
}

// Pages ask every few seconds: that must not fill the log, while what goes wrong must be found there.
TEST(Api, LogsAllButPollsThatWentWell) {
  const ApiForTests api;
  log::Capture log;
  const http::Headers headers = {{"User-Agent", "kesp-watch/2 (round)"}};
  api.Call("kitchen", {.url = "/healthz", .headers = headers});
  EXPECT_THAT(log.Take(), testing::IsEmpty());
  api.Call("stranger", {.url = "/healthz?token=secret", .headers = headers});
  const std::vector<log::Record> records = log.Take();
  ASSERT_EQ(records.size(), 1u);
  std::string line = records.front().message;
  for (const log::Field& field : records.front().fields) {
    if (field.key != "ms") line += " " + field.key + "=" + field.value;
  }
  EXPECT_EQ(line, "http method=GET path=/healthz status=401 ua=kesp-watch/2 test=false");

  api.Call("", {.url = "/" + std::string(10'000, 'a')});  // nor may strangers fill it
  EXPECT_THAT(log.Take().front().fields, testing::Contains(log::Field("path", "/" + std::string(199, 'a'))));
}

TEST(Api, ShowsThePageUnderAStrictPolicy) {
  const ApiForTests api;
  const http::Response page = api.Call("", {.url = "/ui"});
  EXPECT_THAT(page.body, testing::AllOf(testing::StartsWith("<!"), HasSubstr("</html>")));
  EXPECT_THAT(Find(page.headers, "Content-Security-Policy"), HasSubstr("frame-ancestors 'none'"));
}

}  // namespace
}  // namespace kesp::api

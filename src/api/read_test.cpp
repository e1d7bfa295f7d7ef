/*
 * Sends whole API calls to a served house and checks what comes back. The fixture keeps real
 * journals, a task register and a linear test service, and hands them to the API as components. A
 * test first fills these stores directly, then reads or changes them through Ask and List, so that
 * the answers show what each device may see. The two tests at the end use no fixture: one leaves
 * components unset, the other supplies only a reset.
 */
#include "api/read.h"

#include <gmock/gmock.h>

#include "api/api_for_tests.h"
#include "base/log.h"
#include "base/temp_folder_for_tests.h"
#include "capture/linear/service_for_tests.h"
#include "store/task_register.h"

namespace kesp::api {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// The order of the members counts: each journal needs the lock, the lock needs the folder, and
// linear_ needs service_ and tasks_. api_ stands last because its components point at the others,
// so it is destroyed before them.
class ReadTest : public testing::Test {
 protected:
  // The answer as compact JSON, behind its status when that is not 200.
  std::string Ask(std::string_view device, std::string_view method, std::string_view path, std::string body = "") {
    const http::Response response =
        api_.Call(device, {.method = std::string(method), .url = std::string(path), .body = std::move(body)});
    // Parsing and writing again evens out the spacing, so tests can compare whole strings. A body
    // that is no JSON becomes an empty Value instead of ending the test.
    const std::string text = json::Write(json::Parse(response.body).value_or(json::Value()));
    return response.status == 200 ? text : Format("{} {}", response.status, text);
  }

  // The members of this name in a list.
  std::vector<std::string> List(std::string_view device, std::string_view path, std::string_view key) {
    // The status is not looked at here; a refusal shows only by its body not being a list.
    const json::Value answer = json::Parse(api_.Call(device, {.url = std::string(path)}).body).value_or(json::Value());
    std::vector<std::string> texts;
    // Keeps a refusal apart from an empty list, which IsEmpty would otherwise accept.
    if (answer.List() == nullptr) return {"no list"};
    for (const json::Value& item : *answer.List()) texts.push_back(item[key].TextOrEmpty());
    return texts;
  }

  // Writes an entry straight into a journal, past the API, as if the device had dictated it. The
  // entry is numbered by its journal, so the order of calls decides the ids that tests expect,
  // such as journal-1 and feedback-1.
  std::string Note(capture::Journal& journal, std::string_view device, std::string_view capability,
                   std::string_view text) {
    // Each entry gets a second of its own, which gives entries of both journals one clear order by
    // time.
    now_ = now_ + std::chrono::seconds(1);
    const core::Request request = {
        .text = "Notiz: " + std::string(text), .device = std::string(device), .origin = {.name = "browser"}};
    const core::Action action = {.capability = std::string(capability), .params = {{"content", text}}};
    return *journal.Execute(Context().With(request), text, action);
  }

  const log::Capture log_;
  const TempFolder folder_;
  const file::FolderLock lock_ = *file::FolderLock::Take(folder_.path());
  Time now_ = *ParseRfc3339("2026-03-11T10:00:00+01:00");
  // Both journals read now_ through the fixture, so moving it in Note moves the clock for both.
  const std::unique_ptr<capture::Journal> journal_ = *capture::Journal::Open(lock_, "journal", [this] { return now_; });
  const std::unique_ptr<capture::Journal> feedback_ =
      *capture::Journal::Open(lock_, "feedback", [this] { return now_; });
  store::TaskRegister agent_tasks_;
  capture::linear::TestService service_;
  Tasks tasks_;
  capture::linear::Target linear_{std::make_shared<capture::linear::Client>(capture::linear::Client::Options{
                                      .key = service_.kKey, .team = service_.kTeam, .url = service_.url()}),
                                  capture::linear::OpenDoneLog(lock_, "linear"),
                                  tasks_,
                                  {}};
  std::vector<std::string> rung_;
  ApiForTests api_{[this](Components& components) {
    components.journal = journal_.get();
    components.feedback = feedback_.get();
    components.agent_tasks = &agent_tasks_;
    components.linear = &linear_;
    components.ring = [this](const Context&, std::string_view key, std::string_view text,
                             std::string_view language) -> Result<bool> {
      // This text makes the call fail. The word in the error must not reach the device, which is
      // to read only "ring call failed".
      if (text == "broken") return Error("secret");
      // Single spaces join the three parts, so an empty key or language still shows as a space at
      // the edge.
      rung_.push_back(Format("{} {} {}", key, text, language));
      return true;
    };
  }};
};

// A device sees its own things and those of names that continue its own after a colon. So kitchen
// sees kitchen:shelf but not kitchenette, which merely begins with the same letters.
TEST_F(ReadTest, DevicesSeeWhatIsTheirs) {
  for (const std::string_view device : {"kitchen", "kitchenette", "kitchen:shelf"}) {
    const std::string id(device);
    api_.house().cards().SaveCard({.request_id = id, .device = id});
    ASSERT_TRUE(agent_tasks_.Save({.id = id, .device = id}));
    // The loop makes journal-1 for kitchen, journal-2 for kitchenette and journal-3 for
    // kitchen:shelf.
    Note(*journal_, device, "note.create", device);
  }
  // Noted last and in the other journal, yet expected first below: the list merges both journals,
  // newest first.
  Note(*feedback_, "kitchen", "feedback", "Falsch");
  // Thirty later tasks of another device must not crowd out the kitchen's two, as could happen if
  // a limit were applied before the filter.
  for (int i = 0; i < 30; ++i) ASSERT_TRUE(agent_tasks_.Save({.id = Format("other-{}", i), .device = "browser"}));

  EXPECT_THAT(List("kitchen", "/v1/cards", "device"), ElementsAre("kitchen:shelf", "kitchen"));
  EXPECT_THAT(List("kitchen", "/v1/tasks", "device"), testing::UnorderedElementsAre("kitchen:shelf", "kitchen"));
  EXPECT_THAT(List("kitchen", "/v1/journal", "id"), ElementsAre("feedback-1", "journal-3", "journal-1"));
  // The owner sees across devices: three cards, and four entries, which are the three notes and
  // the feedback.
  EXPECT_EQ(List("owner", "/v1/cards", "device").size(), 3u);
  EXPECT_EQ(List("owner", "/v1/journal", "id").size(), 4u);
  EXPECT_THAT(Ask("kitchen", "GET", "/v1/requests/kitchen:shelf"), testing::HasSubstr(R"("device":"kitchen:shelf")"));
  // Another device's card and one that does not exist get the same answer, so a device cannot find
  // out which ids others use.
  const std::string unknown = R"(404 {"error":"unknown request"})";
  EXPECT_EQ(Ask("kitchen", "GET", "/v1/requests/kitchenette"), unknown);
  EXPECT_EQ(Ask("kitchen", "GET", "/v1/requests/nothing"), unknown);
}

TEST_F(ReadTest, CardsAreLimited) {
  for (int i = 0; i < 60; ++i) api_.house().cards().SaveCard({.request_id = Format("{}", i), .device = "kitchen"});
  // A limit that is no number from 1 to 500 falls back to 50. It is not clamped: 501 gives 50
  // cards, where a clamp to 500 would give all 60.
  const std::pair<std::string_view, size_t> cases[] = {{"", 50},  {"0", 50},  {"501", 50}, {"-3", 50},
                                                       {"x", 50}, {"7x", 50}, {"500", 60}, {"7", 7}};
  for (const auto& [limit, count] : cases) {
    EXPECT_EQ(List("kitchen", Format("/v1/cards?limit={}", limit), "device").size(), count) << limit;
  }
}

TEST_F(ReadTest, LateAnswersComeOnce) {
  for (const char* const device : {"hall", "hall:shelf", "hallway"})
    api_.late().Add({.device = device, .text = device});
  // HEAD must not use up the answer, which the GET further down still has to find.
  api_.Call("hall", {.method = "HEAD", .url = "/v1/late"});
  // A second Api over the same cards, tasks and late answers. It can be served directly, with a
  // context chosen here.
  Api api(DevicesForTests(), {.pipeline = api_.house().pipeline(),
                              .cards = api_.house().cards(),
                              .tasks = api_.house().tasks(),
                              .late = &api_.late()});
  http::Incoming from_who_left;
  from_who_left.method = "GET";
  from_who_left.segments = {"v1", "late"};
  from_who_left.headers = {{"Authorization", "Bearer hall"}};
  http::Reply unread;
  // A context of no duration has already ended, as when the device hung up. The status is 200, but
  // the answer must stay for the next call that asks.
  api.Serve(Context().Within(Duration()), from_who_left, unread);
  EXPECT_EQ(unread.status, 200);

  EXPECT_EQ(Ask("hall", "GET", "/v1/late?device=hallway"), R"(403 {"error":"not your device"})");
  // Asking for the shelf takes only the shelf's answer; the hall's own is still there for the next
  // line and gone after it.
  EXPECT_THAT(List("hall", "/v1/late?device=hall:shelf", "text"), ElementsAre("hall:shelf"));
  EXPECT_THAT(List("hall", "/v1/late", "text"), ElementsAre("hall"));
  EXPECT_THAT(List("hall", "/v1/late", "text"), IsEmpty());
  EXPECT_THAT(List("kitchen", "/v1/late?device=hallway", "text"), IsEmpty());
}

// The browser changes entries that the kitchen made, in either journal.
TEST_F(ReadTest, EntriesAreChangedByWhoSeesThem) {
  Note(*journal_, "kitchen", "todo.create", "Milch");
  Note(*feedback_, "kitchen", "feedback", "Falsch");
  const auto change = [this](std::string_view id, std::string body) {
    return Ask("browser", "PATCH", Format("/v1/journal/{}", id), std::move(body));
  };
  EXPECT_THAT(change("journal-1", R"({"done": true})"), testing::HasSubstr(R"("done":true)"));
  EXPECT_THAT(change("feedback-1", R"({"text": "Gut"})"), testing::HasSubstr(R"("content":"Gut")"));
  // There is no journal-9, so a 400 here shows that the body is checked before the entry is looked
  // for. With a readable body the same id gives 404 below.
  for (const std::string body : {"", "done", R"({"done": "yes"})"}) {
    EXPECT_EQ(change("journal-9", body), R"(400 {"error":"json expected"})") << body;
  }
  EXPECT_EQ(change("journal-9", "{}"), R"(404 {"error":"unknown entry"})");
  // Deleting answers with the entry one last time; from then on its id is unknown.
  EXPECT_THAT(change("journal-1", R"({"deleted": true})"), testing::HasSubstr(R"("deleted":true)"));
  EXPECT_EQ(change("journal-1", "{}"), R"(404 {"error":"unknown entry"})");
}

TEST_F(ReadTest, NotesBecomeIssues) {
  // At 307 characters it is long enough to show that the issue's description keeps the whole text.
  const std::string long_note = "Garten " + std::string(300, 'x');
  for (const std::string_view text : {std::string_view("Balkon streichen"), std::string_view(long_note)}) {
    Note(*journal_, "kitchen", "note.create", text);
  }
  Note(*journal_, "kitchen", "todo.create", "Milch");
  const auto promote = [this](std::string_view id) {
    return Ask("browser", "POST", Format("/v1/journal/{}/promote", id));
  };
  // The first attempt fails at the service. The entry must stay as it was, so that it can be
  // promoted again.
  service_.line.Fail("issueCreate", http::Refusal(502));
  EXPECT_EQ(promote("journal-1"), R"(502 {"error":"promotion failed"})");
  // The second round must give the same HOME-1 and make no further issue, which the count of two
  // below confirms.
  for (int i = 0; i < 2; ++i) {
    EXPECT_THAT(promote("journal-1"),
                testing::AllOf(testing::HasSubstr(R"("done":true)"), testing::HasSubstr(R"("ref":"HOME-1")")));
  }
  promote("journal-2");
  EXPECT_EQ(promote("journal-3"), R"(422 {"error":"this entry cannot be promoted"})");
  EXPECT_EQ(promote("journal-4"), R"(404 {"error":"unknown entry"})");

  const std::vector<capture::linear::TestService::Issue> issues = service_.Issues();
  ASSERT_EQ(issues.size(), 2u);
  EXPECT_EQ(issues[0].title, "Balkon streichen");
  EXPECT_THAT(issues[1].description, testing::HasSubstr(long_note));
}

TEST_F(ReadTest, AnnouncementsAreRung) {
  EXPECT_EQ(Ask("browser", "POST", "/v1/ring", R"({"id": "1", "text": " Essen ", "lang": "de"})"),
            R"({"dry_run":true,"ok":true})");
  EXPECT_EQ(Ask("browser", "POST", "/v1/ring", R"({"text": "Essen"})"), R"({"dry_run":true,"ok":true})");
  for (const std::string body : {"", R"({"text": " "})"}) {
    EXPECT_EQ(Ask("browser", "POST", "/v1/ring", body), R"(400 {"error":"text required"})");
  }
  EXPECT_EQ(Ask("browser", "POST", "/v1/ring", R"({"text": "broken"})"), R"(502 {"error":"ring call failed"})");
  // The text arrives untrimmed: " Essen " between two joining spaces gives two spaces on each
  // side. The id is rung as "browser:1", with the device's name before it; without an id and a
  // language both stay empty. Neither the blank nor the failed text was recorded.
  EXPECT_THAT(rung_, ElementsAre("browser:1  Essen  de", " Essen "));
}

// What is not set up says so, and breaks nobody who only reads.
TEST(Api, KnowsWhatItLacks) {
  const ApiForTests api([](Components& components) { components.late = nullptr; });
  struct Case {
    std::string method;
    std::string path;
    std::string answer;
  };
  // Lists that lack their component are empty, while changes to it are refused as 501. The last
  // answer needs the longer raw-string marks because its text holds a bracket followed by a quote,
  // which would end a plain one.
  const Case cases[] = {
      {"GET", "/v1/late", "200 []"},
      {"GET", "/v1/tasks", "200 []"},
      {"GET", "/v1/journal", "200 []"},
      {"GET", "/v1/timers", R"(200 {"items":[],"now":"2026-03-11T10:00:00+01:00"})"},
      {"POST", "/v1/timers/1/stop", R"(501 {"error":"timers not configured"})"},
      {"PATCH", "/v1/journal/1", R"(501 {"error":"notebook not configured"})"},
      {"POST", "/v1/journal/1/promote", R"(501 {"error":"linear not configured"})"},
      {"POST", "/v1/ring", R"(501 {"error":"ring calls not configured"})"},
      {"POST", "/v1/input/audio", R"(501 {"error":"speech recognition not configured"})"},
      {"GET", "/v1/audio/1", R"(404 {"error":"no recording"})"},
      {"POST", "/v1/reset", R"-(404 {"error":"reset is only available in test mode (/test/v1/reset)"})-"},
  };
  for (const Case& one : cases) {
    const http::Response response = api.Call("owner", {.method = one.method, .url = one.path});
    EXPECT_EQ(Format("{} {}", response.status, json::Write(json::Parse(response.body).value_or(json::Value()))),
              one.answer);
  }
}

TEST(Api, BeginsAnewForWhoMayReadAndWriteAll) {
  int resets = 0;
  const ApiForTests api([&](Components& components) {
    components.test = true;
    components.reset = [&]() -> Result<> {
      // The second run fails. The kitchen's refused call must not count: if it reached this
      // function, the browser's would be the second and fail instead of the owner's.
      if (++resets == 2) return Error("no space left");
      return {};
    };
  });
  const auto reset = [&](std::string_view device) {
    const http::Response response = api.Call(device, {.method = "POST", .url = "/v1/reset"});
    return Format("{} {}", response.status, json::Write(json::Parse(response.body).value()));
  };
  EXPECT_EQ(reset("kitchen"), R"(403 {"error":"this token lacks the scope notebook:write"})");
  EXPECT_EQ(reset("browser"), R"(200 {"ok":true,"test":true})");
  EXPECT_EQ(reset("owner"), R"(500 {"error":"internal error"})");
}

}  // namespace
}  // namespace kesp::api

/*
 * Runs WebSearch against a local HTTP service and checks both directions: the JSON that is sent,
 * and what is made of responses, good and bad. A test sets `answer` or plans a fault, asks, and
 * then looks at the result, the recorded request or the state of Health. All searches of a test
 * share one service and one Health, so what is read from them belongs to the latest call.
 */
#include "models/web_search.h"

#include <gmock/gmock.h>

#include "base/http/service_for_tests.h"
#include "models/failure.h"

namespace kesp::models {
namespace {

using testing::HasSubstr;
using testing::Not;

constexpr char kKey[] = "sk-secret";

class WebSearchTest : public testing::Test {
 protected:
  // Sets address, key, health and zone over whatever the test passes, and leaves the rest to it.
  // The slash at the end of the address is there to be removed: the request must go to
  // "/api/v1/responses" with no doubled slash.
  WebSearch Search(WebSearch::Options options = {}) const {
    options.url = service.url() + "/api/v1/";
    options.key = kKey;
    options.health = health;
    options.zone = Zone::Load("Europe/Berlin").value();
    return WebSearch(std::move(options));
  }

  // The body of the latest request, so it must be read before the next question is asked.
  json::Value Asked() const { return json::Parse(service.Requests().back().body).value(); }

  // Late in the evening in UTC, but 00:30 on the next day in Berlin. The prompts must therefore
  // say December 25.
  const Time now = ParseRfc3339("2026-12-24T23:30:00Z").value();
  const std::shared_ptr<Health> health = std::make_shared<Health>();
  std::string answer = R"({"output_text": "Werder."})";
  // The handler reads `answer` anew for each request, so a test can change it between calls.
  // `answer` is declared first and so outlives the service that refers to it.
  http::TestService service{[this](const http::Request&) { return http::Response{.body = answer}; }};
};

TEST_F(WebSearchTest, Asks) {
  // The second turn has no answer yet. It must be left out, which is why four messages are
  // expected below and not five: the rules, one question with its answer, and the new question.
  const std::vector<core::Turn> history = {{.question = "Wer spielt?", .answer = "Werder."}, {.question = "Und?"}};
  const WebSearch usual = Search({.country = "Austria", .place = "Wien"});
  ASSERT_TRUE(usual.Ask({}, {.text = "Wer hat gewonnen?", .language = "de", .today = now, .history = history}));
  const http::Request request = service.Requests().back();
  EXPECT_EQ(request.url, "/api/v1/responses");
  EXPECT_EQ(http::Find(request.headers, "Authorization"), "Bearer sk-secret");
  const json::Value body = Asked();
  // Written objects have their keys in alphabetical order here, whatever the order in which they
  // were set.
  EXPECT_EQ(json::Write(body["tools"]), R"([{"parameters":{"engine":"native","max_results":5},)"
                                        R"("type":"openrouter:web_search"}])");
  EXPECT_EQ(json::Write(body["reasoning"]), R"({"effort":"low"})");
  EXPECT_EQ(*body["max_output_tokens"].Int(), 600);
  // Without `zero_retention` the field is missing, not false.
  EXPECT_TRUE(body["provider"].IsNull());
  const json::Array& said = *body["input"].List();
  ASSERT_EQ(said.size(), 4u);
  EXPECT_THAT(*said[0]["content"].Text(),
              HasSubstr("Heute ist Freitag, der 25. Dezember 2026. Der Nutzer ist in Wien, Austria.\nRegeln: "));
  EXPECT_EQ(*said[2]["content"].Text(), "Werder.");
  EXPECT_EQ(*said[3]["content"].Text(), "Beantworte die Frage in 2 bis 4 kurzen Sätzen.\nFrage: Wer hat gewonnen?");

  // The opposite choices: no reasoning field, a provider field, a country without a place, and
  // news in English without a topic, which asks for the headlines.
  const WebSearch other = Search({.reasoning = "default", .zero_retention = true, .country = "Austria"});
  ASSERT_TRUE(other.Ask({}, {.text = "What's new?", .language = "en-US", .today = now, .news = true}));
  const json::Value asked = Asked();
  EXPECT_TRUE(asked["reasoning"].IsNull());
  EXPECT_EQ(json::Write(asked["provider"]), R"({"data_collection":"deny","zdr":true})");
  const json::Array& news = *asked["input"].List();
  EXPECT_THAT(*news[0]["content"].Text(), HasSubstr("Today is Friday, December 25, 2026. The user is in Austria.\n"));
  EXPECT_THAT(*news[1]["content"].Text(),
              HasSubstr("no filler intro. General headlines for Austria and the world.\nRequest: What's new?"));
  // The spaces around the topic must be gone, and a topic takes the place of the country's
  // headlines. The body is compared as raw JSON, hence the escaped line break.
  ASSERT_TRUE(other.Ask({}, {.text = "News?", .language = "en", .today = now, .news = true, .topic = " Kiel "}));
  EXPECT_THAT(service.Requests().back().body, HasSubstr("no filler intro. Topic or region: Kiel.\\nRequest: News?"));
}

TEST_F(WebSearchTest, TakesTheLastMessageWithItsPages) {
  // The first message only reports progress, and the last is empty, so the text must come from the
  // second. Its refusal is skipped and its two other parts are joined by a space.
  answer = R"({"output": [
    {"type": "web_search_call", "action": {"query": "werder ergebnis"}},
    {"type": "message", "content": [{"type": "output_text", "text": "Ich suche noch.",
      "annotations": [{"url": "https://a.org", "title": " A "}, {"url": "ftp://b.org"}]}]},
    {"type": "message", "content": [
      {"type": "output_text", "text": "Werder hat [gewonnen](https://c.org)[1].",
       "annotations": [{"url": "x", "url_citation": {"url": "https://c.org", "title": ""}}, {"url": "https://a.org"}]},
      {"type": "refusal", "text": "Nein."},
      {"type": "text", "text": "3:1, meldet Kiel. Eins. Zwei. Drei. Vier."}]},
    {"type": "message", "content": []}]})";
  const Result<WebAnswer> found = Search().Ask({}, {.text = "Wer hat gewonnen?", .today = now});
  ASSERT_TRUE(found) << found.error().text();
  // Link and footnote are gone, and four sentences remain: "Drei." and "Vier." are beyond the
  // limit for a plain question.
  EXPECT_EQ(found->text, "Werder hat gewonnen. 3:1, meldet Kiel. Eins. Zwei.");
  // The ftp address is refused, the nested citation wins over "x", and the second mention of a.org
  // adds nothing. The empty title of c.org is left out.
  EXPECT_EQ(json::Write(json::Value(found->sources)),
            R"([{"title":"A","url":"https://a.org"},{"url":"https://c.org"}])");
  EXPECT_THAT(found->queries, testing::ElementsAre("werder ergebnis"));
  EXPECT_EQ(found->by, "openrouter google/gemini-4-hydrogen +web");
  EXPECT_EQ(health->Roles().at("web").status, "ok");

  // There is no "output" here, so the text comes from "output_text", and the status says that its
  // last sentence is unfinished.
  answer = R"({"status": "incomplete", "output_text": "Werder hat gewonnen. Das Spiel endete mit"})";
  const core::Request request{.text = "Wer hat gewonnen?", .recorded_at = now};
  const WebSearch search = Search();
  // Holds `search` by reference, so it may be called only while that object lives.
  const auto ask = [&search](const Context& ctx, const WebQuestion& question) { return search.Ask(ctx, question); };
  const Result<core::Answer> live = FromWeb({}, ask, core::Inquiry{.request = request});
  ASSERT_TRUE(live) << live.error().text();
  EXPECT_EQ(live->kind + ": " + live->text, "answer: Werder hat gewonnen.");
}

// Each case is a fault, the start of the error that it must cause, and the kind that Health must
// note for it. The key stands in several of the bodies, and "…" takes its place. The text of mere
// marker and link arrives well but has nothing to say, so its error does not name the service.
TEST_F(WebSearchTest, TellsWhatFailedWithoutTheKey) {
  const struct {
    std::string_view error;
    http::Fault fault;
    std::string_view kind = "other";
  } cases[] = {
      {"web: openrouter: HTTP 401: No user with …",
       http::Refusal(401, R"({"error":{"message":"No user with sk-secret"}})")},
      {"web: openrouter: HTTP 502: <html>Bearer …</html>", http::Refusal(502, "<html>Bearer sk-secret</html>")},
      {"web: openrouter: Not …", http::Refusal(200, R"({"error":{"message":"Not sk-secret"}})")},
      {"web: empty answer", http::Refusal(200, R"({"output_text":"[LIVE] https://example.org"})")},
      {"web: openrouter: ", http::Refusal(200, "sk-secret")},
      {"web: openrouter: ", http::kSilence, "timeout"},
      {"web: openrouter: ", http::kCut, "network"},
  };
  for (const auto& [error, fault, kind] : cases) {
    // The short limit below keeps the silent service from holding up the test for the usual 12
    // seconds.
    service.Fail("", fault);
    const Result<WebAnswer> found =
        Search({.limit = std::chrono::milliseconds(300)}).Ask({}, {.text = "?", .today = now});
    ASSERT_FALSE(found) << error;
    EXPECT_THAT(found.error().text(), testing::StartsWith(error));
    // Looks at every part of the error and not just at the whole text, so that no cause inside it
    // repeats the key.
    found.error().Each([](const Error& part) { EXPECT_THAT(part.text(), Not(HasSubstr(kKey))); });
    EXPECT_EQ(health->Roles().at("web").kind, kind) << error;
  }
}

}  // namespace
}  // namespace kesp::models

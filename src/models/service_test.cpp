/*
 * Lets a Service talk over HTTP to a server on the loopback and checks what it sends, what it
 * makes of the answers and what it says when a call fails. The fixture's server answers "Because."
 * unless a fault is set with service.line.Fail. A fault is spent on one request, so it is set anew
 * before each call that shall meet it. The last test does without the fixture and speaks TLS to a
 * server of its own.
 */
#include "models/service.h"

#include <gmock/gmock.h>

#include "base/http/certificate_for_tests.h"
#include "models/failure.h"
#include "models/service_for_tests.h"
#include "models/usage.h"

namespace kesp::models {
namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

class ModelService : public testing::Test {
 protected:
  Prompt Question(std::string purpose = "answer") const {
    return {.purpose = std::move(purpose), .messages = {{"system", "Be brief."}, {"user", "Why?"}}, .tokens = 9};
  }

  const Context patience = Context().Within(20s);
  TestService service{"Because."};
};

TEST_F(ModelService, SendsWhatEachPurposeNeeds) {
  Service::Options options = service.options();
  options.url += "/v1//";
  options.models = {"a", "b"};
  options.app = "kesp";
  // One field of each kind: an object that must merge into the provider settings the client writes
  // itself, a null that must remove max_tokens, and a plain addition. The "structure" case expects
  // none of them.
  options.extra = {{"provider", json::Object{{"sort", "price"}}}, {"max_tokens", json::Value()}, {"top_p", 1}};
  options.zero_retention = true;
  const Service client(options);

  const std::string common = R"("messages":[{"role":"system","content":"Be brief."},{"role":"user","content":"Why?"}],)"
                             R"("model":"a","temperature":0.0,)";
  const std::string all = common + R"("models":["a","b"],)";
  // Leaves the provider object open, since the cases close it differently: "translator", "json"
  // and "router" also demand require_parameters, "answer" does not.
  const std::string sorted = R"("top_p":1,"provider":{"data_collection":"deny","sort":"price",)";
  const std::string strict = sorted + R"("require_parameters":true,"zdr":true})";
  const struct {
    std::string purpose;
    std::string body;
    std::string title;
  } cases[] = {
      {"translator", all + strict, "kesp"},
      {"json", all + strict, "kesp"},
      {"router", common + strict, "kesp"},
      {"answer", common + sorted + R"("zdr":true})", ""},
      {"structure", common + R"("max_tokens":9,"provider":{"data_collection":"deny","zdr":true})", ""},
  };
  for (const auto& [purpose, body, title] : cases) {
    SCOPED_TRACE(purpose);
    EXPECT_EQ(client.Ask(patience, Question(purpose)).value().text, "Because.");
    const http::Request request = service.line.Requests().back();
    EXPECT_EQ(request.method + " " + request.url, "POST /v1/chat/completions");
    EXPECT_EQ(json::Parse(request.body).value(), json::Parse("{" + body + "}").value()) << request.body;
    EXPECT_EQ(http::Find(request.headers, "Authorization"), "Bearer sk-secret");
    EXPECT_EQ(http::Find(request.headers, "X-Title"), title);
  }
}

TEST_F(ModelService, SendsFormsAndFiles) {
  Prompt prompt = Question("json");
  prompt.form = {.name = "mail", .schema = json::Object{{"type", "object"}}};
  prompt.files = {{.name = "a.pdf", .type = "application/pdf", .data = "%PDF"}};
  ASSERT_TRUE(service.Client()->Ask(patience, prompt));
  const json::Value asked = service.Asked().back();
  // Item 1 is the user's message, behind the system's. A file turns its content from a string into
  // a list, text first; the four bytes "%PDF" become "JVBERg==" in Base64.
  EXPECT_EQ(json::Write((*asked["messages"].List())[1]["content"]),
            R"([{"text":"Why?","type":"text"},)"
            R"({"file":{"file_data":"data:application/pdf;base64,JVBERg==","filename":"a.pdf"},"type":"file"}])");
  EXPECT_EQ(json::Write(asked["response_format"]),
            R"({"json_schema":{"name":"mail","schema":{"type":"object"},"strict":true},"type":"json_schema"})");
  EXPECT_EQ(json::Write(asked["plugins"]), R"([{"id":"file-parser","pdf":{"engine":"native"}}])");
}

TEST_F(ModelService, TellsWhoAnsweredAndWhetherThatIsAll) {
  // The reason goes in unquoted, so that null can be passed as well as a string. The blanks around
  // "Yes." have to be trimmed from the answer.
  const auto answer = [](std::string_view model, std::string_view reason) {
    return http::Refusal(200, Format(R"({{"model":"{}","choices":[{{"message":{{"content":" Yes. "}},)"
                                     R"("finish_reason":{}}}]}})",
                                     model, reason));
  };
  // "+web" is expected behind the model's name when this plugin is set or the name begins with
  // "perplexity/". An empty name falls back to the model that was asked for.
  Service::Options with_plugins = service.options();
  with_plugins.extra = {{"plugins", json::Array{json::Object{{"id", "web"}}}}};
  const struct {
    Service::Options options;
    http::Fault answer;
    std::string model;
    bool cut;
  } cases[] = {
      {service.options(), answer("other-model", R"("stop")"), "other-model", false},
      {service.options(), answer("", "null"), "test-model", false},
      {service.options(), answer("perplexity/x", R"("length")"), "perplexity/x +web", true},
      {with_plugins, answer("", R"("content_filter")"), "test-model +web", true},
  };
  for (const auto& [options, answered, model, cut] : cases) {
    service.line.Fail("", answered);
    const Said said = Service(options).Ask(patience, Question()).value();
    EXPECT_EQ(said.text, "Yes.");
    EXPECT_EQ(said.model, model);
    EXPECT_EQ(said.cut, cut) << model;
  }
}

TEST_F(ModelService, LeavesOutATemperatureThatWasRefused) {
  const std::pair<int, std::string> refusals[] = {
      {400, "Unsupported value: 'temperature' does not support 0"},
      {404, "No endpoints found that can handle the requested parameters."},
  };
  for (const auto& [status, message] : refusals) {
    // A new client each round, because a Service remembers a refusal for good and would not send
    // the temperature again.
    const auto client = service.Client();
    const size_t before = service.Asked().size();
    service.line.Fail("temperature", http::Refusal(status, message));
    for (const char* purpose : {"answer", "json"}) EXPECT_TRUE(client->Ask(patience, Question(purpose)));
    std::vector<bool> sent;
    for (const json::Value& asked : service.Asked()) sent.push_back(!asked["temperature"].IsNull());
    // Asked() returns the requests since the test began, so those of the round before are dropped:
    // none at first, three in the second round.
    sent.erase(sent.begin(), sent.begin() + static_cast<ptrdiff_t>(before));
    // Three requests for two calls: the first is refused, its repetition goes without the
    // temperature, and the "json" call leaves it out from the start.
    EXPECT_THAT(sent, ElementsAre(true, false, false));
  }
  // This message names the temperature but does not call it unsupported, so the call has to fail.
  // A repetition would have met no fault and succeeded.
  service.line.Fail("", http::Refusal(400, "temperature too high"));
  EXPECT_FALSE(service.Client()->Ask(patience, Question()));
}

TEST_F(ModelService, CountsWhatItsCallsCost) {
  Service::Options options = service.options();
  options.serves = "llm 2";
  const Service client(options);
  const auto answer = [](std::string_view usage) {
    return http::Refusal(200, Format(R"({{"choices":[{{"message":{{"content":"Yes."}}}}],"usage":{}}})", usage));
  };
  const auto meter = std::make_shared<UsageMeter>();
  // Six calls, of which four bring a response. The cost adds up to 0.5 + 0.25 = 0.75, the tokens
  // come from the fourth answer alone since "many" is no number, and the 429 and the broken
  // connection only appear among the calls.
  const http::Fault answers[] = {answer("null"),
                                 answer(R"({"cost": 0.5})"),
                                 answer(R"({"prompt_tokens": "many"})"),
                                 answer(R"({"prompt_tokens": 7, "completion_tokens": 2, "cost": 0.25})"),
                                 http::Refusal(429, ""),
                                 http::kCut};
  for (const http::Fault& fault : answers) {
    service.line.Fail("", fault);
    (void)client.Ask(patience.With(meter), Question());
  }
  const std::string server = "llm 2 " + http::ServerOf(service.line.url());
  EXPECT_EQ(json::Write(meter->Get()),
            Format(R"({{"responses":4,"prompt_tokens":7,"completion_tokens":2,"cost":0.75,"has_cost":true,)"
                   R"("has_tokens":true,"calls":["{0} 200","{0} 200","{0} 200","{0} 200","{0} 429","{0} failed"]}})",
                   server));
  // Expected once an llm in a later place answers with 200. A 503 from place 2 or an answer from
  // another role is not enough, and "llm 10" must not pass for "llm 1".
  EXPECT_TRUE(meter->Get().Fallback());
  EXPECT_FALSE((Usage{.calls = {"llm 1 a 200", "llm 2 a 503", "answer 2 a 200"}}).Fallback());
  EXPECT_TRUE((Usage{.calls = {"llm 10 a 200"}}).Fallback());
}

TEST_F(ModelService, SurvivesWhateverComesBack) {
  // Promises 99 bytes, of which the case below sends one; the status that was read still has to
  // decide the kind.
  const std::string refusal = "HTTP/1.1 401 Unauthorized\r\nContent-Length: 99\r\n\r\n";
  const struct {
    http::Fault fault;
    std::string kind;
    std::string text;
  } cases[] = {
      {http::Refusal(401, R"({"error":{"message":"No account for sk-secret"}})"), "auth",
       "answer: HTTP 401 (auth): No account for …"},
      {http::Refusal(200, "<html>sk-secret</html>"), "other", "answer: response: "},
      {http::Refusal(200, R"({"choices":[]})"), "other", "answer: empty response"},
      {http::Refusal(200, std::string(3 << 20, ' ')), "other", "answer too large"},
      {http::Refusal(500, std::string(3 << 20, 'x')), "server", "answer: HTTP 500 (server)"},
      {{.instead = http::Response{302, {{"Location", "/elsewhere"}}, ""}}, "other", "answer: HTTP 302 (other)"},
      {{.raw = refusal + "{"}, "auth", "answer: HTTP 401 (auth)"},
      {{.raw = "HTTP/1.1 200 OK\r\nContent-Le"}, "network", "answer: POST http://127.0.0.1:"},
      {{.raw = "sk-secret\r\n\r\n"}, "network", "answer: POST http://127.0.0.1:"},
      {http::kCut, "network", "answer: POST http://127.0.0.1:"},
      {http::kSilence, "timeout", "answer: POST http://127.0.0.1:"},
  };
  // One client for all faults, so that a connection spoilt by one of them would show in the call
  // after it.
  const auto client = service.Client();
  for (const auto& [fault, kind, text] : cases) {
    SCOPED_TRACE(text);
    service.line.Fail("", fault);
    // A fault that waits gets only 50 ms, so that the timeout comes soon; the others end by
    // themselves.
    const Result<Said> said = client->Ask(patience.Within(fault.wait > 0s ? 50ms : 20s), Question());
    ASSERT_FALSE(said);
    EXPECT_EQ(KindOf(said.error()), kind);
    EXPECT_THAT(said.error().text(), HasSubstr(text));
    EXPECT_THAT(said.error().text(), Not(HasSubstr("secret")));
    EXPECT_TRUE(client->Ask(patience, Question())) << "the next call goes well";
  }
  EXPECT_EQ(Service({}).Ask(patience, Question()).error().text(), "answer: not configured");
}

// The client does not accept this server's certificate, so the connection has to fail before a
// request is made. The count of 0 shows that neither the key nor the question arrived.
TEST(ModelServiceOverTls, TellsStrangersNothing) {
  const http::TestCertificate certificate;
  const http::TestService stranger([](const http::Request&) { return http::Response(); }, certificate.files);
  const Service client({.url = stranger.url(), .key = "sk-secret", .models = {"a"}});
  const Result<Said> said = client.Ask(Context().Within(20s), {.purpose = "answer", .messages = {{"user", "Why?"}}});
  ASSERT_FALSE(said);
  EXPECT_TRUE(said.error().Is<http::ConnectionFailed>());
  EXPECT_EQ(stranger.Count(), 0);
}

}  // namespace
}  // namespace kesp::models

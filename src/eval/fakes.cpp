/*
 * Plays the part of the agents, the web search and the model that a case talks to, with answers
 * from the script or a fixture. The router takes the most steps: for each inquiry SaidTo writes a
 * plan or an error, Scripted hands it back as the words of a model, and models::MakePlan turns it
 * into an answer through a role that has this one model.
 */
#include "eval/fakes.h"

#include <algorithm>
#include <iterator>

#include "agents/coder/fixture.h"
#include "base/text.h"
#include "models/failure.h"
#include "models/plan.h"

namespace kesp::eval {
namespace {

namespace coder = agents::coder;

constexpr std::pair<std::string_view, int> kRefusals[] = {
    {"credit", 402}, {"auth", 401}, {"rate_limited", 429}, {"server", 503}};

Error FailureOf(std::string_view kind) {
  const auto refusal = std::ranges::find(kRefusals, kind, &std::pair<std::string_view, int>::first);
  // Whatever is not in the table, such as "timeout", fails as a passed deadline.
  if (refusal == std::end(kRefusals)) return Error("deadline passed", DeadlinePassed());
  return models::Refusal("router", refusal->second, "", "");
}

// A model that says one thing.
class Scripted final : public models::Model {
 public:
  explicit Scripted(Result<models::Said> said) : said_(std::move(said)) {}

  Result<models::Said> Ask(const Context&, const models::Prompt&) const override { return said_; }

 private:
  const Result<models::Said> said_;
};

// What the model says to this, in the form of a plan.
Result<models::Said> SaidTo(const core::Inquiry& inquiry, const RouterSetup& script, std::string_view question) {
  // A scripted error strikes every inquiry, whatever its text.
  if (!script.error.empty()) return FailureOf(script.error);
  const bool is_known = inquiry.request.text == question;
  RouterSetup plan = {.kind = "cannot"};
  // An inquiry that brings results gets an answer and no further plan. For the known question, the
  // first inquiry gets the script itself and one with results gets compose_answer; any other text
  // gets "cannot" without results and an empty answer with them.
  if (!inquiry.results.empty()) {
    plan = {.kind = "answer", .answer = is_known ? script.compose_answer : ""};
  } else if (is_known) {
    plan = script;
  }
  return models::Said{.text = json::Write(plan), .model = "scripted"};
}

}  // namespace

Result<core::AgentReply> FakeAgent::Send(const Context&, std::string_view, std::string_view,
                                         const core::AgentOptions&) {
  if (answer_.empty()) return core::AgentReply{.text = "Okay, I am on it.", .pending = true};
  return core::AgentReply{.text = answer_};
}

Result<std::shared_ptr<coder::Service>> FakeCoder(std::string_view how, Now now) {
  std::unique_ptr<coder::Fixture> fixture = TRY(coder::Fixture::Load("testdata/coder.json", now));
  if (how == "unreachable") {
    fixture->Fail(Error("coding agent not reachable", capability::Failure(coder::failure::kUnreachable)));
  }
  return std::make_shared<coder::Service>(
      coder::Service::Options{.provider = std::move(fixture), .name = "Claude", .now = std::move(now)});
}

Result<models::WebAnswer> FakeWeb(const Context&, const models::WebQuestion& question) {
  const std::string& topic = question.topic.empty() ? question.text : question.topic;
  const json::Object source = {{"title", "news.example"}, {"url", "https://news.example/news"}};
  return models::WebAnswer{.text = Format("Fake-Briefing zu {}.", topic), .sources = {source}, .by = "fake"};
}

core::Services::Model<core::Answer> ScriptedRouter(RouterSetup script, std::string question, models::House house) {
  // Copies everything, since the function is called after this one has returned, when references
  // to the parameters would dangle.
  return [=](const Context& ctx, const core::Inquiry& inquiry) {
    const models::Role role(
        {.name = "answer", .models = {std::make_shared<Scripted>(SaidTo(inquiry, script, question))}, .pace = {}});
    return models::MakePlan(ctx, role, house, inquiry);
  };
}

}  // namespace kesp::eval

/*
 * Asks a model once how a question is to be handled and turns its JSON into a core::Answer.
 * MakePlan builds the prompt and hands it to the role together with PlanIn, which reads what comes
 * back. Each proposed step passes through IntentOf and then AddStep, which compares it with the
 * routes, the catalog and the words of the question. The same path serves the later round: once
 * the inquiry has results, another system text is sent and the reply is read as an answer only, so
 * results cannot lead to new steps.
 */
#include "models/plan.h"

#include <string>
#include <utility>
#include <vector>

#include "base/text.h"
#include "models/backed.h"
#include "models/reading.h"
#include "models/reply.h"
#include "models/schema.h"

namespace kesp::models {
namespace {

// Covers question, arrow and answer together, so a long question leaves less room for its answer.
constexpr size_t kLongestTurn = 160;  // characters of the conversation so far
// Reaches the model through the schema. The router texts in both languages name the same number
// and have to change with it.
constexpr int64_t kMostSteps = 3;
constexpr size_t kBytesPerToken = 4;  // about

using Routes = std::map<std::string, std::string>;

// The schema for the model's reply. Its four kinds are the strings that PlanIn compares with and
// that the router texts explain, so a new kind needs all three.
Form FormOf(const Routes& routes) {
  std::vector<std::string> ids;
  for (const auto& [id, use] : routes) ids.push_back(id);
  // Keeps the list of choices from being empty when there are no routes. A step that names "none"
  // is then refused by AddStep as an unknown route.
  if (ids.empty()) ids.emplace_back("none");

  // Pairs of name and value let one schema serve routes whose slots have different names.
  const json::Value param = schema::ObjectOf({{"name", schema::Of("string")}, {"value", schema::Of("string")}});
  json::Value step = schema::ObjectOf({{"route", schema::OneOf(std::move(ids))}, {"params", schema::ListOf(param)}});
  // Copies the object out of the temporary within the same expression, so that a limit can be
  // added to it.
  json::Object steps = *schema::ListOf(std::move(step)).Object();
  steps.Set("maxItems", kMostSteps);
  return {.name = "plan",
          .schema = schema::ObjectOf({{"kind", schema::OneOf({"answer", "live", "steps", "cannot"})},
                                      {"answer", schema::Of("string")},
                                      {"compose", schema::Of("boolean")},
                                      {"steps", std::move(steps)}})};
}

// One line per route, in the order of the map's keys: "clock.query(kind: …, name, time): Remaining
// time." A route that the catalog lacks, or that has no slots to offer, goes without parentheses:
// "agent.zededa: hand real work to the agent".
std::string RouteLines(const Routes& routes, const capability::Catalog& catalog) {
  std::string lines;
  for (const auto& [id, use] : routes) {
    const auto capability = catalog.find(id);
    const std::string slots = capability == catalog.end() ? "" : SlotsLine(capability->second);
    lines += slots.empty() ? Format("{}: {}\n", id, use) : Format("{}({}): {}\n", id, slots, use);
  }
  return lines;
}

Prompt PromptOf(const House& house, const core::Inquiry& inquiry) {
  const Prompts& prompts = PromptsIn(inquiry.request.language);
  // The text for a round with results; without results it is replaced below by the router's text
  // and the routes.
  std::string system(prompts.composer);
  std::string user;
  if (inquiry.results.empty()) {
    system = Format("{}\n\n{}:\n{}", prompts.router, prompts.routes, RouteLines(inquiry.routes, house.catalog));
  } else {
    user = Format("{}:\n", prompts.results);
    for (size_t i = 0; i < inquiry.results.size(); ++i) user += Format("{}. {}\n", i + 1, inquiry.results[i]);
  }
  // The label follows the speaker's language, but the weekday is English in both: "Jetzt: Friday
  // 2026-12-25 09:05".
  user += Format("{}: {}\n", prompts.now, Moment(inquiry.request, house.zone, kEnglish, " "));
  if (!house.place.empty()) user += Format("{}: {}\n", prompts.place, house.place);
  if (!inquiry.history.empty()) {
    // Only the latest turn is sent, as one line of the user message and not as messages of its
    // own.
    const core::Turn& last = inquiry.history.back();
    const std::string turn = Format("{} → {}", last.question, last.answer);
    user += Format("{}: {}\n", prompts.conversation, text::First(turn, kLongestTurn));
  }
  user += Format("{}: {}", prompts.question, inquiry.request.text);
  // Purpose and form are the same in both rounds, so a reply made of results also comes as JSON
  // with its text under "answer".
  return {.purpose = "router",
          .messages = {{"system", std::move(system)}, {"user", std::move(user)}},
          .form = FormOf(inquiry.routes),
          .tokens = 300};
}

// The words for a step's slots: pairs of name and value, or an object where no schema binds the model.
core::Intent IntentOf(const json::Value& step) {
  core::Intent intent{.capability = TextOf(step["route"])};
  const json::Value& params = step["params"];
  for (const auto& [name, value] : params.ObjectOrEmpty()) intent.spans[name] = TextOf(value);
  // At most one of the two loops finds something, as a value is either an object or a list. When a
  // name comes twice, the later value wins.
  for (const json::Value& pair : params.ListOrEmpty()) intent.spans[TextOf(pair["name"])] = TextOf(pair["value"]);
  return intent;
}

// Adds the step when it is one of the routes and its words were said.
void AddStep(core::Answer& plan, const core::Intent& step, const House& house, const core::Inquiry& inquiry) {
  // Findings are collected in the plan and do not make it fail. An example is "V58:unknown route
  // home.open".
  const auto check = [&plan](std::string_view finding, std::string_view what) {
    plan.checks.push_back(Format("V58:{} {}", finding, what));
  };
  // Tested before the catalog: a capability that exists but was not offered for this question is
  // refused as well.
  if (!inquiry.routes.contains(step.capability)) return check("unknown route", step.capability);
  const auto capability = house.catalog.find(step.capability);
  if (capability == house.catalog.end()) {
    // Without a catalog entry there are no slots to check words against, so the step goes in bare
    // and the model's params are left behind.
    plan.steps.push_back({.capability = step.capability});
    return;
  }
  Backed backed = Back(step, capability->second, inquiry.request.text);
  for (const std::string& slot : backed.dropped) check("dropped", slot);
  // One slot whose words were not said rejects the whole step, since running it without that slot
  // would answer another question. With "übermorgen" for a question that says "morgen", the plan
  // gets a check for the slot, then one for the step.
  if (!backed.dropped.empty()) return check("step not backed by the utterance", step.capability);
  plan.steps.push_back(std::move(backed.intent));
}

Result<core::Answer> PlanIn(const Said& said, const House& house, const core::Inquiry& inquiry) {
  // A reply that cannot be read as JSON returns here with the error, which goes back to the role.
  const json::Value answer = TRY(ReadJson(said));
  const std::string kind = TextOf(answer["kind"]);
  // The outcome for a kind that no branch below recognises.
  core::Answer plan{.kind = "cannot"};
  // With results the model's own kind does not matter: its "answer" text is judged even if it says
  // "steps" or "live".
  if (kind == "answer" || !inquiry.results.empty()) {
    // Judged may find that the text is no answer, as for "[LIVE]" or "[ZEDEDA]", and then gives
    // another kind.
    plan = Judged(TextOf(answer["answer"]), inquiry.request.text);
    if (plan.kind != "answer") plan.kind = "cannot";  // what results say starts nothing
  } else if (kind == "live") {
    plan.kind = kind;
  } else if (const json::Array* steps = answer["steps"].List(); kind == "steps" && steps != nullptr) {
    // The kind stays "steps" even if AddStep refuses each of them; the list is then empty and the
    // checks tell why.
    plan.kind = kind;
    // Only the JSON value true counts. A missing key or a string leaves the results uncombined.
    plan.compose = answer["compose"] == json::Value(true);
    for (const json::Value& step : *steps) AddStep(plan, IntentOf(step), house, inquiry);
  }
  // Set after the branches, because the result of Judged replaces the whole plan.
  plan.model = said.model;
  return plan;
}

}  // namespace

Result<core::Answer> MakePlan(const Context& ctx, const Role& role, const House& house, const core::Inquiry& inquiry) {
  const Prompt prompt = PromptOf(house, inquiry);
  core::Answer plan =
      TRY(role.Ask<core::Answer>(ctx, prompt, [&](const Said& said) { return PlanIn(said, house, inquiry); }));
  // An estimate from the prompt's messages alone, without the schema or the reply. It counts
  // bytes, so "ü" in UTF-8 counts as two, and the division rounds down: 1,003 bytes give 250
  // tokens.
  size_t bytes = 0;
  for (const Message& message : prompt.messages) bytes += message.text.size();
  plan.tokens = static_cast<int64_t>(bytes / kBytesPerToken);
  return plan;
}

}  // namespace kesp::models

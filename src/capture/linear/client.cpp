/*
 * Sends GraphQL documents over HTTP and turns the answers into identifiers, lists of issues or
 * errors. Every request goes through Ask, which deals with transport, listed errors and the HTTP
 * status; the callers then check the part of the data they need, as Change does for updates.
 * Create, Complete and Open first get the team from FindTeam, which keeps it between calls and
 * renews it through AskTeam. That kept team is the only state that changes, and a lock that is
 * held during the request guards it.
 */
#include "capture/linear/client.h"

#include <algorithm>
#include <utility>

#include "base/json_fields.h"
#include "base/text.h"

namespace kesp::capture::linear {
namespace {

using std::chrono::minutes;

constexpr char kPublicUrl[] = "https://api.linear.app/graphql";
// 4 << 20 is 4,194,304, which the HTTP client gets as its cap.
constexpr size_t kLargestAnswer = 4 << 20;
constexpr minutes kTeamLife(10);

constexpr std::string_view kTeam =
    "query($key: String!) { teams(filter: {key: {eq: $key}}) { nodes { id states { nodes { id name type } } } } }";
constexpr std::string_view kStates = "query($id: String!) { team(id: $id) { states { nodes { id type } } } }";
constexpr std::string_view kIssues =
    "query($f: IssueFilter) { issues(filter: $f, first: 50, orderBy: updatedAt) { nodes { id identifier title dueDate "
    "} } }";
constexpr std::string_view kIssue = "query($id: String!) { issue(id: $id) { identifier } }";
constexpr std::string_view kCreate =
    "mutation($in: IssueCreateInput!) { issueCreate(input: $in) { success issue { identifier url } } }";
constexpr std::string_view kUpdate =
    "mutation($id: String!, $in: IssueUpdateInput!) { issueUpdate(id: $id, input: $in) { success } }";
constexpr std::string_view kMove =
    "mutation($id: String!, $s: String!) { issueUpdate(id: $id, input: {stateId: $s}) { success } }";

struct Problem {
  std::string message;
};
JSON_FIELDS(Problem, Field("message", &Problem::message))

struct Answer {
  json::Value data;
  std::vector<Problem> errors;
};
JSON_FIELDS(Answer, Field("data", &Answer::data), Field("errors", &Answer::errors))

// An answer without its list is a broken one, not one that found nothing.
Result<json::Array> Nodes(const json::Value& connection) {
  // Null data ends here as well: looking up members in it leads to a value that is no list.
  const json::Array* nodes = connection["nodes"].List();
  if (nodes == nullptr) return Error("linear: answer without its list");
  return *nodes;
}

bool Succeeded(const json::Value& change) {
  // A flag that is missing or not a boolean counts as failure.
  const bool* success = change["success"].Flag();
  return success != nullptr && *success;
}

json::Object Equals(std::string_view id) { return {{"id", json::Object{{"eq", id}}}}; }

}  // namespace

Client::Client(Options options, Now now)
    : options_(std::move(options)), now_(std::move(now)), http_({.limit = options_.limit, .cap = kLargestAnswer}) {}

Result<std::string> Client::Create(const Context& ctx, const Draft& draft) {
  const Team team = TRY(FindTeam(ctx));
  json::Object input = {{"teamId", team.id}, {"title", draft.title}, {"description", draft.description}};
  // Leaves empty values out of the input altogether, since an empty string would be sent as a
  // value of its own.
  const auto add = [&input](const char* name, const std::string& value) {
    if (!value.empty()) input.Set(name, value);
  };
  add("id", draft.id);
  add("stateId", team.todo_state);
  add("assigneeId", draft.assignee);
  add("delegateId", draft.delegate);
  add("dueDate", draft.due);

  // A request without an id could make two issues if it were sent twice, so it may go out only
  // once.
  const bool once = draft.id.empty();  // a second issue of the same id is refused
  const json::Value data = TRY(Ask(ctx, kCreate, {{"in", std::move(input)}}, once));
  const json::Value& created = data["issueCreate"];
  if (!Succeeded(created)) return Error("linear: issueCreate failed");
  // If the identifier is missing, the issue still counts as created and the result is an empty
  // string.
  return created["issue"]["identifier"].TextOrEmpty();
}

Result<> Client::Update(const Context& ctx, std::string_view issue, std::string_view title,
                        std::string_view description) {
  // Both fields are sent even when empty, unlike in Create, so an empty description is passed on
  // as the new one.
  return Change(ctx, kUpdate, {{"id", issue}, {"in", json::Object{{"title", title}, {"description", description}}}});
}

Result<> Client::Complete(const Context& ctx, std::string_view issue) {
  const Team team = TRY(FindTeam(ctx));
  // The states are asked for on each call; only the team's id comes from what FindTeam keeps.
  const json::Value data = TRY(Ask(ctx, kStates, {{"id", team.id}}));
  const json::Array states = TRY(Nodes(data["team"]["states"]));
  // Goes by the type, not the name, and takes the first state that fits.
  const auto completed =
      std::ranges::find(states, "completed", [](const json::Value& state) { return state["type"].TextOrEmpty(); });
  if (completed == states.end()) return Error("linear: no completed state");
  return Change(ctx, kMove, {{"id", issue}, {"s", (*completed)["id"].TextOrEmpty()}});
}

Result<std::vector<OpenIssue>> Client::Open(const Context& ctx, std::string_view assignee) {
  const Team team = TRY(FindTeam(ctx));
  // Open means any state whose type is neither of these two.
  const json::Object open = {{"type", json::Object{{"nin", json::Array{"completed", "canceled"}}}}};
  json::Object filter = {{"team", Equals(team.id)}, {"state", open}};
  if (!assignee.empty()) filter.Set("assignee", Equals(assignee));

  const json::Value data = TRY(Ask(ctx, kIssues, {{"f", std::move(filter)}}));
  const json::Array nodes = TRY(Nodes(data["issues"]));
  std::vector<OpenIssue> issues;
  for (const json::Value& node : nodes) {
    issues.push_back({node["id"].TextOrEmpty(), node["identifier"].TextOrEmpty(), node["title"].TextOrEmpty(),
                      node["dueDate"].TextOrEmpty()});
  }
  return issues;
}

std::optional<std::string> Client::Find(const Context& ctx, std::string_view id) const {
  // No request is made for an empty id.
  if (id.empty()) return std::nullopt;
  const Result<json::Value> data = Ask(ctx, kIssue, {{"id", id}});
  // A failed request gives the same result as an unknown issue, so nullopt does not prove that the
  // issue is absent.
  if (!data) return std::nullopt;
  std::string identifier = (*data)["issue"]["identifier"].TextOrEmpty();
  if (identifier.empty()) return std::nullopt;
  return identifier;
}

// What the service answers to a document.
Result<json::Value> Client::Ask(const Context& ctx, std::string_view document, json::Object variables,
                                bool once) const {
  http::Request request =
      http::PostJson(options_.url.empty() ? kPublicUrl : options_.url,
                     json::Write(json::Object{{"query", document}, {"variables", std::move(variables)}}));
  request.headers.push_back({"Authorization", options_.key});
  request.once = once;
  const http::Response response = TRY(http_.Fetch(ctx, std::move(request)));

  Result<Answer> answer = json::Read<Answer>(response.body);
  // The body is read before the status is looked at, because an answer with status 400 may still
  // list errors that say more. A body that cannot be read, such as a proxy's HTML page, is
  // reported here, with the key passed along so that it can be left out.
  if (!answer) return http::RefusalOf("linear", response, options_.key, 300);
  if (!answer->errors.empty()) return Error("linear: " + text::Without(answer->errors.front().message, options_.key));
  // A body such as {} reads well and lists no errors, so a status of 500 is noticed only here.
  if (response.status != 200) return Error(Format("linear: HTTP {}", response.status));
  return std::move(answer->data);
}

Result<> Client::Change(const Context& ctx, std::string_view document, json::Object variables) const {
  const json::Value data = TRY(Ask(ctx, document, std::move(variables)));
  if (!Succeeded(data["issueUpdate"])) return Error("linear: issueUpdate failed");
  return {};
}

// The team, asked for once every ten minutes. Callers that come meanwhile wait for the answer.
Result<Client::Team> Client::FindTeam(const Context& ctx) {
  // Held until the return, so those who wait find the team already renewed. The key is the same
  // for all calls, which makes this one lock, and the wait for it ends with the caller's context.
  const KeyedMutex::Hold turn = TRY(asking_.Lock(ctx, options_.team));
  // Read after the wait: an earlier reading could lie before found_ and look like a clock that was
  // set back.
  const Time now = now_();
  // With a team found at minute 11 and a clock set back to 0, the age would be -11 and stay under
  // ten for long; the middle test renews the team at once.
  if (!team_ || now < found_ || now - found_ >= kTeamLife) {
    // On failure this returns with team_ and found_ unchanged, so the next caller asks again.
    Team team = TRY(AskTeam(ctx));
    team_ = std::move(team);
    found_ = now;
  }
  // A copy, as another caller may replace team_ once the lock is released.
  return *team_;
}

// New issues start in the team's state "Todo", or else in its first one of that type.
Result<Client::Team> Client::AskTeam(const Context& ctx) const {
  const json::Value data = TRY(Ask(ctx, kTeam, {{"key", options_.team}}));
  const json::Array teams = TRY(Nodes(data["teams"]));
  if (teams.empty()) return Error(Format("linear: team {} not found", text::Quote(options_.team)));
  const json::Array states = TRY(Nodes(teams.front()["states"]));
  Team team = {.id = teams.front()["id"].TextOrEmpty(), .todo_state = ""};
  for (const json::Value& state : states) {
    if (state["type"].TextOrEmpty() != "unstarted") continue;
    if (team.todo_state.empty() || state["name"].TextOrEmpty() == "Todo") team.todo_state = state["id"].TextOrEmpty();
  }
  return team;
}

}  // namespace kesp::capture::linear

// A small Linear on the loopback for tests: one team, and the issues made in it.
#pragma once

#include <algorithm>
#include <mutex>
#include <ranges>
#include <string>
#include <string_view>
#include <vector>

#include "base/contains.h"
#include "base/http/service_for_tests.h"
#include "base/json.h"
#include "base/text.h"

namespace kesp::capture::linear {

// How answers go wrong, beside what any service may do.
inline constexpr char kProblems[] =
    R"({"data":null,"errors":[{"message":"no entry with lin_secret"},{"message":"second"}]})";
// The status is 200 although the request failed, so only the list of errors tells. The first
// message holds the key, which lets tests see that the client removes it.
inline const http::Fault kRefusal = http::Refusal(200, kProblems);
// Holds the results of both mutations, so this one fault serves creating, updating and completing.
inline const http::Fault kUnwilling =
    http::Refusal(200, R"({"data":{"issueCreate":{"success":false},"issueUpdate":{"success":false}}})");
// Neither data nor errors: the client notices only when it looks for its list.
inline const http::Fault kEmpty = http::Refusal(200, R"({"data":null})");
// With 400 x's the page is longer than the 300 characters that the client shows.
inline const http::Fault kPage =  // what a proxy shows, with the request in it
    http::Refusal(502, "<html>Authorization: lin_secret " + std::string(400, 'x'));

// Each request passes through Serve, which checks the key, to Answer, which picks the reply by the
// text of the document and reads or changes the issues. Tests reach the same issues through Add
// and Issues from their own thread, so both sides take the mutex. Faults are set on `line`.
class TestService final {
 public:
  struct Issue {
    std::string id;
    std::string identifier;
    std::string title;
    std::string description = {};
    std::string assignee = {};
    std::string delegate = {};
    std::string due = {};
    std::string state = "s-todo";
  };

  // Must stay the same text as in kProblems and kPage above, which spell it out; otherwise the
  // tests for a hidden key would prove nothing.
  static constexpr char kKey[] = "lin_secret";
  static constexpr char kTeam[] = "HOME";

  std::string url() const { return line.url() + "/graphql"; }

  void Add(Issue issue) {
    const std::unique_lock lock(mutex_);
    issues_.push_back(std::move(issue));
  }

  // Gives a copy, so a test can look at it while requests go on changing the original.
  std::vector<Issue> Issues() const {
    const std::unique_lock lock(mutex_);
    return issues_;
  }

  // Counts from the next request on; issues made before keep the state ids they have.
  void SetStates(json::Array states) {
    const std::unique_lock lock(mutex_);
    states_ = std::move(states);
  }

  static json::Value State(std::string_view id, std::string_view name, std::string_view type) {
    return json::Object{{"id", id}, {"name", name}, {"type", type}};
  }

 private:
  // Expects a body that is JSON with a text under "query"; anything else breaks the test rather
  // than giving an answer.
  http::Response Serve(const http::Request& request) {
    if (http::Find(request.headers, "Authorization") != kKey) return *kRefusal.instead;
    const json::Value asked = json::Parse(request.body).value();
    return {.body = json::Write(Answer(*asked["query"].Text(), asked["variables"]))};
  }

  json::Value Answer(std::string_view document, const json::Value& variables) {
    // Held for the whole answer, because `issue` below points into issues_, which Add could
    // otherwise move.
    const std::unique_lock lock(mutex_);
    const json::Value& input = variables["in"];
    // Looks the issue up by id or identifier before the kind of request is known. Without an "id"
    // variable nothing matches, which does no harm to the requests that need no issue.
    const auto issue = std::ranges::find_if(issues_, [id = variables["id"].Text()](const Issue& other) {
      return id != nullptr && (other.id == *id || other.identifier == *id);
    });
    // The parenthesis keeps similar names apart: "team(" does not occur in "teams(", nor "issue("
    // in "issues(" or "issueUpdate(".
    if (document.contains("teams(")) return Data("teams", Nodes(TeamsOf(*variables["key"].Text())));
    if (document.contains("team(")) return Data("team", json::Object{{"states", Nodes(states_)}});
    if (document.contains("issues(")) return Data("issues", Nodes(OpenIssues(variables["f"])));
    if (document.contains("issueCreate(")) return Create(input);
    // The requests that are left concern one issue, so from here on `issue` can be dereferenced.
    if (issue == issues_.end()) return Refusal("no such issue");
    if (document.contains("issue(")) return Data("issue", json::Object{{"identifier", issue->identifier}});
    // Only the document that moves an issue has the variable "s"; an update brings "in" with a
    // title and a description, and both must be there.
    if (const std::string* state = variables["s"].Text()) {
      issue->state = *state;
    } else {
      issue->title = *input["title"].Text();
      issue->description = *input["description"].Text();
    }
    return Data("issueUpdate", json::Object{{"success", true}});
  }

  // Runs with mutex_ held by Answer and must not lock it again.
  json::Value Create(const json::Value& input) {
    const auto text = [&input](std::string_view key) { return input[key].TextOrEmpty(); };
    // Empty ids are exempt, so several issues without one can be made.
    const bool taken = !text("id").empty() && Contains(issues_ | std::views::transform(&Issue::id), text("id"));
    if (taken || text("teamId") != "t1") return Refusal("conflict on insert");
    // Counts on from the issues there are: with one in the list, the next is HOME-2.
    const std::string identifier = Format("{}-{}", kTeam, issues_.size() + 1);
    issues_.push_back({text("id"), identifier, text("title"), text("description"), text("assigneeId"),
                       text("delegateId"), text("dueDate"), text("stateId")});
    return Data("issueCreate", json::Object{{"success", true}, {"issue", json::Object{{"identifier", identifier}}}});
  }

  // An unknown key gives an empty list, not an error, as a filter that matches nothing would.
  json::Array TeamsOf(std::string_view key) const {
    if (key != kTeam) return {};
    return {json::Object{{"id", "t1"}, {"states", Nodes(states_)}}};
  }

  // Of the filter only the assignee is read; without one, issues of all users are given. Which
  // issues are closed is fixed by the id "s-done", whatever states were set.
  json::Array OpenIssues(const json::Value& filter) const {
    const std::string* assignee = filter["assignee"]["id"]["eq"].Text();
    json::Array open;
    for (const Issue& issue : issues_) {
      if (issue.state == "s-done" || (assignee != nullptr && issue.assignee != *assignee)) continue;
      // An issue without a date gets null, not an empty string, so the client's reading of null is
      // tried too.
      open.push_back(json::Object{{"id", issue.id},
                                  {"identifier", issue.identifier},
                                  {"title", issue.title},
                                  {"dueDate", issue.due.empty() ? json::Value() : json::Value(issue.due)}});
    }
    return open;
  }

  static json::Value Nodes(json::Array nodes) { return json::Object{{"nodes", std::move(nodes)}}; }
  static json::Value Data(std::string name, json::Value value) {
    return json::Object{{"data", json::Object{{std::move(name), std::move(value)}}}};
  }
  static json::Value Refusal(std::string_view message) {
    return json::Object{{"errors", json::Array{json::Object{{"message", message}}}}};
  }

  mutable std::mutex mutex_;  // guards what stands below, up to the blank line
  std::vector<Issue> issues_;
  json::Array states_ = {State("s-todo", "Todo", "unstarted"), State("s-done", "Done", "completed")};

 public:
  // Stands last, so it is made after the members its handler uses and destroyed before them.
  http::TestService line{[this](const http::Request& request) { return Serve(request); }};
};

}  // namespace kesp::capture::linear

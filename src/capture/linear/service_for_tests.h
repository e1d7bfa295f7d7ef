// A small Linear on the loopback for tests: one team, and the issues made in it.
#pragma once

#include <algorithm>
#include <cstdlib>
#include <map>
#include <mutex>
#include <optional>
#include <ranges>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "base/contains.h"
#include "base/http/server.h"
#include "base/json.h"
#include "base/queue.h"
#include "base/text.h"

namespace kesp::capture::linear {

// How the answer to a request goes wrong.
enum class Fault {
  kRefusal,    // an error in an answer that looks fine
  kRejection,  // an error with a status of its own
  kStatus,     // a status that explains nothing
  kUnwilling,  // nothing done, and politely said so
  kEmpty,      // an answer without content
  kPage,       // what a proxy shows, with the request in it
  kRedirect,
  kCut,      // done, but the answer breaks off
  kSilence,  // no answer until the test releases it
};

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

  static constexpr char kKey[] = "lin_secret";
  static constexpr char kTeam[] = "HOME";

  TestService()
      : server_(
            [this](const Context& ctx, http::Incoming& request, http::Reply& reply) { Serve(ctx, request, reply); }) {
    const Result<uint16_t> port = server_.Listen("127.0.0.1:0");
    if (!port) std::abort();
    url = Format("http://127.0.0.1:{}/graphql", *port);
  }

  // The next request whose document holds `word` goes wrong.
  void Fail(std::string word, Fault fault) {
    const std::unique_lock lock(mutex_);
    faults_.insert_or_assign(std::move(word), fault);
  }

  // How many requests' documents held `word` so far.
  long Count(std::string_view word) const {
    const std::unique_lock lock(mutex_);
    return std::ranges::count_if(documents_, [word](const std::string& text) { return text.contains(word); });
  }

  void Add(Issue issue) {
    const std::unique_lock lock(mutex_);
    issues_.push_back(std::move(issue));
  }

  std::vector<Issue> Issues() const {
    const std::unique_lock lock(mutex_);
    return issues_;
  }

  void SetStates(json::Array states) {
    const std::unique_lock lock(mutex_);
    states_ = std::move(states);
  }

  static json::Value State(std::string_view id, std::string_view name, std::string_view type) {
    return json::Object{{"id", id}, {"name", name}, {"type", type}};
  }

  std::string url;
  Queue<int> silent{10};     // an item for each request that is kept waiting
  Queue<bool> released{10};  // an item ends such a wait, with an answer or a refusal

 private:
  void Serve(const Context& ctx, http::Incoming& request, http::Reply& reply) {
    const json::Value asked = json::Parse(request.ReadAll().value()).value();
    const std::string document = *asked["query"].Text();
    const std::string_view key = http::Find(request.headers, "Authorization");
    std::optional<Fault> fault;
    {
      const std::unique_lock lock(mutex_);
      documents_.push_back(document);
      const auto planned =
          std::ranges::find_if(faults_, [&](const auto& plan) { return document.contains(plan.first); });
      if (planned != faults_.end()) {
        fault = planned->second;
        faults_.erase(planned);
      }
    }
    if (key != kKey) fault = Fault::kRefusal;
    if (fault == Fault::kSilence) {
      silent.TryPush(1);
      const Result<bool> answers = released.Pop(ctx);
      if (!answers) return;
      fault = *answers ? std::nullopt : std::optional(Fault::kRefusal);
    }
    if (!fault || fault == Fault::kCut) reply.body = json::Write(Answer(document, asked["variables"]));
    if (fault) Spoil(*fault, key, reply);
  }

  static void Spoil(Fault fault, std::string_view key, http::Reply& reply) {
    switch (fault) {
      case Fault::kRejection: reply.status = 400; [[fallthrough]];
      case Fault::kRefusal:
        reply.body =
            Format(R"({{"data":null,"errors":[{{"message":"no entry with {}"}},{{"message":"second"}}]}})", key);
        return;
      case Fault::kStatus:
        reply.status = 500;
        reply.body = "{}";
        return;
      case Fault::kUnwilling:
        reply.body = R"({"data":{"issueCreate":{"success":false},"issueUpdate":{"success":false}}})";
        return;
      case Fault::kEmpty: reply.body = R"({"data":null})"; return;
      case Fault::kPage:
        reply.status = 502;
        reply.body = Format("<html>Authorization: {} {}", key, std::string(400, 'x'));
        return;
      case Fault::kRedirect:
        reply.status = 302;
        reply.headers.push_back({"Location", "/elsewhere"});
        return;
      case Fault::kCut:
        reply.body.resize(reply.body.size() / 2);
        if (reply.Flush()) throw std::runtime_error("the answer breaks off");
        return;
      case Fault::kSilence: return;
    }
  }

  json::Value Answer(std::string_view document, const json::Value& variables) {
    const std::unique_lock lock(mutex_);
    const json::Value& input = variables["in"];
    const auto issue = std::ranges::find_if(issues_, [id = variables["id"].Text()](const Issue& other) {
      return id != nullptr && (other.id == *id || other.identifier == *id);
    });
    if (document.contains("teams(")) return Data("teams", Nodes(TeamsOf(*variables["key"].Text())));
    if (document.contains("team(")) return Data("team", json::Object{{"states", Nodes(states_)}});
    if (document.contains("issues(")) return Data("issues", Nodes(OpenIssues(variables["f"])));
    if (document.contains("issueCreate(")) return Create(input);
    if (issue == issues_.end()) return Refusal("no such issue");
    if (document.contains("issue(")) return Data("issue", json::Object{{"identifier", issue->identifier}});
    if (const std::string* state = variables["s"].Text()) {
      issue->state = *state;
    } else {
      issue->title = *input["title"].Text();
      issue->description = *input["description"].Text();
    }
    return Data("issueUpdate", json::Object{{"success", true}});
  }

  json::Value Create(const json::Value& input) {
    const auto text = [&input](std::string_view key) { return input[key].TextOrEmpty(); };
    const bool taken = !text("id").empty() && Contains(issues_ | std::views::transform(&Issue::id), text("id"));
    if (taken || text("teamId") != "t1") return Refusal("conflict on insert");
    const std::string identifier = Format("{}-{}", kTeam, issues_.size() + 1);
    issues_.push_back({text("id"), identifier, text("title"), text("description"), text("assigneeId"),
                       text("delegateId"), text("dueDate"), text("stateId")});
    return Data("issueCreate", json::Object{{"success", true}, {"issue", json::Object{{"identifier", identifier}}}});
  }

  json::Array TeamsOf(std::string_view key) const {
    if (key != kTeam) return {};
    return {json::Object{{"id", "t1"}, {"states", Nodes(states_)}}};
  }

  json::Array OpenIssues(const json::Value& filter) const {
    const std::string* assignee = filter["assignee"]["id"]["eq"].Text();
    json::Array open;
    for (const Issue& issue : issues_) {
      if (issue.state == "s-done" || (assignee != nullptr && issue.assignee != *assignee)) continue;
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
  std::map<std::string, Fault> faults_;
  std::vector<std::string> documents_;
  std::vector<Issue> issues_;
  json::Array states_ = {State("s-todo", "Todo", "unstarted"), State("s-done", "Done", "completed")};

  http::Server server_;
};

}  // namespace kesp::capture::linear

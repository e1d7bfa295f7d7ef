// Golden cases: what people say, and what it must lead to.
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"
#include "base/time.h"
#include "core/card.h"
#include "core/request.h"

namespace kesp::eval {

inline constexpr char kDefaultSpeaker[] = "alex";  // in the directory of the cases

// An earlier utterance of the same device.
struct Turn {
  std::string text;
  std::string before;    // how long before the case, such as "25m"; by its place among the turns when empty
  bool same_id = false;  // it comes with the id of the case itself
};
const json::Table& JsonTable(const Turn*);

// Something that exists before the case: what the capability makes of these parameters.
struct Fixture {
  std::string capability;
  json::Object params;
  int64_t repeat = 0;  // how many of them; one when it is less than two
};
const json::Table& JsonTable(const Fixture*);

// Work that an agent has had for some time.
struct AgentTask {
  std::string name;
  std::string agent;
  std::string request;
  std::string status;  // "running" when empty
  std::string before;  // since when; ten minutes when empty
  std::string result;
};
const json::Table& JsonTable(const AgentTask*);

struct CalendarSetup {
  bool read_only = false;
};
const json::Table& JsonTable(const CalendarSetup*);

struct RouterStep {
  std::string route;
  std::map<std::string, std::string> params;
};
const json::Table& JsonTable(const RouterStep*);

// What the model that plans answers to the case.
struct RouterSetup {
  std::string kind;
  std::string answer;
  std::vector<RouterStep> steps;
  bool compose = false;
  std::string compose_answer;
  std::string error;  // how each call fails: "credit", "auth", "rate_limited", "server" or "timeout"; empty for none
};
const json::Table& JsonTable(const RouterSetup*);

struct Setup {
  std::vector<Turn> turns;
  std::string open;  // what these leave open: "question", "agent", "list" or, when empty, whatever they do
  std::vector<Fixture> state;
  std::vector<json::Value> directory;  // who joins the people of the directory
  std::string agent;                   // takes work
  std::string agent_reply;
  std::vector<AgentTask> tasks;
  CalendarSetup calendar;
  std::optional<RouterSetup> router;
};
const json::Table& JsonTable(const Setup*);

// An action that the card must list.
struct Expected {
  std::string capability;
  json::Object params;  // those that count
  core::Status status;
  core::MessageLevel message_level;
  std::string time_certainty;
  json::Object notes;  // for people
};
const json::Table& JsonTable(const Expected*);

struct Case {
  std::string id;
  std::string phase;  // labels by which cases are chosen
  std::string priority;
  core::Mode mode;
  std::string device;
  std::string speaker;
  Time recorded_at;
  std::optional<Time> processed_at;  // when it is answered; at once without it
  std::optional<Setup> setup;
  std::vector<std::string> preconditions;  // what nobody can set up here: the case is left out
  std::string text;
  std::vector<Expected> expect;
  core::Status card_status;
  bool duplicate = false;  // the card of an earlier request must come again
  std::vector<std::string> rules;
  std::string open_question;

  // What there is to talk to.
  bool home = false;
  std::string home_fixture;
  std::string room;
  bool messaging = false;
  std::string messaging_fixture;
  bool mail = false;
  bool web = false;
  std::string coder;  // "fixture" or "unreachable"

  std::vector<std::string> says;  // what the answer must contain
  std::string fast_path;
  std::string fast_path_intent;
  std::string note;
  std::string known_issue;       // why it fails, for as long as it does
  std::string no_content_check;  // why the expectation says nothing of the content
};
const json::Table& JsonTable(const Case*);

// The case that expects what the card says, right or wrong: a candidate for people to correct.
Case Draft(std::string id, const core::Card& card);

// The draft for a request that somebody gave feedback on, named after the request.
Case FeedbackCase(std::string_view request_id, const core::Card& card);

}  // namespace kesp::eval

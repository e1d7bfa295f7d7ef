// Golden cases: what people say, and what it must lead to.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"
#include "base/time.h"
#include "core/card.h"
#include "core/request.h"

namespace kesp::eval {

// An action that the card must list.
struct Expected {
  std::string capability;
  json::Object params;  // those that count
  core::Status status;
  core::MessageLevel message_level;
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
  std::string text;
  std::vector<Expected> expect;
  core::Status card_status;
};
const json::Table& JsonTable(const Case*);

// The case that expects what the card says, right or wrong: a candidate for people to correct.
Case Draft(std::string id, const core::Card& card);

// The draft for a request that somebody gave feedback on, named after the request.
Case FeedbackCase(std::string_view request_id, const core::Card& card);

}  // namespace kesp::eval

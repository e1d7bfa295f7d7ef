// All that can be open between two utterances.
#pragma once

#include <string>
#include <vector>

#include "base/json.h"
#include "base/time.h"
#include "core/action.h"
#include "core/intent.h"
#include "core/request.h"

namespace kesp::core {

// One of several things to choose from.
struct Choice {
  std::string label;  // as spoken
  std::string value;  // what it fills the slot with

  bool operator==(const Choice&) const = default;
};
const json::Table& JsonTable(const Choice*);

// What the next utterance of the device may answer. Its intent says who waits: a command, an agent ("agent.reply"), or
// a list that goes on ("system.next").
struct Question {
  std::string slot;             // filled by the answer, and the intent is handled anew; empty asks for a yes or no, and
                                // a yes carries the action out as it stands
  std::vector<Choice> choices;  // a yes picks a single one
  bool takes_all = false;       // the answer may also be "alle", which fills the slot "all"
  std::string text;             // as asked; when empty, the language words it
  Status unasked = status::kInbox;  // of the action where nobody can be asked

  // Filled in by the pipeline.
  Request request;
  std::string said;  // the request's text, and behind it the answers to earlier questions
  Intent intent;
  Action action;
  Time expires;
};
const json::Table& JsonTable(const Question*);

}  // namespace kesp::core

// What is remembered of one device between two utterances.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "base/json.h"
#include "base/time.h"
#include "core/action.h"
#include "core/intent.h"
#include "core/request.h"

namespace kesp::core {

// A question back, with all that is needed to go on once it is answered. Lists of candidates run side by side.
struct Pending {
  Request request;
  Intent intent;
  std::vector<std::string> missing;           // slots
  std::vector<std::string> candidates;        // as spoken
  std::vector<std::string> candidate_ids;     // in the directory
  std::string candidate_slot;                 // the slot that the choice fills
  std::vector<std::string> candidate_values;  // what it is filled with
  bool confirm_only = false;                  // only a yes or a no is asked for
  std::string question;                       // as asked
  std::string choice_span;                    // the span of the intent that the choice fills
  std::vector<std::string> choices;           // the values offered for it
};
const json::Table& JsonTable(const Pending*);

// An open conversation with an agent, which the next utterance continues.
struct AgentSession {
  std::string agent;
  std::string conversation;
  Time since;
};
const json::Table& JsonTable(const AgentSession*);

// A list that is read out page by page.
struct ListCursor {
  Action action;       // the listing
  int64_t offset = 0;  // how many items were read out
};
const json::Table& JsonTable(const ListCursor*);

struct Turn {
  std::string question;
  std::string answer;
  std::string capability;  // what answered
  std::string what;        // what the answer was about
  Time at;
};
const json::Table& JsonTable(const Turn*);

// Devices of the home that were switched.
struct DeviceRef {
  std::vector<std::string> entities;
  std::string where;  // as spoken
  Time at;
};
const json::Table& JsonTable(const DeviceRef*);

// A chat message that was read out.
struct MessageRef {
  std::string endpoint;
  std::string chat;
  std::string message;
  std::string person;  // the sender's id in the directory
  std::string name;    // the sender as spoken
  bool group = false;
};
const json::Table& JsonTable(const MessageRef*);

struct MessageContext {
  std::vector<MessageRef> items;  // in the order read
  Time at;
};
const json::Table& JsonTable(const MessageContext*);

// The last answer or item that the user may have sent to themselves.
struct ShareItem {
  std::string text;
  std::string source;
  std::string kind;
  Time at;
};
const json::Table& JsonTable(const ShareItem*);

// The records that a session holds are never changed once they are in it, so copies of it share them.
struct Session {
  std::shared_ptr<const Pending> pending;
  std::shared_ptr<const AgentSession> agent;
  std::shared_ptr<const ListCursor> list;
  std::string last_spoken;
  std::string last_card;      // its request id
  std::vector<Turn> history;  // oldest first
  std::shared_ptr<const DeviceRef> last_device;
  std::shared_ptr<const MessageContext> messages;
  std::shared_ptr<const ShareItem> share;
  Time expires;  // unset for never
};
const json::Table& JsonTable(const Session*);

// The key of a request's session: one for each device, also for several behind one device token.
std::string SessionKey(const Request& request);

}  // namespace kesp::core

// What is remembered of one device between two utterances.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "base/json.h"
#include "base/time.h"
#include "core/question.h"
#include "core/request.h"

namespace kesp::pipeline {
struct Heard;
}

namespace kesp::core {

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
  std::vector<MessageRef> items;   // in the order read
  std::vector<MessageRef> listed;  // the list that these were picked from; empty when they are the list
  Time at;
};
const json::Table& JsonTable(const MessageContext*);

// Who wrote the mail or the chat messages that were heard last: "Call her".
struct Writer {
  std::string person;  // the id in the directory; empty for somebody else, and for several people
  Time at;
};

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
  std::shared_ptr<const Question> question;  // open until it is answered or expires
  std::shared_ptr<const Question> closed;    // the last one that gave way to a command; in memory alone
  std::string last_spoken;
  bool last_is_private = false;  // that was for whoever had asked, and for nobody else in the room
  std::string last_card;         // its request id
  std::vector<Turn> history;     // oldest first
  std::shared_ptr<const DeviceRef> last_device;
  std::shared_ptr<const MessageContext> messages;
  std::shared_ptr<const pipeline::Heard> heard;  // mails; in memory alone
  std::shared_ptr<const Writer> writer;          // in memory alone
  std::shared_ptr<const ShareItem> share;
  Time expires;  // unset for never
};
const json::Table& JsonTable(const Session*);

// The key of a request's session: one for each device, also for several behind one device token.
std::string SessionKey(const Request& request);

}  // namespace kesp::core

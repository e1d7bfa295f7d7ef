// Chat messages as events of a room, and back.
#pragma once

#include <optional>
#include <string>

#include "base/json.h"
#include "base/time.h"
#include "messaging/matrix/answer.h"
#include "messaging/provider.h"

namespace kesp::messaging::matrix {

// The message that an event of the types "m.room.message" and "m.sticker" brings; none for an empty one and for all
// other events. Of its chat, and of who its sender is, the event knows nothing.
std::optional<Message> ReadMessage(const Event& event);

// When it was sent, as far as its sender's homeserver is to be believed.
Time TimeOf(const Event& event);

// Of events that were taken back nothing is left but that they were there.
bool IsTakenBack(const Event& event);

// How the attachment is encrypted; null when it is not.
const json::Value& KeysOfAttachment(const json::Value& content);

// What an event changes of an earlier one.
struct Edit {
  std::string message;
  json::Value content;  // in place of the earlier one
};
std::optional<Edit> ReadEdit(const Event& event);

// What goes out.
struct Written {
  std::string type;
  json::Value content;
};
Written Write(const Outgoing& outgoing);

}  // namespace kesp::messaging::matrix

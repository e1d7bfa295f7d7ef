// What a homeserver tells of the rooms of an account.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/error.h"
#include "base/json.h"

namespace kesp::messaging::matrix {

struct Event {
  std::string type;
  std::optional<std::string> state_key;  // of state alone, where it may be empty
  std::string sender;
  std::string id;
  int64_t at = 0;  // milliseconds since 1970, by the sender's homeserver
  json::Value content;
  std::string redacts;  // what it takes back; empty for nothing

  // Of an encrypted one that the device has seen.
  bool opened = false;     // type and content are those that were inside
  std::string unreadable;  // why it stayed closed, such as "no_key"; empty otherwise
  std::string session;     // the room session whose key is missing
};
const json::Table& JsonTable(const Event*);  // as homeservers write it

// What is new in a room that the user is in.
struct RoomNews {
  std::string room;
  std::vector<Event> state;     // before the timeline
  std::vector<Event> timeline;  // oldest first
  bool limited = false;         // events before these are missing
  std::vector<Event> account_data;
  std::vector<Event> ephemeral;
  std::optional<int64_t> unread;  // as the homeserver counts
};

struct Answer {
  // Reads the body of a sync event by event: what nobody can read is left out.
  static Result<Answer> Read(std::string_view body);

  std::string next;    // the position from which the next one goes on
  bool whole = false;  // asked for without a position: rooms that it does not name are gone
  std::vector<Event> account_data;
  std::vector<RoomNews> rooms;
  std::vector<std::string> left;  // rooms that the user is not in any more

  // For the device.
  std::vector<json::Value> to_device;  // messages from other devices, each with "type", "sender" and "content"
  std::vector<std::string> changed;    // people whose devices are others now
  std::vector<std::string> parted;     // people who share no encrypted room with the user any more
  int64_t one_time_keys = 0;           // of ours that are left there; also 0 when nothing is said of them
};

// Reads the same way the events of a page of a room's history, newest first.
Result<std::vector<Event>> ReadHistory(std::string_view body);

}  // namespace kesp::messaging::matrix

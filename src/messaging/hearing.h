// What of the user's chats was read out to them.
#pragma once

#include <mutex>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "base/time.h"
#include "messaging/chat.h"
#include "messaging/state.h"

namespace kesp::messaging {

// Knows single messages since the program started, and of the time before how far each chat was read out. A message
// that could not be read counts anew once it can be. All operations may run at once from any thread.
class Hearing final {
 public:
  explicit Hearing(const State& state) : state_(state) {}  // which outlives it

  // For each of a chat's messages whether it was heard. What first turns up later is not, however old it is: so a chat
  // without news is asked for, too, with no messages.
  std::vector<bool> Of(const std::string& chat, const std::vector<Message>& messages);

  // Whether the user knows that there are messages which nobody here can decrypt.
  bool IsAnnounced(const Endpoint& endpoint) const;

  // The next read-out of the chat begins with `first`; these come before it, and are only counted.
  void Count(const std::string& chat, const Message& first, const std::vector<Message>& counted);

  // A group was read out, with what was counted before its first item.
  void Add(const Group& group);

 private:
  struct Chat {
    bool was_asked_for = false;
    std::unordered_set<std::string> heard;
    std::string first;
    std::vector<std::string> counted;
    Time announced;  // its last activity when that was said
  };

  const State& state_;

  mutable std::mutex mutex_;  // guards `chats_`; the state's is taken after it
  std::unordered_map<std::string, Chat> chats_;
};

}  // namespace kesp::messaging

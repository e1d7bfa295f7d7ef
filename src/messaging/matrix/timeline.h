// What was written in a room last, and how far the user has read it.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <set>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/json.h"
#include "base/time.h"
#include "messaging/chat.h"
#include "messaging/matrix/answer.h"
#include "messaging/matrix/message.h"

namespace kesp::messaging::matrix {

// Who sends an event.
struct Author {
  bool is_user = false;   // from another network as well
  bool is_heard = false;  // nobody's messages count who serves a bridge
};

// One thread at a time.
class Timeline final {
 public:
  // Takes in what comes next, now. One that is known already changes nothing.
  void Add(const Event& event, Author author, const Time& now);

  // The homeserver has left out what happened before the next event.
  void Skip() { has_gap_ = true; }

  // Whether the room's history should be asked for what was left out: no message is known, or fewer unread ones than
  // the homeserver counts. Many reactions to one message suffice for that.
  bool WantsHistory() const;

  // Fills in the latest events of the history. What came before or after them keeps its place.
  void Complete(Timeline history);

  // The events that wait for the key of one of these sessions.
  std::vector<const Event*> Waiting(const std::set<std::string, std::less<>>& sessions) const;

  // One of them is opened now.
  void Resolve(const Event& event);

  // The user has read all up to this event.
  void MarkRead(std::string event) { read_ = std::move(event); }
  void TakeReceipts(const json::Value& content, std::string_view user);  // those of an event "m.receipt"

  // As the homeserver counts them; it counts where nothing else tells.
  void SetUnread(int64_t count) { homeservers_count_ = count; }
  int64_t homeservers_count() const { return homeservers_count_; }

  // Of what is read, only that it was there stays.
  void ForgetRead();

  // Oldest first, without their chat and their senders' names.
  std::vector<Message> Messages() const;
  int64_t CountUnread() const;

  const Time& last_at() const { return last_at_; }  // of the latest message

  // How a message's attachment is encrypted; null when it is not.
  json::Value KeysOf(std::string_view message) const;

 private:
  struct Entry {
    Message message;
    json::Value keys = {};                    // of the attachment
    bool sealed = false;                      // came encrypted
    std::unique_ptr<const Event> event = {};  // while it waits for its key
  };

  // Whatever happened.
  struct Item {
    std::string id;
    bool is_user = false;               // who does something there has read the rest
    bool follows_gap = false;           // what happened before it is missing
    std::unique_ptr<Entry> entry = {};  // of messages alone
  };

  struct Receipt {
    std::string event;
    int64_t at = 0;  // when the user read it, in milliseconds since 1970
  };

  static std::unique_ptr<Entry> Read(const Event& event);
  static void Replace(Entry& entry, Entry read);

  std::unique_ptr<Entry> Take(const Event& event, Author author, const Time& now);
  void Change(const Event& event, const Edit& edit);
  void Shorten();
  bool Knows(std::string_view id) const;
  Item* Find(std::string_view message);
  bool IsReadUpTo(const Item& item) const;
  bool KnowsWhatIsRead() const;
  std::vector<bool> Unread() const;

  std::vector<Item> items_;  // oldest first
  bool has_gap_ = false;     // behind them
  std::string read_;
  std::array<Receipt, 2> receipts_;  // for everybody to see, and a private one
  int64_t homeservers_count_ = 0;
  Time last_at_;
};

}  // namespace kesp::messaging::matrix

// Which messages are meant: the same for reading out, for marking as read and for finding a document.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "base/context.h"
#include "messaging/book.h"
#include "messaging/chat.h"
#include "messaging/config.h"
#include "messaging/hearing.h"
#include "messaging/provider.h"

namespace kesp::messaging {

// What is empty fits all.
struct Selection {
  std::string person = {};
  std::string name = {};  // of somebody whom only groups show, and no chat knows
  Default way = {};
  std::string scope = "new";  // "new", "unread", "latest", "recent" or "all"
  std::string chat = {};
  std::string message = {};  // this one alone
};

// What was selected of one chat.
struct Pick {
  const Endpoint* endpoint;            // of the book
  std::vector<Message> messages = {};  // the chat's latest ones, oldest first
  std::vector<size_t> chosen = {};     // places of those that are meant
  int64_t hidden = 0;                  // unread ones that nobody here can decrypt
};

// All operations may run at once from any thread.
class Selector final {
 public:
  static constexpr size_t kMessages = 50;  // of each chat; what is older is not looked at

  // All outlive it.
  Selector(Provider& provider, Hearing& hearing) : provider_(provider), hearing_(hearing) {}

  // The chats with something that is meant, latest first. Those that cannot be read are left out, unless there is
  // nothing else.
  Result<std::vector<Pick>> Select(const Context& ctx, const Book& book, const Selection& selection) const;

 private:
  Result<Pick> SelectIn(const Context& ctx, const Book& book, const Endpoint& endpoint,
                        const Selection& selection) const;

  Provider& provider_;
  Hearing& hearing_;
};

}  // namespace kesp::messaging

// The user's chats: who is meant, what is new, what is sent.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

#include "base/context.h"
#include "base/keyed_mutex.h"
#include "base/tasks.h"
#include "base/time.h"
#include "messaging/book.h"
#include "messaging/chat.h"
#include "messaging/config.h"
#include "messaging/hearing.h"
#include "messaging/provider.h"
#include "messaging/route.h"
#include "messaging/select.h"
#include "messaging/state.h"

namespace kesp::messaging {

struct ToSend {
  std::string key;  // never empty; what was sent with it is not sent again
  Endpoint endpoint;
  std::string text = {};
  std::string emoji = {};    // a reaction, in place of a text
  std::string reply = {};    // "quote", "thread", or empty for no answer
  std::string message = {};  // that is answered; the newest one of the others when empty
};

struct Sent {
  std::string id;
  std::string reply_to = {};
  std::string thread = {};
  bool duplicate = false;
};

// Tells what a recording says; `names` are words that may stand there.
using Transcriber = std::function<Result<std::string>(const Context&, const std::string& audio, const std::string& name,
                                                      const std::vector<std::string>& names)>;

// All operations may run at once from any thread. Errors are those of provider.h.
class Service final {
 public:
  struct Options {
    Config config;
    std::shared_ptr<Provider> provider;
    const people::Directory& people;  // outlives the service
    Tasks& tasks;                     // for what outlives its request; they end before the service goes
    std::string state_path = {};      // in memory alone when empty
    Transcriber transcribe = {};      // may be missing
    Now now = SystemNow;
    bool watches = true;  // not for a second service with the same provider, which tells one of them what comes in
  };

  explicit Service(Options options);
  ~Service();

  Service(const Service&) = delete;
  Service& operator=(const Service&) = delete;

  const Config& config() const { return options_.config; }
  State& state() { return state_; }

  // The address book, at most a few seconds old. When the networks cannot be asked, an older one will do.
  Result<std::shared_ptr<const Book>> GetBook(const Context& ctx);

  // `endpoint` is the key of one that was chosen or heard before; empty for none.
  Result<Resolution> Resolve(const Context& ctx, const std::string& person, const Default& way,
                             std::string_view endpoint = "");

  // Sends it even when the caller leaves meanwhile.
  Result<Sent> Send(const Context& ctx, const ToSend& message);

  // What is to be read out, latest first: one group for each chat, without secrets, voice messages as texts. `names`
  // may be heard in them. Chats that cannot be read are left out, unless there is nothing else.
  Result<std::vector<Group>> Read(const Context& ctx, const Selection& selection,
                                  const std::vector<std::string>& names = {});

  // These were read out, and are not new any more. Waits for neither disk nor networks.
  void Heard(const Context& ctx, const std::vector<Group>& groups);

  // Gives the number of chats that had something unread. An error when unread messages of others stand before all of
  // those that are meant: a chat is only ever read up to a message.
  Result<int64_t> MarkRead(const Context& ctx, const Selection& selection);

  // The newest message of the others in a chat, by its id; an error of the kind "not_found" when there is none.
  Result<std::string> Newest(const Context& ctx, const Endpoint& endpoint);

  // The newest document of somebody.
  Result<Item> Document(const Context& ctx, const std::string& person);

  // Whose chat an endpoint is, by a key; `person` may be empty for a name alone.
  Result<> Link(const std::string& endpoint, const std::string& person, const std::string& name);
  Result<> Unlink(const std::string& endpoint);

 private:
  void Invalidate();
  Result<Sent> SendNow(const Context& ctx, const ToSend& message);
  Result<Message> Answered(const Context& ctx, const ToSend& message);
  void NoteHeard(const Context& ctx, const std::vector<Group>& groups);
  void Transcribe(const Context& ctx, std::vector<Group>& groups, const std::vector<std::string>& names);
  void Redact(std::vector<Group>& groups) const;

  const Options options_;
  Provider& provider_;
  const KnownPeople people_;
  State state_;
  const Router router_;
  Hearing hearing_;
  const Selector selector_;
  KeyedMutex sending_;  // by the keys of messages

  std::mutex mutex_;  // guards what stands below, and is never held while a book is made
  std::shared_ptr<const Book> book_;
  Time made_at_;          // also when that was tried in vain; unset when the book is out of date
  uint64_t changes_ = 0;  // how often it went out of date; a book that was begun before is old when it is made
};

}  // namespace kesp::messaging

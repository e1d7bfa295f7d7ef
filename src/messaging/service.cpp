/*
 * Keeps an address book of the user's chats, sends messages, gives out what is new and notes what
 * was heard. Reading, marking and choosing a recipient start from GetBook, which reuses a book for
 * some seconds until Invalidate puts it out of date. Read goes through the selector, then
 * Transcribe, then Redact; the caller hands the groups that were read out to Heard, which tells
 * hearing_ at once and leaves disk and networks to a task. Send works in a task too, one at a time
 * for each key, so that what is noted as sent is not sent again.
 */
#include "messaging/service.h"

#include <algorithm>
#include <optional>
#include <ranges>
#include <set>
#include <string_view>
#include <utility>

#include "base/each_of.h"
#include "base/hash.h"
#include "base/http/client.h"
#include "base/log.h"
#include "base/queue.h"
#include "base/text.h"
#include "capability/target.h"
#include "messaging/secrets.h"

namespace kesp::messaging {
namespace {

using namespace std::chrono_literals;

constexpr Duration kBookAge = 5s;
constexpr Duration kPatience = 5s;        // with networks that hang
constexpr Duration kPatienceForNew = 2s;  // where an older answer will do
constexpr size_t kAnswerable = 30;        // of a chat's latest messages
constexpr Duration kSendLimit = 30s;
constexpr size_t kMostItems = 5;  // of one chat; older ones are only counted
constexpr size_t kMostVoices = 3;
constexpr Duration kVoiceLimit = 10s;

// Runs before a task is started, so a message that is refused here touches neither the state nor
// the networks.
Result<> CheckSendable(const ToSend& message) {
  const Endpoint& endpoint = message.endpoint;
  if (endpoint.encrypted) return Failed("encrypted", "chat " + endpoint.chat + " is end-to-end encrypted");
  if (endpoint.identity.empty()) {
    return Failed("unknown_login", "chat " + endpoint.chat + " belongs to no configured login");
  }
  if (message.emoji.empty() && text::Trim(message.text).empty()) return Failed("not_found", "empty message");
  if (message.key.empty()) return Failed("not_found", "message without a key");
  return {};
}

bool IsDocument(const Message& message) {
  return message.kind == "document" || (message.kind == "file" && IsDocumentType(message.mime));
}

// Name and person are looked up first, as the message is moved away afterwards.
Item Describe(const Book& book, const Endpoint& endpoint, Message message) {
  Item item{.name = book.NameOfSender(endpoint, message), .person = book.SenderOf(endpoint, message)};
  item.message = std::move(message);
  return item;
}

// How far a chat is known: nothing before was neither heard nor read. Null where that is nowhere.
struct Progress {
  const Message* by_place = nullptr;
  const Message* by_time = nullptr;  // which may differ, as messages may arrive late
};

// Finds two ends, since order in the chat and order in time may differ. With messages at 10, 20
// and then 15, of which only the last is open, by_place is the one at 20, as nothing open stands
// before it, and by_time is the one at 10, as 20 lies after the open one.
Progress ProgressOf(const std::vector<Message>& messages, const std::vector<bool>& heard) {
  Progress progress;
  const Message* open = nullptr;  // the earliest that is not known
  // Own messages and those already read hold nothing up, even when they were never heard.
  const auto is_open = [&](size_t i) { return messages[i].unread && !messages[i].own && !heard[i]; };
  for (size_t i = 0; i < messages.size(); ++i) {
    if (is_open(i) && (open == nullptr || messages[i].at < open->at)) open = &messages[i];
    if (heard[i] && open == nullptr) progress.by_place = &messages[i];
  }
  for (size_t i = 0; i < messages.size(); ++i) {
    const Message& message = messages[i];
    // A heard message with the very time of the open one is left out too: a cursor there could
    // cover the open one.
    if (!heard[i] || (open != nullptr && message.at >= open->at)) continue;
    if (progress.by_time == nullptr || message.at >= progress.by_time->at) progress.by_time = &message;
  }
  return progress;
}

}  // namespace

// The members are built in the order of their declaration: options_ first, since provider_ refers
// to what it holds, and state_ before router_ and hearing_, which use it.
Service::Service(Options options)
    : options_(std::move(options)),
      provider_(*options_.provider),
      people_(options_.people),
      state_(options_.state_path),
      router_(options_.config, state_, options_.people),
      hearing_(state_),
      selector_(provider_, hearing_) {
  if (options_.watches) provider_.Watch([this] { Invalidate(); });
}

Service::~Service() {
  // The provider is shared and may live on, so it must not keep a callback that holds this.
  if (options_.watches) provider_.Watch({});
}

void Service::Invalidate() {
  const std::scoped_lock lock(mutex_);
  // Only the time is unset. The old book stays, for GetBook to fall back on when the networks
  // fail.
  made_at_ = Time();
  ++changes_;
}

// Looks under the lock, asks the networks without it, and locks again to store. If changes_ has
// moved meanwhile, the new book is given to this caller but not counted as fresh, so the next call
// asks again.
Result<std::shared_ptr<const Book>> Service::GetBook(const Context& ctx) {
  const Time now = options_.now();
  std::unique_lock lock(mutex_);
  // A book made at 1000 s still serves at 1004 s and no more at 1005 s. Where the clock was set
  // back, made_at_ lies ahead of now, and the book is made anew instead of being kept for long.
  if (made_at_.IsSet() && made_at_ <= now && now - made_at_ < kBookAge) return book_;
  const std::shared_ptr<const Book> old = book_;
  const uint64_t changes = changes_;
  lock.unlock();

  const Result<std::vector<Chat>> chats = provider_.Chats(old != nullptr ? ctx.Within(kPatienceForNew) : ctx);
  if (!chats && old != nullptr) {
    // The failed try counts like a made book for kBookAge. Not so when the caller's own time ran
    // out, which says nothing about the networks, nor when a change came in between.
    lock.lock();
    // One request asks several times, and is not to wait each time.
    if (changes == changes_ && ctx.Alive()) made_at_ = now;
    return old;
  }
  if (!chats) return Failed("unavailable", chats.error().text());
  auto book = std::make_shared<const Book>(*chats, people_, state_.Links(), options_.config);

  lock.lock();
  if (changes == changes_) made_at_ = now;
  // Without any book even an outdated one is worth keeping as a fallback; made_at_ is left alone
  // then.
  if (changes == changes_ || book_ == nullptr) book_ = book;
  return book;
}

Result<Resolution> Service::Resolve(const Context& ctx, const std::string& person, const Default& way,
                                    std::string_view endpoint) {
  const std::shared_ptr<const Book> book = TRY(GetBook(ctx));
  return router_.Choose(*book, person, way, endpoint);
}

Result<Sent> Service::Send(const Context& ctx, const ToSend& message) {
  TRY(CheckSendable(message));
  // A request that is already over starts no task.
  TRY(ctx.Alive());
  struct Outcome {
    Result<Sent> sent;
  };
  Queue<Outcome> outcome(1);
  // The task takes a copy of the message and a context of its own, as the caller may leave and
  // take its own with it. The copied queue leads to the same place as the one below.
  options_.tasks.Go("message", [this, message, outcome, life = ctx.Detached(options_.tasks)](const Context&) mutable {
    // There is room for this single outcome, so it is put down even when nobody waits for it any
    // more.
    outcome.TryPush({Do("message", [&] { return SendNow(life, message); })});
  });
  // When ctx ends first, the caller gets that error while the task goes on. The outcome is then
  // found by sending with the same key again.
  Outcome done = TRY(outcome.Pop(ctx));
  return std::move(done.sent);
}

Result<Sent> Service::SendNow(const Context& ctx, const ToSend& message) {
  // The lock comes before the look into the state. A second send with the same key waits here
  // until the first is noted, and then finds its id instead of sending again.
  const KeyedMutex::Hold hold = TRY(sending_.Lock(ctx, message.key));
  if (std::optional<std::string> id = state_.Sent(message.key)) return Sent{.id = *std::move(id), .duplicate = true};

  // The key for the networks is derived from message.key alone, so each try carries the same one:
  // "abc" becomes "kesp-" and the first 24 hex digits of its SHA-256.
  Outgoing outgoing{.chat = message.endpoint.chat,
                    .text = message.text,
                    .emoji = message.emoji,
                    .key = "kesp-" + Sha256Hex(message.key).substr(0, 24)};
  if (!message.emoji.empty() || !message.reply.empty()) {
    const Message answered = TRY(Answered(ctx.Within(kSendLimit), message));
    if (!message.emoji.empty() && answered.id.empty()) return Failed("not_found", "no message to react to");
    // A reaction needs its message, and within a thread the answered one is named too. An answer
    // of the kind "thread" to a message without a thread sets neither field and goes out as a
    // plain message.
    const bool quotes = !message.emoji.empty() || !answered.thread.empty() || message.reply == "quote";
    if (quotes) outgoing.reply_to = answered.id;
    if (message.emoji.empty()) outgoing.thread = answered.thread;
  }

  // The answer may have been lost on its way, and the networks know a message by its key.
  Result<std::string> id = provider_.Send(ctx.Within(kSendLimit), outgoing);
  if (!id && capability::FailureKind(id.error()) == "unavailable") {
    // If the first answer was lost and the second try cannot connect, the first error stays.
    // NotConnected would tell the caller that nothing has left, which is true only when neither
    // try connected.
    Result<std::string> again = provider_.Send(ctx.Within(kSendLimit), outgoing);
    // Where the second try reaches nobody, the first may have.
    if (again || !again.error().Is<http::NotConnected>() || id.error().Is<http::NotConnected>()) id = std::move(again);
  }
  if (!id) return std::move(id).error();
  // Failing to note it is only logged: the message is out, and an error would make the caller
  // believe that it is not.
  if (const Result<> saved = state_.SetSent(message.key, *id, options_.now()); !saved) {
    log::Warn("a message was sent and cannot be noted", {{"error", saved.error()}});
  }
  Invalidate();
  return Sent{.id = *std::move(id), .reply_to = outgoing.reply_to, .thread = outgoing.thread};
}

// The message that is answered; an empty one when the others have not written lately.
Result<Message> Service::Answered(const Context& ctx, const ToSend& message) {
  const Result<std::vector<Message>> latest = provider_.Messages(ctx, message.endpoint.chat, kAnswerable);
  if (!latest) return Failed("unavailable", latest.error().text());
  for (const Message& one : *latest | std::views::reverse) {
    // Goes from the newest back. Own messages are passed over when no id is given, but may be
    // named by one.
    if (message.message.empty() ? !one.own : one.id == message.message) return one;
  }
  if (message.message.empty()) return Message();
  return Failed("not_found", "message " + message.message + " is not in the chat any more");
}

Result<std::string> Service::Newest(const Context& ctx, const Endpoint& endpoint) {
  // Only the endpoint is set; the empty message asks Answered for the newest one of the others.
  Message newest = TRY(Answered(ctx.Within(kPatience), {.endpoint = endpoint}));
  if (newest.id.empty()) return Failed("not_found", "no message to react to");
  return std::move(newest.id);
}

Result<std::vector<Group>> Service::Read(const Context& ctx, const Selection& selection,
                                         const std::vector<std::string>& names) {
  const std::shared_ptr<const Book> book = TRY(GetBook(ctx));
  // The picks point to endpoints of the book, which the pointer above keeps alive to the end even
  // if another thread replaces book_.
  std::vector<Pick> picks = TRY(selector_.Select(ctx, *book, selection));
  std::vector<Group> groups;
  groups.reserve(picks.size());
  for (Pick& pick : picks) {
    const Endpoint& endpoint = *pick.endpoint;
    Group& group = groups.emplace_back(Group{.endpoint = endpoint,
                                             .label = endpoint.name,
                                             .hidden = pick.hidden,
                                             .unread_only = endpoint.access == "unread"});
    // With 7 chosen, 7 - min(7, 5) leaves 2 that are only counted; with 3 chosen it is 0. These
    // are the first places, hence the oldest.
    const size_t more = pick.chosen.size() - std::min(pick.chosen.size(), kMostItems);
    group.more = static_cast<int64_t>(more);
    if (more > 0) {
      std::vector<Message> counted;
      for (size_t i = 0; i < more; ++i) counted.push_back(pick.messages[pick.chosen[i]]);
      // Has to come before the loop below, which moves messages out of the pick.
      hearing_.Count(endpoint.chat, pick.messages[pick.chosen[more]], counted);
    }
    for (size_t i = more; i < pick.chosen.size(); ++i) {
      group.items.push_back(Describe(*book, endpoint, std::move(pick.messages[pick.chosen[i]])));
    }
  }
  Transcribe(ctx, groups, names);
  // Comes after Transcribe, as a secret may be spoken as well as written.
  Redact(groups);
  return groups;
}

// Those that come first, at the same time. Where it fails, the message stays without a text.
void Service::Transcribe(const Context& ctx, std::vector<Group>& groups, const std::vector<std::string>& names) {
  if (!options_.transcribe) return;
  std::vector<Item*> voices;
  for (Group& group : groups) {
    for (Item& item : group.items) {
      const bool can_be_heard = item.message.kind == "voice" && !item.message.media.empty();
      // The first three in the order of reading out. The pointers hold because neither groups nor
      // items grow from here on.
      if (can_be_heard && voices.size() < kMostVoices) voices.push_back(&item);
    }
  }
  const auto transcribe = [&](const Context& life, size_t place) -> Result<std::string> {
    const Message& message = voices[place]->message;
    const Context limited = life.Within(kVoiceLimit);
    const std::string audio = TRY(provider_.Media(limited, message));
    return options_.transcribe(limited, audio, message.filename.empty() ? "voice.ogg" : message.filename, names);
  };
  // As many at once as there can be voices, so none waits for another; the loop below relies on
  // the results standing in the order of voices.
  const std::vector<Result<std::string>> texts = EachOf<std::string>(ctx, voices.size(), kMostVoices, transcribe);
  for (size_t i = 0; i < voices.size(); ++i) {
    if (texts[i]) voices[i]->transcript = text::Trim(*texts[i]);
  }
}

void Service::Redact(std::vector<Group>& groups) const {
  for (Group& group : groups) {
    const std::vector<Account>& accounts = options_.config.accounts;
    const auto account = std::ranges::find(accounts, group.endpoint.account, &Account::name);
    // Needs an account that is found and says so; a chat of an unknown account is redacted.
    if (account != accounts.end() && account->redact_secrets_off) continue;
    for (Item& item : group.items) {
      std::set<std::string> kinds;
      for (std::string* const text : {&item.message.text, &item.message.caption, &item.transcript}) {
        Redacted redacted = RedactSecrets(*text);
        *text = std::move(redacted.text);
        kinds.insert(redacted.kinds.begin(), redacted.kinds.end());
      }
      item.secrets.assign(kinds.begin(), kinds.end());
    }
  }
}

// Nobody hears them again from now on. The disk and the networks take their time.
void Service::Heard(const Context& ctx, const std::vector<Group>& groups) {
  // Done before the task starts, so that a Read right afterwards already leaves them out.
  for (const Group& group : groups) hearing_.Add(group);
  options_.tasks.Go("heard", [this, groups, life = ctx.Detached(options_.tasks)](const Context&) {
    NoteHeard(life.Within(kSendLimit), groups);
  });
}

// Works out for each chat how far it is known, saves all cursors in one go, and only then marks
// chats as read if the configuration wants it.
void Service::NoteHeard(const Context& ctx, const std::vector<Group>& groups) {
  std::map<std::string, Cursor> cursors;
  std::map<std::string, std::string> marks;
  for (const Group& group : groups) {
    const std::string& chat = group.endpoint.chat;
    if (group.items.empty()) {
      // An encrypted chat has no message to name, so its cursor is a time alone.
      if (group.hidden > 0) cursors[chat] = {.message = "", .at = group.endpoint.last_at};
      continue;
    }
    // The groups hold only what was told, while the progress also depends on unheard messages in
    // between. A chat that cannot be fetched gets no cursor.
    const Result<std::vector<Message>> messages = provider_.Messages(ctx, chat, Selector::kMessages);
    if (!messages) continue;
    const Progress progress = ProgressOf(*messages, hearing_.Of(chat, *messages));
    if (progress.by_time != nullptr) cursors[chat] = {.message = progress.by_time->id, .at = progress.by_time->at};
    if (progress.by_place != nullptr) marks[chat] = progress.by_place->id;
  }
  if (const Result<> saved = state_.SetReadOut(cursors); !saved) {
    log::Warn("what was read out cannot be noted", {{"error", saved.error()}});
  }
  if (options_.config.mark_read != "when_spoken") return;
  for (const auto& [chat, message] : marks) {
    const Result<> marked = provider_.MarkRead(ctx, chat, message);
    if (!marked) log::Warn("a chat cannot be marked as read", {{"error", marked.error()}});
  }
  Invalidate();
}

// Marks each chat up to the last place before which everything is read, heard or meant. Chats
// where something else comes first are passed over, and the call fails for that reason only when
// no chat could be marked.
Result<int64_t> Service::MarkRead(const Context& ctx, const Selection& selection) {
  const std::shared_ptr<const Book> book = TRY(GetBook(ctx));
  Selection unread = selection;
  unread.scope = "unread";
  const std::vector<Pick> picks = TRY(selector_.Select(ctx, *book, unread));
  int64_t count = 0;
  bool is_blocked = false;
  Result<> marked;
  for (const Pick& pick : picks) {
    // A pick of an encrypted chat has only a hidden number, and chosen[0] below would not exist.
    if (pick.chosen.empty()) continue;
    const std::string& chat = pick.endpoint->chat;
    std::vector<bool> known = hearing_.Of(chat, pick.messages);
    for (const size_t place : pick.chosen) known[place] = true;
    const Message* const last = ProgressOf(pick.messages, known).by_place;
    // Both point into pick.messages, so this compares places. With an unheard one of Ben before
    // one of Anna, and hers alone meant, last is null; if it stands before hers, only older
    // messages would be marked.
    if (last == nullptr || last < &pick.messages[pick.chosen[0]]) {
      is_blocked = true;
      continue;
    }
    marked = provider_.MarkRead(ctx.Within(kPatience), chat, last->id);
    if (!marked) break;
    ++count;
  }
  // Comes before the error is returned, as chats before the failing one may have been marked.
  Invalidate();
  if (!marked) return std::move(marked).error();
  if (count == 0 && is_blocked) return Failed("forbidden", "unread messages of others come first");
  return count;
}

Result<Item> Service::Document(const Context& ctx, const std::string& person) {
  const std::shared_ptr<const Book> book = TRY(GetBook(ctx));
  const std::vector<Pick> picks = TRY(selector_.Select(ctx, *book, {.person = person, .scope = "all"}));
  const Endpoint* endpoint = nullptr;
  const Message* newest = nullptr;
  for (const Pick& pick : picks) {
    if (pick.endpoint->access == "unread") continue;
    for (const size_t place : pick.chosen) {
      const Message& message = pick.messages[place];
      // With equal times the one found first stays. endpoint and newest are set together, so both
      // are null or neither is.
      if (!IsDocument(message) || (newest != nullptr && message.at <= newest->at)) continue;
      endpoint = pick.endpoint;
      newest = &message;
    }
  }
  if (newest == nullptr) return Failed("not_found", "no document from " + person);
  return Describe(*book, *endpoint, *newest);
}

Result<> Service::Link(const std::string& endpoint, const std::string& person, const std::string& name) {
  const Result<> linked = state_.Link(endpoint, {.person = person, .name = name, .at = options_.now()});
  Invalidate();  // it counts, whether or not it is on the disk
  return linked;
}

Result<> Service::Unlink(const std::string& endpoint) {
  const Result<> unlinked = state_.Unlink(endpoint);
  Invalidate();
  return unlinked;
}

}  // namespace kesp::messaging

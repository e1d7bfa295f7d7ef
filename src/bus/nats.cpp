/*
 * Keeps one connection to a NATS server through the C library and makes a new one when it breaks.
 * Requests go over the current Link after a round trip has shown that the server answers; the
 * library's threads hand messages and errors to callbacks, which put them into queues or a list of
 * troubles. A task works through that list, ends requests that the server refused and replaces a
 * closed Link. Listeners and open questions belong to the State and not to a Link, so they outlast
 * a connection. One mutex guards what is shared, and it is released before round trips.
 */
#include "bus/nats.h"

#include <fcntl.h>
#include <nats/nats.h>

#include <algorithm>
#include <array>
#include <chrono>
#include <condition_variable>
#include <cstdlib>
#include <deque>
#include <map>
#include <mutex>
#include <random>
#include <string_view>

#include "base/environment.h"
#include "base/expression.h"
#include "base/file.h"
#include "base/hash.h"
#include "base/log.h"
#include "base/text.h"
#include "base/time.h"

namespace kesp::bus {
namespace {

using namespace std::chrono_literals;
using std::chrono::milliseconds;

constexpr milliseconds kPatience = 1s;        // with the answer to a round trip
constexpr milliseconds kFirstPatience = 10s;  // with the one of a new subscription
constexpr milliseconds kWriteLimit = 2s;      // with a server that takes nothing any more
constexpr milliseconds kPingEvery = 20s;      // two without an answer end a connection
// A message that finds this many waiting is dropped and reported as a trouble.
constexpr size_t kWaiting = 1000;             // messages of one subscription
constexpr size_t kLongestError = 200;         // bytes of one in the health report

// The destroying function is part of the type, so the pointers below need not carry it along, and
// unique_ptr does not call it for null.
template <auto destroy>
struct Destroy {
  void operator()(auto* object) const { destroy(object); }
};
using Settings = std::unique_ptr<natsOptions, Destroy<natsOptions_Destroy>>;
using Subscription = std::unique_ptr<natsSubscription, Destroy<natsSubscription_Destroy>>;
using Letter = std::unique_ptr<natsMsg, Destroy<natsMsg_Destroy>>;

// The address of a server for people to read.
std::string WithoutSecrets(std::string_view url) {
  const size_t scheme = url.contains("://") ? url.find("://") + 3 : 0;
  // Without an '@' rfind gives npos, and npos + 1 wraps to 0, so the end of the scheme wins.
  const size_t host = std::max(scheme, url.rfind('@') + 1);
  // From "u:p@host:4222/x" scheme is 0 and host is 4; the slash at 13 leaves nine characters,
  // "host:4222". Where nothing ends the host, the huge length is cut to what there is.
  return std::string(url.substr(0, scheme)).append(url.substr(host, url.find_first_of("/?#", host) - host));
}

// One connection, until it breaks.
struct Link {
  Link() = default;
  // Members are destroyed only after this body, so without the clear the subscriptions would go
  // after their connection.
  ~Link() {
    subscriptions.clear();
    natsConnection_Destroy(connection);
  }
  Link(const Link&) = delete;
  Link& operator=(const Link&) = delete;

  // Whether the server answers in this time. All that was sent before has then reached it.
  bool Answers(Duration limit) const {
    // Rounded up and at least 1, because the library refuses a time of zero or less: 0.4 ms and a
    // deadline already passed both become 1 ms.
    const auto span = std::chrono::ceil<milliseconds>(limit).count();
    return natsConnection_FlushTimeout(connection, std::max<int64_t>(span, 1)) == NATS_OK;
  }

  // Empty once the connection has ended.
  std::string Server() const {
    std::array<char, 1000> buffer = {};
    natsConnection_GetConnectedUrl(connection, buffer.data(), buffer.size());
    return WithoutSecrets(buffer.data());
  }

  // Owned by this. Whoever uses it holds the shared pointer to the Link, so it stays valid even
  // after the state has let go of the Link.
  natsConnection* connection = nullptr;

  // Guarded by the mutex of the state.
  std::map<std::string, Subscription> subscriptions;
  bool is_deaf = false;  // the server lets no answer reach us
};

// What the library says of a call that has just ended in this thread.
Result<> Check(natsStatus status) {
  if (status == NATS_OK) return {};
  const char* const detail = nats_GetLastError(nullptr);
  // The library keeps the detail for each thread, so another call in between could replace it.
  // Without a detail the general text of the status has to do.
  std::string_view text = detail == nullptr || *detail == '\0' ? natsStatus_GetText(status) : detail;
  constexpr std::string_view kEnd = "): ";  // of the place in the library's source
  // "(conn.c:12): no server" becomes "no server".
  if (text.starts_with('(') && text.contains(kEnd)) text.remove_prefix(text.find(kEnd) + kEnd.size());
  return Error(std::string(text));
}

// What went wrong last on the connection.
std::string LastError(natsConnection* connection) {
  const char* text = nullptr;
  const natsStatus status = natsConnection_GetLastError(connection, &text);
  return text != nullptr && *text != '\0' ? text : natsStatus_GetText(status);
}

Result<> SetTls(const Login& login, natsOptions* settings) {
  if (login.tls_cert.empty() && login.tls_key.empty() && login.tls_ca.empty()) return {};
  TRY(Check(natsOptions_SetSecure(settings, true)));
  // A certificate without its key, or a key without its certificate, still goes to the library, so
  // that it ends in an error and is not silently left out.
  if (!login.tls_cert.empty() || !login.tls_key.empty()) {
    TRY(Check(natsOptions_LoadCertificatesChain(settings, login.tls_cert.c_str(), login.tls_key.c_str())));
  }
  if (login.tls_ca.empty()) return {};
  return Check(natsOptions_LoadCATrustedCertificates(settings, login.tls_ca.c_str()));
}

Result<> SetIdentity(const Login& login, natsOptions* settings) {
  if (!login.creds.empty()) {
    // The library only reads the file while it connects. Opening it here first makes a missing or
    // unreadable one fail under its own name.
    TRY(Wrap("nats creds", file::Open(login.creds, O_RDONLY)));
    TRY(Wrap("nats creds", Check(natsOptions_SetUserCredentialsFromFiles(settings, login.creds.c_str(), nullptr))));
  }
  // True when just one of the two is given; both or neither pass.
  if (login.user.empty() != login.password_file.empty()) return Error("nats: user and password file go together");
  if (login.user.empty()) return {};
  // Open comes here for each new connection, so a password changed in the file is used from the
  // next one on.
  const std::string password = TRY(Wrap("nats password file", Secret(login.password_file, "")));
  return Wrap("nats", Check(natsOptions_SetUserInfo(settings, login.user.c_str(), password.c_str())));
}

// The library's own way to connect again gives up after two refused logins, and sends later what nobody waits for.
Result<> SetBehaviour(const Login& login, natsOptions* settings) {
  // Since the library may not reconnect, a break ends in OnClosed, and Watch makes the next
  // connection. The write limit turns a server that takes nothing into a failed send. With global
  // delivery, subscriptions share the library's threads instead of having one each, so a callback
  // that blocks would hold up others.
  for (const natsStatus status : {
           natsOptions_SetURL(settings, login.url.c_str()),
           natsOptions_SetName(settings, login.name.c_str()),
           natsOptions_SetCustomInboxPrefix(settings, login.inbox_prefix.c_str()),
           natsOptions_SetAllowReconnect(settings, false),
           natsOptions_SetWriteDeadline(settings, kWriteLimit.count()),
           natsOptions_SetPingInterval(settings, kPingEvery.count()),
           natsOptions_SetSendAsap(settings, true),
           natsOptions_UseGlobalMessageDelivery(settings, true),
       }) {
    TRY(Wrap("nats", Check(status)));
  }
  return {};
}

// Many programs that lost one server do not come back to it all at once, least of all where each costs it a handshake.
Duration PauseOf(const Login& login) {
  const bool is_tls = !login.tls_cert.empty() || !login.tls_ca.empty() || login.url.starts_with("tls:");
  const Duration longest = is_tls ? login.pause : login.pause / 4;
  std::random_device chance;
  // With a pause of 1 s this gives 1 to 1.99 s over TLS and 1 to 1.2475 s without.
  return login.pause + longest * (chance() % 100) / 100;
}

// Copies everything, since the letter is destroyed when OnMessage returns. The data is taken by
// its length and may hold zero bytes. A message without headers leaves at the first check of them;
// of a key with several values only the first is kept.
Message Read(natsMsg* letter) {
  const char* const reply = natsMsg_GetReply(letter);
  Message message = {.subject = natsMsg_GetSubject(letter),
                     .data = std::string(natsMsg_GetData(letter), static_cast<size_t>(natsMsg_GetDataLength(letter))),
                     .reply = reply == nullptr ? "" : reply};
  const char** keys = nullptr;
  int count = 0;
  if (natsMsgHeader_Keys(letter, &keys, &count) != NATS_OK) return message;
  for (int place = 0; place < count; ++place) {
    const char* value = nullptr;
    if (natsMsgHeader_Get(letter, keys[place], &value) == NATS_OK) message.headers.emplace_back(keys[place], value);
  }
  // The array is the caller's to free, but the keys in it belong to the letter.
  std::free(keys);
  return message;
}

Result<> Send(const Link& link, const Message& message) {
  // The library does not look, and what follows a blank would be read as something else.
  const bool is_subject = !message.subject.empty() && std::ranges::none_of(message.subject, [](char c) {
    // Where char is signed, the bytes of "ä" are negative and would count as blanks without the
    // cast.
    return static_cast<unsigned char>(c) <= ' ';
  });
  if (!is_subject) return Error("nats: invalid subject " + text::Quote(message.subject));
  natsMsg* made = nullptr;
  const char* const reply = message.reply.empty() ? nullptr : message.reply.c_str();
  TRY(Wrap("nats", Check(natsMsg_Create(&made, message.subject.c_str(), reply, message.data.data(),
                                        static_cast<int>(message.data.size())))));
  // From here on each way out frees the message; publishing does not take it over.
  const Letter letter(made);
  for (const auto& [key, value] : message.headers) {
    TRY(Wrap("nats", Check(natsMsgHeader_Set(made, key.c_str(), value.c_str()))));
  }
  const natsStatus status = natsConnection_PublishMsg(link.connection, made);
  // These mean that the connection is at fault and not the message, so they get a kind of their
  // own. Others, such as a message too large for the server, keep the library's words.
  const bool is_lost = status == NATS_CONNECTION_CLOSED || status == NATS_IO_ERROR || status == NATS_TIMEOUT;
  if (is_lost) return Error(std::string("nats: ") + natsStatus_GetText(status), NotConnected());
  return Wrap("nats", Check(status));
}

}  // namespace

struct Nats::State {
  struct Listener {
    std::string group;
    // Copies of a Queue share their contents: the caller of Subscribe holds another copy of this
    // one.
    Queue<Message> queue{kWaiting};
  };
  struct Question {
    std::string subject;  // that was asked
    Queue<Result<Message>> answer;
  };
  struct Trouble {
    std::string subject;  // of the subscription that it is about, if any
    std::string text;     // when empty, the connection may have ended
  };

  // The new id keeps the answers of programs with the same inbox prefix apart.
  explicit State(Login given) : login(std::move(given)), inbox(login.inbox_prefix + "." + NewId() + ".") {}

  // Makes the next connection, with all subscriptions.
  Result<> Open();
  Result<> Listen(Link& over, const std::string& subject, const std::string& group);

  // The connection, over which the server has just answered.
  Result<std::shared_ptr<Link>> Reach(const Context& ctx) const;

  // The error of requests when the server lets no answer reach us.
  Error Deaf() const;

  // These three with the mutex held.
  void Tell(Trouble trouble);
  void Note(std::string_view error);
  void Refuse(std::string_view error);  // ends the requests that the server refuses with it

  // The library's threads run these and no other code of ours.
  static void OnMessage(natsConnection* connection, natsSubscription* subscription, natsMsg* received, void* place);
  static void OnError(natsConnection* connection, natsSubscription* subscription, natsStatus status, void* place);
  static void OnClosed(natsConnection* connection, void* place);

  // They may come once more after a connection has ended. So they are given a place that stays for ever, and that only
  // leads to the state while it lives.
  static void* PlaceOf(const std::shared_ptr<State>& state);
  static std::shared_ptr<State> At(void* place) { return static_cast<std::weak_ptr<State>*>(place)->lock(); }

  const Login login;
  const std::string inbox;  // begins the subjects on which answers come, over all connections
  // Set by Connect before the first Open, as it needs the shared pointer that does not exist yet
  // in the constructor.
  void* place = nullptr;    // of this state

  mutable std::mutex mutex;  // guards what stands below
  // Told of new troubles, for Watch, and of a new link, for Connected.
  mutable std::condition_variable_any changed;
  std::shared_ptr<Link> link;  // null while there is none
  // By the subject subscribed to, wildcards included. Open subscribes all of them again on each
  // connection.
  std::map<std::string, Listener> listeners;
  std::map<std::string, Question> questions;  // by the subjects on which their answers come
  // Counts on over all connections, so no two questions share a reply subject.
  int64_t asked = 0;
  std::vector<Trouble> troubles;  // not looked at yet
  Time lost;                      // unset while there is a connection
  int64_t reconnects = 0;
  std::string last_error;
  Time last_error_at;
};

void* Nats::State::PlaceOf(const std::shared_ptr<State>& state) {
  static std::mutex mutex;
  // A deque leaves its elements where they are when it grows, while a vector would move them from
  // under the library. It is never destroyed, so a callback during the program's exit still finds
  // its place.
  static std::deque<std::weak_ptr<State>>& places = *new std::deque<std::weak_ptr<State>>();
  const std::lock_guard lock(mutex);
  return &places.emplace_back(state);
}

void Nats::State::OnMessage(natsConnection*, natsSubscription* subscription, natsMsg* received, void* place) {
  // Takes the message over first, so it is freed even when the state is gone.
  const Letter letter(received);
  // Declared before the lock and so released after it: the mutex cannot vanish while it is held.
  const std::shared_ptr<State> state = At(place);
  if (state == nullptr) return;
  // For a listener on "a.>" this is "a.>", while the message's own subject may be "a.b". Answers
  // come through the one inbox subscription, which has no listener, and are told apart by the
  // message's subject.
  const std::string heard = natsSubscription_GetSubject(subscription);
  Message message = Read(received);

  const std::lock_guard lock(state->mutex);
  if (const auto listener = state->listeners.find(heard); listener != state->listeners.end()) {
    // Must not wait, as the mutex and a thread of the library are held here.
    if (!listener->second.queue.TryPush(std::move(message))) state->Tell({heard, "too many messages wait"});
  } else if (const auto question = state->questions.find(message.subject); question != state->questions.end()) {
    Result<Message> answer = std::move(message);
    // The server itself answers at once when no one is subscribed to the subject that was asked.
    if (natsMsg_IsNoResponders(received)) {
      answer = Error("nats: nobody listens on " + question->second.subject, NobodyListens());
    }
    // The queue holds one, so a second answer changes nothing. An answer whose question RequestAll
    // has already erased is not found above and is dropped.
    question->second.answer.TryPush(std::move(answer));
  }
}

void Nats::State::OnError(natsConnection* connection, natsSubscription* subscription, natsStatus, void* place) {
  const std::shared_ptr<State> state = At(place);
  if (state == nullptr) return;
  const char* const subject = subscription == nullptr ? nullptr : natsSubscription_GetSubject(subscription);
  // The text names the subject of a permissions violation, which Refuse needs; the bare status
  // would not.
  const std::string text = LastError(connection);
  const std::lock_guard lock(state->mutex);
  state->Tell({subject == nullptr ? "" : subject, text});
}

void Nats::State::OnClosed(natsConnection*, void* place) {
  const std::shared_ptr<State> state = At(place);
  if (state == nullptr) return;
  const std::lock_guard lock(state->mutex);
  // Only wakes Watch, which checks for itself whether the current connection has ended. Connecting
  // here would block the library's thread.
  state->Tell({});
}

Result<std::shared_ptr<Link>> Nats::State::Reach(const Context& ctx) const {
  std::unique_lock lock(mutex);
  std::shared_ptr<Link> found = link;
  // The round trip can take a second, and the callbacks need the mutex meanwhile.
  lock.unlock();
  if (found == nullptr) return Error("nats: not connected", NotConnected());
  const bool is_there = found->Answers(std::min<Duration>(kPatience, ctx.deadline() - Monotonic::now()));
  // Asked before the outcome is used, so that a caller whose time is up gets the context's error
  // and not one about the server.
  TRY(ctx.Alive());
  if (!is_there) return Error("nats: the server does not answer", NotConnected());
  return found;
}

Error Nats::State::Deaf() const {
  return Error(Format("nats: permissions violation: not allowed to subscribe to the reply inbox {}.> (check the inbox "
                      "prefix)",
                      login.inbox_prefix),
               Refused());
}

void Nats::State::Tell(Trouble trouble) {
  troubles.push_back(std::move(trouble));
  changed.notify_all();
}

void Nats::State::Note(std::string_view error) {
  last_error = error.substr(0, kLongestError);
  if (error.size() > kLongestError) last_error += "…";
  last_error_at = SystemNow();
}

void Nats::State::Refuse(std::string_view error) {
  static const Expression kViolation(R"re((?i)permissions violation for (?:publish|(subscription)) to "([^"]+)")re");
  // From 'Permissions Violation for Publish to "a.b"' the first group is unset and the second is
  // a.b; with "Subscription" the first is set.
  const std::optional<Match> violation = kViolation.Find(error);
  if (!violation) return;
  const std::string subject((*violation)[2]);
  const bool is_inbox = violation->Has(1) && subject.starts_with(inbox);
  // Errors that come while Open is at work stay in the list, since Watch starts after the first
  // Open and itself runs the later ones. So the new link is already in place here.
  if (is_inbox && link != nullptr) link->is_deaf = true;
  // Only gives the answers. RequestAll, which waits for them, erases the questions.
  for (auto& [reply, question] : questions) {
    if (is_inbox) question.answer.TryPush(Deaf());
    if (violation->Has(1) || question.subject != subject) continue;
    question.answer.TryPush(Error("nats: permissions violation: not allowed to publish to " + subject, Refused()));
  }
}

Result<> Nats::State::Listen(Link& over, const std::string& subject, const std::string& group) {
  // Called without the mutex. Messages may come before the subscription is entered below, which
  // does no harm, as OnMessage looks in the listeners and not in the link.
  natsSubscription* made = nullptr;
  TRY(Wrap("nats",
           Check(group.empty() ? natsConnection_Subscribe(&made, over.connection, subject.c_str(), OnMessage, place)
                               : natsConnection_QueueSubscribe(&made, over.connection, subject.c_str(), group.c_str(),
                                                               OnMessage, place))));
  const std::lock_guard lock(mutex);
  // An earlier subscription to the same subject on this link is destroyed here, so that messages
  // do not come twice for long.
  over.subscriptions[subject].reset(made);
  return {};
}

Result<> Nats::State::Open() {
  natsOptions* made = nullptr;
  TRY(Wrap("nats", Check(natsOptions_Create(&made))));
  const Settings settings(made);
  TRY(SetBehaviour(login, made));
  TRY(SetIdentity(login, made));
  TRY(Wrap("nats tls", SetTls(login, made)));
  TRY(Wrap("nats", Check(natsOptions_SetErrorHandler(made, OnError, place))));
  TRY(Wrap("nats", Check(natsOptions_SetClosedCB(made, OnClosed, place))));

  // Nobody else sees it until it has all its subscriptions; on an error it is dropped with
  // whatever it has.
  const auto next = std::make_shared<Link>();
  TRY(Wrap(Format("nats at {}", WithoutSecrets(login.url)), Check(natsConnection_Connect(&next->connection, made))));
  // One subscription takes the answers to all requests.
  TRY(Listen(*next, inbox + "*", ""));
  std::unique_lock lock(mutex);
  for (;;) {
    // Searched from the start each time, since Subscribe or Unsubscribe may change the map while
    // the mutex is free.
    const auto missing = std::ranges::find_if(
        listeners, [&](const auto& listener) { return !next->subscriptions.contains(listener.first); });
    if (missing == listeners.end()) break;
    // Copies, as the entry may be gone once the mutex is released.
    const auto [subject, group] = std::pair(missing->first, missing->second.group);
    lock.unlock();
    TRY(Listen(*next, subject, group));
    lock.lock();
  }
  // Still under the lock that found nothing missing. A Subscribe before it has its listener in the
  // map, and one after it sees this link, so none falls between.
  link = next;
  lost = Time();
  changed.notify_all();
  return {};
}

Result<std::unique_ptr<Nats>> Nats::Connect(Login login) {
  if (login.url.empty()) return Error("nats: no URL");
  const auto state = std::make_shared<State>(std::move(login));
  state->place = State::PlaceOf(state);
  // A first connection that fails is the caller's error; only later ones are tried again.
  TRY(state->Open());
  return std::unique_ptr<Nats>(new Nats(state));
}

Nats::Nats(std::shared_ptr<State> state) : state_(std::move(state)) {
  tasks_.Go("nats", [this](const Context& ctx) { Watch(ctx); });
}

Nats::~Nats() {
  // The task ends first, or Reconnect could set a new link after the last one was taken.
  tasks_.End({});
  tasks_.Join();
  std::unique_lock lock(state_->mutex);
  const std::shared_ptr<Link> last = std::exchange(state_->link, nullptr);
  lock.unlock();
  // Lets what was sent before reach the server, for a second at most, before the connection is
  // closed.
  if (last != nullptr) last->Answers(kPatience);
  log::Info("nats connection closed");
}

Result<Message> Nats::Request(const Context& ctx, Message message) {
  return std::move(RequestAll(ctx, {std::move(message)}).front());
}

// The outcomes stand in the order of the messages, one for each. A connection that breaks
// meanwhile does not end the wait; the context does. As the inbox stays the same, an answer may
// still come over the next connection.
std::vector<Result<Message>> Nats::RequestAll(const Context& ctx, std::vector<Message> messages) {
  const Result<std::shared_ptr<Link>> link = state_->Reach(ctx);
  if (!link) return std::vector<Result<Message>>(messages.size(), link.error());
  std::vector<Queue<Result<Message>>> answers;
  std::unique_lock lock(state_->mutex);
  for (Message& message : messages) {
    const Queue<Result<Message>>& answer = answers.emplace_back(1);
    // Entered before anything is sent, because an answer can arrive before Send returns. A reply
    // subject given by the caller is replaced.
    message.reply = state_->inbox + std::to_string(++state_->asked);
    state_->questions.emplace(message.reply, State::Question{message.subject, answer});
  }
  const bool is_deaf = (*link)->is_deaf;
  lock.unlock();

  for (size_t place = 0; place < messages.size(); ++place) {
    const Result<> sent = is_deaf ? state_->Deaf() : Send(**link, messages[place]);
    // A failed send goes into the same queue as an answer, so the loop below needs no case for it.
    if (!sent) answers[place].TryPush(sent.error());
  }
  std::vector<Result<Message>> outcomes;
  for (Queue<Result<Message>>& answer : answers) {
    // The outer result fails when the context ends, the inner one holds the answer or its error.
    // All share one context, so the waits do not add up.
    Result<Result<Message>> said = answer.Pop(ctx);
    outcomes.push_back(said ? *std::move(said) : std::move(said).error());
  }
  lock.lock();
  for (const Message& message : messages) state_->questions.erase(message.reply);
  return outcomes;
}

Result<> Nats::Publish(const Context& ctx, const Message& message) {
  // Finds a dead connection before the message is handed to it.
  const std::shared_ptr<Link> link = TRY(state_->Reach(ctx));
  TRY(Send(*link, message));
  TRY(state_->Reach(ctx));
  return {};
}

Result<Queue<Message>> Nats::Subscribe(const std::string& subject, const std::string& group) {
  std::unique_lock lock(state_->mutex);
  // The listener comes first, so that the first message finds it. A second call for a subject gets
  // the queue that is already there, with its first group.
  Queue<Message> queue = state_->listeners.emplace(subject, State::Listener{group}).first->second.queue;
  const std::shared_ptr<Link> link = state_->link;
  lock.unlock();
  if (link == nullptr) return queue;  // the next connection brings it
  TRY(state_->Listen(*link, subject, group));
  if (!link->Answers(kFirstPatience)) return Error("nats: the server does not answer", NotConnected());
  // The server handles what it gets in order, so a refusal of the subscription has come before the
  // answer to the round trip. The error may also be an older one about something else, hence the
  // look for the quoted subject.
  const std::string error = LastError(link->connection);
  if (error.contains("\"" + subject + "\"")) return Error("nats: " + error, Refused());
  return queue;
}

void Nats::Unsubscribe(const std::vector<std::string>& subjects) {
  std::unique_lock lock(state_->mutex);
  const std::shared_ptr<Link> link = state_->link;
  std::vector<Subscription> ending;
  for (const std::string& subject : subjects) {
    // Without a connection there is nothing to drain, but the listeners still go below, so the
    // next one does not bring them back.
    if (link == nullptr) break;
    const auto subscription = link->subscriptions.find(subject);
    if (subscription != link->subscriptions.end()) ending.push_back(std::move(subscription->second));
  }
  lock.unlock();
  const Monotonic::time_point until = Monotonic::now() + kPatience;  // with all of them together
  // All are started before the first wait, so they drain side by side.
  for (const Subscription& subscription : ending) natsSubscription_Drain(subscription.get());
  for (const Subscription& subscription : ending) {
    // What is left of the common second, and 1 ms once it is used up.
    const auto left = std::chrono::ceil<milliseconds>(until - Monotonic::now()).count();
    natsSubscription_WaitForDrainCompletion(subscription.get(), std::max<int64_t>(left, 1));
  }
  lock.lock();
  // Last, as messages that arrive during the draining still need their queues.
  for (const std::string& subject : subjects) state_->listeners.erase(subject);
}

Result<> Nats::Connected(const Context& ctx) const {
  std::unique_lock lock(state_->mutex);
  // Does not ask the server: one that hangs counts as connected until the library closes the
  // connection. Reach is what asks.
  return Wait(ctx, lock, state_->changed, [this] { return state_->link != nullptr; });
}

json::Object Nats::Health() const {
  const State& state = *state_;
  std::unique_lock lock(state.mutex);
  const std::shared_ptr<Link> link = state.link;
  json::Object health = {{"ok", link != nullptr},
                         {"status", link != nullptr ? "connected" : "reconnecting"},
                         {"reconnects", state.reconnects},
                         {"inbox_prefix", state.login.inbox_prefix},
                         {"requests_in_flight", state.questions.size()}};
  if (state.lost.IsSet()) health.Set("down_since", Rfc3339(state.lost.In({})));
  if (!state.last_error.empty()) {
    health.Set("last_error", state.last_error);
    health.Set("last_error_at", Rfc3339(state.last_error_at.In({})));
  }
  // The library is asked without the mutex. The copy of the link keeps the connection valid even
  // if Reconnect drops it now.
  lock.unlock();
  if (link == nullptr) return health;
  health.Set("server", link->Server());
  health.Set("max_payload", natsConnection_GetMaxPayload(link->connection));
  return health;
}

void Nats::Watch(const Context& ctx) {
  State& state = *state_;
  for (;;) {
    std::unique_lock lock(state.mutex);
    if (!Wait(ctx, lock, state.changed, [&] { return !state.troubles.empty(); })) return;
    // Takes the whole list at once; what the callbacks add from now on waits for the next round.
    const std::vector<State::Trouble> troubles = std::exchange(state.troubles, {});
    for (const State::Trouble& trouble : troubles) {
      if (trouble.text.empty()) continue;
      state.Note(trouble.text);
      state.Refuse(trouble.text);
    }
    const std::shared_ptr<Link> link = state.link;
    lock.unlock();

    for (const State::Trouble& trouble : troubles) {
      if (!trouble.text.empty()) log::Warn("nats error", {{"subject", trouble.subject}, {"err", trouble.text}});
    }
    // Looks at the current link whatever the trouble was about, so a late OnClosed of an old
    // connection finds the new one open and does nothing.
    if (link != nullptr && natsConnection_IsClosed(link->connection)) Reconnect(ctx);
  }
}

void Nats::Reconnect(const Context& ctx) {
  State& state = *state_;
  const Monotonic::time_point start = Monotonic::now();
  std::unique_lock lock(state.mutex);
  // From now on requests fail at once and Subscribe leaves its work to Open. The link is not null
  // here, since Watch has checked it and only this task and the destructor take it away.
  std::shared_ptr<Link> old = std::exchange(state.link, nullptr);
  std::string error = LastError(old->connection);
  state.Note(error);
  state.lost = SystemNow();
  lock.unlock();
  // Outside the mutex, which the callbacks take. The connection itself goes once the last request
  // that still holds it is done.
  old.reset();
  log::Warn("nats disconnected", {{"err", error}});

  for (;;) {
    // The first attempt comes without a pause. The context does not cut an attempt short, so
    // ending waits for it.
    const Result<> made = state.Open();
    if (made) break;
    // Said only when the error changes; otherwise a long outage would fill the log with one line
    // for each attempt.
    if (made.error().text() != error) log::Warn("nats still disconnected", {{"err", made.error()}});
    error = made.error().text();
    lock.lock();
    state.Note(error);
    lock.unlock();
    if (!Sleep(ctx, PauseOf(state.login))) return;
  }
  lock.lock();
  ++state.reconnects;
  const std::shared_ptr<Link> link = state.link;
  lock.unlock();
  const Duration down = std::chrono::round<milliseconds>(Monotonic::now() - start);
  log::Info("nats reconnected", {{"server", link->Server()}, {"down", down}});
}

}  // namespace kesp::bus

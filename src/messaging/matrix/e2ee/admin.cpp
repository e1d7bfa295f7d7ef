/*
 * Carries out orders on the encryption devices of accounts: status, verification and reset.
 * Administer does the work and reports to a Caller. Across a connection this happens in two
 * halves: AskServer writes the order as a line of JSON, and Serve runs Administer with a Remote,
 * which writes what a Caller is told as Reply lines. AskServer turns those back into calls of its
 * own Caller. An answer goes the other way for "sas" alone, and a line "status", "done" or "error"
 * ends the exchange.
 */
#include "messaging/matrix/e2ee/admin.h"

#include <array>
#include <chrono>
#include <cstdint>
#include <optional>
#include <stop_token>
#include <utility>

#include "base/file.h"
#include "base/json_fields.h"
#include "base/queue.h"
#include "base/tasks.h"
#include "base/text.h"
#include "capability/target.h"
#include "messaging/matrix/e2ee/store_lock.h"

namespace kesp::messaging::matrix::e2ee {
namespace {

constexpr Duration kOpening = std::chrono::minutes(1);  // which a device may take
// For the verification itself, in which people compare emojis; the opening of the device counts
// apart.
constexpr Duration kVerifying = std::chrono::minutes(10);
// For one line, so that a peer that does not read cannot hold up the writer for good.
constexpr Duration kWriting = std::chrono::seconds(10);
constexpr size_t kLongestLine = 64 << 10;

// What goes to the server: an order, then an answer for each "sas".
struct Request {
  std::string command;
  std::string account;
  bool request = false;
  // None sets an order apart from an answer, for false is an answer too: the emojis do not match.
  std::optional<bool> confirm;
};
JSON_FIELDS(Request,
            Field("cmd", &Request::command),
            Field("account", &Request::account, kOmitEmpty),
            Field("request", &Request::request, kOmitEmpty),
            Field("confirm", &Request::confirm, kOmitEmpty))

struct Reply {
  std::string event;  // the last one is "status", "done" or "error"
  std::vector<Status> status;
  std::string device_id;
  std::string fingerprint;
  std::string from;
  std::string emojis;  // a character each
  std::vector<std::string> names;
  std::vector<int64_t> decimals;
  std::string error;
};
JSON_FIELDS(Reply,
            Field("event", &Reply::event),
            Field("status", &Reply::status, kOmitEmpty),
            Field("device_id", &Reply::device_id, kOmitEmpty),
            Field("fingerprint", &Reply::fingerprint, kOmitEmpty),
            Field("from", &Reply::from, kOmitEmpty),
            Field("emojis", &Reply::emojis, kOmitEmpty),
            Field("names", &Reply::names, kOmitEmpty),
            Field("decimals", &Reply::decimals, kOmitEmpty),
            Field("error", &Reply::error, kOmitEmpty))

template <class Record>
Result<> WriteLine(http::Stream& stream, const Record& record) {
  // JSON escapes line breaks within texts, so the one added here marks the end of the record.
  return stream.Write(json::Write(record) + "\n", Monotonic::now() + kWriting);
}

// Splits a stream into lines. What was read past the end of a line stays in buffer_ for the next
// call, so several lines may come in one piece. There is no lock: one thread at a time may read.
class Lines final {
 public:
  explicit Lines(http::Stream& stream) : stream_(stream) {}

  // None at the end of the stream, and for one that is too long.
  std::optional<std::string> Next() {
    while (!buffer_.contains('\n')) {
      std::array<char, 4096> piece;
      // Waits without a time limit, until something comes or the stream ends or is cut. An
      // unfinished last line is dropped.
      const Result<size_t> length = stream_.Read(piece, Monotonic::time_point::max());
      if (!length || *length == 0 || buffer_.size() + *length > kLongestLine) return std::nullopt;
      buffer_.append(piece.data(), *length);
    }
    const size_t end = buffer_.find('\n');
    std::string line = buffer_.substr(0, end);
    buffer_.erase(0, end + 1);
    return line;
  }

 private:
  http::Stream& stream_;
  std::string buffer_;
};

// The accounts that have a device or shall have one; only that of this name where one is given.
Result<std::vector<const Follower*>> Chosen(const Accounts& accounts, const std::string& name) {
  std::vector<const Follower*> chosen;
  for (const std::unique_ptr<Follower>& account : accounts) {
    const bool is_it = name.empty() || account->account().name == name;
    if (account->account().e2ee && is_it) chosen.push_back(account.get());
  }
  // Success means at least one account, which is why Administer may take front(). The pointers are
  // good as long as the accounts are.
  if (!chosen.empty()) return chosen;
  if (name.empty()) return Error("no account has e2ee configured");
  return Error(Format("account {} has no e2ee configured", text::Quote(name)));
}

// The device of an account once that is followed, or as soon as it cannot be.
Result<std::shared_ptr<Device>> DeviceOf(const Context& ctx, const Follower& account) {
  (void)account.Ready(ctx.Within(kOpening));
  // The device counts and not what Ready returns. Cancellation is checked next, so that it is not
  // reported as trouble of the account.
  if (std::shared_ptr<Device> device = account.GetDevice()) return device;
  TRY(ctx.Alive());
  if (std::optional<Error> trouble = account.Trouble()) return *std::move(trouble);
  return Error(Format("the encryption of {} did not start", text::Quote(account.account().name)));
}

// Has no way to fail: an account without a device gets a state that tells the reason, so that one
// broken account does not hide the others from the list.
Status StatusOf(const Context& ctx, const Follower& account) {
  const Result<std::shared_ptr<Device>> device = DeviceOf(ctx, account);
  if (device) return (*device)->GetStatus(ctx);
  const bool is_lost = capability::FailureKind(device.error()) == "relogin";
  return {.account = account.account().name,
          .user_id = account.account().user_id,
          .store = account.store(),
          .state = (is_lost ? "relogin: " : "error: ") + device.error().text()};
}

Result<> Verify(const Context& ctx, const Follower& account, bool request, Caller& caller) {
  const std::shared_ptr<Device> device = TRY(DeviceOf(ctx, account));
  // The caller gets the fingerprint before Verify, which may take up to ten minutes.
  caller.Begin(device->device_id(), device->Fingerprint());
  return device->Verify(ctx.Within(kVerifying), caller, request);
}

Result<> Reset(const Context& ctx, const Follower& account) {
  // No TRY here, since a device that cannot start may be reset too.
  const Result<std::shared_ptr<Device>> device = DeviceOf(ctx, account);
  // A cancelled wait gives no device either. Without this check it would pass for a broken one,
  // and the store would be discarded below.
  TRY(ctx.Alive());
  if (device) return (*device)->Reset(ctx);
  // With no device to ask, the store is dealt with directly, under its lock until Discard has
  // returned.
  const StoreLock lock = TRY(StoreLock::Take(account.store()));
  return lock.Discard(ctx, account.client());
}

// One at the other end of a stream.
class Remote final : public Caller {
 public:
  explicit Remote(http::Stream& stream) : stream_(stream) {}

  void Show(const std::vector<Status>& devices) override { Tell({.event = "status", .status = devices}); }
  void Begin(const std::string& device, const std::string& fingerprint) override {
    Tell({.event = "device", .device_id = device, .fingerprint = fingerprint});
    Tell({.event = "waiting"});
  }
  // The other end is told of the request and not asked; it has its say in Matches.
  bool Accept(const std::string& device) override {
    Tell({.event = "request", .from = device});
    return true;
  }
  // Sends the emojis, then waits for the answer that Listen puts into answers_. If none can be
  // had, such as after the other end has gone, that counts as no match.
  bool Matches(const Context& ctx, const Emojis& emojis) override {
    Tell({.event = "sas", .emojis = text::Join(emojis.signs, ""), .names = emojis.names, .decimals = emojis.numbers});
    return answers_.Pop(ctx).value_or(false);
  }

  // Takes the answers, until the caller has gone.
  void Listen(const Context& ctx, Lines& lines) {
    while (const std::optional<std::string> line = lines.Next()) {
      const Result<Request> answer = json::Read<Request>(*line);
      if (answer && answer->confirm && !answers_.Push(ctx, *answer->confirm)) return;
    }
  }

  // Who has gone hears nothing any more.
  void Tell(const Reply& reply) { (void)WriteLine(stream_, reply); }

 private:
  http::Stream& stream_;
  Queue<bool> answers_{1};
};

// Serves one connection. Its first line is the order, read here before the task takes over lines,
// so that two threads do not read at once. The order runs under call, which the task cancels when
// the other end goes away, so that a verification does not go on for nobody. A stop of ctx cuts
// the stream and with that ends a waiting read.
void Serve(const Context& ctx, const Accounts& accounts, http::Stream& stream) {
  const std::stop_callback stop(ctx.token(), [&stream] { stream.Cut(); });
  Lines lines(stream);
  const std::optional<std::string> first = lines.Next();
  if (!first) return;
  Remote caller(stream);
  const Result<Request> order = json::Read<Request>(*first);
  if (!order) return caller.Tell({.event = "error", .error = order.error().text()});

  Cancellation call(ctx);
  // Declared after caller, lines and call, so that it is destroyed before the things that its task
  // uses.
  Tasks tasks(ctx);
  tasks.Go("matrix admin answers", [&](const Context& life) {
    caller.Listen(life, lines);
    call.Cancel();
  });
  const Result<> outcome =
      Administer(call.context(), accounts,
                 {.command = order->command, .account = order->account, .request = order->request}, caller);
  if (!outcome) caller.Tell({.event = "error", .error = outcome.error().text()});
  // For "status" the list itself was the last line.
  if (outcome && order->command != "status") caller.Tell({.event = "done"});
  stream.Cut();  // or the task would wait for more
}

}  // namespace

Result<> Administer(const Context& ctx, const Accounts& accounts, const Order& order, Caller& caller) {
  const std::vector<const Follower*> chosen = TRY(Chosen(accounts, order.account));
  if (order.command == "status") {
    std::vector<Status> devices;
    // One after another: with two accounts whose devices do not open, the list may take two
    // minutes.
    for (const Follower* const account : chosen) devices.push_back(StatusOf(ctx, *account));
    caller.Show(devices);
    return {};
  }
  if (order.command == "verify") {
    // An empty name chooses all accounts with e2ee, but a verification is a dialogue about one
    // device.
    if (chosen.size() > 1) return Error("verify needs -account (several accounts have e2ee)");
    return Verify(ctx, *chosen.front(), order.request, caller);
  }
  if (order.command == "reset") {
    if (chosen.size() > 1) return Error("reset needs -account");
    return Reset(ctx, *chosen.front());
  }
  return Error("unknown command " + text::Quote(order.command));
}

Result<> ServeAdmin(const Context& ctx, const Accounts& accounts, const std::string& path) {
  TRY(file::MakeFolder(file::Parent(path)));
  http::Listener listener = TRY(http::Listener::OpenAt(path));
  http::Event end;
  // Accept waits for a connection or for this event; once it is set, Accept gives none and the
  // loop returns.
  const std::stop_callback stop(ctx.token(), [&end] { end.Set(); });
  Tasks tasks(ctx);
  while (true) {
    std::optional<http::Stream> accepted = TRY(listener.Accept(end));
    if (!accepted) return {};
    // Shared with the task, as the loop goes on to the next connection while this one is served.
    const auto stream = std::make_shared<http::Stream>(*std::move(accepted));
    tasks.Go("matrix admin", [&accounts, stream](const Context& life) { Serve(life, accounts, *stream); });
  }
}

// Plays the replies to caller in the order in which they come, until one ends the exchange. Lines
// with other events, such as "waiting", are passed over.
Result<> AskServer(http::Stream& server, const Order& order, Caller& caller) {
  TRY(WriteLine(server, Request{.command = order.command, .account = order.account, .request = order.request}));
  Lines lines(server);
  while (const std::optional<std::string> line = lines.Next()) {
    const Reply reply = TRY(json::Read<Reply>(*line));
    if (reply.event == "done") return {};
    if (reply.event == "error") return Error(reply.error);
    if (reply.event == "status") {
      caller.Show(reply.status);
      return {};
    }
    if (reply.event == "device") caller.Begin(reply.device_id, reply.fingerprint);
    if (reply.event == "request") caller.Accept(reply.from);
    if (reply.event != "sas") continue;
    Emojis emojis = {.signs = {}, .names = reply.names, .numbers = reply.decimals};
    // Undoes the join in Remote::Matches: each character becomes a sign of its own.
    for (const char32_t sign : text::Characters(reply.emojis)) text::Append(emojis.signs.emplace_back(), sign);
    TRY(WriteLine(server, Request{.confirm = caller.Matches({}, emojis)}));
  }
  // The stream ended before a last line came, which must not pass for success.
  return Error("the connection to kesp ended");
}

}  // namespace kesp::messaging::matrix::e2ee

/*
 * Places calls by having an Asterisk server ring the user's own phone first and then run a place
 * of the dial plan on that channel. Each call has a connection of its own: greeting, login,
 * originate, logoff, in this order and under one deadline. Only the configuration and the secret
 * outlive a call, and MakeManager checks and completes them before a Manager exists. Conversation
 * marks an error with Refused when the server said no or the action was never sent; Originate
 * tells by this mark whether the outcome is certain.
 */
#include "calls/asterisk/manager.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <stop_token>
#include <string_view>
#include <utility>
#include <vector>

#include "base/environment.h"
#include "base/http/client.h"
#include "base/json_fields.h"
#include "base/text.h"

namespace kesp::calls::asterisk {
namespace {

using Fields = std::vector<std::pair<std::string, std::string>>;

// The payload of an error when nothing comes of what was asked for.
struct Refused : Error::Detail {};

// One connection, from the server's greeting on.
class Conversation final {
 public:
  Conversation(const Context& ctx, http::Stream stream)
      : until_(ctx.deadline()), stream_(std::move(stream)), cut_(ctx.token(), Cut{&stream_}) {}

  // A failed read and a foreign greeting end in the same error; either way nothing has been sent
  // yet.
  Result<> Begin() {
    const Result<std::string> greeting = ReadLine();
    if (greeting && greeting->starts_with("Asterisk Call Manager")) return {};
    return Error("no manager banner");
  }

  // Asks for one thing, and waits until it is done or refused. Events may come in between.
  Result<> Do(const Fields& action) {
    // The whole action is put together before a byte goes out, so a bad value leaves the
    // connection as it was.
    std::string lines;
    for (const auto& [name, value] : action) {
      // A line break would end this header and begin another: "1\r\nAction: X" would arrive as two
      // lines.
      if (value.find_first_of("\r\n") != value.npos) return Error("invalid value", Refused());
      lines += Format("{}: {}\r\n", name, value);
    }
    // The empty line ends the action; without it the server would wait for more headers.
    TRY(stream_.Write(lines + "\r\n", until_));
    for (;;) {
      const std::map<std::string, std::string> answer = TRY(ReadBlock());
      const auto response = answer.find("Response");
      // Answers carry a Response and events do not. The first Success or Error counts, whatever
      // its ActionID, so one action must be answered before the next is sent.
      if (response == answer.end()) continue;
      if (response->second == "Success" || response->second == "Goodbye") return {};
      if (response->second != "Error") continue;
      const auto message = answer.find("Message");
      return Error(message != answer.end() ? message->second : "refused", Refused());
    }
  }

 private:
  struct Cut {
    http::Stream* stream;
    void operator()() const { stream->Cut(); }
  };

  // Without its end.
  Result<std::string> ReadLine() {
    // Tested before each read, so unread_ can pass it by one piece at most: with 65536 bytes and
    // no line end, up to 4096 more are still read.
    constexpr size_t kLongest = 64 << 10;
    size_t end = 0;
    while ((end = unread_.find('\n')) == unread_.npos) {
      if (unread_.size() > kLongest) return Error("line too long");
      std::array<char, 4096> piece;
      const size_t size = TRY(stream_.Read(piece, until_));
      if (size == 0) return Error("connection closed");
      unread_.append(piece.data(), size);
    }
    // One read may bring several lines; what stands behind this one stays in unread_ for the next
    // call.
    std::string line = unread_.substr(0, end);
    unread_.erase(0, end + 1);
    while (line.ends_with('\r')) line.pop_back();
    return line;
  }

  // What stands up to the next empty line, by name.
  Result<std::map<std::string, std::string>> ReadBlock() {
    std::map<std::string, std::string> block;
    for (;;) {
      const std::string line = TRY(ReadLine());
      // Empty lines ahead of the first header are skipped, so a block that is returned has at
      // least one entry.
      if (line.empty() && !block.empty()) return block;
      const size_t colon = line.find(':');
      if (colon == line.npos) continue;
      // Split at the first colon, so "Message: a: b" gives "a: b". Of a repeated name the last
      // value stays.
      block[std::string(text::Trim(line.substr(0, colon)))] = text::Trim(line.substr(colon + 1));
    }
  }

  // Taken once, so all reads and writes of the conversation share one deadline.
  const Monotonic::time_point until_;
  http::Stream stream_;
  std::string unread_;
  // Must stay the last member. The callback can run as early as its construction, when the token
  // is already stopped, and needs stream_ by then. It is also destroyed first, and waits for a
  // callback that is running in another thread, so the stream outlives it.
  const std::stop_callback<Cut> cut_;
};

class Manager final : public Dialer {
 public:
  Manager(ManagerConfig config, std::string secret) : config_(std::move(config)), secret_(std::move(secret)) {}

  std::string Name() const override { return "asterisk-ami"; }
  bool CanAnnounce() const override { return !config_.announce_context.empty(); }

  Result<std::string> Dial(const Context& ctx, const Call& call) override {
    return Originate(ctx, call.key, config_.context, call.number, {});
  }

  Result<std::string> Announce(const Context& ctx, const Announcement& announcement) override {
    // Without a context for announcements the base class decides what happens.
    if (!CanAnnounce()) return Dialer::Announce(ctx, announcement);
    std::string text = announcement.text;
    std::ranges::replace(text, ',', ' ');  // it would begin another variable
    // The language goes in unchanged; Calls::Announce has cut it down to letters, digits, "-" and
    // "_", so it holds no comma either.
    return Originate(ctx, announcement.key, config_.announce_context, "s",
                     {{"KESP_TEXT", text}, {"KESP_LANG", announcement.language}});
  }

 private:
  // Has the user's phone ring, and connected then with what the dial plan has there.
  Result<std::string> Originate(const Context& ctx, std::string_view key, const std::string& context,
                                const std::string& extension, const Fields& variables) const {
    const Context limited = ctx.Within(Times(std::chrono::milliseconds(1), config_.timeout_ms));
    http::Stream stream = TRY(Wrap(Name(), http::Connect(limited, config_.host, config_.port)));
    Conversation manager(limited, std::move(stream));
    TRY(Wrap(Name(), manager.Begin()));

    std::string id = Format("kesp-{}", key);
    // The key comes from the caller and becomes a header value. All but visible ASCII turns into
    // "-": "r1 0" gives "kesp-r1-0", and a "ü" gives "--", one for each byte.
    std::ranges::replace_if(id, [](char character) { return character <= ' ' || character > '~'; }, '-');
    // Errors up to here go back without Unanswered, as no call has been asked for yet.
    TRY(Wrap(Name() + " login", manager.Do({{"Action", "Login"},
                                            {"ActionID", id + "-login"},
                                            {"Username", config_.user},
                                            {"Secret", secret_},
                                            {"Events", "off"}})));
    // With Async the server answers once the call is queued, so a success does not mean that
    // anybody picked up.
    Fields call = {{"Action", "Originate"},
                   {"ActionID", id},
                   {"Channel", config_.own_channel},
                   {"Context", context},
                   {"Exten", extension},
                   {"Priority", "1"},
                   {"Async", "true"},
                   {"Timeout", std::to_string(config_.ring_ms)}};
    if (!config_.caller_id.empty()) call.emplace_back("CallerID", config_.caller_id);
    // Each variable has a header of its own, all with the same name, which is why Fields is a list
    // and not a map.
    for (const auto& [name, value] : config_.variables) call.emplace_back("Variable", Format("{}={}", name, value));
    for (const auto& [name, value] : variables) call.emplace_back("Variable", Format("{}={}", name, value));
    // Kept while logging off, so that a failed logoff cannot turn a placed call into an error.
    const Result<> called = Wrap(Name() + " originate", manager.Do(call));
    (void)manager.Do({{"Action", "Logoff"}});
    if (called) return id;
    // After a refusal it is certain that no call was placed. Any other error, such as a lost
    // connection, may have come after the request went out, so the phone may ring all the same.
    return called.error().Is<Refused>() ? called.error() : Error(called.error().text(), Unanswered());
  }

  const ManagerConfig config_;
  const std::string secret_;
};

}  // namespace

JSON_FIELDS(ManagerConfig, Field("host", &ManagerConfig::host), Field("port", &ManagerConfig::port),
            Field("user", &ManagerConfig::user), Field("secret_file", &ManagerConfig::secret_file),
            Field("own_channel", &ManagerConfig::own_channel), Field("context", &ManagerConfig::context),
            Field("caller_id", &ManagerConfig::caller_id), Field("variables", &ManagerConfig::variables),
            Field("announce_context", &ManagerConfig::announce_context),
            Field("timeout_ms", &ManagerConfig::timeout_ms), Field("ring_ms", &ManagerConfig::ring_ms))

Result<std::shared_ptr<Dialer>> MakeManager(ManagerConfig config) {
  if (config.host.empty() || config.user.empty() || config.own_channel.empty() || config.context.empty()) {
    return Error("asterisk-ami: host, user, own_channel and context are required");
  }
  // Defaults are filled in here, negative times included, so Manager can use the values as they
  // are.
  if (config.port == 0) config.port = 5038;
  if (config.timeout_ms <= 0) config.timeout_ms = 5'000;
  if (config.ring_ms <= 0) config.ring_ms = 30'000;
  if (config.secret_file.empty()) return Error("asterisk-ami: secret_file is required");
  // Read once; a secret that changes later needs a new Manager.
  std::string secret = TRY(Wrap("asterisk-ami secret", Secret(config.secret_file, "")));
  return std::make_shared<Manager>(std::move(config), std::move(secret));
}

}  // namespace kesp::calls::asterisk

/*
 * Shows, verifies and resets the devices that kesp uses for encrypted Matrix chats. MatrixDevices
 * turns the flags into an Order and tries the admin socket of a running kesp; if it cannot
 * connect, Alone opens the accounts in this process. Both ways report to the same Terminal, which
 * prints what happens and decides whether the emoji match. Success is announced only after the
 * order has gone through without an error.
 */
#include "app/matrix_devices.h"

#include <poll.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <iterator>
#include <optional>
#include <stop_token>
#include <utility>
#include <vector>

#include "app/interrupt.h"
#include "app/print.h"
#include "base/contains.h"
#include "base/environment.h"
#include "base/file.h"
#include "base/http/stream.h"
#include "base/tasks.h"
#include "base/text.h"
#include "messaging/config.h"
#include "messaging/matrix/e2ee/admin.h"
#include "messaging/matrix/networks.h"

namespace kesp::app {
namespace {

namespace e2ee = messaging::matrix::e2ee;

// A homeserver chooses the ids of devices. What could steer the terminal stands there as "\x1b", or it could show other
// emoji than those that are to be compared.
std::string Shown(std::string_view id) {
  // Quote does the escaping; the first and last characters, its quotation marks, are cut off
  // again.
  const std::string quoted = text::Quote(id);
  return quoted.substr(1, quoted.size() - 2);
}

std::string_view YesOrNo(bool yes) { return yes ? "yes" : "no"; }

void PrintStatus(const e2ee::Status& device) {
  Print("account          {} ({})", device.account, device.user_id);
  Print("state            {}", device.state);
  // An account that has no device id, for example because it failed to start, gets just its
  // account, state, undecryptable and store lines.
  if (!device.device_id.empty()) {
    Print("device           {}\nsession key      {}", Shown(device.device_id), device.fingerprint);
    Print("verified by you  {}", YesOrNo(device.verified_by_owner));
    Print("trusts account   {} (cross-signing on the account: {})", YesOrNo(device.trusts_account),
          YesOrNo(device.cross_signing));
    Print("encrypted rooms  {} in scope", device.encrypted_rooms);
    Print("send keys to     {}", device.send_trust);
  }
  std::vector<std::string> reasons;
  for (const auto& [reason, count] : device.undecryptable) reasons.push_back(Format("{} {}", reason, count));
  Print("undecryptable    {} (since start)", reasons.empty() ? "0" : text::Join(reasons, ", "));
  Print("store            {}", device.store);
}

std::string JoinNumbers(const std::vector<int64_t>& numbers) {
  std::vector<std::string> texts;
  std::ranges::transform(numbers, std::back_inserter(texts), [](int64_t number) { return std::to_string(number); });
  return text::Join(texts, " ");
}

// As people write a list of names or numbers, whatever stands between them.
std::string Plain(std::string_view list) {
  // Drops separators and case, so that "Dog, Light Bulb" and "dog·LIGHTBULB" both become
  // "doglightbulb", and "1000-2345" becomes "10002345". Order still counts.
  std::string plain;
  for (const char32_t character : text::Characters(list)) {
    if (!std::u32string_view(U"\t ,-;·").contains(character)) text::Append(plain, text::Lower(character));
  }
  return plain;
}

// Whether the text names these emoji, or their numbers.
bool Names(std::string_view text, const e2ee::Emojis& emojis) {
  // Text made of separators alone, such as " - ", leaves nothing and must not pass as a match.
  const std::string plain = Plain(text);
  return !plain.empty() &&
         (plain == Plain(JoinNumbers(emojis.numbers)) || plain == Plain(text::Join(emojis.names, "")));
}

// A line of standard input; what there is of it when the input or the context ends.
std::string ReadLine(const Context& ctx) {
  // Waits on two descriptors at once, standard input and an event that the context sets when it
  // ends; a plain read would not notice a cancelled context.
  http::Event end;
  // Declared after `end` and so destroyed before it, which keeps the callback from setting an
  // event that is gone. If the context has already ended, the callback runs right here.
  const std::stop_callback stop(ctx.token(), [&end] { end.Set(); });
  std::string line;
  char character = 0;
  while (true) {
    pollfd waits[] = {{STDIN_FILENO, POLLIN, 0}, {end.descriptor(), POLLIN, 0}};
    ::poll(waits, std::size(waits), -1);
    // The event is checked first, so a context that has ended wins over waiting input. Reading
    // single bytes leaves whatever follows the line break for the next reader.
    if (end.is_set() || ::read(STDIN_FILENO, &character, 1) <= 0 || character == '\n') return line;
    line += character;
  }
}

// The user's side of an order, called back while it is carried out. With an empty `expected` a
// person at the terminal is asked; otherwise the emoji are compared with it and standard input is
// left alone.
class Terminal final : public e2ee::Caller {
 public:
  Terminal(bool request, std::string expected) : request_(request), expected_(std::move(expected)) {}

  void Show(const std::vector<e2ee::Status>& devices) override {
    for (const e2ee::Status& device : devices) {
      // Comparing addresses finds the first entry, so blank lines stand only between devices.
      if (&device != &devices.front()) Print("");
      PrintStatus(device);
    }
  }

  void Begin(const std::string& device, const std::string& fingerprint) override {
    Print("device {}\nsession key {}", Shown(device), fingerprint);
    if (request_) {
      Print("Request sent: accept it in Element (\"verify this session\") and choose emoji.");
    } else {
      Print("Waiting: in Element open Settings → Sessions → this session → Verify session, then choose emoji.");
    }
  }

  // Takes a request from whichever session sends it; the decision that counts falls in Matches,
  // once the emoji are known.
  bool Accept(const std::string& device) override {
    Print("Request from your session {} accepted.", Shown(device));
    return true;
  }

  bool Matches(const Context& ctx, const e2ee::Emojis& emojis) override {
    Print("\n  {}\n  {}\n  ({})\n", text::Join(emojis.signs, "  "), text::Join(emojis.names, " · "),
          JoinNumbers(emojis.numbers));
    const bool same = expected_.empty() ? Ask(ctx) : Names(expected_, emojis);
    if (!expected_.empty()) Print("Expected {}: {}", text::Quote(expected_), same);
    if (!same) Print("Not confirmed: the verification is cancelled.");
    return same;
  }

 private:
  static bool Ask(const Context& ctx) {
    std::fputs("Does Element show the same emoji in the same order? [y/N] ", stdout);
    std::fflush(stdout);
    constexpr std::string_view kYes[] = {"y", "yes", "j", "ja"};
    // No is the default: an empty line, or input that ends before anything was typed, does not
    // confirm. Case and surrounding blanks do not matter, so " Ja" is a yes.
    return Contains(kYes, text::Lower(text::Trim(ReadLine(ctx))));
  }

  const bool request_;
  const std::string expected_;
};

// Without a kesp that runs, the accounts are followed for as long as it takes.
Result<> Alone(const e2ee::Order& order, const std::string& config_path, const std::string& folder,
               e2ee::Caller& caller) {
  if (config_path.empty()) {
    return Error(
        "kesp is not running here (no admin socket) and no messaging.json is given (-config or KESP_MESSAGING)");
  }
  const messaging::Config config = TRY(Wrap("messaging " + config_path, messaging::Config::Load(config_path)));
  // Optional because without a data folder there is nothing to lock. Declared before the networks
  // and tasks, it is let go only after both are destroyed.
  std::optional<file::FolderLock> lock;
  if (!folder.empty()) {
    file::FolderLock taken = TRY(file::FolderLock::Take(folder));
    lock = std::move(taken);
  }
  // Must precede the tasks, whose threads take over the blocked signals from this one.
  const Interrupt interrupt;
  const std::string stores = folder.empty() ? "" : folder + "/e2ee";
  const std::shared_ptr<messaging::matrix::Networks> networks =
      TRY(messaging::matrix::Networks::Open(config, {.folder = stores}));
  // Declared last and so destroyed first, while the networks and the interrupt's context that the
  // tasks were given still exist.
  Tasks tasks(interrupt.context());
  networks->Start(tasks);
  return e2ee::Administer(interrupt.context(), networks->followers(), order, caller);
}

}  // namespace

Result<> MatrixDevices(const std::string& command, Arguments arguments) {
  e2ee::Order order = {.command = command};
  std::string socket;
  std::string config = file::ExpandHome(Variable("KESP_MESSAGING"));
  std::string folder = file::ExpandHome(Variable("KESP_DATA_DIR"));
  std::string expected;
  bool sure = false;
  const std::vector<Flag> flags = {
      {"account", &order.account,
       "the messaging account (default: all with e2ee; verify and reset need one when there are several)"},
      {"socket", &socket, "the running kesp's admin socket (default $KESP_DATA_DIR/e2ee/admin.sock)"},
      {"config", &config, "messaging.json (when kesp is not running)"},
      {"data-dir", &folder, "kesp's data directory"},
      {"request", &order.request,
       "verify: kesp sends the request (Element shows \"verify this session\"); default: wait for Element"},
      {"expect", &expected,
       "verify: the emoji names (or the numbers) Element shows; confirm without asking when they match"},
      {"yes", &sure, "reset: really sign the device out and delete its store"},
  };
  TRY(ReadFlags("matrix " + command, flags, arguments));
  // Checked before anything is contacted, so a reset without -yes touches neither the running kesp
  // nor the stores.
  if (command == "reset" && !sure) {
    return Error(
        "reset signs kesp's device out and deletes its keys: add -yes (afterwards log in again and verify again)");
  }
  // Worked out after the flags, so -data-dir moves the socket along: /d gives /d/e2ee/admin.sock.
  // A -socket that was given stays as it is.
  if (socket.empty() && !folder.empty()) socket = folder + "/e2ee/admin.sock";

  Terminal terminal(order.request, expected);
  Result<http::Stream> server = http::ConnectTo(socket);
  // Any failure to connect leads to Alone, and the reason for it is not shown. Once connected, an
  // error of the running kesp is final; there is no second try in this process.
  TRY(server ? e2ee::AskServer(*server, order, terminal) : Alone(order, config, folder, terminal));
  if (command == "verify") Print("Verified. Element now shows kesp's session as verified.");
  if (command == "reset") {
    Print(
        "Device signed out and store deleted. Remove the old token file, run `kesp matrix login` again, restart kesp "
        "and verify again.");
  }
  return {};
}

}  // namespace kesp::app

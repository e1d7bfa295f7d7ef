// Accounts of a Matrix homeserver: logging in and out.
#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <chrono>
#include <cstdio>
#include <string>
#include <utility>

#include "app/commands.h"
#include "app/interrupt.h"
#include "app/matrix_devices.h"
#include "base/environment.h"
#include "base/file.h"
#include "base/http/client.h"
#include "base/text.h"
#include "messaging/matrix/client.h"

namespace kesp::app {
namespace {

using messaging::matrix::Client;

// Counted anew for each call to the homeserver, so the logout after a failed write gets its own 30
// seconds.
constexpr std::chrono::seconds kLimit(30);

// Shared by login, whoami and logout, each of which checks for the fields it needs. Initial values
// serve as the defaults of the flags.
struct Settings {
  std::string homeserver;
  std::string user;
  std::string password_file;
  std::string device_name = "kesp";
  std::string out;
  std::string token_file;
};

// A file for a secret. It is there before the secret, so that nothing can keep that from being written later, and goes
// again unless it got one.
class SecretFile final {
 public:
  static Result<SecretFile> Create(std::string path, std::string_view advice) {
    // O_EXCL lets the file system decide in one step whether the name is free, so an existing file
    // is neither opened nor emptied. Only EEXIST gets the advice; other failures are passed on as
    // they are.
    const Result<file::Handle> created = file::Open(path, O_WRONLY | O_CREAT | O_EXCL);
    if (created) return SecretFile(std::move(path));
    const auto* const failure = created.error().As<file::Failure>();
    if (failure == nullptr || failure->code != EEXIST) return created.error();
    return Error(Format("{} exists: {}", path, advice));
  }
  ~SecretFile() {
    if (!path_.empty()) ::unlink(path_.c_str());
  }
  // The source must end up with an empty path. A plain move need not clear a string, and the
  // destructor of the moved-from object would then delete the file that the new owner counts on.
  SecretFile(SecretFile&& other) noexcept : path_(std::exchange(other.path_, "")) {}

  Result<> Write(const std::string& secret) const { return file::Replace(path_, secret + "\n"); }
  // Comes last: without its path the object no longer deletes the file, but cannot write to it
  // either.
  void Keep() { path_.clear(); }

 private:
  explicit SecretFile(std::string path) : path_(std::move(path)) {}

  std::string path_;
};

void Show(const Client::Login& login) {
  std::printf("user_id %s\ndevice_id %s\n", login.user_id.c_str(), login.device_id.c_str());
}

// What can go wrong locally is tried before the homeserver is asked: reading the password, then
// creating both files. A session is thus opened only when there is a place to put its token.
Result<> LogIn(const Settings& settings) {
  if (settings.user.empty() || settings.password_file.empty() || settings.out.empty()) {
    return Error("login needs -user, -password-file and -out");
  }
  std::string password = TRY(Wrap("password file", file::Read(file::ExpandHome(settings.password_file))));
  // Drops the line end that editors add: "hush\r\n" has its last other character at 3, so erasing
  // starts at 4. If there are nothing but line ends, npos + 1 wraps to 0 and the password becomes
  // empty.
  password.erase(password.find_last_not_of("\r\n") + 1);
  // Has to come before the files exist. Ctrl-C then cancels the request instead of ending the
  // process, and the function returns through the destructors that delete them.
  const Interrupt interrupt;
  const std::string out = file::ExpandHome(settings.out);
  SecretFile token =
      TRY(SecretFile::Create(out, "log out first or choose another -out (kesp never overwrites a token)"));
  // If this one fails, the destructor of `token` takes the first file away again.
  SecretFile device = TRY(SecretFile::Create(out + ".device", "it is left over from an earlier login; remove it"));

  const Client::Login login =
      TRY(Wrap("login", Client(settings.homeserver)
                            .LogIn(interrupt.context().Within(kLimit), settings.user, password, settings.device_name)));
  Result<> written = token.Write(login.token);
  if (written) written = device.Write(login.device_id);
  // The logout runs on a fresh Context, so a Ctrl-C that has already cancelled the interrupt's
  // does not stop it. Its own result is dropped in favour of the write error, and both files go,
  // as neither was kept.
  if (!written) {  // nobody could use that session, or end it
    (void)Client(settings.homeserver, login.token).LogOut(Context().Within(kLimit));
    return written;
  }
  token.Keep();
  device.Keep();
  Show(login);
  return {};
}

Result<Client> ClientOf(const std::string& command, const Settings& settings) {
  if (settings.token_file.empty()) return Error(command + " needs -token-file");
  std::string token = TRY(Wrap("token file", Secret(settings.token_file, "")));
  return Client(settings.homeserver, std::move(token));
}

Result<> WhoAmI(const Settings& settings) {
  const Client client = TRY(ClientOf("whoami", settings));
  const Client::Login login = TRY(Wrap("whoami", client.WhoAmI(Context().Within(kLimit))));
  Show(login);
  return {};
}

// Ends the session but leaves the token file in place, which is why the message asks for its
// removal.
Result<> LogOut(const Settings& settings) {
  const Client client = TRY(ClientOf("logout", settings));
  TRY(Wrap("logout", client.LogOut(Context().Within(kLimit))));
  std::printf("logged out (this device only); remove %s\n", settings.token_file.c_str());
  return {};
}

}  // namespace

Result<> Matrix(Arguments arguments) {
  if (arguments.empty()) return Error("usage: kesp matrix login|whoami|logout|status|verify|reset …");
  const std::string command(arguments.front());
  arguments = arguments.subspan(1);
  // Passed on before any flag is read, because these three have a different set of flags and need
  // no -homeserver.
  if (command == "status" || command == "verify" || command == "reset") return MatrixDevices(command, arguments);

  Settings settings;
  const std::vector<Flag> flags = {
      {"homeserver", &settings.homeserver, "the homeserver's base URL, such as https://matrix.example.org"},
      {"user", &settings.user, "login: user name or @user:server"},
      {"password-file", &settings.password_file, "login: a file with the password (read once, never stored)"},
      {"device-name", &settings.device_name, "login: the device name other clients show"},
      {"out", &settings.out, "login: where to write the access token (mode 0600); the device id goes to <out>.device"},
      {"token-file", &settings.token_file, "whoami, logout: the access token file"},
  };
  TRY(ReadFlags("matrix " + command, flags, arguments));
  if (settings.homeserver.empty()) return Error("-homeserver is required");
  // Stands before the commands are told apart, so neither a password nor a token is read for a URL
  // that is refused. A mistyped command is therefore reported only once the homeserver is
  // acceptable.
  if (!http::KeepsSecrets(settings.homeserver)) {
    return Error("-homeserver must be https (plain http only on localhost)");
  }
  if (command == "login") return LogIn(settings);
  if (command == "whoami") return WhoAmI(settings);
  if (command == "logout") return LogOut(settings);
  return Error(
      Format("unknown matrix command {} (login, whoami, logout, status, verify, reset)", text::Quote(command)));
}

}  // namespace kesp::app

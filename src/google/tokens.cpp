/*
 * Hands out bearer tokens, either read from a file at each call or fetched from the login service
 * and kept for a while. TokensOf chooses between the two. With the login service, Get takes its
 * turn, looks for a kept token and otherwise goes through Refresh, Post and Keep, which stores the
 * new one with its end. Refused drops a kept token, so that the next Get fetches another.
 */
#include "google/tokens.h"

#include <mutex>
#include <utility>

#include "base/environment.h"
#include "base/file.h"
#include "base/http/client.h"
#include "base/http/url.h"
#include "base/json.h"
#include "base/keyed_mutex.h"
#include "base/text.h"
#include "capability/target.h"

namespace kesp::google {
namespace {

using namespace std::chrono_literals;

constexpr char kLoginUrl[] = "https://oauth2.googleapis.com/token";
constexpr size_t kLongestReason = 160;

Error Failed(std::string_view kind, std::string text) { return Error(std::move(text), capability::Failure(kind)); }

// What the file holds; nothing when it is blank or cannot be read.
std::string ReadSecret(const std::string& path) { return Secret(path, "").value_or(""); }

// Whether the text can stand in a header: the file may hold anything.
bool IsToken(const std::string& text) { return !text.empty() && http::IsValid({"Authorization", text}); }

// The tokens that somebody else keeps fresh in a file. It is read each time, so the newest one counts.
class FileTokens final : public Tokens {
 public:
  explicit FileTokens(std::string path) : path_(file::ExpandHome(std::move(path))) {}

  Result<std::string> Get(const Context&) override {
    const Result<std::string> content = file::Read(path_);
    if (!content) return Failed("auth", "token file not readable");
    std::string token(text::Trim(*content));
    if (token.empty()) return Failed("auth", "token file is empty");
    // Anything that cannot stand in a header is turned down here, such as a login page of several
    // lines that was saved in place of the token.
    if (!IsToken(token)) return Failed("auth", "token file holds more than a token");
    return token;
  }

  // Nothing is kept that could be forgotten: the next Get reads the file again.
  void Refused(const std::string&) override {}

 private:
  const std::string path_;
};

// Tokens of Google's login service, for the consent that the user once gave. Each serves until a minute before its end.
class LoginTokens final : public Tokens {
 public:
  LoginTokens(Account account, Now now) : account_(std::move(account)), now_(std::move(now)) {}

  Result<std::string> Get(const Context& ctx) override {
    // All callers share one key and so stand in one line, each waiting under its own context. The
    // turn lasts until Get returns, so those behind find the token that the first one fetched and
    // send no request themselves.
    const KeyedMutex::Hold turn = TRY(refreshing_.Lock(ctx, ""));
    if (std::string token = Kept(); !token.empty()) return token;
    return Refresh(ctx);
  }

  void Refused(const std::string& token) override {
    const std::unique_lock lock(mutex_);
    // A slow call may report a token that has been replaced since. Without the comparison it would
    // throw away the new one.
    if (token_ == token) token_.clear();
  }

 private:
  std::string Kept() const {
    const std::unique_lock lock(mutex_);
    // An empty text means that a token must be fetched, be it that none came yet, that the last
    // was refused or that its time is over.
    return now_() < expires_ ? token_ : "";
  }

  Result<std::string> Refresh(const Context& ctx) {
    // The files are read for each refresh, so a secret that was replaced counts from the next one
    // on.
    const std::string id = ReadSecret(account_.client_id_file);
    const std::string secret = ReadSecret(account_.client_secret_file);
    const std::string consent = ReadSecret(account_.refresh_token_file);
    if (id.empty() || secret.empty() || consent.empty()) {
      return Failed("auth", "oauth client or refresh token file not readable");
    }
    const http::Response response = TRY(Post(ctx, http::WriteQuery({{"client_id", id},
                                                                    {"client_secret", secret},
                                                                    {"grant_type", "refresh_token"},
                                                                    {"refresh_token", consent}})));
    // An error page that is no JSON becomes null, which leaves the reason empty but still lets the
    // status be reported.
    const json::Value answer = json::Parse(response.body).value_or(json::Value());
    if (response.status >= 400) {
      const std::string_view reason = text::First(answer["error"].TextOrEmpty(), kLongestReason);
      // The kind decides what Api does next: a GET is tried again after "unavailable", but not
      // after "auth".
      return Failed(response.status < 500 ? "auth" : "unavailable",
                    Format("token refresh refused (HTTP {}): {}", response.status, reason));
    }
    return Keep(answer);
  }

  Result<http::Response> Post(const Context& ctx, std::string form) const {
    Result<http::Response> response =
        http_.Fetch(ctx, {.method = "POST",
                          .url = account_.token_url.empty() ? kLoginUrl : account_.token_url,
                          .headers = {{"Content-Type", "application/x-www-form-urlencoded"}},
                          .body = std::move(form)});
    // Cancelling is passed on unchanged, so that callers can tell it from a failure of the login
    // service.
    if (response || response.error().Is<Cancelled>()) return response;
    if (response.error().Is<DeadlinePassed>()) return Failed("timeout", "token refresh timed out");
    return Failed("unavailable", "token endpoint not reachable: " + response.error().text());
  }

  Result<std::string> Keep(const json::Value& answer) {
    const std::string& token = answer["access_token"].TextOrEmpty();
    // Checked before anything is stored, so a bad reply leaves the kept token and its end as they
    // were.
    if (!IsToken(token)) return Failed("auth", "token refresh: no access token in the reply");
    const int64_t* seconds = answer["expires_in"].Int();
    // A life that is missing, zero, negative or no whole number counts as an hour. With the minute
    // taken off below, 3600 gives 3540 s of use and 61 gives one second. With 30 the end is
    // already past: this caller gets the token, the next one fetches anew.
    const Duration life = Times(1s, seconds != nullptr && *seconds > 0 ? *seconds : 3600);

    const std::unique_lock lock(mutex_);
    token_ = token;
    expires_ = now_() + (life - 1min);
    return token;
  }

  const Account account_;
  const Now now_;
  // This limit is separate from the one that Api sets for its own requests, so an attempt that has
  // to refresh can take longer than that.
  const http::Client http_{{.limit = 10s, .cap = 1 << 20}};

  KeyedMutex refreshing_;     // one at a time; who waits for it keeps their own context
  // Held only for short looks and changes, not during the request, so Refused need not wait for a
  // refresh. Get takes it after `refreshing_`.
  mutable std::mutex mutex_;  // guards what stands below
  std::string token_;
  Time expires_;
};

}  // namespace

// A token file wins if both ways are filled in; Check is what turns such an account down. The
// clock matters only for the login service.
std::unique_ptr<Tokens> TokensOf(const Account& account, Now now) {
  if (!account.token_file.empty()) return std::make_unique<FileTokens>(account.token_file);
  return std::make_unique<LoginTokens>(account, std::move(now));
}

}  // namespace kesp::google

/*
 * Makes the calls to a homeserver and turns what comes back into values or into errors of a few
 * kinds. A public method describes its call as an Exchange; Do sends it with the token and gives
 * the text of a successful answer, and Ask parses that text as JSON. Sync and History take the
 * text itself and hand it to the readers of answer.h. A refusal is worded by RefusalOf, a failed
 * connection by Do.
 */
#include "messaging/matrix/client.h"

#include <algorithm>
#include <chrono>
#include <string_view>

#include "base/http/url.h"
#include "base/text.h"
#include "messaging/provider.h"

namespace kesp::messaging::matrix {
namespace {

using namespace std::chrono_literals;

constexpr Duration kLimit = 60s;  // of a call, beside the time that the homeserver is asked to wait
constexpr Duration kLimitOfAll = 10min;
// 32 MiB for ordinary calls; Sync alone raises the cap to the 256 MiB below.
constexpr size_t kMostOfAnswer = 32 << 20;
constexpr size_t kMostOfAll = 256 << 20;
constexpr size_t kLongestMessage = 160;

constexpr std::string_view kClient = "/_matrix/client/v3/";

// "/_matrix/client/v3/" and these parts.
template <class... Parts>
std::string Path(const Parts&... parts) {
  std::string path(kClient);
  ((path += http::EncodeSegment(parts) + "/"), ...);
  // Each part has brought a slash, so one is left over: "account" and "whoami" give
  // "/_matrix/client/v3/account/whoami".
  path.pop_back();
  return path;
}

// The code is looked at before the status 403, so 403 with M_UNKNOWN_TOKEN is "auth" and not
// "forbidden". What no case names, such as 302 or 500, is "unavailable".
std::string_view KindOf(int status, std::string_view code) {
  if (status == 401 || code == "M_UNKNOWN_TOKEN" || code == "M_MISSING_TOKEN") return "auth";
  if (status == 403) return "forbidden";
  return status == 404 ? "not_found" : "unavailable";
}

Error RefusalOf(const http::Response& response) {
  // A body that is not JSON becomes null and so gives an empty code: the HTML page of some web
  // server then reads as "no homeserver answers there".
  const json::Value body = json::Parse(response.body).value_or(json::Value());
  const std::string& code = body["errcode"].TextOrEmpty();
  const std::string_view message =
      code.empty() ? "no homeserver answers there" : text::First(body["error"].TextOrEmpty(), kLongestMessage);
  const Error failed =
      Failed(KindOf(response.status, code), Format("matrix {} {}: {}", response.status, code, message));
  // One text with two causes: the first holds the kind of failure, the second the status and code.
  return Error::Because(failed.text(), {failed, Error(code, Refused(response.status, code))});
}

// A text that the answer must have.
Result<std::string> TextOf(const json::Value& answer, std::string_view key) {
  const std::string& text = answer[key].TextOrEmpty();
  if (text.empty()) return Failed("unavailable", Format("matrix: no \"{}\" in the answer", key));
  return text;
}

}  // namespace

struct Client::Exchange {
  std::string method = "GET";
  std::string path;
  std::vector<http::Parameter> query = {};
  std::string body = {};  // JSON
  bool once = false;      // must not be sent again by itself
  Duration limit = kLimit;
  size_t cap = kMostOfAnswer;

  // A path given to Call may carry a query of its own, which is cut off so that errors do not show
  // it.
  std::string Name() const { return Format("matrix {} {}", method, path.substr(0, path.find('?'))); }

  // What was read of the answer, or why it could not be.
  template <class T>
  Result<T> Read(Result<T> read) const {
    if (read) return read;
    return Failed("unavailable", Format("{}: {}", Name(), read.error().text()));
  }
};

Client::Client(const std::string& homeserver, std::string token)
    : homeserver_(http::WithoutSlash(homeserver)), token_(std::move(token)) {}

Result<std::string> Client::Do(const Context& ctx, const Exchange& exchange) const {
  http::Request request = {.method = exchange.method, .url = homeserver_ + exchange.path, .once = exchange.once};
  if (!exchange.query.empty()) request.url += "?" + http::WriteQuery(exchange.query);
  if (!exchange.body.empty()) {
    request.headers.push_back({"Content-Type", "application/json"});
    request.body = exchange.body;
  }
  http::Authorize(request, token_);

  const http::Client http({.limit = exchange.limit, .cap = exchange.cap});
  Result<http::Response> response = http.Fetch(ctx, std::move(request));
  if (response) {
    if (response->IsSuccess()) return std::move(response->body);
    return RefusalOf(*response);
  }

  const Error& error = response.error();
  // The error of http may name the address. What stands up to and including this mark is dropped:
  // "… home: timed out" becomes "timed out". Without the mark the text stays whole.
  const std::string server = http::ServerOf(homeserver_) + ": ";  // stands in front of the reason
  const size_t at = error.text().find(server);
  const std::string reason = at == std::string::npos ? error.text() : error.text().substr(at + server.size());
  const std::string text = exchange.Name() + ": " + reason;
  // A cancelled call gets no Failed among its causes, so it has no kind and does not pass for
  // trouble with the homeserver.
  if (error.Is<Cancelled>()) return Error::Because(text, {error});
  const Error failed = Failed("unavailable", text);
  return Error::Because(failed.text(), {failed, error});
}

Result<json::Value> Client::Ask(const Context& ctx, const Exchange& exchange) const {
  const std::string text = TRY(Do(ctx, exchange));
  return exchange.Read(json::Parse(text));
}

Result<Client::Login> Client::LogIn(const Context& ctx, const std::string& user, const std::string& password,
                                    const std::string& device_name) const {
  const json::Object body = {{"type", "m.login.password"},
                             {"identifier", json::Object{{"type", "m.id.user"}, {"user", user}}},
                             {"password", password},
                             {"initial_device_display_name", device_name}};
  // Sent once: a login repeated after a lost answer would leave another device on the account.
  const json::Value answer =
      TRY(Ask(ctx, {.method = "POST", .path = Path("login"), .body = json::Write(body), .once = true}));
  std::string user_id = TRY(TextOf(answer, "user_id"));
  std::string device_id = TRY(TextOf(answer, "device_id"));
  std::string token = TRY(TextOf(answer, "access_token"));
  return Login{std::move(user_id), std::move(device_id), std::move(token)};
}

Result<Client::Login> Client::WhoAmI(const Context& ctx) const {
  const json::Value answer = TRY(Ask(ctx, {.path = Path("account", "whoami")}));
  const std::string user = TRY(TextOf(answer, "user_id"));
  // The user is required, the device is not: it stays empty where the homeserver names none.
  return Login{.user_id = user, .device_id = answer["device_id"].TextOrEmpty()};
}

Result<> Client::LogOut(const Context& ctx) const {
  // Sent once, as the token is void after the first success. The body is "{}" because Do sends
  // nothing for an empty one.
  TRY(Do(ctx, {.method = "POST", .path = Path("logout"), .body = "{}", .once = true}));
  return {};
}

Result<Answer> Client::Sync(const Context& ctx, const Question& question) const {
  Exchange exchange = {.path = Path("sync"),
                       .query = {{"filter", question.filter},
                                 {"timeout", std::to_string(Milliseconds(question.wait))},
                                 {"set_presence", "offline"}}};
  if (!question.since.empty()) exchange.query.push_back({"since", question.since});
  // A first sync gets ten minutes. Later ones get the wait on top of the usual limit, or a quiet
  // homeserver would look like a dead one: a wait of 30 s gives 90 s.
  exchange.limit = question.since.empty() ? kLimitOfAll : question.wait + kLimit;
  exchange.cap = kMostOfAll;
  const std::string text = TRY(Do(ctx, exchange));
  Answer answer = TRY(exchange.Read(Answer::Read(text)));
  // Answer::Read sees the body alone and cannot know what was asked.
  answer.whole = question.since.empty();
  return answer;
}

Result<std::string> Client::UploadFilter(const Context& ctx, const std::string& user, const std::string& filter) const {
  const json::Value answer = TRY(Ask(ctx, {.method = "POST", .path = Path("user", user, "filter"), .body = filter}));
  return TextOf(answer, "filter_id");
}

Result<std::string> Client::Send(const Context& ctx, const std::string& room, const std::string& type,
                                 const std::string& key, const json::Value& content) const {
  // Not marked as once, unlike a login: the key is part of the path, so a repeat does not make a
  // second event.
  const json::Value answer =
      TRY(Ask(ctx, {.method = "PUT", .path = Path("rooms", room, "send", type, key), .body = json::Write(content)}));
  return TextOf(answer, "event_id");
}

Result<std::vector<Event>> Client::History(const Context& ctx, const std::string& room, size_t limit) const {
  // "b" goes backwards, and without a starting position that begins at the newest event.
  const Exchange exchange = {.path = Path("rooms", room, "messages"),
                             .query = {{"dir", "b"}, {"limit", std::to_string(limit)}}};
  const std::string text = TRY(Do(ctx, exchange));
  return exchange.Read(ReadHistory(text));
}

Result<> Client::MarkRead(const Context& ctx, const std::string& room, const std::string& event, bool for_all) const {
  // The others in the room see "m.read" but not "m.read.private"; "m.fully_read" moves in both
  // cases.
  const json::Object body = {{"m.fully_read", event}, {for_all ? "m.read" : "m.read.private", event}};
  TRY(Do(ctx, {.method = "POST", .path = Path("rooms", room, "read_markers"), .body = json::Write(body)}));
  return {};
}

Result<std::string> Client::RoomOf(const Context& ctx, const std::string& alias) const {
  // An alias begins with "#", which would start a fragment if Path did not encode it.
  const json::Value answer = TRY(Ask(ctx, {.path = Path("directory", "room", alias)}));
  return TextOf(answer, "room_id");
}

Result<std::string> Client::Download(const Context& ctx, const std::string& uri) const {
  // As parts of a path, "." and ".." would be steps and not names.
  const auto is_name = [](std::string_view part) { return !part.empty() && part != "." && part != ".."; };
  constexpr std::string_view kScheme = "mxc://";
  const size_t slash = std::min(uri.find('/', kScheme.size()), uri.size());
  const std::string_view server = std::string_view(uri).substr(0, slash).substr(std::min(kScheme.size(), slash));
  const std::string_view id = std::string_view(uri).substr(std::min(slash + 1, uri.size()));
  if (!uri.starts_with(kScheme) || !is_name(server) || !is_name(id)) {
    return Failed("unavailable", "matrix: not a media uri: " + text::Quote(uri));
  }
  return Do(ctx, {.path = Format("/_matrix/client/v1/media/download/{}/{}", http::EncodeSegment(server),
                                 http::EncodeSegment(id))});
}

Result<json::Value> Client::Call(const Context& ctx, const std::string& method, const std::string& path,
                                 const json::Value& body) const {
  return Ask(ctx, {.method = method, .path = path, .body = body.IsNull() ? "" : json::Write(body)});
}

Result<std::string> Client::CallForText(const Context& ctx, const std::string& method, const std::string& path,
                                        const json::Value& body) const {
  // Do and not Ask: the text comes back unparsed, so that one value that json::Parse refuses does
  // not cost the caller the rest.
  return Do(ctx, {.method = method, .path = path, .body = body.IsNull() ? "" : json::Write(body)});
}

}  // namespace kesp::messaging::matrix

// A homeserver's interface for clients.
#pragma once

#include <cstddef>
#include <string>
#include <utility>
#include <vector>

#include "base/context.h"
#include "base/duration.h"
#include "base/http/client.h"
#include "base/json.h"
#include "messaging/matrix/answer.h"

namespace kesp::messaging::matrix {

// The payload of an error when the homeserver has answered and refuses.
struct Refused : Error::Detail {
  Refused(int answered, std::string word) : status(answered), code(std::move(word)) {}

  int status;
  std::string code;  // such as "M_UNKNOWN_TOKEN"; empty when it gives none
};

// All errors but that of a cancelled call are messaging::Failed, of the kind "auth", "forbidden", "not_found" or
// "unavailable". They may tell the path that was asked for, "matrix GET /_matrix/client/v3/sync: …", never the rest.
//
// All operations may run at once from any thread; copies are cheap.
class Client final {
 public:
  // Without a token only LogIn is of use.
  explicit Client(const std::string& homeserver, std::string token = "");

  struct Login {
    std::string user_id;
    std::string device_id;
    std::string token;
  };
  Result<Login> LogIn(const Context& ctx, const std::string& user, const std::string& password,
                      const std::string& device_name) const;
  Result<Login> WhoAmI(const Context& ctx) const;  // without the token
  Result<> LogOut(const Context& ctx) const;

  struct Question {
    std::string filter;  // its id, or the whole of it as JSON
    std::string since;   // a position; empty for everything, which may take minutes
    Duration wait{};     // for something new
  };
  Result<Answer> Sync(const Context& ctx, const Question& question) const;

  // Gives the id of a filter, which is JSON.
  Result<std::string> UploadFilter(const Context& ctx, const std::string& user, const std::string& filter) const;

  // Gives the id of the event; what comes twice with one `key` is one event.
  Result<std::string> Send(const Context& ctx, const std::string& room, const std::string& type, const std::string& key,
                           const json::Value& content) const;

  // The newest events of a room, newest first.
  Result<std::vector<Event>> History(const Context& ctx, const std::string& room, size_t limit) const;
  Result<> MarkRead(const Context& ctx, const std::string& room, const std::string& event, bool for_all) const;
  Result<std::string> RoomOf(const Context& ctx, const std::string& alias) const;
  Result<std::string> Download(const Context& ctx, const std::string& uri) const;  // "mxc://server/id"

  // For all the rest, such as "POST", "/_matrix/client/v3/keys/query". Parts of a path go through http::EncodeSegment;
  // a null body is not sent.
  Result<json::Value> Call(const Context& ctx, const std::string& method, const std::string& path,
                           const json::Value& body) const;

  // The same for an answer that holds what others wrote: its text, to be read piece by piece.
  Result<std::string> CallForText(const Context& ctx, const std::string& method, const std::string& path,
                                  const json::Value& body) const;

 private:
  struct Exchange;

  Result<std::string> Do(const Context& ctx, const Exchange& exchange) const;
  Result<json::Value> Ask(const Context& ctx, const Exchange& exchange) const;

  std::string homeserver_;  // without a slash at the end
  std::string token_;
  http::Client http_;  // keeps connections open from one call to the next
};

}  // namespace kesp::messaging::matrix

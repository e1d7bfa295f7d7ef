// What an HTTP client and server say to each other.
#pragma once

#include <ctime>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace kesp::http {

struct Header {
  std::string name;
  std::string value;

  bool operator==(const Header&) const = default;
};

// In the order in which they are sent; a name may stand several times.
using Headers = std::vector<Header>;

// The value of the first header of this name, in any letter case; empty when there is none.
std::string_view Find(const Headers& headers, std::string_view name);

// What a query, a form or a header says under a name.
struct Parameter {
  std::string name;
  std::string value;

  bool operator==(const Parameter&) const = default;
};

// The value of the first parameter of this name; empty when there is none.
std::string_view Find(const std::vector<Parameter>& parameters, std::string_view name);

// A time as headers write it: "Thu, 31 Dec 2026 12:00:00 GMT".
std::string Date(time_t time);
std::optional<time_t> ParseDate(std::string_view date);

// Whether `word` can be a method or a header's name: letters, digits and a few signs, at least one.
bool IsToken(std::string_view word);

// Whether `c` is a control character but the tab: none may stand in a header.
bool IsControl(char c);

// Whether the header says one thing and nothing else: its name is a token, its value has no control characters.
bool IsValid(const Header& header);

struct Request {
  std::string method = "GET";
  std::string url;
  Headers headers = {};
  std::string body = {};

  // In place of `body`, for one that comes into being while it is sent: gives the next piece, and an empty one at the
  // end. The caller's thread runs it while it waits for the answer.
  std::function<std::string()> pieces = {};

  // For what must not happen twice, like a mail. Any other request is sent again when a connection that was kept turns
  // out to be broken, even if the server has taken it. This one gets a new connection, and follows no redirect.
  bool once = false;
};

// One that sends this JSON.
Request PostJson(std::string url, std::string json);

// Shows the server who we are: a bearer token, unless that is empty.
void Authorize(Request& request, std::string_view token);

struct Response {
  int status = 200;
  Headers headers = {};
  std::string body = {};

  bool IsSuccess() const { return status >= 200 && status <= 299; }
};

}  // namespace kesp::http

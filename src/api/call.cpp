/*
 * Helps handlers read what a call holds and write JSON replies and errors. Failures to read become
 * refusals with a status and a text for the device.
 */
#include "api/call.h"

#include "base/number.h"
#include "base/text.h"

namespace kesp::api {

Result<std::string> ReadBody(http::Incoming& request) {
  Result<std::string> body = request.ReadAll();
  if (body) return body;
  if (body.error().Is<http::BodyTooLarge>()) return Refuse(413, "request body too large");
  return Refuse(400, "invalid json");
}

bool WantsText(const http::Incoming& request) {
  return request.Query("format") == "text" || Find(request.headers, "Accept").starts_with("text/plain");
}

int NumberOf(const http::Incoming& request, std::string_view parameter, int most, int usual) {
  // What is missing or no number becomes 0, which is out of range like any number above the limit.
  // With a limit of 50 and a usual 20, "x", "0" and "51" all give 20.
  const int number = ParseNumber<int>(request.Query(parameter)).value_or(0);
  return number > 0 && number <= most ? number : usual;
}

std::string_view BearerToken(const http::Incoming& request) {
  constexpr std::string_view kScheme = "Bearer ";
  const std::string_view value = Find(request.headers, "Authorization");
  // A value shorter than the scheme cannot equal it, so the cut below stays within the value.
  if (!text::EqualIgnoringCase(value.substr(0, kScheme.size()), kScheme)) return "";
  return text::Trim(value.substr(kScheme.size()));
}

void SetJson(http::Reply& reply, const json::Value& value) {
  // The header is appended and does not replace an earlier one, so call this once for a reply.
  reply.headers.push_back({"Content-Type", "application/json; charset=utf-8"});
  reply.body = json::Write(value, json::Indent::kTwo) + "\n";
}

void SetError(http::Reply& reply, int status, std::string_view text) {
  reply.status = status;
  SetJson(reply, json::Object{{"error", text}});
}

void AddSecurityHeaders(http::Reply& reply) {
  reply.headers.push_back({"X-Content-Type-Options", "nosniff"});
  reply.headers.push_back({"Referrer-Policy", "no-referrer"});
  reply.headers.push_back({"X-Frame-Options", "DENY"});
}

}  // namespace kesp::api

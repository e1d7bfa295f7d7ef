/*
 * Sorts failed calls to model services into kinds and builds the errors that carry them. A refusal
 * gets its kind from the HTTP status and from the service's own message, which is freed of the key
 * and shortened first. For an error with several parts the gravest kind counts, and the same
 * ranking puts the attempts of a role in order.
 */
#include "models/failure.h"

#include <algorithm>
#include <initializer_list>
#include <iterator>

#include "base/http/client.h"
#include "base/json.h"
#include "base/text.h"

namespace kesp::models {
namespace {

// The position is the rank, so moving an entry changes which failure is reported. "other" must
// stay last, because kOther is taken from the size.
constexpr std::string_view kGravestFirst[] = {"credit",  "auth",    "rate_limited", "server",
                                              "timeout", "request", "network",      "other"};
constexpr size_t kOther = std::size(kGravestFirst) - 1;
constexpr size_t kLongestMessage = 160;

size_t Rank(std::string_view kind) {
  const auto found = std::ranges::find(kGravestFirst, kind);
  // For an unknown kind the search ends at the size of the list, 8, which is brought down to 7,
  // the rank of "other".
  return std::min<size_t>(kOther, found - std::begin(kGravestFirst));
}

bool HasAny(std::string_view text, std::initializer_list<std::string_view> phrases) {
  return std::ranges::any_of(phrases, [text](std::string_view phrase) { return text.contains(phrase); });
}

// Whether the message, in lower case, says that nothing more is paid for. Rates and rights have limits of their own.
bool SpeaksOfCredit(std::string_view message) {
  if (HasAny(message,
             {"credit", "quota", "balance", "billing", "payment", "key limit", "spending limit", "guthaben"})) {
    return true;
  }
  // "Rate limit exceeded" contains "limit exceeded" too, but waiting helps there and paying does
  // not.
  if (HasAny(message, {"exceeded your", "limit exceeded"}) && !HasAny(message, {"rate limit", "rate-limit"}))
    return true;
  return message.contains("insufficient") && !HasAny(message, {"permission", "scope"});
}

std::string_view KindOfRefusal(int status, std::string_view message) {
  if (status == 402) return "credit";
  // Must come before the two checks below, which would make "auth" or "rate_limited" of it. A 401
  // is "auth" whatever its message says.
  if ((status == 403 || status == 429) && SpeaksOfCredit(text::Lower(message))) return "credit";
  if (status == 401 || status == 403) return "auth";
  if (status == 429) return "rate_limited";
  if (status >= 500) return "server";
  return status >= 400 ? "request" : "other";
}

}  // namespace

std::string Complaint(std::string_view body) {
  const Result<json::Value> answer = json::Parse(body);
  return answer ? (*answer)["error"]["message"].TextOrEmpty() : "";
}

Error Refusal(std::string_view purpose, int status, std::string_view body, std::string_view key) {
  // The key goes before the text is shortened. The other way round, a cut through the key would
  // leave its beginning, which no longer matches.
  const std::string said = text::Without(Complaint(body), key);
  std::string message(text::First(said, kLongestMessage));
  // Needs the message, so it comes before the clearing below; otherwise a 403 for lack of credit
  // would count as "auth" for "json".
  const std::string_view kind = KindOfRefusal(status, message);
  if (purpose == "json") message.clear();  // it may repeat the mail that was sent

  std::string text = Format("{}: HTTP {} ({})", purpose, status, kind);
  if (!message.empty()) text += ": " + message;
  return Error(std::move(text), Refused(kind, status, std::move(message)));
}

std::string KindOf(const Error& error) {
  size_t gravest = kOther;
  error.Each([&gravest](const Error& part) {
    if (const auto* failure = part.As<capability::Failure>()) gravest = std::min(gravest, Rank(failure->kind));
    if (part.Is<DeadlinePassed>()) gravest = std::min(gravest, Rank("timeout"));
    if (part.Is<http::ConnectionFailed>()) gravest = std::min(gravest, Rank("network"));
  });
  return std::string(kGravestFirst[gravest]);
}

Error AllFailed(std::vector<Error> errors) {
  std::vector<std::string> texts;
  // Collected before the sorting, so the text tells the attempts in the order in which they were
  // made.
  for (const Error& error : errors) texts.push_back(error.text());
  std::ranges::stable_sort(errors, {}, [](const Error& error) { return Rank(KindOf(error)); });
  const std::string kind = errors.empty() ? "other" : KindOf(errors.front());
  // A timeout has no Failure of its own. Without this one in front, a refusal with 400 beside it
  // would be the first Failure found, and "request" would be named instead of "timeout".
  errors.insert(errors.begin(), Error(kind, capability::Failure(kind)));
  return Error::Because(text::Join(texts, "; "), std::move(errors));
}

}  // namespace kesp::models

/*
 * Sends a call to a service and turns whatever comes back into a JSON object or into an error that
 * the service's own `failed` makes. Ask runs the loop: each round goes through Try, which fetches
 * a token, builds the request and hands the outcome to Judge. Judge sorts it into an Attempt, with
 * NoAnswer for lost replies and Refused for statuses from 300 on. Ask then decides by status,
 * method and kind of failure whether another round follows. Nothing is kept between calls.
 */
#include "google/api.h"

#include <algorithm>
#include <utility>

#include "base/contains.h"
#include "base/http/url.h"
#include "base/number.h"
#include "base/text.h"
#include "capability/target.h"

namespace kesp::google {
namespace {

using namespace std::chrono_literals;

constexpr int kRetries = 2;
constexpr Duration kFirstPause = 150ms;  // doubles with each retry
constexpr Duration kLongestPause = 2s;   // that the service may ask for
constexpr size_t kMostOfAnswer = 32 << 20;
constexpr size_t kLongestMessage = 160;

// Only failures of these kinds are worth another try. They are compared as text, so they have to
// be spelled as in the table and in the functions below.
constexpr std::string_view kPassing[] = {"rate_limited", "timeout", "unavailable"};

// The first row that fits an answer says what it means. An empty reason fits any, and so does the status 0.
struct Row {
  int status;
  std::string_view reason;
  std::string_view kind;
  bool final;
};
// Order matters. The bare 403 has to stand behind the 403s with a reason, or "quotaExceeded" would
// become a final "forbidden". As 401 stands first, a 401 with "accountSignInRequired" is not
// final, while a 400 with that reason is.
constexpr Row kRows[] = {
    {401, "", "auth", false},
    {0, "accountSignInRequired", "auth", true},
    {403, "rateLimitExceeded", "rate_limited", false},
    {403, "userRateLimitExceeded", "rate_limited", false},
    {403, "quotaExceeded", "rate_limited", false},
    {403, "", "forbidden", true},
    {404, "", "not_found", true},
    {429, "", "rate_limited", false},
};

Refusal Meaning(int status, std::string_view reason) {
  const auto* row = std::ranges::find_if(kRows, [&](const Row& candidate) {
    return (candidate.status == 0 || candidate.status == status) &&
           (candidate.reason.empty() || candidate.reason == reason);
  });
  if (row != std::end(kRows)) return {status, row->kind, row->final};
  // What no row fits is split at 500. A redirect such as 302 counts as "bad_request" too, and is
  // final.
  return status >= 500 ? Refusal{status, "unavailable", false} : Refusal{status, "bad_request", true};
}

// How long the service wants to be left alone; zero when it does not say so in whole seconds.
Duration RetryAfter(const http::Headers& headers) {
  const int64_t seconds = ParseNumber<int64_t>(http::Find(headers, "Retry-After")).value_or(0);
  // A header of 30 gives 2 s, and a negative number gives zero, which Ask takes for no wish at
  // all.
  return std::clamp(Times(1s, seconds), Duration(), kLongestPause);
}

}  // namespace

struct Api::Attempt {
  Result<json::Value> answer;
  int status = 0;
  Duration pause = {};  // before the next one, when the service asks for it
};

Api::Api(Options options) : options_(std::move(options)), http_({.limit = options_.limit, .cap = kMostOfAnswer}) {}

Result<json::Value> Api::Ask(const Context& ctx, const Call& call) const {
  if (!options_.tokens) return options_.failed("auth", "no token configured", true, 0);
  bool has_new_token = false;
  int retries = 0;
  for (;;) {
    Attempt attempt = Try(ctx, call);
    // The first 401 leads to another round at once, for any method, without a pause and without
    // counting as a retry. The flag is set on the way, so a second 401 falls through and ends as
    // "auth". A GET may thus take four requests: one with the old token and three with the new
    // one.
    if (attempt.status == 401 && !std::exchange(has_new_token, true)) continue;

    const bool may_retry = call.method == "GET" && retries < kRetries;
    if (attempt.answer || !may_retry || !Contains(kPassing, capability::FailureKind(attempt.answer.error()))) {
      return std::move(attempt.answer);
    }
    // Without a wish of the service the pauses are 150 ms and then 300 ms. A wish replaces the
    // pause, it is not added to it.
    const Duration pause = attempt.pause > Duration() ? attempt.pause : kFirstPause * (1 << retries);
    // When the caller's time ends during the pause, the call fails as "timeout" and not with the
    // failure that led to the pause.
    if (const Result<> rested = Sleep(ctx, pause); !rested) return NoAnswer(rested.error(), 0);
    ++retries;
  }
}

Api::Attempt Api::Try(const Context& ctx, const Call& call) const {
  const Result<std::string> token = options_.tokens->Get(ctx);
  // The status stays 0, so Ask does not take this for a refused token. A kind such as
  // "unavailable" still lets a GET try again.
  if (!token) return {NoToken(token.error())};

  http::Request request = {.method = call.method,
                           .url = http::WithoutSlash(options_.url) + "/" + call.path,
                           .headers = {{"Accept", "application/json"}},
                           .once = call.method != "GET"};
  http::Authorize(request, *token);
  if (!call.query.empty()) request.url += "?" + http::WriteQuery(call.query);
  if (!call.body.IsNull()) {
    request.headers.push_back({"Content-Type", "application/json"});
    request.body = json::Write(call.body);
  }

  Attempt attempt = Judge(http_.Fetch(ctx, std::move(request)), call.answered);
  // Names the very token that was sent, because another call may have brought a newer one
  // meanwhile, and that one should stay.
  if (attempt.status == 401) options_.tokens->Refused(*token);
  return attempt;
}

// The status alone tells what the service did, also when the rest of its answer is missing.
Api::Attempt Api::Judge(const Result<http::Response>& whole, bool answered) const {
  const http::Partial* begun = whole ? nullptr : whole.error().As<http::Partial>();
  if (!whole && begun == nullptr) return {NoAnswer(whole.error())};
  const http::Response& response = whole ? *whole : begun->response;
  const int status = response.status;
  if (status >= 300) return {Refused(response), status, RetryAfter(response.headers)};
  // Has to come before the look at `whole`: for a caller who needs no answer, a reply that broke
  // off after its status 200 is still a success.
  if (!answered) return {json::Value(), status};
  if (!whole) return {NoAnswer(whole.error(), status), status};

  Result<json::Value> answer = json::Parse(response.body);
  if (answer && answer->Object() != nullptr) return {std::move(answer), status};
  return {options_.failed("unavailable", "reply not understood", false, status), status};
}

Error Api::NoToken(const Error& error) const {
  if (error.Is<Cancelled>()) return error;
  const std::string kind = capability::FailureKind(error);
  // The kind that the tokens gave is kept, since Ask decides by it; "auth" stands in where there
  // is none.
  return options_.failed(kind.empty() ? "auth" : kind, error.text(), false, 0);
}

// `status` is that of an answer which had begun.
Error Api::NoAnswer(const Error& error, int status) const {
  if (error.Is<Cancelled>()) return error;
  // Comes before the look at the status, so a reply that ran out of time is a "timeout" even if it
  // had begun.
  if (error.Is<DeadlinePassed>()) {
    return options_.failed("timeout", options_.service + " did not answer in time", false, status);
  }
  if (status != 0) return options_.failed("unavailable", "reply cut off", false, status);
  if (!error.Is<http::ConnectionFailed>()) return error;  // the address is wrong
  return options_.failed("unavailable", options_.service + " is not reachable: " + error.text(), false, 0);
}

Error Api::Refused(const http::Response& response) const {
  // A body that is no JSON, such as a page from a proxy, counts as null. The lookups below then
  // find nothing, and the status alone decides.
  const json::Value body = json::Parse(response.body).value_or(json::Value());
  const json::Value& error = body["error"];
  const json::Array& details = error["errors"].ListOrEmpty();
  const json::Value first = details.empty() ? json::Value() : details.front();
  const std::string_view message = text::First(error["message"].TextOrEmpty(), kLongestMessage);

  // The service's own refusals are matched by status only and win over the shared table whatever
  // reason is given.
  const auto own = std::ranges::find(options_.refusals, response.status, &Refusal::status);
  const Refusal refusal =
      own != options_.refusals.end() ? *own : Meaning(response.status, first["reason"].TextOrEmpty());
  return options_.failed(refusal.kind, message.empty() ? "no reason given" : message, refusal.final, response.status);
}

}  // namespace kesp::google

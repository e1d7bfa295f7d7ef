/*
 * Stands around a handler and counts its 401 replies by client. Serve finds the client's address,
 * turns it away with 429 while its block lasts, and otherwise passes the request on and looks at
 * the status afterwards. The count and its start time in `refusals_` decide both when a block
 * begins and when it ends.
 */
#include "api/limiter.h"

#include <algorithm>
#include <ranges>

#include "api/call.h"
#include "base/log.h"
#include "base/text.h"

namespace kesp::api {
namespace {

constexpr size_t kMostClients = 10'000;

// Whether blocked clients get this all the same: the page, and the health report, but not with a token: it would tell
// whether that is a good one.
bool IsForAll(const http::Incoming& request) {
  const bool for_tests = request.segments.size() == 2 && request.segments.front() == "test";
  // The whole path has to match: "/ui" and "/test/ui" do, while "/test/v1/cards" has a segment too
  // many.
  if (request.segments.size() != (for_tests ? 2 : 1)) return false;
  const std::string& page = request.segments.back();
  return page == "ui" || (page == "healthz" && BearerToken(request).empty());
}

}  // namespace

Result<std::vector<http::Network>> ParseProxies(std::string_view list) {
  std::vector<http::Network> networks;
  for (const std::string_view part : text::Split(list, ",")) {
    const std::string_view proxy = text::Trim(part);
    // Lets an empty list and a trailing comma pass.
    if (proxy.empty()) continue;
    http::Network network = TRY(Wrap("trusted proxy " + text::Quote(proxy), http::Network::Parse(proxy)));
    networks.push_back(std::move(network));
  }
  return networks;
}

void Limiter::Serve(const Context& ctx, http::Incoming& request, http::Reply& reply) {
  const std::string client = ClientOf(request);
  const Duration block = IsForAll(request) ? Duration() : BlockOf(client);
  if (block > Duration()) {
    AddSecurityHeaders(reply);
    // The cast cuts fractions off, so one is added: 0.4 seconds left are told as 1, not 0, and 50
    // as 51.
    const auto seconds = std::chrono::duration_cast<std::chrono::seconds>(block).count() + 1;
    reply.headers.push_back({"Retry-After", std::to_string(seconds)});
    return SetError(reply, 429, "too many failed authentications, try again later");
  }
  served_(ctx, request, reply);
  if (reply.status == 401) Count(client);
}

// Each proxy adds the address that it was called from, so the list is read from its end, as far as it can be believed.
std::string Limiter::ClientOf(const http::Incoming& request) const {
  std::string client = request.peer;
  std::string forwarded;
  for (const http::Header& header : request.headers) {
    if (text::EqualIgnoringCase(header.name, "X-Forwarded-For")) forwarded += "," + header.value;
  }
  for (const std::string_view hop : text::Split(forwarded, ",") | std::views::reverse) {
    const std::string address = http::NormalIp(text::Trim(hop));
    if (!IsTrusted(client) || address.empty()) break;
    client = address;
  }
  return client;
}

bool Limiter::IsTrusted(std::string_view address) const {
  return std::ranges::any_of(options_.proxies, [&](const http::Network& proxy) { return proxy.Contains(address); });
}

Duration Limiter::BlockOf(const std::string& client) {
  const std::lock_guard lock(mutex_);
  const auto found = refusals_.find(client);
  if (found == refusals_.end() || found->second.count < options_.most) return {};
  // Counted from the first refusal, so later ones do not prolong a block. An entry whose window
  // has passed gives zero.
  return std::max<Duration>(found->second.since + options_.window - options_.now(), Duration());
}

void Limiter::Count(const std::string& client) {
  const Monotonic::time_point now = options_.now();
  const std::lock_guard lock(mutex_);
  const auto is_over = [&](const auto& entry) { return now - entry.second.since >= options_.window; };
  // Entries that are over are swept out only when the map is full.
  if (refusals_.size() >= kMostClients) {
    std::erase_if(refusals_, is_over);
    if (refusals_.size() >= kMostClients) return;
  }
  const auto entry = refusals_.try_emplace(client, Refusals{0, now}).first;
  // A known client whose window is over starts again from zero, and the next line makes that one.
  if (is_over(*entry)) entry->second = {0, now};
  // Equality, not "at least", so the warning comes once in a window.
  if (++entry->second.count == options_.most) {
    log::Warn("too many failed authentications, blocking address", {{"ip", client}, {"for", options_.window}});
  }
}

}  // namespace kesp::api

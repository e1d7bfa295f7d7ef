#include "base/http/router.h"

#include <algorithm>
#include <set>
#include <utility>

#include "base/text.h"

namespace kesp::http {
namespace {

constexpr std::string_view kRest = "{...}";  // the last part of a pattern that takes everything below it

bool IsWildcard(std::string_view part) { return part.starts_with('{'); }

std::vector<std::string> Parts(std::string_view path) {
  std::vector<std::string> parts;
  for (const std::string_view part : text::Split(path.substr(1), "/")) parts.emplace_back(part);
  if (parts.back().empty()) {
    parts.back() = kRest;
  } else if (parts.back() == "{$}") {
    parts.back().clear();
  }
  return parts;
}

// One character a part: texts before wildcards before the rest of the path.
std::string Rank(const std::vector<std::string>& parts, std::string_view method) {
  std::string rank;
  for (const std::string& part : parts) rank += part == kRest ? '2' : IsWildcard(part) ? '1' : '0';
  return rank + (method.empty() ? '4' : '3');
}

bool Fits(const std::vector<std::string>& parts, const std::vector<std::string>& segments) {
  for (size_t i = 0; i < parts.size(); ++i) {
    if (i == segments.size()) return false;
    if (parts[i] == kRest) return true;
    if (IsWildcard(parts[i]) ? segments[i].empty() : parts[i] != segments[i]) return false;
  }
  return parts.size() == segments.size();
}

std::vector<Parameter> Values(const std::vector<std::string>& parts, const std::vector<std::string>& segments) {
  std::vector<Parameter> values;
  for (size_t i = 0; i < parts.size(); ++i) {
    if (!IsWildcard(parts[i]) || parts[i] == kRest) continue;
    values.push_back({parts[i].substr(1, parts[i].size() - 2), segments[i]});
  }
  return values;
}

bool Takes(std::string_view route, std::string_view method) {
  return route.empty() || route == method || (route == "GET" && method == "HEAD");
}

void Refuse(Reply& reply, int status, std::string text) {
  reply.status = status;
  reply.headers.push_back({"Content-Type", "text/plain; charset=utf-8"});
  reply.body = std::move(text);
}

}  // namespace

void Router::Add(std::string_view pattern, Handler handler) {
  const size_t path = pattern.find('/');
  const std::string_view method = text::Trim(pattern.substr(0, path));
  std::vector<std::string> parts = Parts(pattern.substr(path));
  std::string rank = Rank(parts, method);
  Insert({std::string(method), std::move(parts), std::move(rank), std::move(handler)});
}

void Router::Mount(std::string_view prefix, Handler handler) {
  const size_t depth = text::Split(prefix.substr(1), "/").size();
  const Handler below = [depth, handler = std::move(handler)](const Context& ctx, Incoming& request, Reply& reply) {
    std::vector<std::string> whole = request.segments;
    request.segments.erase(request.segments.begin(), request.segments.begin() + static_cast<ptrdiff_t>(depth));
    if (request.segments.empty()) request.segments.emplace_back();
    handler(ctx, request, reply);
    request.segments = std::move(whole);
  };
  Add(prefix, below);
  Add(std::string(prefix) + "/", below);
}

void Router::Insert(Route route) {
  const auto place = std::ranges::upper_bound(routes_, route.rank, {}, &Route::rank);
  routes_.insert(place, std::move(route));
}

void Router::operator()(const Context& ctx, Incoming& request, Reply& reply) const {
  std::set<std::string> allowed;
  for (const Route& route : routes_) {
    if (!Fits(route.parts, request.segments)) continue;
    if (Takes(route.method, request.method)) {
      request.values = Values(route.parts, request.segments);
      return route.handler(ctx, request, reply);
    }
    allowed.insert(route.method);
    if (route.method == "GET") allowed.insert("HEAD");
  }
  if (allowed.empty()) return Refuse(reply, 404, "not found\n");
  reply.headers.push_back({"Allow", text::Join(std::vector(allowed.begin(), allowed.end()), ", ")});
  Refuse(reply, 405, "method not allowed\n");
}

}  // namespace kesp::http

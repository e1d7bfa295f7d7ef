/*
 * Takes the HTTP requests of devices from their path to their reply. The constructor fills a
 * router from a table, and each route of the table runs through the same steps: Admit finds the
 * device behind the token and checks what it may do, the handler answers, and Finish turns the
 * answer or the error into a reply. Health, the page and the redirect to it go past Admit. Serve
 * surrounds all this with security headers and a log line. Handlers share the components and the
 * state, and may run at the same time.
 */
#include "api/api.h"

#include <array>

#include "api/audio.h"
#include "api/health.h"
#include "api/page.h"
#include "api/read.h"
#include "api/reset.h"
#include "api/speak.h"
#include "api/text.h"
#include "api/timers.h"
#include "base/contains.h"
#include "base/http/address.h"
#include "base/log.h"
#include "base/text.h"

namespace kesp::api {

// Stands outside the unnamed namespace because api.h declares it for the private methods of Api.
struct Route {
  std::string_view pattern;
  std::string_view scope;
  // A plain function, which gets all it works with through the call; this lets the table be
  // constexpr.
  Answer (*handler)(const Call& call);
  // 64 × 1024 = 65536 bytes, unless a route sets its own limit, as those for recordings do.
  size_t largest_body = 64 << 10;
};

namespace {

constexpr Route kRoutes[] = {
    {"POST /v1/input/text", scope::kInput, TextInput},
    {"POST /v1/input/audio", scope::kInput, AudioInput, kLargestRecording + kLargestRest},
    {"POST /v1/stt", scope::kInput, SpeechToText, kLargestRecording},
    {"GET /v1/audio/{id}", scope::kReadOwn, StoredRecording},
    {"GET /v1/requests/{id}", scope::kReadOwn, OneCard},
    {"GET /v1/cards", scope::kReadOwn, RecentCards},
    {"GET /v1/late", scope::kReadOwn, TakeLate},
    {"GET /v1/tasks", scope::kReadOwn, AgentTasks},
    {"GET /v1/journal", scope::kReadOwn, JournalEntries},
    {"PATCH /v1/journal/{id}", scope::kNotebookWrite, ChangeEntry},
    {"POST /v1/journal/{id}/promote", scope::kNotebookWrite, PromoteEntry},
    {"POST /v1/speak", scope::kSpeak, Speak},
    {"POST /v1/ring", scope::kRing, Ring},
    {"GET /v1/timers", scope::kReadOwn, Timers},
    {"POST /v1/timers/{id}/{action}", scope::kInput, ChangeTimer},
    {"POST /v1/reset", scope::kInput, Reset},
};

// What devices ask for every few seconds. The log says nothing of it while all is well.
constexpr std::array<std::string_view, 6> kPolled = {
    "/healthz", "/v1/late", "/v1/timers", "/v1/cards", "/v1/tasks", "/v1/journal",
};

// The token that a request shows. Clients that cannot set headers put it into the address, for what they send alone.
std::string_view TokenOf(const http::Incoming& request) {
  const std::string_view token = BearerToken(request);
  // A token in the address counts only for a POST below /v1/input/, and only when the header has
  // none. For GET /v1/cards?token=… the result is empty.
  const bool is_input = request.method == "POST" && request.Path().starts_with("/v1/input/");
  return token.empty() && is_input ? request.Query("token") : token;
}

// Whether a browser asks for a page of another site. Its name may have been led to this machine, so that it passes for
// ours: that takes a name of the public internet.
bool IsOfAnotherSite(const http::Incoming& request) {
  const std::string host(Find(request.headers, "Host"));
  const std::string_view origin = Find(request.headers, "Origin");
  // Cuts off the port: "shop.example:8080" becomes "shop.example". Without a colon rfind returns
  // npos, and substr keeps the whole name.
  const std::string name = host.substr(0, host.rfind(':'));
  const bool is_public = name.contains('.') && http::NormalIp(name).empty();
  return is_public || (!origin.empty() && !origin.ends_with("://" + host));
}

void Finish(const http::Incoming& request, const Answer& answer, http::Reply& reply) {
  if (answer) {
    // A null answer has nothing to add, so whatever the handler has put into the reply stands.
    if (!answer->IsNull()) SetJson(reply, *answer);
    return;
  }
  // Only the words of a Refusal reach the device. Other errors go to the log, and the device hears
  // just "internal error".
  if (const Refusal* refusal = answer.error().As<Refusal>()) {
    return SetError(reply, refusal->status, answer.error().text());
  }
  // A cancelled request leaves no error in the log, but its reply is set to 500 like the others.
  if (!answer.error().Is<Cancelled>())
    log::Error("request failed", {{"path", request.Path()}, {"err", answer.error()}});
  SetError(reply, 500, "internal error");
}

}  // namespace

// Relies on components_ being declared before state_ in the class: the ids are built from the
// member, as the parameter has been moved from by then.
Api::Api(const Devices& devices, Components components)
    : components_(std::move(components)),
      tokens_(devices),
      state_{.ids = RequestIds(components_.cards, components_.retry)} {
  for (const Route& route : kRoutes) {
    // The reference to the route stays valid because kRoutes lives as long as the program. The
    // handlers also keep `this`, so an Api must not be copied or moved.
    router_.Add(route.pattern, [this, &route](const Context& ctx, http::Incoming& request, http::Reply& reply) {
      Finish(request, Follow(route, ctx, request, reply), reply);
    });
  }
  router_.Add("GET /healthz", [this](const Context&, const http::Incoming& request, http::Reply& reply) {
    ShowHealth(request, reply);
  });
  router_.Add("GET /ui", ShowPage);
  router_.Add("GET /{$}", [](const Context&, const http::Incoming&, http::Reply& reply) {
    reply.status = 302;
    reply.headers.push_back({"Location", "/ui"});
  });
}

void Api::Serve(const Context& ctx, http::Incoming& request, http::Reply& reply) const {
  const Monotonic::time_point start = Monotonic::now();
  AddSecurityHeaders(reply);
  router_(ctx, request, reply);

  constexpr size_t kShown = 200;  // characters of what strangers write
  const std::string path = request.Path();
  // A GET of /v1/timers that ends in 200 is not logged, but one that ends in 401 is, and so is
  // every POST.
  const bool reads = request.method == "GET" || request.method == "HEAD";
  if (reads && reply.status < 400 && Contains(kPolled, path)) return;
  // Only the part before the first space is logged: "Browser/1.0 (X11)" gives "Browser/1.0".
  const std::string_view agent = Find(request.headers, "User-Agent");
  log::Info("http", {{"method", text::First(request.method, kShown)},
                     {"path", text::First(path, kShown)},
                     {"status", reply.status},
                     {"ms", Milliseconds(Monotonic::now() - start)},
                     {"ua", text::First(agent.substr(0, agent.find(' ')), kShown)},
                     {"test", components_.test}});
}

// Asks first who is calling (401) and then what they may do (403). The scope comes last, so a
// device for tests is turned away outside test mode whatever its scopes are.
Result<const Device*> Api::Admit(const Route& route, const http::Incoming& request) const {
  const std::string_view token = TokenOf(request);
  const Device* device = tokens_.Find(token);
  if (device == nullptr) return Refuse(401, "unauthorized");
  if (IsExampleToken(token) && IsOfAnotherSite(request)) {  // which knows it, like everybody
    return Refuse(403, "pages of other sites may not use the public example tokens");
  }
  if (device->test_only && !components_.test) return Refuse(403, "this token is only valid in test mode (/test/…)");
  if (!device->Has(route.scope)) return Refuse(403, "this token lacks the scope " + std::string(route.scope));
  return device;
}

Answer Api::Follow(const Route& route, const Context& ctx, http::Incoming& request, http::Reply& reply) {
  const Device* device = TRY(Admit(route, request));
  // Set before the handler runs, because the limit depends on the route.
  request.body_limit = route.largest_body;
  return route.handler({ctx, request, reply, *device, components_, state_});
}

void Api::ShowHealth(const http::Incoming& request, http::Reply& reply) const {
  const std::string_view token = BearerToken(request);
  const Device* device = tokens_.Find(token);
  // No token at all is accepted, and the report is then made without a device. A token that is
  // shown but unknown is refused.
  if (device == nullptr && !token.empty()) return SetError(reply, 401, "unauthorized");
  SetJson(reply, HealthReport(components_, device));
}

}  // namespace kesp::api

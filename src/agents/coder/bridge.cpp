/*
 * Reaches a coding agent's bridge over HTTP or over the bus, behind the same Provider interface.
 * Both ways write requests as JSON and turn the answer into a Snapshot or a Receipt. Their errors
 * matter as much: one that carries a Failure kind such as kUnreachable says the work was not
 * taken, while one without a kind leaves that open. Unreachable and Refused make this distinction
 * for both.
 */
#include "agents/coder/bridge.h"

#include <optional>
#include <string_view>
#include <utility>

#include "base/http/client.h"
#include "base/http/url.h"
#include "base/json_fields.h"
#include "base/text.h"
#include "bus/nats.h"
#include "capability/target.h"

namespace kesp::agents::coder {
namespace {

using capability::Failure;

// Given to the client as its cap: 1 << 20 is 1048576, and a body one byte longer ends as a failed
// fetch.
constexpr size_t kLongestAnswer = 1 << 20;  // bytes
constexpr char kBridge[] = "coder bridge";
constexpr char kInvalid[] = "coder bridge: invalid answer";

// What is asked over the bus.
struct Op {
  std::string op;
  // Left out of the JSON when absent, so a look is written as {"op":"snapshot"}.
  std::optional<Request> request;
};
const json::Table& JsonTable(const Op*);
JSON_FIELDS(Op, Field("op", &Op::op), Field("request", &Op::request, kOmitEmpty))

// The answer to it, and to what a server refuses.
struct Reply {
  std::optional<Snapshot> snapshot;
  std::optional<Receipt> receipt;
  std::string error;
  std::string code;
};
const json::Table& JsonTable(const Reply*);
JSON_FIELDS(Reply,
            Field("snapshot", &Reply::snapshot),
            Field("receipt", &Reply::receipt),
            Field("error", &Reply::error),
            Field("code", &Reply::code))

// Who never got the request has not taken it either; of any other failure nobody knows.
Error Unreachable(const Error& why) {
  const std::string text = "coding agent not reachable: " + why.text();
  const bool is_unsent = why.Is<http::NotConnected>() || why.Is<bus::NotConnected>() || why.Is<bus::NobodyListens>() ||
                         why.Is<bus::Refused>();
  // The cause goes along, so a kind that it has, such as a timeout, can still be found in the new
  // error.
  if (!is_unsent) return Error::Because(text, {why});
  return Error::Because(text, {Error(text, Failure(failure::kUnreachable)), why});
}

// Only the two listed codes keep their own kind. Others, the empty one included, count as
// unreachable: the error "busy" without a code becomes "coder bridge: busy ()".
Error Refused(std::string_view code, std::string_view message) {
  const struct {
    const char* code;
    std::string_view text;
  } known[] = {{failure::kNoRequests, "no requests accepted for this project"},
               {failure::kUnknownProject, "unknown project"}};
  for (const auto& row : known) {
    if (code == row.code) return Error(Format("{}: {}", row.text, message), Failure(row.code));
  }
  return Error(Format("{}: {} ({})", kBridge, message, code), Failure(failure::kUnreachable));
}

class HttpBridge final : public Provider {
 public:
  explicit HttpBridge(Server server)
      : url_(http::WithoutSlash(std::move(server.url))),
        key_(std::move(server.key)),
        client_({.limit = {}, .cap = kLongestAnswer, .authorities = std::move(server.authorities)}) {}

  Result<Snapshot> Look(const Context& ctx) override { return Ask<Snapshot>(ctx, {.url = url_ + "/v1/snapshot"}); }

  Result<Receipt> Submit(const Context& ctx, const Request& request) override {
    http::Request work = http::PostJson(url_ + "/v1/requests", json::Write(request));
    // A second sending after a lost answer could hand over the same work twice.
    work.once = true;
    return Ask<Receipt>(ctx, std::move(work));
  }

 private:
  template <json::Record T>
  Result<T> Ask(const Context& ctx, http::Request request) const {
    http::Authorize(request, key_);
    const Result<http::Response> response = client_.Fetch(ctx, std::move(request));
    if (!response) return Unreachable(response.error());
    // A refusal is read as Reply, a success as T. If a success cannot be read, the error has no
    // kind, since the work may have been taken.
    if (!response->IsSuccess()) return Complaint(*response);
    return Wrap(kInvalid, json::Read<T>(response->body));
  }

  // Of a server that is not well, or does not know us, only that counts.
  static Error Complaint(const http::Response& response) {
    // A body that is no such JSON counts as an empty Reply, and the status takes its place: 400
    // with "<html>" gives "coder bridge: HTTP 400 (internal)".
    const Reply reply = json::Read<Reply>(response.body).value_or(Reply());
    const Error refused =
        reply.code.empty() ? Refused("internal", Format("HTTP {}", response.status)) : Refused(reply.code, reply.error);
    // These statuses outweigh the code in the body: 503 with "unknown_project" is still reported
    // as unreachable, with the refusal only in its text.
    const bool is_ill = response.status >= 500 || response.status == 401 || response.status == 403;
    return is_ill ? Error("coding agent not reachable: " + refused.text(), Failure(failure::kUnreachable)) : refused;
  }

  const std::string url_;
  const std::string key_;
  const http::Client client_;
};

class BusBridge final : public Provider {
 public:
  explicit BusBridge(std::unique_ptr<const Transport> transport) : transport_(std::move(transport)) {}

  Result<Snapshot> Look(const Context& ctx) override {
    Reply reply = TRY(Ask(ctx, {.op = "snapshot"}));
    // The answer was readable and held no error, yet lacks what was asked for; no kind is given.
    if (!reply.snapshot) return Error(Format("{}: no snapshot in answer", kBridge));
    return *std::move(reply.snapshot);
  }

  Result<Receipt> Submit(const Context& ctx, const Request& request) override {
    Reply reply = TRY(Ask(ctx, {.op = "submit", .request = request}));
    if (!reply.receipt) return Error(Format("{}: no receipt in answer", kBridge));
    return *std::move(reply.receipt);
  }

 private:
  // Handles all failures that both operations share, so callers only check for their own field.
  Result<Reply> Ask(const Context& ctx, const Op& op) const {
    const Result<std::string> answer = transport_->Ask(ctx, {.conversation = "coder", .input = json::Write(op)});
    if (!answer) return Unreachable(answer.error());
    Reply reply = TRY(Wrap(kInvalid, json::Read<Reply>(*answer)));
    // Either field alone makes it a refusal, as an agent may send a code without a text or the
    // reverse.
    if (!reply.error.empty() || !reply.code.empty()) return Refused(reply.code, reply.error);
    return reply;
  }

  const std::unique_ptr<const Transport> transport_;
};

}  // namespace

std::unique_ptr<Provider> OverHttp(Server server) { return std::make_unique<HttpBridge>(std::move(server)); }

std::unique_ptr<Provider> OverBus(std::unique_ptr<const Transport> transport) {
  return std::make_unique<BusBridge>(std::move(transport));
}

}  // namespace kesp::agents::coder

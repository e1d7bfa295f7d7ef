/*
 * Carries one turn to an agent and brings back its answer, either over NATS or from an HTTP
 * server. Both ways send the turn as JSON, wait under the caller's context, accept at most 4 MiB,
 * and return trimmed text or an error that begins with the agent's name. Errors get words for the
 * caller while their cause stays attached, and the HTTP way marks those after which the agent may
 * have done the work all the same. IsOnBus tells which of the two factories an address belongs to.
 */
#include "agents/turn.h"

#include <ranges>
#include <utility>

#include "base/http/client.h"
#include "base/http/url.h"
#include "base/json_fields.h"
#include "base/log.h"
#include "base/text.h"
#include "base/time.h"
#include "bus/nats.h"
#include "core/ports/agent.h"

namespace kesp::agents {

// The form of a turn on the bus; over HTTP, RequestFor builds its own body. A turn without
// instructions or model is written without these fields.
JSON_FIELDS(Turn,
            Field("conversation", &Turn::conversation),
            Field("input", &Turn::input),
            Field("instructions", &Turn::instructions, kOmitEmpty),
            Field("model", &Turn::model, kOmitEmpty))

namespace {

// 4 × 1048576 = 4194304. The bus transport checks it once the reply is here, while the HTTP client
// gets it as its cap.
constexpr size_t kLongestAnswer = 4 << 20;  // bytes
constexpr size_t kLongestComplaint = 300;   // characters
constexpr size_t kLongestCode = 40;
constexpr std::string_view kBus = "nats:";

// Keeps the promise that an answer is never empty. White space alone counts as empty: " " becomes
// an error, " Das Roma. " becomes "Das Roma.".
Result<std::string> NotEmpty(const std::string& name, std::string_view answer) {
  answer = text::Trim(answer);
  if (answer.empty()) return Error(name + ": no message in response");
  return std::string(answer);
}

// What an agent on the bus answers.
struct Reply {
  std::string text;
  std::string error;
  std::string code;
};
const json::Table& JsonTable(const Reply*);

JSON_FIELDS(Reply, Field("text", &Reply::text), Field("error", &Reply::error), Field("code", &Reply::code))

class BusTransport final : public Transport {
 public:
  BusTransport(std::string name, std::string subject, bus::Nats& bus)
      : name_(std::move(name)), subject_(std::move(subject)), bus_(bus) {}

  Result<std::string> Ask(const Context& ctx, const Turn& turn) const override {
    bus::Message message = {
        .subject = subject_, .data = json::Write(turn), .headers = {{"Agent-Session-Key", turn.conversation}}};
    // The agent cannot see this context, so the time left is added to the system clock and sent as
    // a point in time: with 10 s left at 12:00:00 the header says 12:00:10. A context without a
    // deadline has max() here, which is no time to send, so the header is left out.
    if (ctx.deadline() != Monotonic::time_point::max()) {
      const Time deadline = SystemNow() + (ctx.deadline() - Monotonic::now());
      message.headers.emplace_back("Agent-Deadline", Rfc3339(deadline.In({})));
    }
    const Result<bus::Message> answer = bus_.Request(ctx, std::move(message));
    if (!answer) return Explain(answer.error());
    if (answer->data.size() > kLongestAnswer) {
      return Error(Format("{}: reply larger than {} bytes", name_, kLongestAnswer));
    }
    const Reply reply = TRY(Wrap(name_ + ": invalid reply", json::Read<Reply>(answer->data)));
    // An error takes precedence: a text in the same reply is then ignored.
    if (reply.error.empty()) return NotEmpty(name_, reply.text);
    // The code is optional: "denied" adds " (denied)" to the message, an empty one adds nothing.
    // Both parts are the agent's own words and are therefore cut.
    const std::string code = reply.code.empty() ? "" : Format(" ({})", text::Truncate(reply.code, kLongestCode));
    return Error(Format("{}: {}{}", name_, text::Truncate(reply.error, kLongestComplaint), code));
  }

 private:
  // The payloads of the bus stay, so that callers see whether the agent has got the turn.
  Error Explain(const Error& error) const {
    // Starts with the words of the bus and replaces them for the kinds of error known here. The
    // checks are not exclusive: the last one that matches wins, so their order matters.
    std::string text = error.text();
    if (error.Is<bus::NobodyListens>()) text = "agent not reachable: nobody answers on " + subject_;
    if (error.Is<bus::NotConnected>()) text = "agent not reachable: " + text;
    if (error.Is<DeadlinePassed>()) text = "no answer within the maximum turn time";
    if (error.Is<Cancelled>()) text = "turn cancelled";
    return Error::Because(Format("{}: {}", name_, text), {error});
  }

  const std::string name_;
  const std::string subject_;
  bus::Nats& bus_;
};

// The last message among what an agent's server put out: before it may stand what the agent thought and looked up.
std::string LastMessage(const json::Value& response) {
  // Goes backwards and passes over messages without readable text, so a last message that holds
  // only a refusal gives way to the one before it. The text parts of one message are joined
  // without a separator. Missing fields read as empty, so a body such as [] ends in "".
  for (const json::Value& item : std::views::reverse(response["output"].ListOrEmpty())) {
    if (item["type"].TextOrEmpty() != "message") continue;
    std::string said;
    for (const json::Value& part : item["content"].ListOrEmpty()) {
      const std::string& type = part["type"].TextOrEmpty();
      if (type == "output_text" || type == "text") said += part["text"].TextOrEmpty();
    }
    if (!text::Trim(said).empty()) return said;
  }
  return "";
}

class HttpTransport final : public Transport {
 public:
  explicit HttpTransport(Server server) : server_(std::move(server)) {}

  Result<std::string> Ask(const Context& ctx, const Turn& turn) const override {
    const std::string& name = server_.name;
    const Result<http::Response> answer = client_.Fetch(ctx, RequestFor(turn));
    if (!answer) return Explain(answer.error());
    const http::Response& response = *answer;
    if (!response.IsSuccess()) {
      // Pages like this one are for whoever looks after the server, not for the ears of whoever asked.
      const std::string page = text::Without(text::OneLine(response.body), server_.key);
      log::Warn("agent refused",
                {{"agent", name}, {"status", response.status}, {"body", text::Truncate(page, kLongestComplaint)}});
      const Error refused(Format("{}: HTTP {}", name, response.status));
      // Whoever sent this status has stopped waiting, but the agent may still be at work.
      return response.status == kGatewayTimeout ? Lost(refused) : refused;
    }
    const json::Value body = TRY(Wrap(name + ": response", json::Parse(response.body)));
    return NotEmpty(name, LastMessage(body));
  }

 private:
  static constexpr int kGatewayTimeout = 504;  // of a server in between, which does not wait as long as we do

  // Keeps the text of `why` and attaches both AnswerLost and `why` itself, so that callers can ask
  // for either.
  static Error Lost(const Error& why) { return Error::Because(why.text(), {Error("", core::AnswerLost()), why}); }

  Error Explain(const Error& error) const {
    // Without a connection the agent never got the turn, so nothing is lost. After any other
    // connection failure, or a response that came only in part, it may have acted already.
    const bool has_it = error.Is<http::ConnectionFailed>() && !error.Is<http::NotConnected>();
    const Error explained = Wrap(server_.name, error);
    return has_it || error.Is<http::Partial>() ? Lost(explained) : explained;
  }

  http::Request RequestFor(const Turn& turn) const {
    json::Object body = {{"input", turn.input},
                         {"conversation", turn.conversation},
                         {"store", true},
                         {"instructions", turn.instructions}};
    // Left out when empty, whereas the instructions are sent even when they are empty.
    if (!turn.model.empty()) body.Set("model", turn.model);
    http::Request request = http::PostJson(http::WithoutSlash(server_.url) + "/v1/responses", json::Write(body));
    http::Authorize(request, server_.key);
    // Keeps the client from repeating the request by itself when a connection breaks.
    request.once = true;  // it may be about a message to somebody
    if (!server_.conversation_header.empty()) {
      request.headers.push_back({server_.conversation_header, turn.conversation});
    }
    return request;
  }

  const Server server_;
  const http::Client client_{{.limit = {}, .cap = kLongestAnswer}};  // the context alone limits an agent's work
};

}  // namespace

bool IsOnBus(std::string_view address) { return address.starts_with(kBus); }

Result<std::unique_ptr<Transport>> OverBus(std::string name, const std::string& address, bus::Nats* bus) {
  std::string_view subject = std::string_view(address).substr(kBus.size());
  if (subject.starts_with("//")) subject.remove_prefix(2);
  // A request needs one definite subject. In NATS, * and > are wildcards for subscribers, and
  // white space separates the parts of a protocol line.
  if (subject.empty() || subject.find_first_of(" \t\r\n*>") != std::string_view::npos) {
    return Error(Format("{}: {} is not a NATS subject (nats:<subject>)", name, text::Quote(address)));
  }
  // Comes after the check of the subject, so that a malformed address is reported as such even
  // without a bus.
  if (bus == nullptr) return Error(Format("{}: {} needs a NATS connection (KESP_NATS_URL)", name, address));
  return std::make_unique<BusTransport>(std::move(name), std::string(subject), *bus);
}

std::unique_ptr<Transport> OverHttp(Server server) { return std::make_unique<HttpTransport>(std::move(server)); }

}  // namespace kesp::agents

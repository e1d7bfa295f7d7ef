/*
 * Places calls and announcements by asking a service over NATS. Dial and Announce each turn their
 * input into a JSON request, and Ask sends it and reads the JSON answer, which holds either an
 * action id or an error. The connection is made by the first call that needs it and then shared by
 * all later ones. MakeBus only checks and completes the settings, so a server that cannot be
 * reached shows up at the first call.
 */
#include "calls/asterisk/bus.h"

#include <chrono>
#include <utility>

#include "base/file.h"
#include "base/json_fields.h"
#include "base/keyed_mutex.h"
#include "bus/nats.h"

namespace kesp::calls::asterisk {
namespace {

struct CallRequest {
  std::string to;
  std::string originator;
  std::string caller_id;
};
// The number is written even if it is empty, the other two fields only if they hold something.
JSON_FIELDS(CallRequest, Field("to", &CallRequest::to), Field("originator", &CallRequest::originator, kOmitEmpty),
            Field("caller_id", &CallRequest::caller_id, kOmitEmpty))

struct AnnouncementRequest {
  std::string originator;
  std::string text;
  std::string language;
  std::string key;
};
JSON_FIELDS(AnnouncementRequest, Field("originator", &AnnouncementRequest::originator, kOmitEmpty),
            Field("text", &AnnouncementRequest::text), Field("lang", &AnnouncementRequest::language, kOmitEmpty),
            Field("key", &AnnouncementRequest::key, kOmitEmpty))

struct Answer {
  // Starts as false, so that success has to be stated by the answer.
  bool ok = false;
  std::string action_id;
  std::string error;
};
JSON_FIELDS(Answer, Field("ok", &Answer::ok), Field("action_id", &Answer::action_id), Field("error", &Answer::error))

class Bus final : public Dialer {
 public:
  explicit Bus(BusConfig config) : config_(std::move(config)) {}

  std::string Name() const override { return "asterisk-nats"; }
  bool CanAnnounce() const override { return !config_.announce_subject.empty(); }

  Result<std::string> Dial(const Context& ctx, const Call& call) override {
    // Filled by position, and all three are strings: a change to the order of the members would
    // swap them without a compiler error.
    const CallRequest request = {call.number, config_.originator, config_.caller_id};
    return Wrap(Name(), Ask(ctx, config_.subject, json::Write(request)));
  }

  Result<std::string> Announce(const Context& ctx, const Announcement& announcement) override {
    // Without a subject for announcements the base class gives the answer, and nothing is sent.
    if (!CanAnnounce()) return Dialer::Announce(ctx, announcement);
    const AnnouncementRequest request = {config_.originator, announcement.text, announcement.language,
                                         announcement.key};
    return Wrap(Name(), Ask(ctx, config_.announce_subject, json::Write(request)));
  }

 private:
  Result<std::string> Ask(const Context& ctx, const std::string& subject, std::string request) {
    // Connecting is bound by the caller's context alone. The time limit below starts afterwards
    // and covers just the request and its reply.
    const auto nats = TRY(Connected(ctx));
    const Context limited = ctx.Within(Times(std::chrono::milliseconds(1), config_.timeout_ms));
    const Result<bus::Message> reply = nats->Request(limited, {.subject = subject, .data = std::move(request)});
    // Has to come before the general case. When time runs out, the service may already have the
    // request and still act on it, so this error carries Unanswered(), which other failures do
    // not.
    if (!reply && reply.error().Is<DeadlinePassed>()) return Error(reply.error().text(), Unanswered());
    if (!reply) return reply.error();
    const Answer answer = TRY(Wrap("invalid reply", json::Read<Answer>(reply->data)));
    // An answer such as {"ok": false} has no reason in it and is reported as "refused".
    if (!answer.ok) return Error(answer.error.empty() ? "refused" : answer.error);
    return answer.action_id;
  }

  // The first call makes the connection, which then stays.
  Result<bus::Nats*> Connected(const Context& ctx) {
    // Callers that arrive during an attempt wait here, at most as long as their context allows,
    // and then find the pointer set.
    const KeyedMutex::Hold turn = TRY(connecting_.Lock(ctx, ""));
    if (nats_ != nullptr) return nats_.get();
    // A failed attempt returns from here with nats_ still null, so the next call tries again.
    std::unique_ptr<bus::Nats> nats = TRY(bus::Nats::Connect({.url = config_.url,
                                                              .creds = file::ExpandHome(config_.creds),
                                                              .user = config_.user,
                                                              .password_file = file::ExpandHome(config_.password_file),
                                                              .tls_cert = file::ExpandHome(config_.tls_cert),
                                                              .tls_key = file::ExpandHome(config_.tls_key),
                                                              .tls_ca = file::ExpandHome(config_.tls_ca),
                                                              .name = "kesp-dialer"}));
    nats_ = std::move(nats);
    // The pointer stays valid after the lock is released, because nats_ is set once and not
    // replaced while the Bus exists.
    return nats_.get();
  }

  const BusConfig config_;
  KeyedMutex connecting_;  // guards the pointer
  std::unique_ptr<bus::Nats> nats_;
};

}  // namespace

JSON_FIELDS(BusConfig, Field("url", &BusConfig::url), Field("user", &BusConfig::user),
            Field("password_file", &BusConfig::password_file), Field("creds", &BusConfig::creds),
            Field("tls_cert", &BusConfig::tls_cert), Field("tls_key", &BusConfig::tls_key),
            Field("tls_ca", &BusConfig::tls_ca), Field("subject", &BusConfig::subject),
            Field("originator", &BusConfig::originator), Field("caller_id", &BusConfig::caller_id),
            Field("timeout_ms", &BusConfig::timeout_ms), Field("announce_subject", &BusConfig::announce_subject))

Result<std::shared_ptr<Dialer>> MakeBus(BusConfig config) {
  if (config.url.empty()) return Error("asterisk-nats: url is required");
  // An empty subject in the settings means the default, which is taken from a fresh BusConfig.
  if (config.subject.empty()) config.subject = BusConfig().subject;
  // Zero or less would leave no time for a reply, so it becomes 5 seconds.
  if (config.timeout_ms <= 0) config.timeout_ms = 5'000;
  return std::make_shared<Bus>(std::move(config));
}

}  // namespace kesp::calls::asterisk

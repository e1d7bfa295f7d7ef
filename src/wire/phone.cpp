// Texts for the user's phone.
#include <chrono>
#include <memory>
#include <string>
#include <string_view>
#include <utility>

#include "base/text.h"
#include "messaging/secrets.h"
#include "wire/application.h"
#include "wire/components.h"

namespace kesp::wire {
namespace {

// Secrets do not leave the house; account numbers do, as people send them to themselves on purpose.
Result<json::Object> Share(const SendToMe& send, const Context& ctx, const std::string& text) {
  constexpr size_t kPreview = 80;  // characters
  // Redacted before anything else happens: both the sent text and the preview are made from the
  // result, so a secret shows up in neither.
  const messaging::Redacted shown = messaging::RedactSecrets(text, messaging::BankAccounts::kKept);
  // A failed delivery returns its error here, so no preview is reported for a text that did not go
  // out.
  std::string channel = TRY(send(ctx, shown.text));
  json::Object sent = {{"channel", std::move(channel)}, {"preview", text::Truncate(shown.text, kPreview)}};
  if (!shown.kinds.empty()) sent.Set("redacted", json::Array(shown.kinds.begin(), shown.kinds.end()));
  return sent;
}

}  // namespace

// The push client has to exist before SenderToMe is asked, which otherwise finds no phone. Without
// any way to send, the sharing service is left as it was.
Result<> AddPhone(Application& app) {
  constexpr int kAttempts = 8;  // over two minutes: as long as an alarm rings
  const Options& options = app.options;
  if (!options.ntfy_url.empty()) {
    app.phone = std::make_unique<const capture::Push>(
        capture::Push::Options{.url = options.ntfy_url, .token = options.ntfy_token, .attempts = kAttempts});
  }
  if (SendToMe send = SenderToMe(app)) SetSenderToMe(app, std::move(send));
  return {};
}

// Replaces the sharing service of the pipeline; the sender is moved into it and lives as long as
// it does.
void SetSenderToMe(Application& app, SendToMe send) {
  app.pipeline.parts().services.share = [send = std::move(send)](const Context& ctx, const std::string& text) {
    return Share(send, ctx, text);
  };
}

// Gives an empty function when nothing can be sent, which callers must test for. "late:watch"
// stores texts for the device "watch" and reports "late:watch" as the channel. A bare "late:"
// names no device and, like "off", gives no sender. The senders refer to the application, so it
// must outlive them.
SendToMe SenderToMe(Application& app) {
  constexpr std::string_view kLate = "late:";
  const std::string mode(text::Trim(app.options.send_to_me));
  if (mode.starts_with(kLate) && mode.size() > kLate.size()) {
    return
        [&app, mode, device = mode.substr(kLate.size())](const Context& ctx, std::string text) -> Result<std::string> {
          // Null when the context carries no request; the speaker is then left empty.
          const auto* const request = ctx.Get<core::Request>();
          app.late.Add({.at = app.options.now(),
                        .device = device,
                        .speaker = request != nullptr ? request->speaker : "",
                        .text = std::move(text)});
          return mode;
        };
  }
  if (app.phone == nullptr || (!mode.empty() && mode != "ntfy")) return {};
  return [&app](const Context& ctx, std::string text) -> Result<std::string> {
    constexpr std::chrono::seconds kPatience(7);  // somebody waits to hear of it
    TRY(app.phone->Send(ctx.Within(kPatience), {.text = std::move(text), .title = "kesp"}));
    return "ntfy";
  };
}

}  // namespace kesp::wire

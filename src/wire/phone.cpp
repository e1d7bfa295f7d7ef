// Texts for the user's phone.
#include <chrono>
#include <memory>
#include <string>
#include <string_view>
#include <utility>

#include "base/text.h"
#include "wire/application.h"
#include "wire/components.h"

namespace kesp::wire {

Result<> AddPhone(Application& app) {
  constexpr int kAttempts = 8;  // over two minutes: as long as an alarm rings
  const Options& options = app.options;
  if (options.ntfy_url.empty()) return {};
  app.phone = std::make_unique<const capture::Push>(
      capture::Push::Options{.url = options.ntfy_url, .token = options.ntfy_token, .attempts = kAttempts});
  return {};
}

SendToMe SenderToMe(Application& app) {
  constexpr std::string_view kLate = "late:";
  const std::string mode(text::Trim(app.options.send_to_me));
  if (mode.starts_with(kLate) && mode.size() > kLate.size()) {
    return
        [&app, mode, device = mode.substr(kLate.size())](const Context& ctx, std::string text) -> Result<std::string> {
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

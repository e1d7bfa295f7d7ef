/*
 * Posts a notice to ntfy and repeats it while that may help: Try sends it once and marks refusals
 * that will last as final, and Send weighs that mark, the attempts and the hang-ups.
 */
#include "capture/push/push.h"

#include <utility>

#include "base/text.h"
#include "capability/target.h"

namespace kesp::capture {
namespace {

constexpr int kMostHangUps = 3;

// Whether the service had the notice, most likely, before it hung up.
bool HungUp(const Error& error) { return error.Is<http::ConnectionFailed>() && !error.Is<http::NotConnected>(); }

}  // namespace

Result<> Push::Send(const Context& ctx, const Notice& notice) const {
  constexpr std::chrono::seconds kLater(20);  // when a service that was just starting is there
  int hang_ups = 0;
  Duration wait = std::chrono::seconds(1);
  for (int attempt = 1;; ++attempt) {
    Result<> sent = Try(ctx, notice);
    // Hang-ups are counted over all attempts, not only successive ones.
    if (!sent && HungUp(sent.error()) && ++hang_ups == kMostHangUps) {
      return Error(Format("ntfy: {}", sent.error().text()), capability::Failure("", true));
    }
    if (sent || attempt >= options_.attempts || capability::IsFinal(sent.error())) return Wrap("ntfy", std::move(sent));
    // Without hang-ups, four attempts wait 1, 2 and 4 seconds between them. After the second
    // hang-up the wait is 20 seconds, since a third ends it all.
    TRY(options_.pause(ctx, hang_ups == kMostHangUps - 1 ? kLater : wait));
    wait *= 2;
  }
}

Result<> Push::Try(const Context& ctx, const Notice& notice) const {
  http::Request request = {.method = "POST", .url = options_.url, .body = notice.text, .once = true};
  request.headers = {{"Title", text::OneLine(notice.title)}, {"Tags", notice.tags}};
  if (notice.urgent) request.headers.push_back({"Priority", "high"});
  if (!notice.link.empty()) {
    request.headers.push_back({"Click", notice.link});
    request.headers.push_back({"Actions", Format("view, {}, {}", notice.label, notice.link)});
  }
  http::Authorize(request, options_.token);

  const http::Reader answer = TRY(options_.client.Open(ctx, std::move(request)));
  const int status = answer.status();
  if (status < 300) return {};
  // A 503 or 429 may be tried again, while a 404 is final.
  const bool may_pass = status >= 500 || status == 429;
  return Error(Format("status {}", status), capability::Failure("", !may_pass));
}

}  // namespace kesp::capture

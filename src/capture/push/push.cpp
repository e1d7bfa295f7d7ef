#include "capture/push/push.h"

#include <utility>

#include "base/text.h"
#include "capability/target.h"

namespace kesp::capture {

Result<> Push::Send(const Context& ctx, const Notice& notice) const {
  Result<> sent = Try(ctx, notice);
  Duration wait = std::chrono::seconds(1);
  for (int attempt = 1; attempt < options_.attempts && !sent && !capability::IsFinal(sent.error()); ++attempt) {
    TRY(options_.pause(ctx, wait));
    wait *= 2;
    sent = Try(ctx, notice);
  }
  return Wrap("ntfy", std::move(sent));
}

Result<> Push::Try(const Context& ctx, const Notice& notice) const {
  http::Request request = {.method = "POST", .url = options_.url, .body = notice.text};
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
  const bool may_pass = status >= 500 || status == 429;
  return Error(Format("status {}", status), capability::Failure("", !may_pass));
}

}  // namespace kesp::capture

#include "pipeline/road/share.h"

#include "base/text.h"

namespace kesp::pipeline {

Result<json::Object> Send(const Parts& parts, const Context& ctx, const core::ShareItem& item) {
  return parts.services.share(ctx, item.source.empty() ? item.text : item.text + "\n" + item.source);
}

std::optional<Reply> Sharing::Handle(Command command) const {
  const core::Request& request = command.request();
  core::Params& params = command.action.params;
  command.action.rules = {"V54"};
  const auto end = [&](core::Status status, std::string_view failure, std::string_view reason) {
    params.Set("failure", failure);
    return End(command, std::move(status), reason);
  };
  if (!command.is_private()) {
    return end(core::status::kRejected, "private", "only for the owner, not from a public room");
  }
  const std::shared_ptr<const core::ShareItem> item = command.session().share;
  if (item == nullptr || request.recorded_at - item->at > parts_.windows.session) {
    return end(core::status::kRejected, "nothing", "nothing to send");
  }
  if (!parts_.services.share) {
    return end(core::status::kRejected, "not_configured", "no channel to the user's phone");
  }
  params.Set("kind", item->kind);
  if (parts_.test) {
    params.Set("dry_run", true);
    return End(command, core::status::kDraft, "test mode: nothing sent");
  }
  const Result<json::Object> sent = Send(parts_, command.ctx, *item);
  if (!sent) return end(core::status::kError, "unavailable", "send to me: " + sent.error().text());
  for (const auto& [key, value] : *sent) params.Set(key, value);
  return End(command, core::status::kDone);
}

}  // namespace kesp::pipeline

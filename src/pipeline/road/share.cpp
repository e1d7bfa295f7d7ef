/*
 * Passes the session's shared item to the phone service. The checks run from privacy over the item
 * to the channel, and each ends the command with its own rejection, so the service is called only
 * when all hold. What it answers is copied into the action's params.
 */
#include "pipeline/road/share.h"

namespace kesp::pipeline {

Result<json::Object> Send(const Parts& parts, const Context& ctx, const core::ShareItem& item) {
  return parts.services.share(ctx, item.source.empty() ? item.text : item.text + "\n" + item.source);
}

std::optional<Reply> Sharing::Handle(Command command) const {
  const core::Request& request = command.request();
  core::Params& params = command.action.params;
  command.action.rules = {"V54"};
  if (!command.is_private()) {
    return End(command, core::status::kRejected, "only for the owner, not from a public room", "private");
  }
  const std::shared_ptr<const core::ShareItem> item = command.session().share;
  // An item older than the session window counts as none; one exactly as old as the window still
  // goes.
  if (item == nullptr || request.recorded_at - item->at > parts_.windows.session) {
    return End(command, core::status::kRejected, "nothing to send", "nothing");
  }
  if (!parts_.services.share) {
    return End(command, core::status::kRejected, "no channel to the user's phone", "not_configured");
  }
  params.Set("kind", item->kind);
  // Comes after the checks, so a test run gets the same rejections as a real one.
  if (parts_.test) {
    params.Set("dry_run", true);
    return End(command, core::status::kDraft, "test mode: nothing sent");
  }
  const Result<json::Object> sent = Send(parts_, command.ctx, *item);
  if (!sent) return End(command, core::status::kError, "send to me: " + sent.error().text(), "unavailable");
  for (const auto& [key, value] : *sent) params.Set(key, value);
  return End(command, core::status::kDone);
}

}  // namespace kesp::pipeline

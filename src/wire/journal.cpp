// What people tell is kept in the journal, where no other target takes it.
#include <memory>
#include <string_view>
#include <utility>

#include "core/request.h"
#include "wire/application.h"
#include "wire/components.h"

namespace kesp::wire {
namespace {

constexpr const char* kKept[] = {
    "event.create", "idea.create", "list.add",        "list.clear",         "list.remove",
    "message.send", "note.create", "query.calendar",  "query.event_search", "query.free_time",
    "query.list",   "query.todos", "reminder.create", "todo.create",        "todo.complete",
};

}  // namespace

// Sets both ways into the inbox together, the bound capability and the function of the pipeline,
// so that they cannot lead to different targets. The target must not be null.
void SetInbox(Application& app, std::shared_ptr<capability::Target> target) {
  app.inbox = std::move(target);
  app.targets.Bind("inbox", app.inbox);
  // Holds a plain reference; app.inbox is what keeps the target alive for it.
  app.pipeline.parts().inbox = [&target = *app.inbox](const Context& ctx, std::string_view id,
                                                      const core::Action& action) {
    const auto* const request = ctx.Get<core::Request>();
    // Keeps the whole sentence from the context rather than the parameters of the action, and an
    // empty text if there is no request.
    const core::Action entry = {.capability = "inbox",
                                .params = {{"text", request != nullptr ? request->text : ""},
                                           {"reason", action.reason},
                                           {"capability", action.capability}}};
    return target.Execute(ctx, id, entry);
  };
}

Result<> AddJournal(Application& app) {
  for (const char* capability : kKept) app.targets.Bind(capability, app.stores.journal);
  app.targets.Bind("feedback", app.stores.feedback);
  // Needs the journal to be open already, since SetInbox dereferences it.
  SetInbox(app, app.stores.journal);
  return {};
}

}  // namespace kesp::wire

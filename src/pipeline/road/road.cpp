// The order of steps.
#include <algorithm>
#include <utility>

#include "base/contains.h"
#include "base/guard.h"
#include "base/text.h"
#include "pipeline/road/domain.h"
#include "pipeline/road/history.h"
#include "pipeline/road/message.h"
#include "pipeline/road/sent.h"
#include "pipeline/road/todos.h"
#include "pipeline/road/unserved.h"
#include "pipeline/words/slots.h"

namespace kesp::pipeline {
namespace {

// What steers the dialogue: the device or the next sentence makes something of it, and nothing is left to do.
Reply Steer(const Command& command) {
  const std::string_view capability = command.intent.capability;
  if (capability == "system.repeat") return SayAgain(command);
  Reply reply = End(command, capability == "system.cancel" ? core::status::kDiscarded : core::status::kDone);
  // The slots go into the action just as they were spoken, because Handle takes this path before
  // it gets to Fill.
  for (const auto& [slot, said] : command.intent.spans) reply.action.params.Set(slot, said);
  if (capability == "system.cancel") reply.say = "Okay.";  // nothing waited, and what was done before stays
  return reply;
}

}  // namespace

std::string Command::Said(std::string_view slot) const { return std::string(words::Said(intent, slot)); }

// The place tells apart the commands of one request: request r5 with place 1 gives "r5#1".
std::string Command::Key() const { return Format("{}#{}", request().id, place); }

// The order of adding counts: Handle asks the domains in this order and takes the first reply it
// gets.
void Road::Add(std::unique_ptr<Domain> domain) { domains_.push_back(std::move(domain)); }

bool Road::Serves(std::string_view capability) const {
  return std::ranges::any_of(domains_,
                             [&](const auto& domain) { return Contains(domain->Capabilities(), capability); });
}

// Points into the catalog instead of copying the entry; null means that the capability is unknown.
const capability::Capability* Road::Known(std::string_view capability) const {
  const auto known = parts_.catalog.find(capability);
  return known == parts_.catalog.end() ? nullptr : &known->second;
}

// The context must hold a request, because the language is looked up from it.
Command Road::Begin(const Context& ctx, core::Intent intent, int place) const {
  // Must come before the intent is moved below, or the capability would be read from an emptied
  // intent.
  core::Action action{.capability = intent.capability, .certainty = core::certainty::kSure};
  return {.ctx = ctx,
          .language = parts_.LanguageOf(*ctx.Get<core::Request>()),
          .intent = std::move(intent),
          .place = place,
          .action = std::move(action)};
}

Reply Road::Handle(const Command& command) const {
  core::Intent intent = command.intent;
  // Works on a copy and runs before Begin, which takes the action's capability from the intent.
  NameList(intent, *command.language.words);
  Command begun = Begin(command.ctx, std::move(intent), command.place);
  const std::string& id = begun.intent.capability;
  if (id == "inbox") {
    begun.action.params.Set("rest", begun.Said("text"));
    return End(begun, core::status::kInbox, "cannot be done later");
  }
  const capability::Capability* capability = Known(id);
  if (capability == nullptr) return End(begun, core::status::kRejected, "unknown capability");

  if (id == "system.cancel" || id == "system.undo") {
    if (std::optional<Reply> late = TooLate(parts_, begun)) return *std::move(late);
  }
  bool is_served = false;
  for (const std::unique_ptr<Domain>& domain : domains_) {
    if (!Contains(domain->Capabilities(), id)) continue;
    // A domain declines by returning nothing. Then the next one is asked, and after the last the
    // general road goes on, without Unserved.
    if (std::optional<Reply> reply = domain->Handle(begun)) return *std::move(reply);
    is_served = true;
  }
  if (!is_served) {
    if (std::optional<Reply> reply = Unserved(begun)) return *std::move(reply);
  }
  if (capability->risk == capability::risk::kSystem) return Steer(begun);

  Fill(begun);
  if (id == "todo.complete") {
    if (std::optional<Reply> asked = FindTodo(begun, parts_.targets)) return *std::move(asked);
  }
  // Comes before Decide, so that the decision is made on the direct wording. KeepToChannel follows
  // it, because it works on the decision.
  if (id == "message.send") SpeakDirectly(begun);
  core::Decision decision = Decide(begun);
  if (id == "message.send") KeepToChannel(begun, decision);
  return Conclude(begun, decision);
}

Reply Road::Handle(const Context& ctx, core::Intent intent, int place) const {
  const Command command = Begin(ctx, std::move(intent), place);
  // Begin stays outside Do, so that after an error there is still a command to end in the inbox,
  // with the error's text as the reason.
  const Result<Reply> reply = Do("command", [&]() -> Result<Reply> { return Handle(command); });
  return reply ? *reply : End(command, core::status::kInbox, reply.error().text());
}

}  // namespace kesp::pipeline

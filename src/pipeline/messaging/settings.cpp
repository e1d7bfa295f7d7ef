#include "pipeline/messaging/settings.h"

#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <variant>
#include <vector>

#include "base/text.h"
#include "pipeline/messaging/meant.h"

namespace kesp::pipeline {
namespace {

using core::status::kRejected;

// Nothing is kept without a yes.
Reply Confirm(Command command) {
  command.action.reason = command.interactive() ? "read back before it is stored" : "needs a spoken yes";
  return Ask(command, {});
}

bool IsOfDirectory(const core::PersonValue& person) { return IsFound(person) && !IsContact(person.id); }

}  // namespace

Reply AskToLink(const Road& road, messaging::Service& chats, Command command) {
  const messaging::Config& config = chats.config();
  const std::optional<messaging::Default> way = WayIn(config, command);
  if (!way) return RefuseWay(command);
  const Result<std::shared_ptr<const messaging::Book>> book = chats.GetBook(command.ctx);
  if (!book) return Fail(command, book.error());
  const std::string handle = command.Said("handle");
  const std::vector<const messaging::Endpoint*> found = (*book)->FindHandle(handle, *way);
  core::Params& params = command.action.params;
  params.Set("handle", handle);
  params.Set("route_label", config.Label(*way));
  if (found.size() != 1) {
    return End(command, kRejected, Format("{} chats named {}", found.size(), text::Quote(handle)),
               found.empty() ? "not_found" : "ambiguous");
  }
  params.Set("endpoint", found.front()->key);
  params.Set("chat", found.front()->chat);
  params.Set("route_label", config.Label(*found.front()));
  const std::string name = command.Said("person");
  const core::PersonValue person = Meant(road, config, **book, command).Person(name);
  const bool is_known = IsOfDirectory(person) && person.certainty == core::certainty::kSure;
  params.Set("linked_person", is_known ? person.id : "");
  params.Set("linked_name", is_known ? person.name : name);
  return Confirm(std::move(command));
}

Reply AskToUnlink(const Road& road, messaging::Service& chats, Command command) {
  const Result<std::shared_ptr<const messaging::Book>> book = chats.GetBook(command.ctx);
  if (!book) return Fail(command, book.error());
  core::PersonValue person;
  const std::string name = command.Said("person");
  if (!name.empty()) person = Meant(road, chats.config(), **book, command).Person(name);
  const auto link = chats.state().LastLink(IsOfDirectory(person) ? person.id : "", name);
  if (!link) {
    const bool is_open = !name.empty() && !IsFound(person) && !person.candidates.empty();
    return is_open ? AskWho(command, person) : End(command, kRejected, "no link to forget", "not_found");
  }
  const auto& [key, linked] = *link;
  core::Params& params = command.action.params;
  params.Set("endpoint", key);
  params.Set("linked_person", linked.person);
  params.Set("linked_name", linked.name);
  if (const messaging::Endpoint* const endpoint = (*book)->Find(key)) {
    if (endpoint->name != linked.name) params.Set("handle_name", endpoint->name);
    params.Set("route_label", chats.config().Label(*endpoint));
  }
  return Confirm(std::move(command));
}

Reply AskForDefault(const Road& road, messaging::Service& chats, Command command) {
  const messaging::Config& config = chats.config();
  const std::optional<messaging::Default> way = WayIn(config, command);
  if (!way) return RefuseWay(command);
  const std::string name = command.Said("person");
  if (name.empty() || way->empty()) return End(command, kRejected, "a default needs a person and a messenger");
  const Result<std::shared_ptr<const messaging::Book>> book = chats.GetBook(command.ctx);
  if (!book) return Fail(command, book.error());
  const core::PersonValue person = Meant(road, config, **book, command).Person(name);
  if (!IsFound(person)) return AskWho(command, person);
  core::Params& params = command.action.params;
  params.Set("person", person.id);
  params.Set("person_name", person.name);
  if (const auto fixed = config.defaults.find(person.id); fixed != config.defaults.end()) {
    params.Set("route_label", config.Label(fixed->second));
    return End(command, kRejected, "the messaging file has a default", "configured");
  }
  const Result<messaging::Resolution> route = chats.Resolve(command.ctx, person.id, *way);
  if (!route) return Fail(command, route.error());
  const std::string label = config.Label(*way);
  if (!std::holds_alternative<messaging::Chosen>(*route) && !std::holds_alternative<messaging::WhichOne>(*route)) {
    params.Set("route_missing", label);
    return End(command, kRejected, "not reachable that way");
  }
  params.Set("route_label", label);
  params.Set("identity", way->identity);
  params.Set("network", way->network);
  return Confirm(std::move(command));
}

Reply KeepSetting(messaging::Service& chats, const Command& command) {
  const core::Params& params = command.action.params;
  const std::string endpoint = params.Text("endpoint");
  const std::string_view capability = command.action.capability;
  const Result<> kept =
      capability == "message.link" ? chats.Link(endpoint, params.Text("linked_person"), params.Text("linked_name"))
      : capability == "message.unlink"
          ? chats.Unlink(endpoint)
          : chats.state().SetDefault(params.Text("person"), {params.Text("identity"), params.Text("network")});
  return kept ? End(command, core::status::kDone) : Fail(command, kept.error());
}

}  // namespace kesp::pipeline

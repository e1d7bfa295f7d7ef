/*
 * Readies an application for playing cases: Isolate replaces the targets of plugins, the calendar
 * and the sender to the user, then has Check go through the parts and bindings. The other
 * connections that Check looks for are not replaced but refused, with an error that tells the
 * first one found. The order matters, as Check looks at the bindings that the replacements have
 * just made. After an error the replacements stay in place.
 */
#include "eval/isolation.h"

#include <algorithm>
#include <memory>
#include <string_view>
#include <typeinfo>
#include <utility>

#include "agents/coder/fixture.h"
#include "base/text.h"
#include "calendar/target.h"
#include "capability/mock.h"
#include "capability/plugins.h"
#include "capture/maps/map_links.h"
#include "eval/fakes.h"
#include "home/file_home.h"
#include "home/target.h"
#include "messaging/memory.h"
#include "wire/components.h"

namespace kesp::eval {
namespace {

template <class T, class From>
bool Is(const From* object) {
  // A null pointer gives false, so a part that is missing is taken as not of the wanted type.
  return dynamic_cast<const T*>(object) != nullptr;
}

bool IsReal(const agents::coder::Service* coder) {
  return coder != nullptr && !Is<agents::coder::Fixture>(&coder->provider());
}

bool HasRealChats(const wire::Application& app) {
  if (app.chats == nullptr) return false;
  // Networks in memory are not enough, since a state file would still tie the chats to the disk.
  return !Is<messaging::Memory>(app.networks.get()) || !app.chats->config().state_file.empty();
}

bool HasRealMail(const wire::Application& app) {
  if (app.mail == nullptr) return false;
  // The model is compared by identity with the provider found under "mail"; a model from elsewhere
  // does not count as reading for real.
  const bool reads_for_real = app.mail->model() != nullptr && app.mail->model() == app.providers.Find("mail").get();
  return app.mail->config().provider != "memory" || !app.mail->config().state_file.empty() || reads_for_real;
}

bool HasRealAgents(const wire::Application& app) {
  return !std::ranges::all_of(app.agents, [](const auto& agent) { return Is<FakeAgent>(agent.get()); });
}

bool IsInMemory(const calendar::Target& target) {
  const auto is_memory = [](const auto& source) { return Is<calendar::Memory>(source.get()); };
  // Having no further sources is fine, but a missing provider is not.
  return is_memory(target.options().provider) && std::ranges::all_of(target.options().sources, is_memory);
}

// Of the home and of route links nothing but the fixture and the text are left by now.
Result<> CheckTarget(std::string_view capability, const capability::Target& target) {
  if (Is<capability::Mock>(&target) || Is<home::Target>(&target) || Is<capture::MapLinks>(&target)) return {};
  // This holds only because Check turns down a data directory before it looks at the targets.
  if (Is<capture::Journal>(&target)) return {};  // without a data folder
  const auto* const calendar = dynamic_cast<const calendar::Target*>(&target);
  if (calendar != nullptr && IsInMemory(*calendar)) return {};
  if (calendar != nullptr) {
    return Error(Format("capability {} is bound to a calendar that is not the in-memory fake", capability));
  }
  return Error(Format("capability {} is bound to {} ({}), not an in-memory target", capability, target.Name(),
                      typeid(target).name()));
}

Result<> Check(wire::Application& app) {
  const struct {
    bool is_there;
    std::string_view fault;
  } faults[] = {
      {IsReal(app.coder.get()), "coding agent is not the in-memory fake"},
      {HasRealChats(app), "messaging is not the in-memory fixture"},
      {HasRealMail(app), "mail is not the in-memory fixture"},
      {app.linear != nullptr, "linear target configured"},
      {app.nats != nullptr, "nats connected"},
      {app.home != nullptr && !Is<home::FileHome>(app.home->device.get()), "home assistant connected"},
      {app.stores.folder.has_value(), "data directory in use"},
      {app.phone != nullptr, "reminder delivery configured"},
      {HasRealAgents(app), "agents configured"},
      {app.channels != nullptr, "agent channels configured"},
      {!app.options.region.empty(), "holiday source configured"},
      {!Is<capture::Journal>(app.inbox.get()), "durable inbox configured"},
  };
  // All conditions are worked out before the first is looked at, so each guards against null by
  // itself; the order of the rows decides which fault is told.
  for (const auto& [is_there, fault] : faults) {
    if (is_there) return Error(std::string(fault));
  }
  const calls::Dialer& dialer = app.calls->dialer();
  if (!dialer.IsDryRun()) return Error(Format("dialer {} is not a dry run", dialer.Name()));
  for (const auto& [id, capability] : app.catalog) {
    // A capability that is bound to no target has nothing to check and is passed over.
    if (const std::shared_ptr<capability::Target> target = app.targets.For(id)) TRY(CheckTarget(id, *target));
  }
  return {};
}

}  // namespace

Result<> Isolate(wire::Application& app, std::shared_ptr<calendar::Memory> calendar) {
  for (const std::string& capability : capability::Plugin::Names()) {
    app.targets.Bind(capability, std::make_shared<capability::Mock>("plugin:" + capability));
  }
  wire::SetCalendar(app, std::move(calendar));
  // Reports success with a fixed text and sends nothing.
  wire::SetSenderToMe(app, [](const Context&, const std::string&) -> Result<std::string> { return "eval"; });
  app.pipeline.parts().services.tell = {};  // nobody is here to hear what comes later: wait for it
  return Wrap("eval isolation", Check(app));
}

}  // namespace kesp::eval

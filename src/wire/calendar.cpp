// The calendar: from its own file, else as the channels file names it.
#include <algorithm>
#include <chrono>
#include <iterator>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/log.h"
#include "base/settings.h"
#include "base/text.h"
#include "calendar/agent.h"
#include "calendar/cache.h"
#include "calendar/config.h"
#include "calendar/feed.h"
#include "calendar/google.h"
#include "calendar/notebook.h"
#include "calendar/target.h"
#include "google/tokens.h"
#include "messaging/names.h"
#include "models/reading.h"
#include "pipeline/calendar/events.h"
#include "wire/application.h"
#include "wire/components.h"

namespace kesp::wire {
namespace {

using namespace kesp::calendar;
using Sources = std::vector<std::shared_ptr<calendar::Source>>;

// Bound as a whole for a calendar file, for the journal and by SetCalendar. A channels section
// binds just some of them.
constexpr std::string_view kCapabilities[] = {
    "query.calendar", "query.event_search", "query.free_time", "event.create",
    "event.move",     "event.cancel",       "event.delete",
};

// A keep of zero or less gives back the source itself, with no Cached around it.
std::shared_ptr<calendar::Source> Kept(std::shared_ptr<calendar::Source> source, Duration keep) {
  if (keep <= Duration()) return source;
  return std::make_shared<Cached>(std::move(source), keep);
}

void AddFeeds(const Application& app, std::span<const std::string> urls, Duration keep, Sources& sources) {
  for (const std::string& url : urls) {
    sources.push_back(Kept(std::make_shared<Feed>(Feed::Options{.url = url, .zone = app.zone}), keep));
  }
}

// Companies count whatever their role, people only as customer or supplier. Aliases are listed
// like names, so an appointment can be matched by either.
std::vector<std::string> CustomerNames(const people::Directory& directory) {
  std::vector<std::string> names;
  for (const char* const kind : {people::kind::kPerson, people::kind::kCompany}) {
    for (const people::Entity* entity : directory.Entities(kind)) {
      const bool counts = entity->kind == people::kind::kCompany || entity->HasRole(people::role::kCustomer) ||
                          entity->HasRole(people::role::kSupplier);
      if (!counts) continue;
      names.push_back(entity->name);
      names.insert(names.end(), entity->aliases.begin(), entity->aliases.end());
    }
  }
  return names;
}

// Gives an empty model unless classify is exactly "llm" and a role for answering exists; Customers
// then has just the names and keywords to go by. The returned function shares ownership of the
// role and so keeps it alive.
Customers::Model Classifier(const Application& app, std::string_view classify) {
  const std::shared_ptr<const models::Role> role = classify == "llm" ? app.providers.Answering() : nullptr;
  if (role == nullptr) return {};
  return [role](const Context& ctx, const std::string& question) {
    return role->Ask<json::Value>(
        ctx, {.purpose = "answer", .messages = {{.role = "user", .text = question}}, .tokens = 2000}, models::ReadJson);
  };
}

// The first mail address of somebody; empty for none.
std::string AddressOf(const people::Directory& directory, const std::string& id) {
  const people::Entity* entity = directory.Get(id);
  if (entity == nullptr) return "";
  // The order of the channels decides: the first one of kind mail that has an address wins, and a
  // mail channel without an address is passed over.
  for (const people::Channel& channel : entity->channels) {
    if (!channel.address.empty() && messaging::Canon(channel.kind) == "mail") return channel.address;
  }
  return "";
}

// What both files have in common.
template <class File>
Target::Options Begin(const Application& app, const File& file) {
  // The caller still has to add sources and provider. The names are collected now, so later
  // changes to the directory don't reach them. Addresses are looked up at each call through a
  // reference, so app.directory must outlive the target.
  return {.customers = Customers({.names = CustomerNames(app.directory),
                                  .keywords = file.customer_keywords,
                                  .model = Classifier(app, file.classify)}),
          .address = [&directory = app.directory](const std::string& id) { return AddressOf(directory, id); },
          .zone = app.zone,
          .dry_run = app.options.test};
}

// Null when there is none of this name.
std::shared_ptr<Provider> Through(const Application& app, std::string_view agent, Duration patience) {
  // The caller decides what a missing agent means: an error for a calendar file, a mere warning
  // for a channels section.
  core::Agent* const found = FindAgent(app, agent);
  if (found == nullptr) return nullptr;
  return std::make_shared<AgentCalendar>(*found, AgentCalendar::Options{.patience = patience, .zone = app.zone});
}

std::shared_ptr<Provider> AtGoogle(const Application& app, const Config& config) {
  // config.google must be set, as it is dereferenced here; AddFile comes here only for the
  // provider "google".
  Google::Options options = {.tokens = google::TokensOf(*config.google, app.options.now),
                             .calendars = {},
                             .zone = app.zone,
                             .url = config.google->base_url,
                             .limit = config.timeout};
  for (const Named& calendar : config.calendars) {
    options.calendars.push_back(calendar.id);
    // If several are marked as usual, the last one wins; if none is, options.usual keeps its
    // default.
    if (calendar.usual) options.usual = calendar.id;
  }
  return std::make_shared<Google>(std::move(options));
}

// All the capabilities share one Target, and with it the sources and their caches. Binding a
// capability again takes it from the target that had it, on which AddCalendar relies.
void Bind(Application& app, Target::Options options, std::span<const std::string_view> capabilities) {
  const auto target = std::make_shared<Target>(std::move(options));
  for (const std::string_view capability : capabilities) app.targets.Bind(std::string(capability), target);
}

Result<> AddFile(Application& app, const Config& config) {
  Target::Options target = Begin(app, config);
  target.calendars = config.calendars;
  // Any provider but these two leaves target.provider null, and the calendar then has just its
  // feeds and the given sources.
  if (config.provider == "google") target.provider = AtGoogle(app, config);
  if (config.provider == "agent") {
    target.provider = Through(app, config.agent, config.timeout);
    // Nothing at all is bound in this case, not even the feeds of the file.
    if (target.provider == nullptr && app.options.test) return {};  // where agents are left out on purpose
    if (target.provider == nullptr) {
      return Error(Format("agent {} is not configured", text::Quote(config.agent)));
    }
  }
  // The target writes to the provider itself, but reads it through the cache.
  if (target.provider != nullptr) target.sources.push_back(Kept(target.provider, config.cache));
  AddFeeds(app, config.ics, config.cache, target.sources);
  std::ranges::copy(app.options.calendars, std::back_inserter(target.sources));
  Bind(app, std::move(target), kCapabilities);
  log::Info("calendar", {{"provider", config.provider},
                         {"calendars", config.calendars.size()},
                         {"cache", config.cache},
                         {"dry_run", app.options.test}});
  return {};
}

}  // namespace

// Binds only what the section covers and leaves the rest to earlier targets. event.move,
// event.cancel and event.delete are not touched here, so the journal must have been bound before.
void AddCalendar(Application& app, const calendar::Section& section) {
  constexpr std::chrono::minutes kKeep(2);
  Target::Options target = Begin(app, section);
  std::vector<std::string_view> capabilities;
  const bool needs_agent = !section.agent.empty() && (section.query || section.create);
  const std::shared_ptr<Provider> agent = needs_agent ? Through(app, section.agent, section.timeout) : nullptr;
  if (needs_agent && agent == nullptr) log::Warn("calendar agent not configured", {{"agent", section.agent}});
  if (agent != nullptr && section.query) {
    // A cache of zero means two minutes here, unlike in a calendar file, where it means no cache.
    target.sources.push_back(Kept(agent, section.cache > Duration() ? section.cache : kKeep));
  }
  // An agent that takes new events stands in place of the journal. Otherwise the journal is read
  // along with the rest, and event.create stays where it was bound.
  if (agent != nullptr && section.create) {
    target.provider = agent;
    capabilities.push_back("event.create");
  } else {
    target.sources.push_back(std::make_shared<Notebook>(*app.stores.journal, app.zone));  // which takes new ones
  }
  AddFeeds(app, section.ics, kKeep, target.sources);
  std::ranges::copy(app.options.calendars, std::back_inserter(target.sources));
  // With an agent that creates but isn't queried, no feeds and no given calendars, there is
  // nothing to read, and the queries stay with their earlier target.
  if (!target.sources.empty()) {
    capabilities.insert(capabilities.end(), {"query.calendar", "query.event_search", "query.free_time"});
  }
  Bind(app, std::move(target), capabilities);
}

void SetCalendar(Application& app, std::shared_ptr<calendar::Provider> calendar) {
  Target::Options target = Begin(app, Section());
  // Copied before the next line moves the pointer away, so the same object is read and written.
  target.sources = {calendar};
  target.provider = std::move(calendar);
  Bind(app, std::move(target), kCapabilities);
}

Result<> AddCalendar(Application& app) {
  const std::optional<Section> section = app.channels != nullptr ? app.channels->file().calendar : std::nullopt;
  pipeline::EventRules rules;
  if (const std::string& path = app.options.calendar_path; !path.empty()) {
    if (section) WarnOfSettings("calendar.json replaces the calendar section of channels.json");
    const std::string name = "calendar " + path;
    const Config config = TRY(Wrap(name, Config::Load(path)));
    TRY(Wrap(name, AddFile(app, config)));
    // Zero or less keeps the default of the rules.
    if (config.search_days > 0) rules.search_days = config.search_days;
    rules.confirms_all_moves = config.confirm_move == "always";
  } else {
    // The journal first takes all capabilities, then the section binds its own over them. Without
    // an agent the queries move to a target that also reads the feeds, while creating, moving and
    // cancelling stay here.
    Target::Options kept = Begin(app, Section());
    kept.provider = std::make_shared<Notebook>(*app.stores.journal, app.zone);
    kept.sources = {kept.provider};
    // Begin has set this from the test option; the journal is written to even then.
    kept.dry_run = false;
    Bind(app, std::move(kept), kCapabilities);
    // Called without a section too, because this is where app.options.calendars are added to the
    // sources.
    AddCalendar(app, section.value_or(Section()));
  }
  pipeline::Road& road = app.pipeline.road();
  road.Add(std::make_unique<pipeline::Events>(road, rules));
  return {};
}

}  // namespace kesp::wire

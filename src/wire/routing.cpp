// The routing file: the targets that it declares, and a router for each capability that it sends to them.
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

#include "base/contains.h"
#include "base/environment.h"
#include "base/log.h"
#include "base/text.h"
#include "capture/markdown/lists.h"
#include "capture/markdown/target.h"
#include "capture/routing/config.h"
#include "capture/routing/router.h"
#include "capture/webhook/target.h"
#include "wire/application.h"
#include "wire/components.h"

namespace kesp::wire {
namespace {

using capability::Target;
using namespace capture::routing;
namespace markdown = capture::markdown;

// Both names can stand in a route without being declared in the file, so no plugin target may bear
// them.
constexpr std::string_view kJournal = "journal";
constexpr std::string_view kLinear = "linear";
// For these, Find returns the list view of a Markdown target instead of the target itself.
constexpr std::string_view kOfLists[] = {"list.add", "list.clear", "list.remove", "query.list"};

// The log of what a declared target has carried out.
Result<std::unique_ptr<capture::KeyLog>> OpenLog(const Application& app, std::string_view target) {
  // Without a data folder the log has no file behind it. With one, each target has its own, such
  // as "routing/notes.keys.jsonl", so that a key done by one target still counts as open for
  // another.
  if (!app.stores.folder) return std::make_unique<capture::KeyLog>();
  return capture::KeyLog::Open(*app.stores.folder, Format("routing/{}.keys.jsonl", target));
}

// Refers to the application's people instead of copying them, so the application must outlive the
// targets.
capture::Names NamesOf(const Application& app) {
  return [&people = app.people](const std::string& id) { return people.NameOf(id); };
}

// There is one Make for each kind of declared target, and std::visit in Declare picks it by the
// type of the spec. A new kind does not compile until it has its own.
Result<std::shared_ptr<Target>> Make(Application& app, const std::string& name, const WebhookSpec& spec) {
  std::string token = TRY(Wrap("token", Secret(spec.token_file, spec.token_env)));
  std::unique_ptr<capture::KeyLog> log = TRY(OpenLog(app, name));
  return capture::webhook::Target::New({.name = name,
                                        .url = spec.url,
                                        .token = std::move(token),
                                        .timeout = spec.timeout.value_or(Duration()),
                                        .traits = spec.traits,
                                        .names = NamesOf(app),
                                        .done = std::move(log),
                                        .now = app.options.now});
}

Result<std::shared_ptr<Target>> Make(Application& app, const std::string& name, const MarkdownSpec& spec) {
  // The home folder is filled in first, so "~/notes" passes the check and "notes" does not. The
  // error quotes the folder as the file has it.
  std::string folder = file::ExpandHome(spec.dir);
  if (!folder.starts_with('/')) return Error(Format("dir {} must be an absolute path", text::Quote(spec.dir)));
  std::unique_ptr<capture::KeyLog> log = TRY(OpenLog(app, name));
  return markdown::Target::New({.name = name,
                                .folder = std::move(folder),
                                .path = spec.path,
                                .entry = spec.entry,
                                .zone = app.zone,
                                .names = NamesOf(app),
                                .done = std::move(log),
                                .now = app.options.now});
}

// Users named in the file take the place of those from the options; they are not merged. The name
// of the target is part of the log's name, which keeps several Linear targets apart.
Result<std::shared_ptr<Target>> Make(Application& app, const std::string& name, const LinearSpec& spec) {
  std::string key = TRY(Wrap("key", Secret(spec.key_file, spec.key_env)));
  return MakeLinear(app, {.key = std::move(key), .team = spec.team, .url = spec.url},
                    spec.users.value_or(app.options.linear_users), Format("routing/{}.linear-done.jsonl", name));
}

// Under which a delivery is queued.
std::string KeyOf(std::string_view target, std::string_view key) { return Format("route:{}:{}", target, key); }

// Keeps what a leg could not deliver until it is tried again. The router has logged why.
Later LaterOf(const Stores& stores) {
  // An empty function tells the router that nothing can be kept for later.
  if (stores.retry == nullptr) return {};
  return [&queue = *stores.retry](const Context& ctx, const std::string& target, std::string_view key,
                                  const core::Action& action, const Error& error) {
    const auto* const request = ctx.Get<core::Request>();
    // The kind leads the job back to Redeliver, and the key under which it is queued carries
    // target and original key. The index is -1 because a delivery has no place on a card. If the
    // context has no request, an empty one is stored.
    const Result<> queued = queue.Add({.id = KeyOf(target, key),
                                       .kind = store::retry_kind::kRoute,
                                       .request = request != nullptr ? *request : core::Request(),
                                       .action = action,
                                       .index = -1,
                                       .target = target,
                                       .error = error.text()});
    // The callback has no result, so the log is the only trace of a delivery that could not be
    // queued.
    if (!queued) {
      log::Error("routing: cannot queue delivery", {{"target", target}, {"key", key}, {"err", queued.error()}});
    }
  };
}

// Knows the targets by name and builds the routers from them. Declare has to run first, since
// routes look their targets up here. The object lives on in the queue's handler, where Redeliver
// needs the same names.
class Routing final {
 public:
  explicit Routing(Application& app) : app_(app) {}

  Result<> Declare(const std::vector<TargetSpec>& specs) {
    // The targets that exist already go in first, so the check below catches a declared target
    // that takes one of their names.
    if (app_.linear != nullptr) targets_.emplace(kLinear, app_.linear);
    for (const auto& [capability, target] : app_.plugins) {
      const std::string name = target->Name();
      if (name == kJournal || name == kLinear) {
        return Error(Format("plugin target {} is named {}, a predefined target name", capability, text::Quote(name)));
      }
      // If plugins for several capabilities share a name, the first stays here. That does no harm,
      // because Find asks for the plugin of the capability before it looks here.
      targets_.emplace(name, target);
    }
    for (const auto& [name, kind] : specs) {
      if (targets_.contains(name)) {
        return Error(Format("target {}: the name is taken by a plugin target", text::Quote(name)));
      }
      std::shared_ptr<Target> target =
          TRY(Wrap(Format("target {}", text::Quote(name)),
                   std::visit([&](const auto& spec) { return Make(app_, name, spec); }, kind)));
      // The cast gives null for targets of other kinds. It has to happen before the target is
      // moved into the map below; the lists then share the same target.
      if (const auto files = std::dynamic_pointer_cast<markdown::Target>(target);
          files && markdown::Lists::Fit(*files)) {
        lists_.emplace(name, std::make_shared<markdown::Lists>(files));
      }
      targets_.emplace(name, std::move(target));
    }
    return {};
  }

  // `routed` goes along the legs of `route`, whose own capability it is, or follows those of another.
  Result<> Route(const std::string& routed, const Routed& route, bool follows) {
    std::vector<Leg> legs = TRY(Legs(routed, route));
    // The copy of a list loses what the list loses, where its target can do that.
    const bool has_copies = routed == "list.clear" || routed == "list.remove";
    if (follows) {
      // A capability that follows another's route drops the mirrors, except for clearing and
      // removing from lists where the mirror's target is fit for it. If "list.add" is mirrored to
      // "notes", "list.remove" reaches "notes" only if that target lacks nothing. Main legs stay
      // in either case.
      std::erase_if(legs, [&](const Leg& leg) { return leg.mirror && !(has_copies && Lacking(routed, leg).empty()); });
    }
    // Nothing is bound then, and the capability keeps its usual target.
    if (follows && legs.empty()) return {};
    // All legs are checked before anything is bound, so a faulty route changes nothing.
    for (const Leg& leg : legs) TRY(Check(routed, route.key, leg, follows));
    Router::Options options = {.legs = std::move(legs), .later = LaterOf(app_.stores)};
    // Has to be read before Bind puts the router in its place. The target used so far becomes the
    // fallback.
    if (std::shared_ptr<Target> usual = app_.targets.For(routed)) {
      options.fallback = {.name = usual->Name(), .target = usual};
    }
    app_.targets.Bind(routed, std::make_shared<Router>(std::move(options)));
    return {};
  }

  // What ends in the inbox is never lost: what cannot be delivered is kept for later, where there is a queue for it.
  Result<> RouteInbox(const Routed& route) {
    std::vector<Leg> legs = TRY(Legs("inbox", route));
    // The fallback is the journal and not the usual target. The main leg may be put off only where
    // a queue exists; otherwise nobody would try it again.
    SetInbox(app_, std::make_shared<Router>(
                       Router::Options{.legs = std::move(legs),
                                       .fallback = Leg{.name = std::string(kJournal), .target = app_.stores.journal},
                                       .later = LaterOf(app_.stores),
                                       .defer_primary = app_.stores.retry != nullptr}));
    return {};
  }

  // Delivers to the one target that did not take it; the others have it.
  Result<> Redeliver(const Context& ctx, const store::RetryJob& job) const {
    if (!job.action) return Error("job without action");
    // The name ends up between two colons. For the target "notes" the start is "route:notes:", and
    // the job "route:notes:R#0" leaves the key "R#0".
    const std::string start = KeyOf(job.target, "");
    if (!job.id.starts_with(start)) return Error("routing: malformed job " + text::Quote(job.id));
    // Looked up anew, as the job may have been queued under an earlier routing file. A target that
    // is gone becomes an error of its own instead of the list of known names.
    const Result<std::shared_ptr<Target>> target = Find(job.target, job.action->capability);
    if (!target) {
      return Error(Format("routing: target {} is no longer configured", text::Quote(job.target)));
    }
    // The target gets the key of the first delivery, by which its log can tell whether it has
    // carried this out already.
    TRY((*target)->Execute(ctx.With(job.request), job.id.substr(start.size()), *job.action));
    return {};
  }

 private:
  Result<std::shared_ptr<Target>> Find(const std::string& name, const std::string& routed) const {
    if (name == kJournal) return app_.stores.journal;
    // One plugin may serve several capabilities, each with a target of the same name.
    const auto plugin = app_.plugins.find(routed);
    if (plugin != app_.plugins.end() && plugin->second->Name() == name) return plugin->second;
    if (const auto list = lists_.find(name); list != lists_.end() && Contains(kOfLists, routed)) return list->second;
    if (const auto target = targets_.find(name); target != targets_.end()) return target->second;
    std::vector<std::string> known = {std::string(kJournal)};
    for (const auto& [other, target] : targets_) known.push_back(other);
    // Linear is known by name even when it is not set up, so the error says how to get it.
    const std::string_view hint =
        name == kLinear ? " (set KESP_LINEAR_KEY and KESP_LINEAR_TEAM, or declare a target of kind linear)" : "";
    return Error(Format("unknown target {}{}; known: {}", text::Quote(name), hint, text::Join(known, ", ")));
  }

  Result<std::vector<Leg>> Legs(const std::string& routed, const Routed& route) const {
    std::vector<Leg> legs;
    for (const capture::routing::Route& leg : route.legs) {
      const std::string place = Format("routes {}[{}]", text::Quote(route.key), &leg - route.legs.data());
      std::shared_ptr<Target> target = TRY(Wrap(place, Find(leg.to, routed)));
      // A leg without a condition gives an empty list and passes. A speaker who is not in the
      // directory is an error right here; otherwise the leg would silently never match.
      for (const std::string& speaker : leg.when ? leg.when->speaker : Values()) {
        const people::Entity* const entity = app_.directory.Get(speaker);
        if (entity != nullptr && entity->kind == people::kind::kPerson) continue;
        return Error(Format("{}: when.speaker {} is not a person in the directory", place, text::Quote(speaker)));
      }
      legs.push_back({leg.to, std::move(target), leg.mirror, leg.when});
    }
    return legs;
  }

  // What the target of a leg lacks for the capability; empty when it is fit.
  std::string Lacking(const std::string& routed, const Leg& leg) const {
    // Queries need a target that can answer, whatever its traits; everything else is measured by
    // the needs in the catalog. The lookup there throws for an unknown capability, so callers must
    // make sure that it is listed.
    if (routed.starts_with("query.")) {
      return dynamic_cast<const capability::Querier*>(leg.target.get()) == nullptr ? "cannot answer queries" : "";
    }
    const std::vector<capability::Trait> lacking =
        capability::MissingTraits(*leg.target, app_.catalog.at(routed).needs);
    return lacking.empty() ? "" : Format("lacks the traits {} that {} needs", text::List(lacking), routed);
  }

  Result<> Check(const std::string& routed, const std::string& key, const Leg& leg, bool follows) const {
    const std::string place = "routes " + text::Quote(key);
    if (leg.mirror && routed.starts_with("query.")) {
      return Error(Format("{}: {} is a query; queries cannot be mirrored", place, routed));
    }
    // A mirror may lack traits, as the main leg carries the action. For a main leg it depends on
    // who chose the route: written for this capability, it is an error; merely followed, it is a
    // warning and the start goes on.
    const std::string lacking = leg.mirror ? "" : Lacking(routed, leg);
    if (lacking.empty()) return {};
    if (!follows) return Error(Format("{}: target {} {}", place, text::Quote(leg.name), lacking));
    log::Warn(
        "routing: capability follows its create routes, but a target cannot serve it; such requests go to the inbox "
        "(route it explicitly to change that)",
        {{"capability", routed}, {"follows", Follows(routed)}, {"target", leg.name}, {"problem", lacking}});
    return {};
  }

  Application& app_;
  std::map<std::string, std::shared_ptr<Target>, std::less<>> targets_;  // by the names that routes use
  std::map<std::string, std::shared_ptr<Target>, std::less<>> lists_;    // what serves lists in place of these
};

// The targets come first, then a router for each routable capability, and last the queue's
// handler. An error stops at once, with the routers bound so far left in place.
Result<> AddFile(Application& app, const std::string& path) {
  const Config config = TRY(Config::Load(path));
  const auto routing = std::make_shared<Routing>(app);
  TRY(routing->Declare(config.targets));

  std::vector<std::string> routable(kRoutable.begin(), kRoutable.end());
  routable.insert(routable.end(), {"list.clear", "list.remove"});  // wherever "list.add" goes
  // Kinds of capture are not fixed; they come from the catalog. Expand needs them to resolve the
  // routes, and below they are routable like the rest.
  std::vector<std::string> kinds;
  for (const auto& [id, capability] : app.catalog) {
    if (id.starts_with("capture.")) kinds.push_back(id);
  }
  const std::map<std::string, Routed> routes = TRY(config.Expand(kinds));
  routable.insert(routable.end(), kinds.begin(), kinds.end());
  for (const std::string& capability : routable) {
    // A route of its own wins; otherwise the capability goes where the one it follows goes, as
    // "list.remove" does with "list.add". If neither has a route, it is left as it was.
    const bool follows = !routes.contains(capability);
    const auto route = routes.find(follows ? std::string(Follows(capability)) : capability);
    if (route == routes.end()) continue;
    // Comes before the look into the catalog, because the inbox is set by a function of its own.
    // Other capabilities missing from the catalog are passed over.
    if (capability == "inbox") {
      TRY(routing->RouteInbox(route->second));
    } else if (app.catalog.contains(capability)) {
      TRY(routing->Route(capability, route->second, follows));
    }
  }
  if (app.stores.retry != nullptr) {
    // The handler's copy of the pointer keeps the targets and their names alive after this
    // function returns.
    app.stores.retry->Handle(store::retry_kind::kRoute, [routing](const Context& ctx, const store::RetryJob& job) {
      return routing->Redeliver(ctx, job);
    });
  }
  return {};
}

}  // namespace

// Has to run when Linear, the plugins and the usual targets are in place, because it takes them
// over as they are at this moment. Without a path nothing changes; errors begin with the path of
// the file.
Result<> AddRouting(Application& app) {
  const std::string& path = app.options.routing_path;
  return path.empty() ? Result<>() : Wrap("routing " + path, AddFile(app, path));
}

}  // namespace kesp::wire

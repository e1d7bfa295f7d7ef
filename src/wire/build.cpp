/*
 * Puts the application together from its options and hands its pieces to the pipeline. Build loads
 * the directory of people, the time zone and the stores, since the Application is made from these,
 * and then lets each function of a table add its part to that one object. The first error ends the
 * build. Loops are merely collected in app.loops meanwhile; they run once Start is called, which
 * Build leaves to its caller.
 */
#include <utility>

#include "base/settings.h"
#include "base/text.h"
#include "base/version.h"
#include "capture/maps/map_links.h"
#include "facts/holidays.h"
#include "pipeline/facts/facts.h"
#include "wire/application.h"
#include "wire/components.h"

namespace kesp::wire {
namespace {

constexpr std::string_view kHome = "Europe/Berlin";  // where no time zone is set

// The facts join the road with or without a region. A region that isn't a valid code gives a
// warning and not an error, and holidays then stays null, as it does for an empty one.
Result<> AddFacts(Application& app) {
  const std::string& region = app.options.region;
  const std::string& data = app.options.data_dir;
  std::unique_ptr<facts::OpenHolidays> holidays;
  if (facts::IsRegion(region)) {
    // A data folder of /data gives /data/holidays. Without one the folder stays empty, since
    // adding the suffix anyway would name a folder at the root.
    holidays = std::make_unique<facts::OpenHolidays>(
        facts::OpenHolidays::Options{.region = region, .folder = data.empty() ? "" : data + "/holidays"});
  } else if (!region.empty()) {
    WarnOfSettings("KESP_REGION must be a code such as AT or DE-HE; it counts as not set", {{"value", region}});
  }
  app.pipeline.road().Add(std::make_unique<pipeline::Facts>(std::move(holidays)));
  return {};
}

// Routes as links, on the phone or in the answer.
Result<> AddMaps(Application& app) {
  const Options& options = app.options;
  // Nothing is bound to nav.route here then.
  if (text::EqualIgnoringCase(options.maps, "off")) return {};
  capture::MapLinks::Options maps = {.provider = options.maps};
  if (!options.ntfy_url.empty()) {
    // Somebody waits for the link, so there is no second attempt.
    maps.push.emplace(capture::Push::Options{.url = options.ntfy_url,
                                             .token = options.ntfy_token,
                                             .attempts = 1,
                                             .client = http::Client({.limit = std::chrono::seconds(5)})});
  }
  app.targets.Bind("nav.route", std::make_shared<capture::MapLinks>(std::move(maps)));
  return {};
}

// Run from first to last on the same Application, so a function can use what earlier ones have
// left there: AddCalendar asks app.providers for a model, for instance. AddCalendar has overloads;
// the element type picks the one that takes the Application alone.
constexpr Result<> (*kComponents[])(Application&) = {
    AddProviders, AddBus,     AddLateAnswers, AddPhone,  AddJournal,  AddRetries,  AddRetention,
    AddLinear,    AddGateway, AddCoder,       AddMaps,   AddHome,     AddCaptures, AddSpeech,
    AddCalls,     AddClock,   AddReminders,   AddFacts,  AddCalendar, AddMail,     AddMessaging,
    AddPlugins,   AddRouting, AddLanguages,   AddModels, AddAgents,
};

}  // namespace

// The stores must be open, since the cards are dereferenced here.
pipeline::Parts PartsOf(Application& app) {
  pipeline::Parts parts = {
      .cards = *app.stores.cards,
      .sessions = app.sessions,
      .catalog = app.catalog,
      .targets = app.targets,
      .people = app.people,
      .policy = app.policy,
      .tasks = app.tasks,
      .versions = {{"fastpath", "de-1"},
                   {"timeparse", "zeit-1.0.0"},
                   {"policy", "policy-v1"},
                   {"fenster", "fenster-v2"},
                   {"kesp", Version()}},
      .test = app.options.test,
      .now = app.options.now,
  };
  for (const people::Entity* list : app.directory.Entities(people::kind::kList)) parts.lists.push_back(list->name);
  return parts;
}

Result<std::unique_ptr<Application>> Build(Options options) {
  // Refers into options, so it must not be used once options has been moved into the Application
  // below.
  const std::string& people = options.directory_path;
  Result<people::Directory> directory = Wrap("directory " + people, people::Directory::Load(people, options.people));
  // Only a missing file gets the hint about the flag; other failures, such as one in the content,
  // keep their own text.
  if (!directory && file::IsMissing(directory.error())) {
    return Error(directory.error().text() + "; name yours with -directory");
  }
  if (!directory) return directory.error();
  const Result<Zone> zone = Zone::Load(options.timezone.empty() ? kHome : options.timezone);
  if (!zone) {
    return Error(Format("timezone: {}; KESP_TIMEZONE must be a name such as Europe/Vienna", zone.error().text()));
  }
  // Must come before the next statement, which moves options away.
  Stores stores = TRY(OpenStores(options));
  // On the heap, so that the address stays the same when the pointer is returned: components keep
  // references to members, as the calendar does to app.directory.
  std::unique_ptr<Application> app(new Application{
      .options = std::move(options), .zone = *zone, .directory = *std::move(directory), .stores = std::move(stores)});
  for (const auto add : kComponents) TRY(add(*app));
  // Runs after all components, so it finds everything bound and can still replace it.
  if (app->options.stage) TRY(app->options.stage(*app));
  return app;
}

// Takes the loops that are there at the time of the call; one added to app.loops later isn't
// started by it.
void Start(Application& app) {
  for (const Loop& loop : app.loops) app.tasks.Loop(loop.name, loop.run);
}

}  // namespace kesp::wire

/*
 * Opens the home that the options name and ties it into the application. OpenHome picks the source
 * and loads its state, then AddHome binds the target, the pipeline's device domain, the resolver
 * and the device names. These refer to parts inside the Home, which the application therefore
 * keeps.
 */
#include "wire/home.h"

#include <chrono>
#include <map>
#include <utility>

#include "home/assistant/client.h"
#include "home/assistant/config.h"
#include "home/file_home.h"
#include "home/fixture.h"
#include "home/target.h"
#include "lang/de/home_words.h"
#include "lang/en/home_words.h"
#include "pipeline/devices/devices.h"
#include "wire/application.h"
#include "wire/components.h"

namespace kesp::wire {
namespace {

namespace assistant = home::assistant;

constexpr std::chrono::seconds kFirstLoad(5);  // for which a start waits

Result<std::shared_ptr<Home>> FromFile(const Options& options, const people::Directory& people) {
  // The device is built from the whole fixture before the settings are moved out of it. No refresh
  // is set, as a file has nothing to poll.
  home::Fixture fixture = TRY(home::LoadFixture(options.home_fixture));
  auto device = std::make_unique<home::FileHome>(fixture);
  return std::shared_ptr<Home>(
      new Home{.people = people, .name = "home", .settings = std::move(fixture.settings), .device = std::move(device)});
}

Result<std::shared_ptr<Home>> FromHomeAssistant(const Options& options, const people::Directory& people) {
  assistant::Config config = TRY(assistant::Config::Load(options.home_assistant_config));
  // The token is read while the config is still whole; its url and settings are moved away below.
  std::string token = TRY(config.Token());
  auto client = std::make_unique<assistant::Client>(
      assistant::Client::Options{.url = std::move(config.url), .token = std::move(token)});
  return std::shared_ptr<Home>(new Home{.people = people,
                                        .name = "homeassistant",
                                        .settings = std::move(config.settings),
                                        .device = std::move(client),
                                        .refresh = config.RefreshEvery()});
}

}  // namespace

const home::Vocabulary& HomeWords() {
  // Merged once, at the first call. Both languages are in it, so one vocabulary serves every
  // speaker.
  static const home::Vocabulary kWords = home::Merge({{lang::de::HomeWords(), lang::en::HomeWords()}});
  return kWords;
}

Result<std::shared_ptr<Home>> OpenHome(const Options& options, const people::Directory& people) {
  // A fixture comes before a ready-made home, and that before a Home Assistant config. With none
  // of them the result is null, not an error. A failed first load does not stop the start either.
  if (options.home_fixture.empty() && options.home != nullptr) return options.home;
  if (options.home_fixture.empty() && options.home_assistant_config.empty()) return std::shared_ptr<Home>();
  std::shared_ptr<Home> home = TRY(options.home_fixture.empty() ? Wrap("homeassistant " + options.home_assistant_config,
                                                                       FromHomeAssistant(options, people))
                                                                : Wrap("home", FromFile(options, people)));
  (void)home->cache.Refresh(Context().Within(kFirstLoad));  // logs what fails, and is tried again
  return home;
}

Result<> AddHome(Application& app) {
  const std::shared_ptr<Home> home = TRY(OpenHome(app.options, app.directory));
  if (home == nullptr) return {};
  app.home = home;

  // Only a home that is polled counts as real.
  const bool is_real = home->refresh > Duration();
  const auto target = std::make_shared<home::Target>(
      home->name, *home->device, home::Checking{.settings = home->settings, .time_is_real = is_real});
  std::shared_ptr<capability::Target> bound = target;
  // In test mode orders go through the dry run instead of straight to the target.
  if (app.options.test) bound = std::make_shared<home::DryRun>(target);
  auto devices = std::make_unique<pipeline::Devices>(app.pipeline.road(), HomeWords());
  // The capabilities are read before the domain is moved into the road below.
  for (const std::string_view capability : devices->Capabilities()) {
    app.targets.Bind(std::string(capability), bound);
  }
  app.pipeline.parts().home = &home->resolver;
  app.pipeline.road().Add(std::move(devices));
  app.reach.knows_device = [home](const core::Intent& order) {
    const auto knows = [&](std::string capability, std::map<std::string, std::string> spans) {
      const core::DeviceValue found =
          home->resolver.Resolve({.capability = std::move(capability), .spans = std::move(spans)});
      // A device is known only if exactly what was said resolves for sure, with nothing missing or
      // ambiguous.
      return found.error.empty() && found.missing.empty() && found.candidates.empty() &&
             found.certainty == core::certainty::kSure;
    };
    // Switching on may also mean a scene: "movie" as target is tried as a mode, too. Such an order
    // must carry a target, since at() throws without one.
    return knows(order.capability, order.spans) ||
           (order.capability == "device.on" && knows("scene.activate", {{"mode", order.spans.at("target")}}));
  };

  // Aliases are the household's own names, so they go to all languages, and before these are
  // compiled.
  for (const Source& source : Sources()) {
    std::vector<std::string>& names = app.words[std::string(source.code)].devices;
    for (const auto& [alias, id] : home->settings.aliases) names.push_back(alias);
  }
  // A home passed in through the options gets no loop here; refreshing it is left to whoever made
  // it.
  if (is_real && home != app.options.home) {
    app.loops.push_back({"home assistant refresh", [&cache = home->cache](const Context& ctx) { cache.Run(ctx); }});
  }
  return {};
}

}  // namespace kesp::wire

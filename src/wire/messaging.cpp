// Chats of other networks: their accounts, as the messaging file names them.
#include <memory>
#include <string>
#include <utility>

#include "base/log.h"
#include "messaging/config.h"
#include "messaging/memory.h"
#include "models/wording.h"
#include "pipeline/messaging/messages.h"
#include "wire/application.h"
#include "wire/components.h"

namespace kesp::wire {
namespace {

// The networks that the file names, where no other application has them open.
Result<std::shared_ptr<messaging::Provider>> OpenNetworks(const Options& options, const messaging::Config& config) {
  if (options.networks != nullptr) return options.networks;
  if (config.provider != "memory") return Error("provider matrix cannot be used yet; only a \"fixture\" can");
  std::shared_ptr<messaging::Provider> played = TRY(messaging::Memory::Load(config.fixture, options.now));
  return played;
}

// Applications for tests keep in memory what they are told.
std::string StatePath(const Application& app, const messaging::Config& config) {
  if (app.options.test) return "";
  if (!config.state_file.empty()) return config.state_file;
  return app.stores.folder ? app.stores.folder->Path("messaging-state.json") : "";
}

messaging::Transcriber Transcriber(const Application& app) {
  const voice::Recognizer* const recognizer = app.providers.recognizer.get();
  if (recognizer == nullptr) return {};
  return [recognizer](const Context& ctx, const std::string& audio, const std::string& name,
                      const std::vector<std::string>& names) -> Result<std::string> {
    voice::Transcript heard = TRY(recognizer->Transcribe(ctx, {.data = audio, .name = name, .hints = names}));
    return std::move(heard.text);
  };
}

messaging::PolishModel PolishModel(const Application& app) {
  const std::shared_ptr<const models::Role> role = app.providers.Find("polish");
  if (role == nullptr) return {};
  return [role](const Context& ctx, const std::string& language, const std::string& text) {
    return models::Polish(ctx.Within(role->limit()), *role, language, text);
  };
}

}  // namespace

Result<> AddMessaging(Application& app) {
  const Options& options = app.options;
  if (options.messaging_path.empty()) return {};
  messaging::Config config = TRY(Wrap("messaging", messaging::Config::Load(options.messaging_path)));
  std::shared_ptr<messaging::Provider> networks = TRY(Wrap("messaging", OpenNetworks(options, config)));
  app.networks = std::move(networks);

  log::Info("messaging", {{"provider", config.provider},
                          {"accounts", config.accounts.size()},
                          {"identities", config.identities.size()},
                          {"test", options.test}});
  app.reach.accounts = config.Words();
  std::string state_path = StatePath(app, config);
  app.chats = std::make_unique<messaging::Service>(messaging::Service::Options{
      .config = std::move(config),
      .provider = app.networks,
      .people = app.directory,
      .tasks = app.tasks,
      .state_path = std::move(state_path),
      .transcribe = Transcriber(app),
      .now = options.now,
      .watches = app.networks != options.networks,
  });
  app.polisher = std::make_unique<messaging::Polisher>(PolishModel(app), options.now);
  pipeline::Road& road = app.pipeline.road();
  road.Add(std::make_unique<pipeline::Messages>(road, *app.chats, *app.polisher));
  return {};
}

}  // namespace kesp::wire

// Chats of other networks: their accounts, as the messaging file names them.
#include <algorithm>
#include <memory>
#include <string>
#include <utility>

#include "base/file.h"
#include "base/log.h"
#include "messaging/config.h"
#include "messaging/matrix/e2ee/admin.h"
#include "messaging/matrix/networks.h"
#include "messaging/memory.h"
#include "models/wording.h"
#include "pipeline/messaging/messages.h"
#include "pipeline/road/each_recipient.h"
#include "wire/application.h"
#include "wire/components.h"

namespace kesp::wire {
namespace {

// While kesp runs, its user looks after the devices of their accounts at a socket.
Loop AdminOf(std::shared_ptr<messaging::matrix::Networks> networks, std::string path) {
  // The lambda owns a share of the networks, so they stay alive as long as the loop does, whatever
  // becomes of the caller's pointer.
  return {"e2ee admin", [networks = std::move(networks), path = std::move(path)](const Context& ctx) {
            const Result<> served = messaging::matrix::e2ee::ServeAdmin(ctx, networks->followers(), path);
            // Once the context has ended, an error is part of shutting down, so it is logged only
            // while the context is alive.
            if (!served && ctx.Alive()) log::Warn("e2ee admin socket", {{"error", served.error()}});
          }};
}

// The networks that the file names, where no other application has them open.
Result<std::shared_ptr<messaging::Provider>> OpenNetworks(Application& app, const messaging::Config& config) {
  // Networks handed in through the options win before the provider in the file is even looked at.
  // AddMessaging compares pointers later to tell this case from networks opened here.
  const Options& options = app.options;
  if (options.networks != nullptr) return options.networks;
  // The memory provider plays a fixture and returns before any loop is added, so it has neither a
  // "chats" loop nor an admin socket.
  if (config.provider == "memory") {
    std::shared_ptr<messaging::Provider> played = TRY(messaging::Memory::Load(config.fixture, options.now));
    return played;
  }
  // Only one application may have the keys of encrypted chats.
  const std::string folder = options.data_dir.empty() ? "" : options.data_dir + "/e2ee";
  // Without a data folder the path stays empty; otherwise "/e2ee" alone would point at the root of
  // the file system. Applications for tests open the same accounts with encryption turned off.
  std::shared_ptr<messaging::matrix::Networks> networks = TRY(
      messaging::matrix::Networks::Open(config, {.folder = folder, .encryption = !options.test, .now = options.now}));
  // Opening and following are separate steps: Start is called when the loop runs. The lambda
  // shares the networks but only refers to app.tasks, so the application must outlive its loops.
  app.loops.push_back({"chats", [networks, &tasks = app.tasks](const Context&) { networks->Start(tasks); }});
  const bool has_keys =
      std::ranges::any_of(config.accounts, [](const auto& account) { return account.e2ee.has_value(); });
  // The socket needs an account with e2ee, a folder to stand in and an application that is not for
  // tests. A data_dir of "/srv/kesp" puts it at "/srv/kesp/e2ee/admin.sock".
  if (has_keys && !folder.empty() && !options.test) app.loops.push_back(AdminOf(networks, folder + "/admin.sock"));
  return networks;
}

// Applications for tests keep in memory what they are told.
std::string StatePath(const Application& app, const messaging::Config& config) {
  // The test flag comes first, so that even a state_file named in the configuration is ignored in
  // tests. An empty path is also the answer when neither a state_file nor a store folder exists.
  if (app.options.test) return "";
  if (!config.state_file.empty()) return file::ExpandHome(config.state_file);
  return app.stores.folder ? app.stores.folder->Path("messaging-state.json") : "";
}

// Without a recognizer the result is an empty function. Otherwise it holds a bare pointer into
// app.providers, so the providers must be loaded before this call and stay in place while the
// function is in use.
messaging::Transcriber Transcriber(const Application& app) {
  const voice::Recognizer* const recognizer = app.providers.recognizer.get();
  if (recognizer == nullptr) return {};
  return [recognizer](const Context& ctx, const std::string& audio, const std::string& name,
                      const std::vector<std::string>& names) -> Result<std::string> {
    voice::Transcript heard = TRY(recognizer->Transcribe(ctx, {.data = audio, .name = name, .hints = names}));
    return std::move(heard.text);
  };
}

// The role is held by a shared pointer and bounds each call with its own limit. Without a "polish"
// role the function is empty.
messaging::PolishModel PolishModel(const Application& app) {
  const std::shared_ptr<const models::Role> role = app.providers.Find("polish");
  if (role == nullptr) return {};
  return [role](const Context& ctx, const std::string& language, const std::string& text) {
    return models::Polish(ctx.Within(role->limit()), *role, language, text);
  };
}

}  // namespace

// No path means no messaging: the function succeeds and leaves the application as it was. Errors
// from loading and opening are wrapped with the path, and nothing is stored in the application
// before both have succeeded.
Result<> AddMessaging(Application& app) {
  const Options& options = app.options;
  if (options.messaging_path.empty()) return {};
  const std::string name = "messaging " + options.messaging_path;
  messaging::Config config = TRY(Wrap(name, messaging::Config::Load(options.messaging_path)));
  std::shared_ptr<messaging::Provider> networks = TRY(Wrap(name, OpenNetworks(app, config)));
  app.networks = std::move(networks);

  log::Info("messaging", {{"provider", config.provider},
                          {"accounts", config.accounts.size()},
                          {"identities", config.identities.size()},
                          {"test", options.test}});
  // The words and the state path are taken from the configuration here because the service below
  // moves it away.
  app.reach.accounts = config.Words();
  std::string state_path = StatePath(app, config);
  // `watches` is false when the provider came in through the options, which leaves it to the
  // application that opened it.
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
  road.Add(std::make_unique<pipeline::EachRecipient>(road, "message.send"));
  // The chats and the polisher are dereferenced here, so both must have been made by now.
  road.Add(std::make_unique<pipeline::Messages>(road, *app.chats, *app.polisher));
  return {};
}

void FollowChats(Application& app, Duration patience) {
  // The cast gives null for the memory provider and when there are no networks at all; both cases
  // do nothing.
  auto* const networks = dynamic_cast<messaging::matrix::Networks*>(app.networks.get());
  if (networks != nullptr) networks->Start(app.tasks, patience);
}

}  // namespace kesp::wire

// The coding agent, as its file says.
#include "wire/coder.h"

#include <memory>
#include <utility>

#include "agents/coder/bridge.h"
#include "agents/coder/config.h"
#include "agents/coder/fixture.h"
#include "agents/coder/service.h"
#include "base/environment.h"
#include "base/file.h"
#include "base/http/client.h"
#include "base/log.h"
#include "base/text.h"
#include "pipeline/coding/coding.h"
#include "wire/application.h"
#include "wire/components.h"

namespace kesp::wire {
namespace {

namespace coder = agents::coder;

constexpr char kName[] = "coder";
constexpr std::string_view kFile = "file:";

// Work becomes issues of Linear in place of what the bridge would make of it.
class ThroughLinear final : public coder::Provider {
 public:
  ThroughLinear(std::unique_ptr<Provider> bridge, std::shared_ptr<capture::linear::Target> linear)
      : bridge_(std::move(bridge)), linear_(std::move(linear)) {}

  Result<coder::Snapshot> Look(const Context& ctx) override {
    coder::Snapshot snapshot = TRY(bridge_->Look(ctx));
    for (coder::Project& project : snapshot.projects) project.request = kIssue;
    return snapshot;
  }

  Result<coder::Receipt> Submit(const Context& ctx, const coder::Request& request) override {
    const std::string text = Format("[{}] {}", request.project, request.text);
    std::string issue = TRY(linear_->Delegate(ctx, kName, text, request.speaker));
    return coder::Receipt{.kind = kIssue, .project = request.project, .ref = std::move(issue)};
  }

 private:
  static constexpr char kIssue[] = "issue";

  const std::unique_ptr<Provider> bridge_;
  const std::shared_ptr<capture::linear::Target> linear_;
};

Result<std::unique_ptr<coder::Provider>> MakeBridge(const Application& app, const coder::Config& config) {
  const std::string& url = config.url;
  if (url.starts_with(kFile)) {
    return coder::Fixture::Load(file::ExpandHome(url.substr(kFile.size())), app.options.now);
  }
  if (agents::IsOnBus(url)) {
    std::unique_ptr<agents::Transport> transport = TRY(agents::OverBus(kName, url, app.nats.get()));
    return coder::OverBus(std::move(transport));
  }
  if (!http::IsAddress(url)) {
    return Error(Format("url {}: want http(s)://…, nats:<subject> or file:<path>", text::Quote(url)));
  }
  const std::string key = TRY(Wrap("key_file", Secret(config.key_file, "")));
  if (key.empty()) return Error("key_file is required for an HTTP bridge");
  if (!config.ca_file.empty()) TRY(Wrap("ca_file", file::Read(file::ExpandHome(config.ca_file))));
  return coder::OverHttp({.url = url, .key = key, .authorities = file::ExpandHome(config.ca_file)});
}

Result<std::unique_ptr<coder::Provider>> MakeProvider(const Application& app, const coder::Config& config) {
  std::unique_ptr<coder::Provider> bridge = TRY(MakeBridge(app, config));
  if (config.request.empty()) return bridge;
  if (FindAgent(app, kName) == nullptr) {
    return Error("request \"linear\" needs KESP_LINEAR_KEY and KESP_LINEAR_USERS with coder=<user id>");
  }
  return std::make_unique<ThroughLinear>(std::move(bridge), app.linear);
}

// Tells of sessions that nobody has asked for, on the phone or on one device.
Result<coder::News> MakeNews(Application& app, const coder::Config& config) {
  const coder::Notify& notify = config.notify;
  if (!notify.proactive) return coder::News();
  const core::Request request = {.language = "de", .device = notify.device};
  const auto words = [&app, request](const coder::Session& session) {
    return pipeline::SpokenNews(app.pipeline.road(), request, app.coder->AgentName(), session);
  };
  if (notify.push == "ntfy") {
    if (app.phone == nullptr) return Error("notify.push ntfy needs KESP_NTFY_URL");
    return [&app, words](const coder::Session& session) {
      // The phone may be out of reach for minutes, and others wait for their news.
      app.tasks.Go("coder notice", [&app, text = words(session), project = session.project](const Context& ctx) {
        const Result<> sent =
            app.phone->Send(ctx, {.text = text, .title = Format("{}: {}", app.coder->AgentName(), project)});
        if (!sent) log::Warn("news of the coding agent not sent", {{"project", project}, {"err", sent.error()}});
      });
    };
  }
  if (!notify.push.empty() && notify.push != "device") {
    return Error(Format("notify.push {}: want ntfy or device", text::Quote(notify.push)));
  }
  if (notify.device.empty()) return Error("notify.proactive needs notify.push ntfy or notify.device");
  return [&app, words, request](const coder::Session& session) {
    const auto& tell = app.pipeline.parts().services.tell;
    if (tell) tell(request, words(session));
  };
}

Result<std::shared_ptr<coder::Service>> MakeService(Application& app) {
  const coder::Config config = TRY(coder::Config::Load(app.options.coder_path));
  std::unique_ptr<coder::Provider> provider = TRY(MakeProvider(app, config));
  coder::News news = TRY(MakeNews(app, config));
  coder::Service::Options options = {.provider = std::move(provider),
                                     .name = config.name,
                                     .timeout = config.timeout,
                                     .poll = config.notify.poll,
                                     .proactive = std::move(news),
                                     .quiet = coder::QuietHours::Parse(config.notify.quiet_hours).value(),
                                     .zone = app.zone,
                                     .now = app.options.now};
  if (!config.notify.states.empty()) options.states = config.notify.states;
  for (const auto& [project] : config.projects) {
    std::vector<std::string>& aliases = options.aliases[text::Lower(project.name)];
    aliases.insert(aliases.end(), project.aliases.begin(), project.aliases.end());
  }
  return std::make_shared<coder::Service>(std::move(options));
}

}  // namespace

Result<core::AgentReply> Coder::Send(const Context& ctx, std::string_view, std::string_view text,
                                     const core::AgentOptions& options) {
  const std::string ticket = TRY(linear_->Delegate(ctx, Name(), text, options.speaker));
  const bool english = text::Lower(options.from.language).starts_with("en");
  return core::AgentReply{.text = english ? Format("Ticket {} for the coding agent.", ticket)
                                          : Format("Ticket {} an den Coding-Agenten.", ticket)};
}

Result<> AddCoder(Application& app) {
  app.coder = app.options.coder;
  if (const std::string& path = app.options.coder_path; app.coder == nullptr && !path.empty()) {
    std::shared_ptr<coder::Service> service = TRY(Wrap(Format("coder {}", path), MakeService(app)));
    app.coder = std::move(service);
  }
  if (app.coder == nullptr && FindAgent(app, kName) == nullptr) return {};
  app.pipeline.road().Add(std::make_unique<pipeline::Coding>(app.pipeline.road(), app.coder.get()));
  if (app.coder == nullptr) return {};
  app.reach.is_project = [&agent = *app.coder](const std::string& name) { return agent.IsProject(name); };
  app.loops.push_back({"coder watcher", [&agent = *app.coder](const Context& ctx) { agent.Run(ctx); }});
  return {};
}

}  // namespace kesp::wire

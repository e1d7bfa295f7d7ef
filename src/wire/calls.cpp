// Phone calls: the calls file names where numbers come from, and who dials.
#include "calls/calls.h"

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/json_fields.h"
#include "base/log.h"
#include "base/settings.h"
#include "base/text.h"
#include "calls/asterisk/bus.h"
#include "calls/asterisk/manager.h"
#include "calls/directory.h"
#include "pipeline/calls/calls.h"
#include "wire/application.h"
#include "wire/components.h"

namespace kesp::wire {
namespace {

using namespace kesp::calls;

const json::Object kDryRun = {{"kind", "dry-run"}};

struct CallsFile {
  bool confirm = true;
  bool remind_call = false;
  std::vector<json::Value> contacts;
  json::Value dialer;
};
JSON_FIELDS(CallsFile, Field("confirm", &CallsFile::confirm), Field("remind_call", &CallsFile::remind_call),
            Field("contacts", &CallsFile::contacts), Field("dialer", &CallsFile::dialer))

template <class Config, auto make>
DialerFactory From(const std::string& file) {
  return [&file](const json::Value& entry) -> Result<std::shared_ptr<Dialer>> {
    json::Object settings = *entry.Object();
    settings.Remove("kind");
    Config config = TRY(ParseSettings<Config>(json::Write(settings), file));
    return make(std::move(config));
  };
}

// What the entry describes, made by the program's own factory of its kind or by one that was compiled into it.
template <class Factory>
typename Factory::result_type Make(std::string_view what, const std::map<std::string, Factory>& own,
                                   const json::Value& entry) {
  const std::string& kind = entry["kind"].TextOrEmpty();
  const std::string name = Format("{} {}", what, text::Quote(kind));
  const std::map<std::string, Factory> plugins = Plugin<Factory>::All();
  const auto built_in = own.find(kind);
  const auto plugin = plugins.find(kind);
  if (plugin == plugins.end() && built_in == own.end()) return Error("unknown " + name);
  if (plugin == plugins.end()) return built_in->second(entry);
  if (built_in != own.end()) return Error(Format("{} is built in and cannot be replaced by a plugin", name));
  return Wrap(name, plugin->second(entry));
}

Result<CallsFile> Load(const std::string& path) {
  CallsFile file = TRY(path.empty() ? Result<CallsFile>(CallsFile()) : ReadSettings<CallsFile>(path));
  if (file.contacts.empty()) file.contacts = {json::Object{{"kind", "directory"}}};
  if (file.dialer.IsNull()) file.dialer = kDryRun;
  return file;
}

Result<> Add(Application& app, const std::string& path) {
  const std::map<std::string, ContactFactory> sources = {
      {"directory", [&app](const json::Value&) { return std::make_shared<calls::Directory>(app.directory); }},
  };
  const std::map<std::string, DialerFactory> dialers = {
      {"asterisk-ami", From<asterisk::ManagerConfig, asterisk::MakeManager>(path)},
      {"asterisk-nats", From<asterisk::BusConfig, asterisk::MakeBus>(path)},
      {"dry-run", [](const json::Value&) { return MakeDryRun(); }},
  };
  CallsFile file = TRY(Load(path));
  if (app.options.test) file.dialer = kDryRun;
  std::shared_ptr<Dialer> dialer = TRY(Make("dialer", dialers, file.dialer));
  Calls::Options options = {.dialer = std::move(dialer), .confirms = file.confirm};
  for (const json::Value& entry : file.contacts) {
    std::shared_ptr<ContactSource> source = TRY(Make("contact source", sources, entry));
    options.sources.push_back(std::move(source));
  }
  const bool wants_reminders = !app.options.test && (app.options.remind_call || file.remind_call);
  app.rings_for_reminders = wants_reminders && options.dialer->CanAnnounce();
  if (wants_reminders && !app.rings_for_reminders) {
    log::Warn("reminders are not told by phone: the dialer reads nothing out", {{"dialer", options.dialer->Name()}});
  }
  app.calls = std::make_unique<Calls>(std::move(options));
  app.pipeline.road().Add(std::make_unique<pipeline::Calls>(app.pipeline.road(), *app.calls));
  return {};
}

}  // namespace

Result<> AddCalls(Application& app) {
  const std::string& path = app.options.calls_path;
  return Wrap(path.empty() ? "calls" : "calls " + path, Add(app, path));
}

}  // namespace kesp::wire

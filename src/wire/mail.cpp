// The user's mailboxes, as the mail file names them.
#include "pipeline/mail/mail.h"

#include "base/file.h"
#include "base/log.h"
#include "mail/gmail/gmail.h"
#include "mail/memory.h"
#include "mail/service.h"
#include "mail/strangers.h"
#include "pipeline/road/each_recipient.h"
#include "wire/application.h"
#include "wire/components.h"

namespace kesp::wire {
namespace {

using namespace kesp::mail;

// Accounts without Google settings are passed over here, though they still count among the
// accounts of the config.
std::shared_ptr<Provider> AtGmail(const Application& app, const mail::Config& config) {
  Gmail::Options options = {.newsletter_senders = config.newsletter_senders, .zone = app.zone, .limit = config.timeout};
  for (const Account& account : config.accounts) {
    if (account.google) options.accounts.emplace(account.id, *account.google);
  }
  return std::make_shared<Gmail>(std::move(options));
}

// Where it is kept what was heard and sent; empty for in memory.
std::string StateOf(const Options& options, const mail::Config& config) {
  // A state file named in the config goes before the data folder, but a test run never uses it and
  // stays in memory.
  if (!config.state_file.empty()) return options.test ? "" : file::ExpandHome(config.state_file);
  // The memory provider gets no file unless one is named. Otherwise a data folder "/data" gives
  // "/data/mail-state.json".
  const bool is_kept = !options.data_dir.empty() && config.provider != "memory";
  return is_kept ? options.data_dir + "/mail-state.json" : "";
}

// What people call their mailboxes; nobody names the only one.
std::vector<std::string> Mailboxes(const mail::Config& config) {
  std::vector<std::string> names;
  if (config.accounts.size() < 2) return names;
  for (const Account& account : config.accounts) {
    // Ids, names and aliases go into one flat list, so two accounts with one alias each give six
    // names.
    names.insert(names.end(), {account.id, account.name});
    names.insert(names.end(), account.aliases.begin(), account.aliases.end());
  }
  return names;
}

// Builds the mail service and puts it on the road. Whatever fails on loading returns early, before
// anything in the application was changed.
Result<> Open(Application& app) {
  mail::Config config = TRY(mail::Config::Load(app.options.mail_path));
  // May be null: mail then runs without a model, and the log line below tells so.
  std::shared_ptr<const models::Role> model = app.providers.Find("mail");
  std::shared_ptr<Provider> provider;
  if (config.provider == "memory") {
    const std::shared_ptr<Memory> memory =
        TRY(Memory::Load(config.fixture, config.newsletter_senders, app.options.now));
    // A model that comes with the fixture replaces the configured one, so its answers do not
    // depend on the providers.
    if (memory->model() != nullptr) {
      model = std::make_shared<models::Role>(models::Role::Options{.name = "mail", .models = {memory->model()}});
    }
    provider = memory;
  } else {
    provider = AtGmail(app, config);
  }
  log::Info("mail", {{"provider", config.provider},
                     {"accounts", config.accounts.size()},
                     {"deliver", config.deliver},
                     {"mark_read", config.mark_read},
                     {"model", model != nullptr},
                     {"test", app.options.test}});
  // Worked out before the config is moved into the service.
  std::string state = StateOf(app.options, config);
  app.mail = std::make_unique<mail::Service>(
      mail::Service::Options{.config = std::move(config),
                             .provider = WithStrangersMarked(std::move(provider), app.directory),
                             .people = app.directory,
                             .tasks = app.tasks,
                             .model = std::move(model),
                             .state_path = std::move(state),
                             .zone = app.zone,
                             .now = app.options.now});
  // AddLanguages copies the reach, so this has to be set before it runs.
  app.reach.mail = true;
  // Reads the config from the service, because the local one was moved away.
  app.reach.mailboxes = Mailboxes(app.mail->config());
  pipeline::Road& road = app.pipeline.road();
  // Both are handed the road they are added to, and Mail also the service, which app.mail must own
  // by then.
  road.Add(std::make_unique<pipeline::EachRecipient>(road, "mail.compose"));
  road.Add(std::make_unique<pipeline::Mail>(road, *app.mail));
  return {};
}

}  // namespace

Result<> AddMail(Application& app) {
  const std::string& path = app.options.mail_path;
  // Without a path there is no mail, and that counts as success. Open runs only for a path, and
  // its errors carry that path.
  return path.empty() ? Result<>() : Wrap("mail " + path, Open(app));
}

}  // namespace kesp::wire

// All of one kesp: its components, each made by a function of its own.
#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "agents/channels.h"
#include "agents/coder/service.h"
#include "api/late_answers.h"
#include "base/tasks.h"
#include "base/zone.h"
#include "bus/events.h"
#include "bus/nats.h"
#include "calls/calls.h"
#include "capability/capability.h"
#include "capability/mock.h"
#include "capability/registry.h"
#include "capture/linear/target.h"
#include "capture/push/push.h"
#include "clock/clock.h"
#include "clock/reminders.h"
#include "core/ports/agent.h"
#include "mail/service.h"
#include "messaging/polish.h"
#include "messaging/service.h"
#include "people/directory.h"
#include "pipeline/road/pipeline.h"
#include "store/sessions.h"
#include "voice/phrase_cache.h"
#include "wire/compiled.h"
#include "wire/home.h"
#include "wire/options.h"
#include "wire/people.h"
#include "wire/policy.h"
#include "wire/providers.h"
#include "wire/rules.h"
#include "wire/stores.h"

namespace kesp::pipeline {
class Agents;
}

namespace kesp::wire {

struct Application;

// What every pipeline needs. Components add to it.
pipeline::Parts PartsOf(Application& app);

// What a server does beside its requests, until the context ends or nothing is left to do.
struct Loop {
  std::string name;
  Tasks::Work run;
};

// Build fills it, and nobody changes it later. Each member may use those above it, and all may use `tasks`: so
// everything ends in the right order by itself.
struct Application {
  const Options options;
  const Zone zone;  // in which one lives
  const people::Directory directory;
  const Stores stores;

  // What is left to tell others leaves once all else has ended. Null without a bus.
  std::unique_ptr<bus::Nats> nats = {};
  std::unique_ptr<bus::Events> events = {};

  std::shared_ptr<Home> home = {};  // null without one
  store::Sessions sessions{options.now};
  capability::Catalog catalog = capability::DefaultCatalog();
  capability::Registry targets = {};  // owns the targets
  const capability::Mocks mocks = capability::DefaultMocks(targets);
  const People people{directory};
  const Policy policy{options.now};

  const std::shared_ptr<models::Health> health = std::make_shared<models::Health>(options.now);
  Providers providers = {};  // of language models and speech

  // What devices are served with.
  api::LateAnswers late{};
  std::vector<std::string> hints = {};               // names and words that recognisers may hear
  std::unique_ptr<voice::PhraseCache> phrases = {};  // null without a voice or a folder
  std::unique_ptr<const capture::Push> phone = {};   // the user's; null without a topic

  std::unique_ptr<const mail::Service> mail = {};  // null without a mail file

  // The user's chats; null without a messaging file.
  std::shared_ptr<messaging::Provider> networks = {};
  std::unique_ptr<messaging::Service> chats = {};
  std::unique_ptr<messaging::Polisher> polisher = {};
  std::unique_ptr<calls::Calls> calls = {};
  bool rings_for_reminders = false;  // they are told by phone, too

  std::shared_ptr<capability::Target> inbox = {};                           // keeps what nobody could do
  std::shared_ptr<capture::linear::Target> linear = {};                     // null without a key
  std::vector<std::shared_ptr<core::Agent>> agents = options.agents;        // outside ones that take work
  std::unique_ptr<const agents::Channels> channels = {};                    // null without a channels file
  std::shared_ptr<agents::coder::Service> coder = {};                       // null without a bridge to it
  std::map<std::string, std::shared_ptr<capability::Target>> plugins = {};  // by the capability that each serves

  // What the languages are made of, which come last: by then all names are known.
  std::map<std::string, OwnWords, std::less<>> words = {};  // by the code of the language
  Reach reach = {};

  pipeline::Pipeline pipeline{PartsOf(*this)};   // owns its languages and domains
  const pipeline::Agents* delegation = nullptr;  // one of them, which hears what outside agents say late

  // They speak through the pipeline, which uses them for requests alone.
  std::unique_ptr<clock::Clock> clock = {};
  std::unique_ptr<clock::Reminders> reminders = {};

  std::vector<Loop> loops = {};
  Tasks tasks{};  // ends first, and waits for its threads
};

// Nothing runs yet when it returns. The error tells what is wrong with the options, or with the files that they name.
Result<std::unique_ptr<Application>> Build(Options options);

// Runs the loops in the application's tasks.
void Start(Application& app);

// Follows the user's chats, as a server does in a loop. Whoever asks for them first waits that long until they are
// known.
void FollowChats(Application& app, Duration patience);

}  // namespace kesp::wire

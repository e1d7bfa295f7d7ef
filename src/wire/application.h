// All of one kesp: its components, each made by a function of its own.
#pragma once

#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "api/late_answers.h"
#include "base/tasks.h"
#include "base/zone.h"
#include "capability/capability.h"
#include "capability/mock.h"
#include "capability/registry.h"
#include "capture/linear/target.h"
#include "capture/push/push.h"
#include "clock/clock.h"
#include "clock/reminders.h"
#include "core/ports/agent.h"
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

  std::shared_ptr<capture::linear::Target> linear = {};                     // null without a key
  std::vector<std::unique_ptr<core::Agent>> agents = {};                    // outside ones that take work
  std::map<std::string, std::shared_ptr<capability::Target>> plugins = {};  // by the capability that each serves

  // What the languages are made of, which come last: by then all names are known.
  std::map<std::string, OwnWords, std::less<>> words = {};  // by the code of the language
  Reach reach = {};

  pipeline::Pipeline pipeline{PartsOf(*this)};  // owns its languages and domains

  // They speak through the pipeline, which uses them for requests alone.
  std::unique_ptr<clock::Clock> clock = {};
  std::unique_ptr<clock::Reminders> reminders = {};  // null where nobody would hear of them

  std::vector<Loop> loops = {};
  Tasks tasks{};  // ends first, and waits for its threads
};

// Nothing runs yet when it returns. The error tells what is wrong with the options, or with the files that they name.
Result<std::unique_ptr<Application>> Build(Options options);

// Runs the loops in the application's tasks.
void Start(Application& app);

}  // namespace kesp::wire

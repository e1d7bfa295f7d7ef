/*
 * Builds for each case an application of its own, with fakes, a calendar in memory and a clock
 * that moves only when told. OpenTheatre first builds one with nothing on its stage, to learn the
 * catalog and the translators, and returns a runner that calls SetUp for each case. SetUp starts
 * the clock at the time of recording, derives the options, and lets Scene lay out tasks and state
 * through the stage hook. The functions of the resulting Stage share that application, and time
 * passes between requests only through set_clock.
 */
#include "eval/theatre.h"

#include <algorithm>
#include <memory>
#include <mutex>
#include <string_view>
#include <utility>

#include "base/duration.h"
#include "base/file.h"
#include "base/language.h"
#include "base/text.h"
#include "calendar/memory.h"
#include "capability/stored.h"
#include "eval/fakes.h"
#include "eval/isolation.h"
#include "pipeline/road/history.h"
#include "wire/application.h"

namespace kesp::eval {
namespace {

// Relative, so the fixtures are found from the working directory.
const std::string kFolder = "testdata/";

// The only clock that a case has. All operations may run at once from any thread.
class Clock final {
 public:
  explicit Clock(const Time& now) : now_(now) {}

  Time Get() const {
    const std::lock_guard lock(mutex_);
    return now_;
  }

  void Set(const Time& now) {
    const std::lock_guard lock(mutex_);
    now_ = now;
  }

 private:
  mutable std::mutex mutex_;  // guards `now_`
  Time now_;
};

// An event that somebody else has organised cannot be changed.
Result<core::Event> EventOf(const core::Params& params, const Zone& zone) {
  core::Event event = capability::EventOf(params, zone);
  // Checked first, because the end is worked out from the start.
  if (!event.start.IsSet()) return Error("event fixture without time.start or time.date");
  event.end = calendar::EndOf(event.start, event.end, event.all_day);
  event.attendees = params.Texts("attendees");
  event.organizer = params.Text("organizer");
  event.read_only = !event.organizer.empty();
  return event;
}

// Sets up what a case finds when it begins.
class Scene final {
 public:
  // A case without a setup gets an empty one, so the steps below need not ask whether there is
  // any.
  Scene(const Case& test, wire::Application& app) : test_(test), setup_(test.setup.value_or(Setup())), app_(app) {}

  Result<> SetUp() {
    const auto calendar = std::make_shared<calendar::Memory>("eval", setup_.calendar.read_only);
    // Comes before any state is laid out. AddState later fills this same calendar object.
    TRY(Isolate(app_, calendar));
    if (app_.coder != nullptr) app_.coder->Poll({});  // the rules are to know its projects
    if (setup_.router) SetRouter(*setup_.router);
    for (size_t i = 0; i < setup_.tasks.size(); ++i) TRY(AddTask(setup_.tasks[i], i + 1));
    for (size_t i = 0; i < setup_.state.size(); ++i) {
      const std::string& capability = setup_.state[i].capability;
      // AddState calls through this pointer without another look. Events need a target too, though
      // they go straight to the calendar.
      if (app_.targets.For(capability) == nullptr) return Error("state: no target for " + capability);
      TRY(Wrap("state " + capability, AddState(i, *calendar)));
    }
    return {};
  }

 private:
  void SetRouter(const RouterSetup& router) {
    // A reference, so that the changes reach the pipeline of the application itself.
    pipeline::Parts& parts = app_.pipeline.parts();
    parts.services.translate = {};
    parts.services.plan = ScriptedRouter(router, test_.text, {.catalog = app_.catalog, .zone = app_.zone});
  }

  Result<> AddTask(const AgentTask& task, size_t number) {
    // A `before` that cannot be parsed counts as ten minutes: a case recorded at 10:00 then has a
    // task begun at 9:50.
    const Duration age = ParseDuration(task.before).value_or(std::chrono::minutes(10));
    const Time begun = app_.options.now() - age;
    // The number keeps several tasks of a case apart: the first of case A is "A-task1" in the
    // conversation "eval-A-1". A task without a status is a running one.
    return app_.stores.tasks->Save({.id = Format("{}-task{}", test_.id, number),
                                    .name = task.name,
                                    .agent = task.agent,
                                    .conversation = Format("eval-{}-{}", test_.id, number),
                                    .speaker = kDefaultSpeaker,
                                    .device = test_.device,
                                    .request = task.request,
                                    .status = task.status.empty() ? core::task_status::kRunning : task.status,
                                    .last_message = task.result,
                                    .created = begun,
                                    .updated = begun,
                                    .kind = "delegate"});
  }

  Result<> AddState(size_t place, calendar::Memory& calendar) {
    const Fixture& fixture = setup_.state[place];
    const core::Action action = {
        .capability = fixture.capability, .params = core::Params(fixture.params), .status = core::status::kDone};
    // At least once, even when `repeat` is 0. With 3, the first fixture of case A runs as
    // "A#state0.0" to "A#state0.2", so no two runs share an id.
    for (int64_t i = 0; i < std::max<int64_t>(fixture.repeat, 1); ++i) {
      if (fixture.capability == "event.create") {
        // Made anew in each round, since Add is handed the event by move.
        core::Event event = TRY(EventOf(action.params, app_.zone));
        calendar.Add(std::move(event));
      } else {
        TRY(app_.targets.For(fixture.capability)->Execute({}, Format("{}#state{}.{}", test_.id, place, i), action));
      }
    }
    return {};
  }

  const Case& test_;
  const Setup setup_;
  wire::Application& app_;
};

// The file that plays the home of the case.
std::string HomeOf(const Case& test, const std::string& home_path) {
  if (!test.home) return "";
  if (test.home_fixture.empty()) return home_path;
  // Stands beside the usual file: "flat" with "x/home.json" gives "x/home-flat.json".
  return Format("{}/home-{}.json", file::Parent(home_path), test.home_fixture);
}

Result<std::string> MessagingOf(const Case& test) {
  if (!test.messaging) return "";
  const std::string& name = test.messaging_fixture;
  if (name.empty()) return kFolder + "messaging.json";
  // With no slash in it, the name can only mean a file directly in the folder.
  if (name.contains('/') || !name.ends_with(".json")) {
    return Error(
        Format("case {}: messaging_fixture {} must be a .json file name in testdata", test.id, text::Quote(name)));
  }
  return kFolder + name;
}

// `options` are those that all cases have in common.
Result<wire::Options> OptionsOf(const Case& test, std::string_view language, wire::Options options,
                                const std::string& home_path) {
  // Whatever is not English is played in German, an empty language included. There must be a
  // source for either code, as the result is used at once.
  const auto source = std::ranges::find(wire::Sources(), IsEnglish(language) ? "en" : "de", &wire::Source::code);
  options.timezone = source->speech().home_zone;
  // Set even when empty, so that a case without a home does not keep one from the common options.
  options.home_fixture = HomeOf(test, home_path);
  std::string messaging_path = TRY(MessagingOf(test));
  options.messaging_path = std::move(messaging_path);
  if (test.mail) options.mail_path = kFolder + "mail.json";
  if (test.web) options.web = FakeWeb;
  if (!test.coder.empty()) {
    // Takes the clock from the options, so `now` must be that of the case by this point.
    std::shared_ptr<agents::coder::Service> coder = TRY(FakeCoder(test.coder, options.now));
    options.coder = std::move(coder);
  }
  // Without a setup, people and agents stay as in the common options.
  if (!test.setup) return options;
  options.people = test.setup->directory;
  if (!test.setup->agent.empty()) {
    options.agents = {std::make_shared<FakeAgent>(test.setup->agent, test.setup->agent_reply)};
  }
  return options;
}

// Lets time pass until `now`: what the last request has begun ends, and what is due on the way rings then.
void Pass(const Context& ctx, wire::Application& app, Clock& clock, const Time& now) {
  // Comes before the clock moves, so that work already begun ends at the time at which it was
  // asked for.
  app.tasks.Join(ctx);
  // Stops at each due time on the way instead of jumping. From 10:00 to 10:15 with something due
  // at 10:05 and 10:20, the clock is set to 10:05, ticks, and leaves the loop because 10:20 is too
  // late. A due time not after the clock ends the loop too, so it cannot stand still.
  for (Time due = app.clock->Tick(); clock.Get() < due && due <= now; due = app.clock->Tick()) clock.Set(due);
  clock.Set(now);
  // Handles what is due at `now` itself; reminders tick only here, at the end.
  app.clock->Tick();
  app.reminders->Tick();
}

// What the device has open, by who waits.
std::string OpenOf(const pipeline::Parts& parts, const core::Request& request) {
  const std::shared_ptr<const core::Question> question = pipeline::Recall(parts, request).question;
  if (question == nullptr) return "";
  // A view into the question, which the shared pointer above keeps alive until the return.
  const std::string_view waits = question->intent.capability;
  return waits == "agent.reply" ? "agent" : waits == "system.next" ? "list" : "question";
}

Result<Stage> SetUp(const Case& test, std::string_view language, wire::Options common, const std::string& home_path) {
  const auto clock = std::make_shared<Clock>(test.recorded_at);
  // Replaced before OptionsOf, which hands `now` on to the fake coder.
  common.now = [clock] { return clock->Get(); };
  wire::Options options = TRY(OptionsOf(test, language, std::move(common), home_path));
  // Holds the case by reference, so the case must outlive the build.
  options.stage = [&test](wire::Application& app) { return Scene(test, app).SetUp(); };
  std::shared_ptr<wire::Application> app = TRY(wire::Build(std::move(options)));
  // Each function holds a share of the application, so it lives until the last copy of the last
  // function is gone.
  return Stage{
      .handle = [app](const Context& ctx,
                      core::Request request) { return app->pipeline.Handle(ctx, std::move(request)); },
      .set_clock = [app, clock](const Context& ctx, const Time& now) { Pass(ctx, *app, *clock, now); },
      .open = [app](const core::Request& request) { return OpenOf(app->pipeline.parts(), request); },
  };
}

}  // namespace

Result<Theatre> OpenTheatre(const wire::Options& options, const std::string& home_path, const std::string& model) {
  wire::Options common = wire::ForCases(options);
  common.llm_model = model;
  wire::Options empty = common;
  // Even this application, which plays no case, is isolated.
  empty.stage = [](wire::Application& app) { return Isolate(app, std::make_shared<calendar::Memory>()); };
  const std::unique_ptr<wire::Application> app = TRY(wire::Build(std::move(empty)));
  const auto translators = app->providers.described.find("llm");
  const bool has_translator = translators != app->providers.described.end();
  // A model can only replace that of an "llm" provider; without one the name would have no effect,
  // so it is refused.
  if (!model.empty() && !has_translator) return Error("-models: no OpenAI-compatible translator to override");
  // The runner captures copies of the options and the path, so it may outlive the arguments, and
  // each call passes SetUp its own copy of the options to change.
  return Theatre{
      .runner = [=](const Case& test, std::string_view language) { return SetUp(test, language, common, home_path); },
      .catalog = app->catalog,
      .translators = has_translator ? translators->second : std::vector<std::string>(),
  };
}

}  // namespace kesp::eval

// Timers, alarms and reminders, and who is told of them: the device that asked, and the user's phone.
#include <memory>
#include <string>
#include <string_view>
#include <utility>

#include "base/language.h"
#include "clock/webhook.h"
#include "pipeline/clock/clocks.h"
#include "pipeline/clock/meant.h"
#include "wire/application.h"
#include "wire/components.h"

namespace kesp::wire {
namespace {

using clock::Item;
using clock::Reminder;
using clock::Ring;

// What is said when it rings.
std::string RingText(Application& app, const Item& item) {
  return app.pipeline.parts().LanguageOf({.language = item.language}).speech->RingText(item);
}

std::string TitleOf(const Item& item) {
  if (item.kind != clock::kind::kAlarm) return "Timer";
  return IsEnglish(item.language) ? "Alarm" : "Wecker";
}

std::string TitleOf(const Reminder& reminder) { return IsEnglish(reminder.language) ? "Reminder" : "Erinnerung"; }

// What is said of it. An appointment that is still ahead says itself what it is.
std::string SpokenOf(Application& app, const Reminder& reminder) {
  if (reminder.begins.IsSet()) return reminder.text;
  return RingText(app, {.kind = clock::kind::kReminder,
                        .name = reminder.text,
                        .end = reminder.due,
                        .state = reminder.late ? clock::state::kMissed : clock::state::kRinging,
                        .language = reminder.language});
}

// The phone and the webhook hear of the first ring alone.
void AddRingers(Application& app) {
  app.clock->AddRinger({"announcement", [&app](const Context&, const Ring& ring) -> Result<> {
                          const Item& item = ring.item;
                          const core::Services& services = app.pipeline.parts().services;
                          if (!services.tell) return {};  // nobody is there to hear it
                          services.tell({.language = item.language,
                                         .device = item.device,
                                         .origin = {.name = item.device_name, .area = item.area}},
                                        RingText(app, item));
                          return {};
                        }});
  if (app.phone != nullptr) {
    app.clock->AddRinger({"push", [&app](const Context& ctx, const Ring& ring) -> Result<> {
                            if (ring.count > 1) return {};
                            return app.phone->Send(ctx,
                                                   {.text = RingText(app, ring.item), .title = TitleOf(ring.item)});
                          }});
  }
  if (!app.options.ring_webhook_url.empty()) {
    const auto webhook = std::make_shared<const clock::Webhook>(clock::Webhook::Options{
        .url = app.options.ring_webhook_url, .token = app.options.ring_webhook_token, .text = [&app](const Item& item) {
          return RingText(app, item);
        }});
    app.clock->AddRinger(
        {"webhook", [webhook](const Context& ctx, const Ring& ring) { return webhook->Send(ctx, ring); }});
  }
}

void AddNotifiers(Application& app) {
  if (app.rings_for_reminders) {
    app.reminders->AddNotifier(
        {"call", [&app](const Context& ctx, const Reminder& reminder) -> Result<> {
           std::string key = Format("remind:{}:{}", reminder.id, reminder.due.seconds());
           TRY(app.calls->Announce(ctx, {std::move(key), SpokenOf(app, reminder), reminder.language}));
           return {};
         }});
  }
  if (app.phone != nullptr) {
    app.reminders->AddNotifier(
        {"push", [&app](const Context& ctx, const Reminder& reminder) {
           return app.phone->Send(
               ctx, {.text = reminder.late ? SpokenOf(app, reminder) : reminder.text, .title = TitleOf(reminder)});
         }});
  }
  if (app.options.remind_late) {
    app.reminders->AddNotifier({"late answer", [&app](const Context&, const Reminder& reminder) -> Result<> {
                                  const core::Services& services = app.pipeline.parts().services;
                                  if (!services.tell) return {};  // nobody is there to hear it
                                  services.tell({.language = reminder.language,
                                                 .device = reminder.source.empty() ? reminder.device : reminder.source,
                                                 .origin = {.name = reminder.device}},
                                                SpokenOf(app, reminder));
                                  return {};
                                }});
  }
}

}  // namespace

Result<> AddClock(Application& app) {
  const Options& options = app.options;
  clock::Rules rules;
  if (options.ring_every > Duration()) rules.every = options.ring_every;
  if (options.ring_repeats > 0) rules.repeats = options.ring_repeats;
  std::unique_ptr<clock::Clock> clock = TRY(
      Wrap("clock",
           clock::Clock::Open({.folder = app.stores.folder, .zone = app.zone, .rules = rules, .now = options.now})));
  app.clock = std::move(clock);
  app.reach.knows_timer = [&clock = *app.clock](std::string_view name) {
    const pipeline::Meant meant = {.kind = clock::kind::kTimer, .name = std::string(name)};
    return !pipeline::Find(clock.Active(), meant, "").empty();
  };
  AddRingers(app);
  app.loops.push_back({"clock", [&app](const Context& ctx) { app.clock->Run(ctx); }});
  return {};
}

Result<> AddReminders(Application& app) {
  const Options& options = app.options;
  capture::Journal& journal = *app.stores.journal;
  app.reminders = std::make_unique<clock::Reminders>(
      journal, clock::Reminders::Options{.ahead = options.event_heads_up, .zone = app.zone, .now = options.now});
  app.pipeline.road().Add(std::make_unique<pipeline::Clocks>(*app.clock, *app.reminders));
  const bool is_told = app.phone != nullptr || options.remind_late || app.rings_for_reminders;
  if (!is_told) return {};
  AddNotifiers(app);
  journal.SetDelivers("reminder.create", true);
  journal.OnChange([&app] { app.reminders->Changed(); });
  app.loops.push_back({"reminders", [&app](const Context& ctx) { app.reminders->Run(ctx); }});
  return {};
}

}  // namespace kesp::wire

/*
 * Turns the open reminders and appointments of the journal into calls of the notifiers. Run
 * alternates between a Tick and a sleep until the time that Tick gave, which a change of the
 * journal cuts short. Tick works out when each entry is due, starts a task for each notifier and
 * counts these tasks in `deliveries_`, under the lock they take to report back. The last to report
 * has the entry marked as fired, which keeps it from being told again. Listing and changing items
 * rest on the same reading of entries.
 */
#include "clock/reminders.h"

#include <algorithm>

#include "base/guard.h"
#include "base/language.h"
#include "base/log.h"
#include "base/recurrence.h"
#include "base/text.h"
#include "capability/target.h"

namespace kesp::clock {
namespace {

constexpr int kHour = 9;  // at which a reminder for a whole day comes
constexpr std::chrono::minutes kLate(1);

constexpr char kReminder[] = "reminder.create";
constexpr char kEvent[] = "event.create";

std::string TextOf(const capture::Entry& entry) {
  for (const char* name : {"title", "content", "text"}) {
    std::string text = entry.params.Text(name);
    if (!text.empty()) return text;
  }
  return entry.capability;
}

// The last time of a series that lies after `after` and has come by `now`, else its next one.
std::optional<Time> TimeOf(const std::string& rrule, const Time& first, const Time& after, const Time& now) {
  // An hourly series with `after` at 07:00 and `now` at 09:30 goes from 08:00 to 09:00 and stops,
  // as 10:00 is still to come. So several missed times are told as one, the latest.
  std::optional<Time> time = NextOccurrence(rrule, first, after);
  while (time && *time <= now) {
    const std::optional<Time> next = NextOccurrence(rrule, first, *time);
    if (!next || *next > now) break;
    time = next;
  }
  return time;
}

// "In 15 Minuten: Zahnarzt", with the minutes that are left.
std::string Announcement(std::string_view text, const Reminder& reminder, const Time& now) {
  // 7:40 left gives 8 minutes; 20 seconds round to 0, which `max` lifts to 1.
  const auto minutes = std::max<int64_t>(1, std::chrono::round<std::chrono::minutes>(reminder.begins - now).count());
  const std::string_view unit =
      IsEnglish(reminder.language) ? (minutes == 1 ? "minute" : "minutes") : (minutes == 1 ? "Minute" : "Minuten");
  return Format("In {} {}: {}", minutes, unit, text);
}

// What makes the entry of one the entry of the other.
capture::Change ChangeBetween(const Item& old, const Item& item) {
  capture::Change change = {.deleted = !IsActive(item)};
  // An entry with a bare date has its 09:00 in both items, so a change that leaves the time alone
  // does not turn the date into a start.
  if (item.at != old.at || item.rrule != old.rrule) {
    change.time = {{"type", item.rrule.empty() ? "point" : "recurrence"}, {"start", Rfc3339(item.at)}};
    if (!item.rrule.empty()) change.time->Set("rrule", item.rrule);
  }
  return change;
}

}  // namespace

Time Reminders::Tick() {
  const Time time = now();
  Time next;
  // Held for the whole pass: a task started below may finish at once, but cannot report before
  // Start has recorded its delivery.
  const std::unique_lock lock(mutex_);
  for (const char* capability : {kReminder, kEvent}) {
    for (const capture::Journal::EntryPtr& entry : journal_.List(capability)) {
      const std::optional<Reminder> reminder = Read(*entry, time);
      if (!reminder) continue;
      if (reminder->due > time) {
        if (!next.IsSet() || reminder->due < next) next = reminder->due;
        continue;
      }
      const auto delivery = deliveries_.find({reminder->id, reminder->due});
      // An earlier Tick started its tasks. While one still runs this does nothing; with none left
      // it tries again to mark the entry.
      if (delivery != deliveries_.end()) {
        Settle(delivery);
      } else if (time - reminder->due > options_.max_late) {
        Mark(reminder->id, true);
      } else {
        Start(*reminder);
      }
      // This also brings back a reminder for which Start got no thread.
      const Time again = time + options_.retry;  // in case that the journal cannot take it down
      if (!next.IsSet() || again < next) next = again;
    }
  }
  return next;
}

void Reminders::Run(const Context& ctx) {
  while (sleeper_.Until(ctx, Tick())) {
  }
}

std::vector<Item> Reminders::Active(std::string_view person) const {
  std::vector<Item> active;
  for (const capture::Journal::EntryPtr& entry : journal_.List(kReminder)) {
    const std::string whose = entry->params.Text("person");
    if (!person.empty() && !whose.empty() && whose != person) continue;
    if (std::optional<Item> item = ItemOf(*entry)) active.push_back(*std::move(item));
  }
  std::ranges::stable_sort(active, {}, &Item::end);
  return active;
}

Result<Item> Reminders::Apply(std::string_view id, const Change& change) {
  const capture::Journal::EntryPtr entry = journal_.Get(id);
  // ItemOf gives nothing for an appointment, a done entry or a single reminder that has fired, so
  // these are not found either.
  const std::optional<Item> old = entry != nullptr ? ItemOf(*entry) : std::nullopt;
  if (!old) return Error("no such reminder", NotFound());
  Item item = *old;
  TRY(change(item, now()));
  TRY(journal_.Set(id, ChangeBetween(*old, item)));
  return item;
}

Result<Item> Reminders::Restore(const Item& before) {
  Item item = before;
  // Comes first, so that a refusal, as for a single reminder whose time has passed, leaves the
  // journal untouched.
  TRY(PutBack(before)(item, now()));
  const capture::Journal::EntryPtr entry = journal_.Get(before.id);
  const std::optional<Item> old = entry != nullptr ? ItemOf(*entry) : before;  // what is deleted has kept its time
  if (!old) return Error("no such reminder", NotFound());
  TRY(journal_.Restore(before.id, ChangeBetween(*old, item)));  // at once, or it might be told in between
  return item;
}

std::optional<Item> Reminders::ItemOf(const capture::Entry& entry) const {
  const std::optional<Reminder> next = Read(entry, now());
  if (!next || entry.capability != kReminder) return std::nullopt;
  const json::Value& time = entry.params.values()["time"];
  const Result<Time> first = ParseRfc3339(time["start"].TextOrEmpty());
  // `end` is the next time and `at` the start of the series: a weekly one from 2 March that has
  // fired once has `end` on 9 March. A bare date has no start to read, so `at` takes the due time.
  return Item{.id = entry.id,
              .kind = kind::kReminder,
              .name = next->text,
              .end = next->due,
              .at = first ? first->In(options_.zone) : next->due,
              .rrule = time["rrule"].TextOrEmpty(),
              .state = state::kRunning,
              .language = entry.lang,
              .created = entry.at};
}

std::optional<Reminder> Reminders::Read(const capture::Entry& entry, const Time& now) const {
  const bool is_event = entry.capability == kEvent;
  const Duration ahead = is_event ? options_.ahead : Duration();
  if (entry.done || (is_event && ahead <= Duration())) return std::nullopt;
  const json::Value& said = entry.params.values()["time"];
  std::optional<Time> time;
  if (const Result<Time> start = ParseRfc3339(said["start"].TextOrEmpty())) {
    time = start->In(options_.zone);
  } else if (const std::optional<CivilDay> day = ParseDay(said["date"].TextOrEmpty()); day && !is_event) {
    time = Time::At(CivilSecond(*day) + kHour * 3600, options_.zone);
  }
  if (!time) return std::nullopt;

  if (const std::string& rrule = said["rrule"].TextOrEmpty(); !rrule.empty()) {
    // One tick before the first time, since the search finds only what lies after `after` and the
    // first must count. A reminder may be up to `max_late` old, whereas an appointment must still
    // be ahead.
    Time after = std::max(*time - Duration(1), is_event ? now : now - options_.max_late);
    // An appointment is told `ahead` before it begins, so `ahead` is added back: one for 10:00,
    // marked at 09:46 with 15 minutes ahead, gives 10:01, and the occurrence at 10:00 is passed
    // over.
    if (entry.fired.IsSet()) after = std::max(after, entry.fired + ahead);
    time = TimeOf(rrule, *time, after, now + ahead);
    if (!time) return std::nullopt;
  } else if (entry.fired.IsSet()) {
    return std::nullopt;
  }
  if (is_event && *time <= now) return std::nullopt;  // it has begun
  const Time due = *time - ahead;
  return Reminder{.id = entry.id,
                  .text = TextOf(entry),
                  .language = entry.lang,
                  .device = entry.device,
                  .source = entry.source,
                  .due = due,
                  .begins = is_event ? *time : Time(),
                  .late = now - due > kLate};
}

void Reminders::Start(const Reminder& reminder) {
  size_t running = 0;
  for (const Notifier& notifier : notifiers_) {
    // The task outlives this call, so it has its own copy of the reminder. The notifier is held by
    // reference, which is why none may be added after the first Tick: a growing vector would move
    // them.
    const auto tell = [this, &notifier, reminder](const Context& ctx) {
      const bool told = Tell(ctx, notifier, reminder);
      if (!told && !ctx.Alive()) return;  // the next start goes on with it
      const std::unique_lock lock(mutex_);
      const auto delivery = deliveries_.find({reminder.id, reminder.due});
      --delivery->second.running;
      delivery->second.told = delivery->second.told || told;
      Settle(delivery);
    };
    // Where no thread is left for any, it is tried again.
    if (Do("remind", [&] { telling_.Go(notifier.name, tell); })) ++running;
  }
  if (running > 0) deliveries_[{reminder.id, reminder.due}].running = running;
}

// The journal hears of it once all have told it or given up: what a restart cuts short begins anew, as twice is better
// than never. Until the journal has taken that down, the delivery stays, or the reminder would be told again.
void Reminders::Settle(std::map<Key, Delivery>::iterator delivery) {
  const auto& [key, state] = *delivery;
  if (state.running == 0 && Mark(key.first, !state.told)) deliveries_.erase(delivery);
}

// Tries until it succeeds or there is no use in it any more.
bool Reminders::Tell(const Context& ctx, const Notifier& notifier, Reminder reminder) {
  // Kept apart because each round writes the announcement into `reminder.text`; building on that
  // would stack one "In 8 Minuten:" upon another.
  const std::string text = reminder.text;
  while (true) {
    if (reminder.begins.IsSet()) reminder.text = Announcement(text, reminder, now());
    const Result<> told = notifier.notify(ctx, reminder);
    if (told) return true;
    if (!ctx.Alive()) return false;
    log::Warn("remind: notifier failed", {{"notifier", notifier.name}, {"id", reminder.id}, {"err", told.error()}});
    if (capability::IsFinal(told.error()) || !Sleep(ctx, options_.retry)) return false;

    // Looked up anew, since the entry may have been removed or done during the wait. A reminder is
    // tried until `max_late` after its due time, an appointment until it begins.
    const capture::Journal::EntryPtr entry = journal_.Get(reminder.id);
    const Time end = reminder.begins.IsSet() ? reminder.begins : reminder.due + options_.max_late;
    if (entry == nullptr || entry->done || now() > end) return false;
  }
}

bool Reminders::Mark(const std::string& id, bool missed) {
  const Result<> marked = journal_.MarkFired(id, now(), missed);
  if (!marked) log::Error("remind: mark fired", {{"id", id}, {"err", marked.error()}});
  return marked.has_value();
}

}  // namespace kesp::clock

/*
 * Keeps timers and alarms in memory, writes their states to a file of JSON lines and rings them
 * when due. Run alternates between Tick, which advances what is due and gives the next time, and a
 * sleep until then; Add and Apply change an item and wake that sleep, as the next time may now be
 * earlier. mutex_ guards the items and writing_ the file. Save takes writing_ first and then
 * mutex_, so it must not be called with mutex_ held; code that holds it uses SaveLater.
 */
#include "clock/clock.h"

#include <algorithm>
#include <ranges>
#include <tuple>
#include <utility>

#include "base/guard.h"
#include "base/log.h"
#include "base/text.h"

namespace kesp::clock {
namespace {

constexpr std::chrono::hours kKept(24);   // after which finished items are forgotten
constexpr int kMostChanges = 200;         // in the file, before it is written anew
constexpr std::chrono::seconds kStep(2);  // less is no set clock, but one that is put right little by little

}  // namespace

Result<std::unique_ptr<Clock>> Clock::Open(Options options) {
  std::unique_ptr<Clock> clock(new Clock(std::move(options)));
  // Without a folder file_ stays empty, and Save succeeds without writing.
  if (clock->options_.folder) TRY(clock->Load());
  return clock;
}

// A line for each change, the last one of an id counting.
Result<> Clock::Load() {
  file_.emplace(*options_.folder, "clock.jsonl");
  TRY(file_->Load([this](std::string_view line) {
    Result<Item> item = json::Read<Item>(line);
    // Lines that cannot be read or have no id are passed over.
    if (item && !item->id.empty()) items_[item->id] = *std::move(item);
  }));
  // Comes before the rewrite, so that what is forgotten also leaves the file.
  Forget();
  const Result<> rewritten = Rewrite();
  if (!rewritten) log::Warn("clock: earlier states stay in the file", {{"err", rewritten.error()}});
  return {};
}

Result<> Clock::Rewrite() {
  std::unique_lock lock(mutex_);
  // Copied under the lock and written without it, so a slow disk does not hold up the rings.
  const auto items = items_;
  lock.unlock();
  TRY(file_->Rewrite(items | std::views::values));
  changes_ = 0;
  return {};
}

Result<Item> Clock::Add(Item item) {
  {
    const std::unique_lock lock(mutex_);
    // A repeated call gets the item it made before, even a finished one until that is forgotten.
    // Items without a key never match.
    const auto same = std::ranges::find_if(
        items_, [&item](const auto& entry) { return !item.key.empty() && entry.second.key == item.key; });
    if (same != items_.end()) return same->second;

    // Has to come before the new end is computed: otherwise the next Follow would shift this item
    // for a clock change it never lived through.
    Follow();
    Forget();
    const Time created = now();
    const int64_t milliseconds = created.seconds() * 1000 + created.nanos() / 1'000'000;
    // 12 seconds and 345,678,901 nanoseconds give 12345; the sequence keeps items of the same
    // millisecond apart.
    item.id = Format("{}-{}-{}", item.kind, milliseconds, ++sequence_);
    item.state = state::kRunning;
    item.created = item.updated = created;
    item.end = item.kind == kind::kTimer ? created + item.duration : item.at;
    items_[item.id] = item;
  }
  sleeper_.Wake();
  TRY(Save(item.id));
  return item;
}

std::vector<Item> Clock::Active() const {
  const std::unique_lock lock(mutex_);
  std::vector<Item> active;
  for (const Item& item : items_ | std::views::values) {
    if (IsActive(item)) active.push_back(item);
  }
  const auto order = [now = now()](const Item& item) {
    // False sorts before true, so ringing items come first, then those with the least time left,
    // then the older ones.
    return std::tuple(item.state != state::kRinging, Left(item, now), item.created);
  };
  std::ranges::stable_sort(active, {}, order);
  return active;
}

std::vector<Clock::Silent> Clock::JustRung() const {
  constexpr std::chrono::minutes kJust(15);
  const std::unique_lock lock(mutex_);
  const Time latest = now() - kJust;
  std::vector<Silent> silent;
  for (const auto& [id, silence] : silences_) {
    const Item& item = items_.at(id);
    // A series waiting for its next ring counts as silent; a single item that runs again, as after
    // a snooze, does not.
    const bool is_silent = !IsActive(item) || (item.state == state::kRunning && !item.rrule.empty());
    if (silence.since > latest && is_silent) silent.push_back({item, silence.by_itself});
  }
  return silent;
}

Result<Item> Clock::Apply(std::string_view id, const Change& change) { return Apply(id, change, false); }

// The item may have ended since `before` was taken, so here ended ones are found too.
Result<Item> Clock::Restore(const Item& before) { return Apply(before.id, PutBack(before), true); }

Result<Item> Clock::Apply(std::string_view id, const Change& change, bool may_be_over) {
  Item item;
  {
    const std::unique_lock lock(mutex_);
    Follow();
    const auto found = items_.find(id);
    const bool is_there = found != items_.end() && (may_be_over || IsActive(found->second));
    if (!is_there) return Error("no such timer or alarm", NotFound());
    // The change works on a copy, so one that is refused leaves the stored item alone.
    item = found->second;
    TRY(change(item, now()));
    Replace(found->second, item, false);
    // Read back for the update time that Replace has set.
    item = found->second;
  }
  sleeper_.Wake();
  TRY(Save(item.id));
  return item;
}

void Clock::Forget() {
  const Time oldest = now() - kKept;
  std::erase_if(items_, [&](const auto& entry) { return !IsActive(entry.second) && entry.second.updated <= oldest; });
  // Follows the items, because JustRung looks up the item of each silence and relies on finding
  // it.
  std::erase_if(silences_, [&](const auto& entry) { return !items_.contains(entry.first); });
}

void Clock::Follow() {
  const Duration lead = options_.lead();
  const Duration by = lead - lead_;
  // lead_ is not updated here, so small steps add up: 1.5 seconds are passed over, and with one
  // more second 2.5 are applied.
  if (std::chrono::abs(by) < kStep) return;
  lead_ = lead;
  std::vector<std::string> moved;
  for (auto& [id, item] : items_) {
    if (FollowClock(item, by)) moved.push_back(id);
  }
  log::Info("clock: the machine's clock was set", {{"by", by}, {"moved", moved.size()}});
  SaveLater(std::move(moved));
}

void Clock::Replace(Item& item, Item changed, bool by_itself) {
  changed.updated = now();
  const bool has_rung = item.state == state::kRinging && changed.state != state::kRinging;
  // A series can get past a ring without being seen ringing, when it was missed or skipped; its
  // regular time has then moved on under the same rule.
  const bool has_gone_on = item.rrule == changed.rrule && item.at < changed.at;
  if (has_rung || has_gone_on) silences_[item.id] = {changed.updated, by_itself};
  item = std::move(changed);
}

// Whoever comes later writes a later state, so that the last line of an item is its last one.
Result<> Clock::Save(const std::string& id) {
  const std::unique_lock writing(writing_);
  // The 201st change writes the file anew, this item included, so nothing is appended. If that
  // fails, the line is appended as usual.
  if (!file_ || (++changes_ > kMostChanges && Rewrite())) return {};
  std::unique_lock lock(mutex_);
  // Reads the current state instead of the caller's, which may have been overtaken while waiting
  // for writing_.
  const Item item = items_.at(id);
  lock.unlock();
  Result<> saved = file_->Append(item);
  if (!saved) {
    log::Error("clock: save", {{"id", id}, {"err", saved.error()}});
    changes_ = kMostChanges;  // the next one that can be saved brings all with it
  }
  return saved;
}

Time Clock::Tick() {
  const std::unique_lock lock(mutex_);
  Follow();
  const Time time = now();
  Time next;
  std::vector<std::string> changed;
  for (auto& [id, item] : items_) {
    const Time due = DueAt(item);
    if (due.IsSet() && due <= time) {
      // Advanced as a copy, since Replace compares the old state with the new one.
      Item advanced = item;
      if (const std::optional<Ring> ring = Advance(advanced, time, options_.rules)) Tell(*ring);
      Replace(item, std::move(advanced), true);
      changed.push_back(id);
    }
    // Asked again because the item may have moved on; paused and ended items have no time and do
    // not count.
    const Time then = DueAt(item);
    if (then.IsSet() && (!next.IsSet() || then < next)) next = then;
  }
  SaveLater(std::move(changed));  // what is lost between the two rings once more
  return next;
}

void Clock::SaveLater(std::vector<std::string> ids) {
  if (ids.empty()) return;
  Start("save", [this, ids = std::move(ids)](const Context&) {
    for (const std::string& id : ids) const Result<> saved = Save(id);  // a failure is logged there
  });
}

void Clock::Tell(const Ring& ring) {
  for (const Ringer& ringer : ringers_) {
    // Each ringer gets a task and its own copy of the ring, so a slow one holds up neither Tick
    // nor the others.
    const auto tell = [&ringer, ring](const Context& ctx) {
      const Result<> rung = ringer.ring(ctx, ring);
      if (rung || !ctx.Alive()) return;  // what we ended ourselves is no failure
      log::Warn("clock: ringer failed", {{"ringer", ringer.name}, {"id", ring.item.id}, {"err", rung.error()}});
    };
    Start(ringer.name, tell);
  }
}

// Where no thread is left for one task, the others still run.
void Clock::Start(const std::string& name, Tasks::Work work) {
  const Result<> started = Do("clock", [&] { ringing_.Go(name, std::move(work)); });
}

void Clock::Run(const Context& ctx) {
  // Tick runs before each wait, so what came due while nothing ran is handled at once.
  while (sleeper_.Until(ctx, Tick())) {
  }
}

}  // namespace kesp::clock

// Tells people what they wanted to be reminded of: the reminders of the journal, and, some time before they begin, its
// appointments.
#pragma once

#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "base/context.h"
#include "base/sleeper.h"
#include "base/tasks.h"
#include "base/time.h"
#include "capture/journal/journal.h"
#include "clock/item.h"

namespace kesp::clock {

struct Reminder {
  std::string id;  // of the journal's entry
  std::string text;
  std::string language;  // "en", "de" …
  std::string device;    // its name for people
  std::string source;    // the device whose token asked for it
  Time due;
  Time begins = {};   // of an appointment that is still ahead; unset for a reminder
  bool late = false;  // by more than a minute
};

// Tells one reminder to somebody. It may take its time: each call has a task of its own.
struct Notifier {
  std::string name;
  std::function<Result<>(const Context&, const Reminder&)> notify;
};

// All operations may run at once from any thread.
class Reminders final {
 public:
  struct Options {
    Duration ahead{};                            // of an appointment; none are announced when zero
    Zone zone = {};                              // in which days begin
    Duration max_late = std::chrono::hours(12);  // what comes later is missed in silence
    Duration retry = std::chrono::minutes(1);    // after which a notifier that failed is tried again
    Now now = SystemNow;
  };

  // The journal must outlive this object, and call Changed after every change.
  Reminders(capture::Journal& journal, Options options) : journal_(journal), options_(std::move(options)) {}

  // Before the first Tick.
  void AddNotifier(Notifier notifier) { notifiers_.push_back(std::move(notifier)); }

  void Changed() { sleeper_.Wake(); }

  // The reminders still to come that are somebody's, or nobody's in particular; everybody's when `person` is empty.
  // What comes first stands first.
  std::vector<Item> Active(std::string_view person = "") const;

  // Changes one of them, like Clock::Apply.
  Result<Item> Apply(std::string_view id, const Change& change);

  // Takes a change back, like Clock::Restore.
  Result<Item> Restore(const Item& before);

  // Tells what is due, and gives the time at which something is due next; unset for never.
  Time Tick();

  // Reminds until the context ends.
  void Run(const Context& ctx);

 private:
  // One reminder that is due, from its first notifier until the journal knows of it. A series has one each time.
  using Key = std::pair<std::string, Time>;
  struct Delivery {
    size_t running = 0;  // notifiers that may still tell it
    bool told = false;   // by one of them: then it is not missed
  };

  std::optional<Reminder> Read(const capture::Entry& entry, const Time& now) const;
  std::optional<Item> ItemOf(const capture::Entry& entry) const;
  void Start(const Reminder& reminder);  // with the lock held
  bool Tell(const Context& ctx, const Notifier& notifier, Reminder reminder);
  void Settle(std::map<Key, Delivery>::iterator delivery);  // with the lock held
  bool Mark(const std::string& id, bool missed);
  Time now() const { return options_.now().In(options_.zone); }

  capture::Journal& journal_;
  const Options options_;
  std::vector<Notifier> notifiers_;
  Sleeper sleeper_;

  std::mutex mutex_;  // guards `deliveries_`
  std::map<Key, Delivery> deliveries_;

  Tasks telling_;
};

}  // namespace kesp::clock

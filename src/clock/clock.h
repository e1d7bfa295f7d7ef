// The timers and alarms of all devices. They outlive the program.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/context.h"
#include "base/sleeper.h"
#include "base/tasks.h"
#include "base/time.h"
#include "clock/item.h"
#include "store/lines.h"

namespace kesp::clock {

// Tells somebody that an item rings. It may take its time: each call has a task of its own. Those that come first start
// first.
struct Ringer {
  std::string name;
  std::function<Result<>(const Context&, const Ring&)> ring;
};

// All operations may run at once from any thread.
class Clock final {
 public:
  struct Options {
    std::optional<file::FolderLock> folder = {};  // holds the file "clock.jsonl"; without one all stays in memory
    Zone zone = {};                               // in which days begin
    Rules rules = {};
    Now now = SystemNow;
    std::function<Duration()> lead = ClockLead;  // changes when that clock is set
  };

  static Result<std::unique_ptr<Clock>> Open(Options options);

  // Before the first Tick.
  void AddRinger(Ringer ringer) { ringers_.push_back(std::move(ringer)); }

  // Starts a timer of `duration`, or an alarm at `at`, and gives it an id. An item of the same key that is there
  // already is given back as it is. After an error it rings all the same, and is saved with the next one that can be.
  Result<Item> Add(Item item);

  // What runs, is paused or rings: what rings first, then by the time left.
  std::vector<Item> Active() const;

  // Whose ring was over or fell out in the last minutes: somebody may still want to stop it.
  struct Silent {
    Item item;
    bool by_itself;  // nobody has stopped it
  };
  std::vector<Silent> JustRung() const;

  // Changes an active item and gives it back as it is then. After a failed write the change holds all the same: an
  // alarm must stop on a full disk.
  Result<Item> Apply(std::string_view id, const Change& change);

  // Takes a change back, also one that ended the item. `before` is the item as it was.
  Result<Item> Restore(const Item& before);

  // Lets ring what is due, and gives the time at which something is due next; unset for never.
  Time Tick();

  // Rings until the context ends.
  void Run(const Context& ctx);

  Time now() const { return options_.now().In(options_.zone); }

 private:
  explicit Clock(Options options) : options_(std::move(options)), lead_(options_.lead()) {}

  struct Silence {
    Time since;
    bool by_itself;
  };

  Result<> Load();
  Result<Item> Apply(std::string_view id, const Change& change, bool may_be_over);
  void Forget();                                           // with the lock held: what ended long ago
  void Follow();                                           // with the lock held, before anybody reads the clock
  void Replace(Item& item, Item changed, bool by_itself);  // with the lock held
  Result<> Save(const std::string& id);                    // without it
  Result<> Rewrite();                                      // with `writing_` held: the file, without earlier states
  void SaveLater(std::vector<std::string> ids);
  void Tell(const Ring& ring);
  void Start(const std::string& name, Tasks::Work work);

  const Options options_;
  std::vector<Ringer> ringers_;
  Sleeper sleeper_;

  std::mutex writing_;  // guards what stands below, up to the blank line. No alarm waits for a slow disk: `mutex_` is
                        // not held meanwhile
  std::optional<store::Lines> file_;
  int changes_ = 0;  // in it

  mutable std::mutex mutex_;  // guards what stands below, up to the blank line
  std::map<std::string, Item, std::less<>> items_;
  std::map<std::string, Silence> silences_;  // after the last ring, by the item's id
  int64_t sequence_ = 0;
  Duration lead_;  // as the items know it

  Tasks ringing_;
};

}  // namespace kesp::clock

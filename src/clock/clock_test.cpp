/*
 * Tests what people and time do to alarms and timers, and the clock that keeps them. The first
 * tests work on a bare item: they apply a change or Advance at a given time and compare the
 * outcome, for alarms as short text. Those of the clock call Tick by hand, some with a time of
 * their own, or let Run go in a task and wait for rings through a bell. Two of them swap the file
 * under the open clock for a pipe or a folder, to see what holds while writes hang or fail.
 */
#include "clock/clock.h"

#include <fcntl.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <thread>

#include "base/file.h"
#include "base/log.h"
#include "base/queue.h"
#include "base/temp_folder_for_tests.h"
#include "base/text.h"

namespace kesp::clock {
namespace {

using namespace std::chrono_literals;

const Zone& Berlin() {
  static const Zone zone = Zone::Load("Europe/Berlin").value();
  return zone;
}

// "2026-03-02T06:45" by the clocks of Berlin.
Time At(const std::string& reading) { return Time::At(ParseRfc3339(reading + ":00Z").value().Reading(), Berlin()); }

// Cuts out month to minute: "2026-03-02T06:45:00+01:00" becomes "03-02T06:45".
std::string Show(const Time& time) { return time.IsSet() ? Rfc3339(time.In(Berlin())).substr(5, 11) : "never"; }

Item Alarm(const std::string& at, std::string rrule = "") {
  return {.id = "a",
          .kind = kind::kAlarm,
          .end = At(at),
          .at = At(at),
          .rrule = std::move(rrule),
          .state = state::kRunning};
}

Item Ringing(Item item) {
  item.state = state::kRinging;
  item.rings = 1;
  // Follows from `end`, so an item that is both has to be snoozed first and made to ring after
  // that. The minute is the default of Rules::every.
  item.next_ring = item.end + 1min;
  return item;
}

Item Snoozed(Item item, const std::string& until) {
  // `at` stays behind: the series goes on from it.
  item.end = At(until);
  item.snoozed = true;
  return item;
}

constexpr char kWeekdays[] = "FREQ=WEEKLY;BYDAY=MO,TU,WE,TH,FR";

// In March 2026 the 2nd is a Monday; clocks skip the hour from 2 to 3 on the 29th.
TEST(Alarms, ChangeAsPeopleMeanIt) {
  struct Case {
    const char* what;
    Item item;
    Change change;
    const char* now;
    const char* then;  // state, next ring, and the series where it differs
  };
  // Snoozed for 9 minutes at 06:46, the alarm rings at 06:55 while `at` stays at 06:45. Stopped on
  // Friday the 6th, it goes on on Monday the 9th. On the 29th there is no 02:30, so that ring
  // comes at 03:30 and counts as snoozed, with `at` still on the 28th; this lets the ring of the
  // 30th come at 02:30 again.
  const Case cases[] = {
      {"stopped, it is over", Ringing(Alarm("2026-03-02T06:45")), Stop(), "2026-03-02T06:46", "done"},
      {"stopped, the series goes on", Ringing(Alarm("2026-03-06T06:45", kWeekdays)), Stop(), "2026-03-06T06:46",
       "running 03-09T06:45"},
      {"nothing rings", Alarm("2026-03-02T06:45"), Stop(), "2026-03-02T06:00", "not possible in this state"},
      {"snoozed, the series keeps its time", Ringing(Alarm("2026-03-02T06:45", kWeekdays)), Snooze(9min),
       "2026-03-02T06:46", "running 03-02T06:55, series 03-02T06:45"},
      {"one ring is earlier", Alarm("2026-03-03T06:45", kWeekdays), MoveTo(At("2026-03-03T05:30"), ""),
       "2026-03-02T20:00", "running 03-03T05:30, series 03-03T06:45"},
      {"and does not ring again at its old time",
       Ringing(Snoozed(Alarm("2026-03-03T06:45", kWeekdays), "2026-03-03T05:30")), Stop(), "2026-03-03T05:31",
       "running 03-04T06:45"},
      {"another day needs an alarm of its own", Alarm("2026-03-03T06:45", kWeekdays),
       MoveTo(At("2026-03-07T09:30"), ""), "2026-03-02T20:00", "not possible in this state"},
      {"a rule replaces time and rule", Alarm("2026-03-03T06:45", kWeekdays),
       MoveTo(At("2026-03-03T07:15"), "FREQ=DAILY"), "2026-03-02T20:00", "running 03-03T07:15"},
      {"a single alarm moves to any day", Alarm("2026-03-03T06:45"), MoveTo(At("2026-03-07T09:30"), ""),
       "2026-03-02T20:00", "running 03-07T09:30"},
      {"the next ring falls out", Alarm("2026-03-03T06:45", kWeekdays), Skip(), "2026-03-02T20:00",
       "running 03-04T06:45"},
      {"also the one that was snoozed", Snoozed(Alarm("2026-03-03T06:45", kWeekdays), "2026-03-03T06:54"), Skip(),
       "2026-03-03T06:50", "running 03-04T06:45"},
      {"or all of a week", Alarm("2026-03-09T06:45", kWeekdays), Skip({At("2026-03-09T00:00"), At("2026-03-16T00:00")}),
       "2026-03-06T20:00", "running 03-16T06:45"},
      {"but not one after the next", Alarm("2026-03-09T06:45", kWeekdays),
       Skip({At("2026-03-10T00:00"), At("2026-03-11T00:00")}), "2026-03-06T20:00", "not possible in this state"},
      {"nor does the moved one stay", Snoozed(Alarm("2026-03-28T02:30", "FREQ=DAILY"), "2026-03-29T03:30"), Skip(),
       "2026-03-28T12:00", "running 03-30T02:30"},
      {"while it rings, the next one can be moved", Ringing(Alarm("2026-03-03T06:45", kWeekdays)),
       MoveTo(At("2026-03-04T08:00"), ""), "2026-03-03T06:46", "running 03-04T08:00, series 03-04T06:45"},
      {"only a series has a next ring", Alarm("2026-03-03T06:45"), Skip(), "2026-03-02T20:00",
       "not possible in this state"},
      {"cancelled is cancelled", Alarm("2026-03-03T06:45", kWeekdays), Cancel(), "2026-03-02T20:00", "cancelled"},
      {"where clocks skip its time, one ring is later", Ringing(Alarm("2026-03-28T02:30", "FREQ=DAILY")), Stop(),
       "2026-03-28T02:31", "running 03-29T03:30, series 03-28T02:30"},
      {"and the next one is not", Ringing(Snoozed(Alarm("2026-03-28T02:30", "FREQ=DAILY"), "2026-03-29T03:30")), Stop(),
       "2026-03-29T03:31", "running 03-30T02:30"},
      {"no alarm can be paused", Alarm("2026-03-03T06:45"), Pause(), "2026-03-02T20:00", "not possible in this state"},
  };
  for (const Case& c : cases) {
    Item item = c.item;
    const Result<> changed = c.change(item, At(c.now));
    std::string then = changed ? item.state : changed.error().text();
    if (changed && item.state == state::kRunning) then += " " + Show(item.end);
    // A running case without this part also proves that `snoozed` is not set.
    if (changed && item.snoozed) then += ", series " + Show(item.at);
    EXPECT_EQ(then, c.then) << c.what;
  }
}

TEST(Alarms, RingAsTimeGoesOn) {
  struct Case {
    const char* what;
    Item item;
    const char* now;
    const char* then;
  };
  // The default rules set the edges: 30 minutes late, at 07:15, it still rings; 31 minutes late it
  // is only told of; after more than 12 hours, at 18:46, nobody hears of it. In a series the
  // latest ring that has passed counts: on the 4th at 06:55 the alarm is 10 minutes late, not two
  // days.
  const Case cases[] = {
      {"not yet", Alarm("2026-03-02T06:45"), "2026-03-02T06:44", "running 03-02T06:45"},
      {"on time", Alarm("2026-03-02T06:45"), "2026-03-02T06:45", "ring 1"},
      {"a little late", Alarm("2026-03-02T06:45"), "2026-03-02T07:15", "ring 1 late"},
      {"too late", Alarm("2026-03-02T06:45"), "2026-03-02T07:16", "told, missed"},
      {"half a day too late", Alarm("2026-03-02T06:45"), "2026-03-02T18:46", "missed"},
      {"too late, but there is a next time", Alarm("2026-03-02T06:45", kWeekdays), "2026-03-02T12:00",
       "told, running 03-03T06:45"},
      {"days without power: today's time counts", Alarm("2026-03-02T06:45", kWeekdays), "2026-03-04T06:55",
       "ring 1 late"},
      {"a day with a skipped hour without power", Alarm("2026-03-28T02:30", "FREQ=DAILY"), "2026-03-29T12:00",
       "told, running 03-30T02:30"},
      {"again", Ringing(Alarm("2026-03-02T06:45")), "2026-03-02T06:46", "ring 2"},
      {"it rang yesterday when the power went, and was due again", Ringing(Alarm("2026-03-02T06:45", kWeekdays)),
       "2026-03-03T06:50", "ring 1 late"},
      {"on a full minute", Alarm("2026-03-02T06:45", "FREQ=DAILY"), "2026-03-02T12:00", "told, running 03-03T06:45"},
      {"it rang when the power went", Ringing(Alarm("2026-03-02T22:45")), "2026-03-03T03:00", "missed"},
  };
  for (const Case& c : cases) {
    Item item = c.item;
    const std::optional<Ring> ring = Advance(item, At(c.now), {});
    std::string then = item.state;
    if (item.state == state::kRunning) then += " " + Show(item.end);
    // A real ring replaces the state in the text. One that is only told of goes in front of it,
    // since the state then shows what became of the item.
    if (ring && ring->count > 0) then = Format("ring {}{}", ring->count, ring->late ? " late" : "");
    if (ring && ring->count == 0) then = "told, " + then;
    EXPECT_EQ(then, c.then) << c.what;
  }

  // The calls at 06:45, 06:46 and 06:47 ring; the one at 06:48 finds the three rings of the
  // default rules used up.
  Item item = Alarm("2026-03-02T06:45");
  Time now = item.end;
  for (int rings = 0; rings < 3; ++rings, now = now + 1min) EXPECT_TRUE(Advance(item, now, {})) << rings;
  EXPECT_FALSE(Advance(item, now, {}));
  EXPECT_EQ(item.state, state::kDone) << "after three rings it is silent";
}

TEST(Timers, ArePausedAndGoOn) {
  Item item = {.kind = kind::kTimer, .duration = 10min, .end = At("2026-03-02T12:10"), .state = state::kRunning};
  ASSERT_TRUE(Pause()(item, At("2026-03-02T12:04")));
  // Paused 6 minutes before its end, it keeps them however late somebody looks.
  EXPECT_EQ(Left(item, At("2026-03-02T18:00")), 6min);
  EXPECT_FALSE(DueAt(item).IsSet());
  EXPECT_FALSE(Pause()(item, At("2026-03-02T12:05")));
  ASSERT_TRUE(Resume()(item, At("2026-03-02T18:00")));
  EXPECT_EQ(item.end, At("2026-03-02T18:06"));
  // The new length counts from 18:01, the time of the change; what was left before is dropped.
  ASSERT_TRUE(SetLength(20min)(item, At("2026-03-02T18:01")));
  EXPECT_EQ(item.end, At("2026-03-02T18:21"));
  EXPECT_FALSE(SetLength(0min)(item, At("2026-03-02T18:01")));
  EXPECT_FALSE(MoveTo(At("2026-03-02T20:00"), "")(item, At("2026-03-02T18:01")));
}

TEST(Clock, OutlivesTheProgram) {
  const TempFolder folder;
  Time now = At("2026-03-02T12:00");
  const auto open = [&] {
    return Clock::Open(
               {.folder = file::FolderLock::Take(folder.path()).value(), .zone = Berlin(), .now = [&] { return now; }})
        .value();
  };
  std::unique_ptr<Clock> clock = open();
  const Item pizza = clock->Add({.key = "r#0", .kind = kind::kTimer, .name = "Pizza", .duration = 10min}).value();
  EXPECT_EQ(clock->Add({.key = "r#0", .kind = kind::kTimer, .duration = 5min}).value().id, pizza.id) << "a repeat";
  const Item tea = clock->Add({.kind = kind::kTimer, .name = "Tee", .duration = 3min}).value();
  ASSERT_TRUE(clock->Apply(tea.id, Cancel()));
  EXPECT_TRUE(clock->Apply(tea.id, Cancel()).error().Is<NotFound>());
  ASSERT_TRUE(clock->Apply(pizza.id, Pause()));

  // The right side of an assignment is worked out first, so the old clock, whose options hold the
  // folder's lock, must go before open() takes that lock again.
  clock = nullptr;
  clock = open();
  const std::vector<Item> active = clock->Active();
  ASSERT_EQ(active.size(), 1u);
  EXPECT_EQ(active[0].name, "Pizza");
  EXPECT_EQ(active[0].remaining, 10min);
  // The key has to be saved too, or a request repeated after a restart would set a second timer.
  EXPECT_EQ(clock->Add({.key = "r#0", .kind = kind::kTimer}).value().id, pizza.id) << "a repeat after the restart";

  ASSERT_TRUE(clock->Apply(pizza.id, Resume()));
  now = now + 10min;
  clock->Tick();
  clock = nullptr;
  clock = open();
  now = now + 1min;
  clock->Tick();
  EXPECT_EQ(clock->Active()[0].rings, 2) << "it rings on after a restart in the middle";

  now = now + 25h;
  clock = nullptr;
  clock = open();
  // Read before any Tick or change, so it is opening that drops the tea, cancelled more than a day
  // ago.
  EXPECT_EQ(text::Split(file::Read(folder.Path("clock.jsonl")).value(), "\n").size(), 2u) << "the tea is forgotten";

  const std::string id = clock->Add({.kind = kind::kTimer, .duration = 1h}).value().id;
  // These are 300 changes, more than the limit below allows lines: earlier states have to be
  // dropped while the clock runs, not only when it is opened.
  for (int i = 0; i < 150; ++i) {
    ASSERT_TRUE(clock->Apply(id, Pause()));
    ASSERT_TRUE(clock->Apply(id, Resume()));
  }
  EXPECT_LT(text::Split(file::Read(folder.Path("clock.jsonl")).value(), "\n").size(), 210u) << "no year fills the disk";
  clock = nullptr;
  clock = open();
  // The pizza still counts, as no Tick has run since time jumped by 25 hours.
  EXPECT_EQ(clock->Active().size(), 2u);
}

TEST(Clock, TimersDoNotMindASetClock) {
  for (const Duration by : {-60min, 60min}) {
    Time now = At("2026-03-02T12:00");
    // How far the clock has been set in all. Setting it moves this and `now` together, while time
    // that passes moves `now` alone; so the two can be told apart.
    Duration lead{};
    const std::unique_ptr<Clock> clock =
        Clock::Open({.zone = Berlin(), .now = [&] { return now; }, .lead = [&] { return lead; }}).value();
    ASSERT_TRUE(clock->Add({.kind = kind::kTimer, .duration = 10min}));
    ASSERT_TRUE(clock->Add({.kind = kind::kAlarm, .at = At("2026-03-02T18:00")}));
    now = now + 4min + by;
    lead += by;
    // Set an hour ahead, `now` is 13:04 and the timer, first due at 12:10, is due at 13:10.
    EXPECT_EQ(clock->Tick(), now + 6min);
    now = now + 6min;
    EXPECT_EQ(clock->Tick(), now + 1min) << "it rings";
    now = now + by;
    lead += by;
    // The pending ring moves along; otherwise it would be 59 minutes overdue or 61 minutes away.
    EXPECT_EQ(clock->Tick(), now + 1min) << "and rings again";
    // What rings comes first in Active, so this is the timer. Only the alarm is left then, and its
    // time of day has not moved.
    ASSERT_TRUE(clock->Apply(clock->Active()[0].id, Stop()));
    EXPECT_EQ(clock->Tick(), At("2026-03-02T18:00"));
  }
}

// Waits for a ring without looking at the time of day.
class Bell final {
 public:
  // With a `takes` longer than the test the ringer hangs, and none of its rings reach the queue.
  // The function refers to this bell, so declare the bell before the clock, which then goes first.
  Ringer ringer(std::string name, Duration takes = {}) {
    return {std::move(name), [this, takes](const Context& ctx, const Ring& ring) -> Result<> {
              TRY(Sleep(ctx, takes));
              rings_.TryPush(ring);
              return {};
            }};
  }

  // The limit turns a ring that never comes into a failed test instead of an endless wait.
  Result<Ring> Next() { return rings_.Pop(Context().Within(10s)); }

 private:
  Queue<Ring> rings_{100};
};

TEST(Clock, RingsWhileAnotherRingerHangs) {
  Bell bell;
  const std::unique_ptr<Clock> clock = Clock::Open({.rules = {.every = 30ms}}).value();
  // Comes first, so a clock that told its ringers one after another would get stuck here.
  clock->AddRinger(bell.ringer("push", 1h));
  clock->AddRinger(bell.ringer("announcement"));
  Tasks tasks;
  tasks.Go("clock", [&clock](const Context& ctx) { clock->Run(ctx); });

  ASSERT_TRUE(clock->Add({.kind = kind::kTimer, .name = "later", .duration = 1h}));
  // Due long before the one added first, so Run must not sleep until that one is due.
  ASSERT_TRUE(clock->Add({.kind = kind::kTimer, .name = "soon", .duration = 20ms}));
  std::vector<std::string> heard;
  for (int i = 0; i < 3; ++i) {
    const Result<Ring> ring = bell.Next();
    ASSERT_TRUE(ring);
    heard.push_back(Format("{} {}", ring->item.name, ring->count));
  }
  // Each call has a task of its own, so the rings may arrive in another order.
  EXPECT_THAT(heard, testing::UnorderedElementsAre("soon 1", "soon 2", "soon 3"));
}

// The disk is a pipe that nobody reads.
TEST(Clock, RingsWhileTheDiskHangs) {
  const TempFolder folder;
  const log::Capture quiet;
  // Declared before the clock and the tasks, so it is destroyed after them: it goes on emptying
  // the pipe while they finish, and blocked writes can end.
  std::jthread reader;
  Bell bell;
  const std::unique_ptr<Clock> clock =
      Clock::Open({.folder = file::FolderLock::Take(folder.path()).value(), .rules = {.every = 10ms}}).value();
  clock->AddRinger(bell.ringer("announcement"));
  ASSERT_TRUE(clock->Add({.kind = kind::kTimer, .duration = 1ms}));

  const std::string path = folder.Path("clock.jsonl");
  ASSERT_EQ(::unlink(path.c_str()), 0);
  ASSERT_EQ(::mkfifo(path.c_str(), 0600), 0);
  // Open for both directions, it needs no partner at the other end; without blocking, the loop
  // below ends once the pipe is full.
  const file::Handle pipe = file::Open(path, O_RDWR | O_NONBLOCK).value();
  std::string bytes(1024, ' ');
  while (::write(pipe.get(), bytes.data(), bytes.size()) > 0) {
  }

  Tasks tasks;
  tasks.Go("clock", [&clock](const Context& ctx) { clock->Run(ctx); });
  for (int count = 1; count <= 3; ++count) EXPECT_TRUE(bell.Next()) << count;
  // In a task of its own, as Add may be stuck in its write while the timer already rings.
  tasks.Go("add", [&clock](const Context&) { (void)clock->Add({.kind = kind::kTimer, .duration = 1ms}); });
  EXPECT_TRUE(bell.Next()) << "also what is set meanwhile";
  // Only has to return: reading the items must not wait for a write that hangs.
  clock->Active();

  // Copies the path, since the local one is destroyed before this thread ends.
  reader = std::jthread([path](const std::stop_token& end) {  // lets everybody go
    const file::Handle pipe = file::Open(path, O_RDWR | O_NONBLOCK).value();
    std::string bytes(1024, ' ');
    while (!end.stop_requested()) (void)!::read(pipe.get(), bytes.data(), bytes.size());
  });
}

TEST(Clock, StopsOnAFullDisk) {
  const TempFolder folder;
  // Held by the test and given to both clocks, so the second can be opened while the first still
  // exists.
  const file::FolderLock lock = file::FolderLock::Take(folder.path()).value();
  std::unique_ptr<Clock> clock = Clock::Open({.folder = lock}).value();
  const Item item = clock->Add({.kind = kind::kTimer, .duration = 1ms}).value();
  while (clock->Active().front().state != state::kRinging) clock->Tick();

  log::Capture log;
  // A folder in the file's place makes writes fail whatever rights the user has.
  ASSERT_EQ(system(Format("rm {0}/clock.jsonl && mkdir {0}/clock.jsonl", folder.path()).c_str()), 0);
  EXPECT_FALSE(clock->Apply(item.id, Stop())) << "the write fails";
  EXPECT_THAT(clock->Active(), testing::IsEmpty()) << "and yet it is silent";

  EXPECT_FALSE(clock->Add({.kind = kind::kTimer, .duration = 1h}));
  ASSERT_EQ(system(Format("rmdir {}/clock.jsonl", folder.path()).c_str()), 0);
  // With the path free again, this write also brings the timer whose save failed just before.
  ASSERT_TRUE(clock->Add({.kind = kind::kTimer, .duration = 2h}));
  clock = Clock::Open({.folder = lock}).value();
  EXPECT_THAT(clock->Active(), testing::SizeIs(2)) << "what could not be saved follows";
}

}  // namespace
}  // namespace kesp::clock

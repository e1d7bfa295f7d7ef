/*
 * Drives Reminders by hand over a real journal in a temporary folder: a test sets the clock, calls
 * Tick and reads from a queue what the notifiers were told. Run is not used, so no new delivery
 * starts between two Ticks. As notifiers run in tasks of their own, the tests wait long for what
 * they expect and only briefly for what must not come. The journal and the class share one clock,
 * so both agree on the time.
 */
#include "clock/reminders.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <atomic>

#include "base/log.h"
#include "base/queue.h"
#include "base/temp_folder_for_tests.h"
#include "base/text.h"
#include "capability/target.h"
#include "core/request.h"

namespace kesp::clock {
namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;

// Reads the text as UTC only to get at its digits, which then count as the time on a clock in
// Berlin: "2026-03-30T19:00" is 19:00 in summer time, or 17:00 UTC.
Time At(const std::string& reading) {
  static const Zone berlin = Zone::Load("Europe/Berlin").value();
  return Time::At(ParseRfc3339(reading + ":00Z").value().Reading(), berlin);
}

class RemindersTest : public testing::Test {
 protected:
  RemindersTest() : journal_(capture::Journal::Open(lock_, "journal", [this] { return Time(now_); }).value()) {}

  void Add(const char* capability, const char* title, json::Object time, const char* language = "de") {
    const Context ctx = Context().With(core::Request{.language = language, .device = "kitchen"});
    const core::Action action = {.capability = capability, .params = {{"title", title}, {"time", std::move(time)}}};
    ASSERT_TRUE(journal_->Execute(ctx, title, action));
  }

  Reminders::Options Options() {
    return {.ahead = 15min, .zone = At("2026-03-02T00:00").zone(), .retry = 5ms, .now = [this] { return Time(now_); }};
  }

  Notifier Ear(std::string name = "late") {
    return {std::move(name), [this](const Context&, const Reminder& reminder) -> Result<> {
              heard_.TryPush(Format("{}{}", reminder.text, reminder.late ? " (late)" : ""));
              return {};
            }};
  }

  // As many as are expected, and what comes too much.
  std::vector<std::string> ToldAt(Reminders& reminders, const std::string& time, size_t count) {
    now_ = At(time).seconds();
    reminders.Tick();
    std::vector<std::string> told;
    // Waits up to ten seconds for each one expected, so that a slow machine does not fail the
    // test, then 20 ms at a time for more.
    while (Result<std::string> text = heard_.Pop(Context().Within(told.size() < count ? 10s : 20ms))) {
      told.push_back(*std::move(text));
    }
    return told;
  }

  // The order of these members matters: the journal reads the clock and needs the lock, which
  // needs the folder. They are destroyed in reverse, the journal before the lock and the folder.
  std::atomic<int64_t> now_ = At("2026-03-02T08:00").seconds();
  const TempFolder folder_;
  const file::FolderLock lock_ = file::FolderLock::Take(folder_.path()).value();
  const std::unique_ptr<capture::Journal> journal_;
  Queue<std::string> heard_{100};
};

TEST_F(RemindersTest, ComeAtTheirTime) {
  Add("reminder.create", "Müll", {{"start", "2026-03-02T18:00:00+01:00"}});
  Add("reminder.create", "Steuer", {{"date", "2026-03-03"}});
  Add("reminder.create", "Gießen", {{"start", "2026-03-02T19:00:00+01:00"}, {"rrule", "FREQ=WEEKLY;BYDAY=MO"}});
  Add("event.create", "Zahnarzt", {{"start", "2026-03-04T10:00:00+01:00"}});
  Add("event.create", "Dentist", {{"start", "2026-03-04T14:00:00+01:00"}}, "en-US");
  Add("event.create", "Urlaub", {{"date", "2026-03-05"}});
  Reminders reminders(*journal_, Options());
  reminders.AddNotifier(Ear());

  EXPECT_EQ(reminders.Tick(), At("2026-03-02T18:00"));
  // Zahnarzt at 10:00 is due at 09:45, so 09:52 is seven minutes late with eight left. On 24 March
  // the last Monday reminder is 24 hours back, more than the 12 allowed. By 30 March Berlin has
  // summer time, and the series still comes at 19:00 there although its start was given with
  // +01:00.
  const std::pair<const char*, std::vector<std::string>> cases[] = {
      {"2026-03-02T18:00", {"Müll"}},
      {"2026-03-02T19:30", {"Gießen (late)"}},
      {"2026-03-02T20:00", {}},
      {"2026-03-03T09:00", {"Steuer"}},
      {"2026-03-04T09:52", {"In 8 Minuten: Zahnarzt (late)"}},
      {"2026-03-04T14:01", {}},  // it has begun
      {"2026-03-09T19:00", {"Gießen"}},
      {"2026-03-24T19:00", {}},  // missed a day ago
      {"2026-03-30T19:00", {"Gießen"}},
  };
  for (const auto& [time, told] : cases) EXPECT_EQ(ToldAt(reminders, time, told.size()), told) << time;
}

TEST_F(RemindersTest, AreListedMovedAndCancelled) {
  Add("reminder.create", "Gießen", {{"start", "2026-03-02T19:00:00+01:00"}, {"rrule", "FREQ=WEEKLY;BYDAY=MO"}});
  Add("reminder.create", "Müll", {{"start", "2026-03-02T18:00:00+01:00"}});
  Reminders reminders(*journal_, Options());
  reminders.AddNotifier(Ear());
  const auto told = [&] {
    std::vector<std::string> items;
    for (const Item& item : reminders.Active("ann")) {
      // Cuts "03-02T18:00" out of "2026-03-02T18:00:00+01:00".
      items.push_back(Format("{} {}", item.name, Rfc3339(item.end).substr(5, 11)));
    }
    return items;
  };
  EXPECT_THAT(told(), ElementsAre("Müll 03-02T18:00", "Gießen 03-02T19:00"));
  const std::string bin = reminders.Active()[0].id;
  const std::string plants = reminders.Active()[1].id;
  ASSERT_TRUE(reminders.Apply(bin, MoveTo(At("2026-03-02T20:00"), "")));
  ASSERT_TRUE(reminders.Apply(plants, Skip()));
  EXPECT_THAT(told(), ElementsAre("Müll 03-02T20:00", "Gießen 03-09T19:00"));
  // Both the skip and the move show here: the series has passed over this Monday, and the bin now
  // waits for 20:00.
  EXPECT_THAT(ToldAt(reminders, "2026-03-02T19:00", 0), ElementsAre());
  EXPECT_THAT(ToldAt(reminders, "2026-03-02T20:00", 1), ElementsAre("Müll"));
  ASSERT_TRUE(reminders.Apply(plants, Cancel()));
  EXPECT_TRUE(reminders.Apply(plants, Cancel()).error().Is<NotFound>());
}

TEST_F(RemindersTest, ComeBackForWhatIsStillToCome) {
  Add("reminder.create", "Müll", {{"start", "2026-03-02T18:00:00+01:00"}});
  Add("reminder.create", "Gießen", {{"start", "2026-03-02T19:00:00+01:00"}, {"rrule", "FREQ=WEEKLY;BYDAY=MO"}});
  Reminders reminders(*journal_, Options());
  reminders.AddNotifier(Ear());
  const std::vector<Item> before = reminders.Active();
  for (const Item& item : before) ASSERT_TRUE(reminders.Apply(item.id, Cancel()));
  now_ = At("2026-03-02T19:01").seconds();
  // A single reminder for 18:00 cannot be put back at 19:01, although one that was never cancelled
  // would still be told late until 06:00.
  EXPECT_TRUE(reminders.Restore(before[0]).error().Is<NotPossible>());
  ASSERT_TRUE(reminders.Restore(before[1]));
  // The occurrence at 19:00 passed while the series was cancelled; it is not made up for.
  EXPECT_THAT(ToldAt(reminders, "2026-03-02T19:02", 0), ElementsAre());
  EXPECT_THAT(ToldAt(reminders, "2026-03-09T19:00", 1), ElementsAre("Gießen"));
}

TEST_F(RemindersTest, WhoeverFailedIsAskedAgain) {
  const log::Capture quiet;
  Add("reminder.create", "Müll", {{"start", "2026-03-02T18:00:00+01:00"}});
  std::atomic<int> pushes = 0;
  std::atomic<int> calls = 0;
  Reminders reminders(*journal_, Options());
  reminders.AddNotifier(Ear());
  reminders.AddNotifier({"push", [&](const Context&, const Reminder& reminder) -> Result<> {
                           if (++pushes < 3) return Error("away");
                           heard_.TryPush("push: " + reminder.text);
                           return {};
                         }});
  reminders.AddNotifier({"call", [&](const Context&, const Reminder&) -> Result<> {
                           ++calls;
                           return Error("no number", capability::Failure("", true));
                         }});
  now_ = At("2026-03-02T18:00").seconds();
  reminders.Tick();
  // The second Tick must not start the notifiers again: a repeated call would show in `calls`.
  reminders.Tick();
  const std::vector<std::string> heard = {heard_.Pop(Context().Within(10s)).value_or(""),
                                          heard_.Pop(Context().Within(10s)).value_or("")};
  EXPECT_THAT(heard, testing::UnorderedElementsAre("Müll", "push: Müll"));
  // This notifier puts nothing in the queue, so its counter is polled, for up to ten seconds.
  for (int i = 0; i < 1000 && calls == 0; ++i) std::this_thread::sleep_for(10ms);
  EXPECT_EQ(calls, 1) << "what fails for good is not tried again";
}

// Somebody's phone is out of reach, and the program ends meanwhile.
TEST_F(RemindersTest, ARestartForgetsNobody) {
  const log::Capture quiet;
  Add("reminder.create", "Müll", {{"start", "2026-03-02T18:00:00+01:00"}});
  // Both rounds use the same journal. In the first, `push` keeps failing until the object goes, so
  // the entry is not marked; the second, a new object at the same time, tells everyone again, the
  // one who had heard it included.
  for (const std::vector<std::string>& told : {{"Müll"}, std::vector<std::string>{"Müll", "push: Müll"}}) {
    Reminders reminders(*journal_, Options());
    reminders.AddNotifier(Ear());
    reminders.AddNotifier({"push", [&](const Context&, const Reminder& reminder) -> Result<> {
                             if (told.size() == 1) return Error("away");
                             heard_.TryPush("push: " + reminder.text);
                             return {};
                           }});
    EXPECT_THAT(ToldAt(reminders, "2026-03-02T18:00", told.size()), testing::UnorderedElementsAreArray(told));
  }
}

TEST_F(RemindersTest, AFullDiskTellsNothingTwice) {
  const log::Capture quiet;
  Add("reminder.create", "Müll", {{"start", "2026-03-02T18:00:00+01:00"}});
  Reminders reminders(*journal_, Options());
  reminders.AddNotifier(Ear());
  now_ = At("2026-03-02T18:00").seconds();
  {
    // The journal cannot write while this limit holds, so marking the entry fails after it has
    // been told.
    const FileSizeLimit full(1);
    reminders.Tick();
    EXPECT_EQ(heard_.Pop(Context().Within(10s)), "Müll");
    // Each Tick finds the delivery that has stayed and only tries to mark it.
    for (int i = 0; i < 5; ++i) reminders.Tick();
    EXPECT_FALSE(heard_.Pop(Context().Within(50ms)));
  }
  // With room again this Tick marks the entry itself, so `fired` can be checked at once.
  reminders.Tick();
  EXPECT_TRUE(journal_->List("")[0]->fired.IsSet());
}

}  // namespace
}  // namespace kesp::clock

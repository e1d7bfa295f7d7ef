#include "calendar/cache.h"

#include <gtest/gtest.h>

#include "calendar/source_for_tests.h"

namespace kesp::calendar {
namespace {

using namespace std::chrono_literals;

class Cache : public testing::Test {
 protected:
  // The number of events, or -1 for a failure.
  long Count(Cached& cached, Duration from = {}) {
    const auto events = cached.List({}, {Time(1'700'000'000) + from, {}});
    return events ? static_cast<long>(events->size()) : -1;
  }

  // Lists one event more each time.
  const std::shared_ptr<Source> source_ =
      std::make_shared<TestSource>("growing", [this](const Context&) -> Result<TestSource::Events> {
        const size_t count = ++asked_;
        if (meanwhile_) meanwhile_();
        if (fails_) return Error("broken");
        return TestSource::Events(count);
      });
  size_t asked_ = 0;
  bool fails_ = false;
  std::function<void()> meanwhile_;
};

TEST_F(Cache, AsksOnceForAWindow) {
  Cached cached(source_, 1h);
  fails_ = true;
  EXPECT_EQ(Count(cached), -1);
  fails_ = false;
  EXPECT_EQ(Count(cached), 2);
  EXPECT_EQ(Count(cached), 2);
  EXPECT_EQ(Count(cached, 1s), 3);
  cached.Forget();
  EXPECT_EQ(Count(cached), 4);

  Cached brief(source_, 1ns);
  EXPECT_EQ(Count(brief), 5);
  EXPECT_EQ(Count(brief), 6);
}

// Who creates an event and asks for it at once must hear of it.
TEST_F(Cache, KeepsNothingFromBeforeAWrite) {
  Cached cached(source_, 1h);
  meanwhile_ = [&cached] { cached.Forget(); };
  EXPECT_EQ(Count(cached), 1);
  meanwhile_ = {};
  EXPECT_EQ(Count(cached), 2);
  EXPECT_EQ(Count(cached), 2);
}

}  // namespace
}  // namespace kesp::calendar

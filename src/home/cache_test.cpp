/*
 * Drives a `Cache` with a device that gains an area with each successful load, so that the number
 * of rooms tells which load an index comes from. The pause given to the cache does not wait: it
 * records the span, switches the device off and on, and finally ends `Run`. The log is captured to
 * see which failures are reported.
 */
#include "home/cache.h"

#include <gmock/gmock.h>

#include "base/log.h"
#include "home/file_home.h"
#include "home/words_for_tests.h"

namespace kesp::home {
namespace {

using std::chrono::minutes;
using std::chrono::seconds;
using testing::ElementsAre;
using testing::SizeIs;

// Has one area more each time, and none while it is away.
class GrowingHouse final : public Device {
 public:
  Result<Snapshot> Load(const Context& ctx) override {
    TRY(ctx.Alive());
    if (away) return Error("nobody there");
    home_.areas.push_back({.id = std::to_string(home_.areas.size())});
    return home_;
  }
  Result<std::vector<Entity>> Send(const Context&, const Call&) override { return Error("not asked"); }
  std::vector<Result<Entity>> States(const Context&, std::span<const std::string>) override { return {}; }

  bool away = false;

 private:
  Snapshot home_;
};

TEST(Cache, KeepsTheLastGoodHome) {
  log::Capture log;
  GrowingHouse house;
  const Settings settings = {.areas = {{"cellar", {}}}};
  std::vector<Duration> pauses;
  Cache cache(house, settings, SomeWords(), minutes(5), [&](const Context& ctx, Duration span) -> Result<> {
    pauses.push_back(span);
    // Away after the first pause only, so `Run` meets a success, a failure and a success before
    // the third pause ends it.
    house.away = pauses.size() == 1;
    return pauses.size() < 3 ? ctx.Alive() : Error("enough");
  });
  EXPECT_EQ(cache.Get(), nullptr);

  house.away = true;
  EXPECT_FALSE(cache.Refresh({}));
  EXPECT_FALSE(cache.Refresh({}));
  EXPECT_EQ(cache.Get(), nullptr);
  house.away = false;
  ASSERT_TRUE(cache.Refresh({}));
  // Two failures in a row give one warning, and their number comes with the recovery.
  EXPECT_THAT(log.Take(),
              ElementsAre(log::Record{log::Level::kWarn, "homeassistant refresh", {{"err", "nobody there"}}},
                          log::Record{log::Level::kInfo, "homeassistant answers again", {{"failures", 2}}}));
  const std::shared_ptr<const Index> first = cache.Get();
  EXPECT_THAT(first->rooms(), SizeIs(2)) << "with that of the settings";

  cache.Run({});
  EXPECT_THAT(pauses, ElementsAre(minutes(5), minutes(1), minutes(5)));
  // Three loads have succeeded, one before `Run` and two in it: three areas and the cellar.
  EXPECT_THAT(cache.Get()->rooms(), SizeIs(4));
  EXPECT_THAT(first->rooms(), SizeIs(2)) << "whoever has an index keeps it";
  log.Take();

  Cancellation over{Context()};
  over.Cancel();
  EXPECT_FALSE(cache.Refresh(over.context()));
  EXPECT_THAT(log.Take(), SizeIs(0)) << "to stop is no failure";
}

}  // namespace
}  // namespace kesp::home

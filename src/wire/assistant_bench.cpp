/*
 * Measures in real time what it costs to load a home of 2000 entities and to switch one lamp in
 * it, and how long an order takes to fail. Every benchmark builds its own House before the timed
 * loop, so the setup isn't counted. A round that ends the wrong way marks the run as failed, so
 * that its time isn't taken for a result.
 */
#include <benchmark/benchmark.h>

#include "home/assistant/client.h"
#include "home/assistant/server_for_tests.h"
#include "home/cache.h"
#include "home/house_for_tests.h"
#include "home/target.h"
#include "wire/home.h"

namespace kesp::wire {
namespace {

using home::assistant::Client;
using home::assistant::TestServer;

// The order of the members matters: the client takes its address from the server, and the target
// is built from the client and the settings.
struct House {
  TestServer server{{.home = home::LargeHouse(2000)}};
  Client client{{.url = server.url(), .token = TestServer::kToken}};
  home::Settings settings;
  home::Target target{"homeassistant", client, {.settings = settings}};

  bool Switch(int64_t key) {
    const core::Action on = {.capability = "device.on", .params = {{"entities", json::Array{"light.room_0_0"}}}};
    return target.ExecuteDevice({}, std::to_string(key), on).has_value();
  }
};

void LoadAHomeOf2000Entities(benchmark::State& state) {
  House house;
  home::Cache cache(house.client, house.settings, HomeWords(), std::chrono::minutes(5));
  for (auto _ : state) {
    if (!cache.Refresh({})) state.SkipWithError("not loaded");
  }
}
BENCHMARK(LoadAHomeOf2000Entities)->Unit(benchmark::kMillisecond)->UseRealTime();

// With the look at it before.
void SwitchALamp(benchmark::State& state) {
  House house;
  int64_t key = 0;
  for (auto _ : state) {
    if (!house.Switch(++key)) state.SkipWithError("not switched");
  }
}
BENCHMARK(SwitchALamp)->Unit(benchmark::kMillisecond)->UseRealTime();

void FailWhileTheServerIsStopped(benchmark::State& state) {
  House house;
  // One order goes through first, under another key than the one in the loop, so the target has
  // already worked with the server when it stops.
  house.Switch(0);
  house.server.Stop();
  for (auto _ : state) {
    if (house.Switch(1)) state.SkipWithError("switched");
  }
}
BENCHMARK(FailWhileTheServerIsStopped)->Unit(benchmark::kMillisecond)->UseRealTime();

void FailWhileTheServerIsSilent(benchmark::State& state) {
  House house;
  // Both silences are set before the loop and not renewed within it, hence the single iteration.
  for (int i = 0; i < 2; ++i) house.server.service().Fail("", http::kSilence);
  for (auto _ : state) {
    if (house.Switch(1)) state.SkipWithError("switched");
  }
}
BENCHMARK(FailWhileTheServerIsSilent)->Unit(benchmark::kSecond)->UseRealTime()->Iterations(1);

}  // namespace
}  // namespace kesp::wire

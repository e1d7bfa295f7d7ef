#include <benchmark/benchmark.h>

#include <chrono>
#include <string>

#include "base/hash.h"
#include "bus/events.h"
#include "bus/server_for_tests.h"

namespace kesp::bus {
namespace {

using namespace std::chrono_literals;

// From the new connection to the last one stored: 4000 cards of 2 kB that an outage has kept waiting.
void EventsOfAnOutage(benchmark::State& state) {
  constexpr int kCards = 4000;
  ServerForTests server;
  const auto nats = Nats::Connect({.url = server.Url(), .pause = 10ms}).value();
  const std::string card = json::Write(json::Object{{"text", std::string(2000, 'x')}});
  for (auto _ : state) {
    const auto events = Events::Open({}, *nats, {}).value();
    server.Kill();
    for (int place = 0; place < kCards; ++place) events->Publish("kesp.event.card.done", NewId(), card);
    server.Start();
    (void)nats->Connected({});
    const Monotonic::time_point start = Monotonic::now();
    events->Finish();
    state.SetIterationTime(std::chrono::duration<double>(Monotonic::now() - start).count());
  }
}
BENCHMARK(EventsOfAnOutage)->UseManualTime()->Unit(benchmark::kMillisecond)->Iterations(5);

}  // namespace
}  // namespace kesp::bus

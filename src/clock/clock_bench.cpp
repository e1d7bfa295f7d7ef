/*
 * Measures, in the median, how late a ringer hears of a 20 ms timer, and next to it how long one
 * line takes to append to a file of its own. The clock runs in a task while the loop adds a timer,
 * waits for its ring, times the append and cancels the timer. The second run adds two ringers that
 * sleep for an hour, to show whether they hold up the first.
 */
#include <benchmark/benchmark.h>

#include <algorithm>
#include <vector>

#include "base/queue.h"
#include "base/temp_folder_for_tests.h"
#include "clock/clock.h"

namespace kesp::clock {
namespace {

using namespace std::chrono_literals;

double Median(std::vector<double> values) {
  // Puts only the middle value in its place, without a full sort. Of 200 values it is the one at
  // index 100, the upper of the two middle ones. There must be at least one value.
  std::ranges::nth_element(values, values.begin() + std::ssize(values) / 2);
  return values[values.size() / 2];
}

double Milliseconds(Duration span) { return std::chrono::duration<double, std::milli>(span).count(); }

// How late ringers hear of an item whose time has come. They do not wait for its line, which takes `line_ms`.
void RingOnTime(benchmark::State& state) {
  const bool others_hang = state.range(0) != 0;
  const TempFolder folder(".");
  const TempFolder beside(".");
  const store::Lines lines(file::FolderLock::Take(beside.path()).value(), "lines.jsonl");
  const std::unique_ptr<Clock> clock = Clock::Open({.folder = file::FolderLock::Take(folder.path()).value()}).value();
  Queue<Duration> heard(1);
  clock->AddRinger({"announcement", [&](const Context&, const Ring& ring) -> Result<> {
                      heard.TryPush(clock->now() - ring.item.end);
                      return {};
                    }});
  if (others_hang) {
    const auto hang = [](const Context& ctx, const Ring&) { return Sleep(ctx, 1h); };
    clock->AddRinger({"push", hang});
    clock->AddRinger({"webhook", hang});
  }
  Tasks tasks;
  tasks.Go("clock", [&clock](const Context& ctx) { clock->Run(ctx); });

  std::vector<double> late;
  std::vector<double> line;
  for (auto _ : state) {
    const Item item = clock->Add({.kind = kind::kTimer, .duration = 20ms}).value();
    late.push_back(Milliseconds(heard.Pop({}).value()));
    const Monotonic::time_point start = Monotonic::now();
    if (!lines.Append(item)) return state.SkipWithError("the disk refuses");
    line.push_back(Milliseconds(Monotonic::now() - start));
    // Otherwise the timer would ring again after a minute, and that ring could be taken for the
    // one of a later timer.
    if (!clock->Apply(item.id, Cancel())) return state.SkipWithError("the disk refuses");
  }
  state.counters["late_ms"] = Median(late);
  state.counters["line_ms"] = Median(line);
}
BENCHMARK(RingOnTime)->ArgName("others_hang")->Arg(0)->Arg(1)->Iterations(200)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace kesp::clock

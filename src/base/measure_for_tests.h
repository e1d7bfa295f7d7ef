// Benchmarks in which each of many cases counts by itself.
#pragma once

#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <iterator>
#include <vector>

namespace kesp {

// How many microseconds half of the cases stay under, and 99 of 100.
void MeasureEach(benchmark::State& state, const auto& cases, const auto& run) {
  std::ranges::for_each(cases, run);
  std::vector<double> times;
  for (auto _ : state) {
    for (const auto& one : cases) {
      const auto start = std::chrono::steady_clock::now();
      run(one);
      const std::chrono::duration<double, std::micro> time = std::chrono::steady_clock::now() - start;
      times.push_back(time.count());
    }
  }
  std::ranges::sort(times);
  state.counters["median_us"] = times[times.size() / 2];
  state.counters["p99_us"] = times[times.size() * 99 / 100];
  state.counters["cases"] = static_cast<double>(std::ranges::distance(cases));
}

}  // namespace kesp

/*
 * Measures how long it takes to load a home from a file, to index it, to compare a spoken name
 * with the things in it and to find a room in a phrase. The benchmarks share one generated home,
 * which House builds on first use.
 */
#include <benchmark/benchmark.h>

#include "base/file.h"
#include "base/temp_folder_for_tests.h"
#include "home/fixture.h"
#include "home/house_for_tests.h"
#include "home/index.h"
#include "wire/home.h"

namespace kesp::wire {
namespace {

const home::Snapshot& House() {
  static const home::Snapshot house = home::LargeHouse(2000);
  return house;
}

void ReadAHomeOf2000Entities(benchmark::State& state) {
  const TempFolder folder;
  const std::string path = folder.Path("home.json");
  const json::Value content = json::Object{{"home", json::ToValue(House())}};
  // After SkipWithError the loop below runs no rounds, so a failed write is reported as an error
  // instead of a time.
  if (!file::Replace(path, json::Write(content))) state.SkipWithError("no file");
  for (auto _ : state) benchmark::DoNotOptimize(home::LoadFixture(path));
}
BENCHMARK(ReadAHomeOf2000Entities)->Unit(benchmark::kMillisecond);

void IndexAHomeOf2000Entities(benchmark::State& state) {
  for (auto _ : state) home::Index(home::Settings(), HomeWords(), House());
}
BENCHMARK(IndexAHomeOf2000Entities)->Unit(benchmark::kMillisecond);

// With everything that has a name in the home.
void CompareAName(benchmark::State& state, const std::string& said) {
  const home::Index index({}, HomeWords(), House());
  for (auto _ : state) {
    // The index is built ahead of the loop, but the name is made anew each round, so reading it
    // counts towards the measured time.
    const home::Name name(said, index.words());
    double best = 0;
    for (const home::Thing& thing : index.things()) best = std::max(best, Score(name, thing.names));
    benchmark::DoNotOptimize(best);
  }
}
BENCHMARK_CAPTURE(CompareAName, known, "Stehlampe im Büro")->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(CompareAName, unknown, "Springbrunnen")->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(CompareAName, of_64_KB, std::string(size_t{1} << 16, 'a'))->Unit(benchmark::kMicrosecond);

void FindARoom(benchmark::State& state) {
  const home::Index index({}, HomeWords(), House());
  for (auto _ : state) benchmark::DoNotOptimize(index.Match("im Schlafzimmer 2"));
}
BENCHMARK(FindARoom)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace kesp::wire

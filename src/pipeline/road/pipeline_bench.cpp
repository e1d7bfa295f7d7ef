#include <benchmark/benchmark.h>

#include <algorithm>
#include <vector>

#include "base/temp_folder_for_tests.h"
#include "pipeline/road/house_for_tests.h"

namespace kesp::pipeline {
namespace {

constexpr std::string_view kSentences[] = {"Licht an", "Merk dir Milch kaufen", "Erinnere mich morgen um 9 an den Müll",
                                           "Schreib Anna, ich komme später", "Was steht auf meiner To-do-Liste?"};

double Median(std::vector<double> values) {
  std::ranges::nth_element(values, values.begin() + std::ssize(values) / 2);
  return values[values.size() / 2];
}

double Microseconds(const auto& work) {
  const Monotonic::time_point start = Monotonic::now();
  work();
  return std::chrono::duration<double, std::micro>(Monotonic::now() - start).count();
}

// How long one request takes, each long enough after the last one to be none that repeats it.
double HandleNext(House& house, std::string_view sentence) {
  house.now = house.now + std::chrono::minutes(11);
  const core::Request request = house.Request(sentence);
  return Microseconds([&] { benchmark::DoNotOptimize(house.Handle(request)); });
}

void HandleInMemory(benchmark::State& state) {
  House house;
  std::vector<double> times;
  for (auto _ : state) {
    for (const std::string_view sentence : kSentences) times.push_back(HandleNext(house, sentence));
  }
  state.counters["median_us"] = Median(std::move(times));
}
BENCHMARK(HandleInMemory)->Unit(benchmark::kMicrosecond);

// Between the requests the disk alone stores such a card, so that both meet the same disk.
void HandleWithCardsOnDisk(benchmark::State& state) {
  const TempFolder temp;
  const file::FolderLock folder = file::FolderLock::Take(temp.path()).value();
  const store::Lines lines(folder, "lines");
  House house([](Parts&) {}, nullptr, store::Cards::Open(folder, 0).value());
  std::vector<double> times;
  std::vector<double> syncs;
  for (auto _ : state) {
    for (const std::string_view sentence : kSentences) {
      times.push_back(HandleNext(house, sentence));
      const std::string card = json::Write(*house.cards().RecentCards(1).front());
      syncs.push_back(Microseconds([&] { benchmark::DoNotOptimize(lines.Append(card)); }));
    }
  }
  state.counters["median_us"] = Median(std::move(times));
  state.counters["sync_us"] = Median(std::move(syncs));
}
BENCHMARK(HandleWithCardsOnDisk)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace kesp::pipeline

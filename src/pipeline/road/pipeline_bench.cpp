/*
 * Measures how long a house takes to handle a request: in memory, with cards on disk, and with
 * eight devices at once. The samples are gathered over all rounds and reported as quantiles, which
 * a few slow ones hardly move. Where a disk is involved, the bare append of a card is timed as
 * well, so that its share can be told from the pipeline's. The clock of the house is moved by
 * hand, since an utterance said again too soon would only fetch the old card.
 */
#include <benchmark/benchmark.h>

#include <algorithm>
#include <iterator>
#include <utility>
#include <vector>

#include "base/temp_folder_for_tests.h"
#include "pipeline/road/house_for_tests.h"

namespace kesp::pipeline {
namespace {

constexpr std::string_view kSentences[] = {"Licht an", "Merk dir Milch kaufen", "Erinnere mich morgen um 9 an den Müll",
                                           "Schreib Anna, ich komme später", "Was steht auf meiner To-do-Liste?"};

// The value below which this share of all lies.
double Quantile(std::vector<double> values, double share) {
  // With five values and a share of 0.5 the place is 2, the third smallest; with ten it is 5, the
  // upper of the two in the middle. There must be a value, and the share must be below 1, or the
  // place lies behind the end. The values are a copy, because the search reorders them.
  const auto place = values.begin() + static_cast<std::ptrdiff_t>(share * static_cast<double>(values.size()));
  std::ranges::nth_element(values, place);
  return *place;
}

double Median(std::vector<double> values) { return Quantile(std::move(values), 0.5); }

double Microseconds(const auto& work) {
  const Monotonic::time_point start = Monotonic::now();
  work();
  return std::chrono::duration<double, std::micro>(Monotonic::now() - start).count();
}

// How long one request takes, each long enough after the last one to be none that repeats it.
double HandleNext(House& house, std::string_view sentence) {
  // Eleven minutes, as the window for repeats is ten.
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
      // Written before the clock starts, so that the time is that of the append alone.
      const std::string card = json::Write(*house.cards().RecentCards(1).front());
      syncs.push_back(Microseconds([&] { benchmark::DoNotOptimize(lines.Append(card)); }));
    }
  }
  state.counters["median_us"] = Median(std::move(times));
  state.counters["sync_us"] = Median(std::move(syncs));
}
BENCHMARK(HandleWithCardsOnDisk)->Unit(benchmark::kMicrosecond);

// Each device speaks again as soon as it has its answer.
void HandleEightDevicesAtOnce(benchmark::State& state) {
  constexpr int kDevices = 8;
  constexpr int kRequests = 50;  // of each
  const TempFolder temp;
  const file::FolderLock folder = file::FolderLock::Take(temp.path()).value();
  const store::Lines lines(folder, "lines");
  House house([](Parts&) {}, nullptr, store::Cards::Open(folder, 0).value());
  std::vector<double> times;
  std::vector<double> syncs;
  for (auto _ : state) {
    // Moved once for a round and not for each request, because the devices read this clock while
    // they run. Within a round the number at the end of a sentence and the device's name keep
    // requests apart: "Licht an 0" and "Licht an 5" are different words.
    house.now = house.now + std::chrono::minutes(11);
    std::vector<std::vector<double>> taken(kDevices);
    Tasks devices;
    for (int device = 0; device < kDevices; ++device) {
      // Made ahead on this thread, so that the devices neither share the making of requests nor
      // time it.
      std::vector<core::Request> requests;
      for (int i = 0; i < kRequests; ++i) {
        requests.push_back(house.Request(Format("{} {}", kSentences[i % std::size(kSentences)], i)));
        requests.back().device = Format("device {}", device);
      }
      // Each device writes to a list of its own, which needs no lock; `taken` has its full size
      // already, so the references hold.
      devices.Go("device", [&house, requests, &times = taken[device]](const Context&) {
        for (const core::Request& request : requests) {
          times.push_back(Microseconds([&] { benchmark::DoNotOptimize(house.Handle(request)); }));
        }
      });
    }
    // The lists may be read only when all devices are done, and the appends below then have the
    // disk to themselves.
    devices.Join();
    for (const std::vector<double>& each : taken) times.insert(times.end(), each.begin(), each.end());
    const std::string card = json::Write(*house.cards().RecentCards(1).front());
    for (int i = 0; i < kRequests; ++i) {
      syncs.push_back(Microseconds([&] { benchmark::DoNotOptimize(lines.Append(card)); }));
    }
  }
  // A copy, as the next quantile needs the values again.
  state.counters["median_us"] = Median(times);
  state.counters["99%_us"] = Quantile(std::move(times), 0.99);
  state.counters["sync_us"] = Median(syncs);
  state.counters["sync_99%_us"] = Quantile(std::move(syncs), 0.99);
}
BENCHMARK(HandleEightDevicesAtOnce)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace kesp::pipeline

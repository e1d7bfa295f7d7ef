/*
 * Measures how long it takes to write and parse one card as JSON, to open a store on a file of
 * many cards, and to admit and save a card in a store that is full. The benchmarks share one
 * sample card, varied by a number. Those that need a file put it into a temporary folder in
 * memory, so the times show the work of the store rather than that of a disk.
 */
#include <benchmark/benchmark.h>

#include <fstream>

#include "base/temp_folder_for_tests.h"
#include "store/cards.h"

namespace kesp::store {
namespace {

constexpr char kMemoryFolder[] = "/dev/shm";  // where a disk sync takes no time

// About 600 bytes as a line.
core::Card Sample(int64_t number) {
  core::Card card;
  card.request_id = "0f8fad5b-d9cb-469f-a165-" + std::to_string(number);
  card.at = Time(1'790'000'000 + number, 123'456'789);
  card.recorded_at = Time(1'790'000'000 + number);
  card.text = "remind me to buy milk tomorrow at nine";
  card.device = "kitchen";
  card.speaker = "ann";
  card.status = core::status::kDone;
  card.path = "fastpath";
  card.spoken = "I will remind you tomorrow at nine: buy milk.";
  core::Action action;
  action.capability = "reminder.create";
  action.params = {{"title", "buy milk"}, {"start", "2026-10-02T09:00:00+02:00"}, {"repeat", false}};
  action.status = core::status::kDone;
  action.certainty = core::certainty::kSure;
  action.target_id = "journal:1f8fad5bd9cb469fa165";
  card.actions.push_back(std::move(action));
  card.versions = {{"kesp", "1.4.0"}};
  card.timings = {{"total", std::chrono::microseconds(1234)}, {"understand", std::chrono::microseconds(234)}};
  return card;
}

void WriteCard(benchmark::State& state) {
  const core::Card card = Sample(1);
  for (auto _ : state) benchmark::DoNotOptimize(json::Write(card));
}
BENCHMARK(WriteCard);

void ReadCard(benchmark::State& state) {
  const std::string line = json::Write(Sample(1));
  for (auto _ : state) benchmark::DoNotOptimize(json::Read<core::Card>(line));
}
BENCHMARK(ReadCard);

// The second number in statm is the resident size in pages. It is taken as pages of 4096 bytes and
// given in millions of bytes: 1000 pages are 4.096.
double ResidentMegabytes() {
  std::ifstream file("/proc/self/statm");
  double total = 0;
  double resident = 0;
  file >> total >> resident;
  return resident * 4096 / 1e6;
}

void OpenFile(benchmark::State& state) {
  const TempFolder temp(kMemoryFolder);
  const file::FolderLock folder = file::FolderLock::Take(temp.path()).value();
  // Each id has one line, so opening finds nothing to remove, and each round reads the same file.
  const Result<> written = Lines(folder, "cards.jsonl").Rewrite([&state](const Lines::Put& put) -> Result<> {
    for (int64_t i = 0; i < state.range(0); ++i) TRY(put(json::Write(Sample(i))));
    return {};
  });
  if (!written) return state.SkipWithError(written.error().text().c_str());
  const double before = ResidentMegabytes();
  std::unique_ptr<Cards> cards;
  // The cap of 0 stands for 2000 cards: of 200,000 lines all are surveyed, but only the last 2,000
  // become cards in memory. The new store is opened before the assignment destroys the previous
  // one, whose destruction is timed as well.
  for (auto _ : state) cards = Cards::Open(folder, 0).value();
  state.counters["MB kept"] = ResidentMegabytes() - before;
  state.counters["bytes a card"] = static_cast<double>(json::Write(Sample(0)).size());
}
BENCHMARK(OpenFile)->Arg(2'000)->Arg(200'000)->Unit(benchmark::kMillisecond);

// A request admitted and its card saved in a store that forgets an old one for it each time.
void AdmitAndSave(benchmark::State& state) {
  const TempFolder temp(kMemoryFolder);
  const file::FolderLock folder = file::FolderLock::Take(temp.path()).value();
  const std::unique_ptr<Cards> cards = Cards::Open(folder, state.range(0)).value();
  int64_t number = 0;
  // Fills the store up to its cap before the timing starts, so that each new request below pushes
  // out the oldest.
  for (; number < state.range(0); ++number) cards->SaveCard(Sample(number));
  for (auto _ : state) {
    const core::Card card = Sample(++number);
    core::Request request;
    request.id = card.request_id;
    request.text = card.text;
    // All samples have the same text, so only a negative window, which compares nothing but ids,
    // lets each of them pass as new.
    benchmark::DoNotOptimize(cards->Admit(request, Duration(-1)));
    cards->SaveCard(card);
  }
}
BENCHMARK(AdmitAndSave)->Arg(2'000)->Arg(200'000)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace kesp::store

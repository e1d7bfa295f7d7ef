/*
 * Times recording, querying, listing and changing on a journal of 50,000 entries. Each benchmark
 * first builds a Filled, which writes the file in one go and opens it, and then repeats one call
 * in the timed loop, so that filling does not count. The folder lies in memory, so the figures
 * show the work of the code and not of a disk.
 */
#include <benchmark/benchmark.h>

#include "base/temp_folder_for_tests.h"
#include "capture/journal/journal.h"
#include "core/request.h"

namespace kesp::capture {
namespace {

constexpr char kMemoryFolder[] = "/dev/shm";  // where a disk sync takes no time
constexpr int kEntries = 50'000;
constexpr char kUtterance[] = "remind me to call the plumber about the tap tomorrow at nine";

core::Action Sample(int number) {
  constexpr const char* kCapabilities[] = {"todo.create", "list.add", "note.create", "event.create", "reminder.create"};
  core::Action action;
  action.capability = kCapabilities[number % 5];
  action.params = {{"title", "call the plumber about tap number " + std::to_string(number)},
                   {"person", number % 2 == 0 ? "ann" : "bob"},
                   {"time", json::Object{{"start", "2026-10-02T09:00:00+02:00"}}}};
  return action;
}

// A journal of `kEntries` entries that are all open: to-dos alone, or one in five.
struct Filled {
  explicit Filled(bool todos_alone) {
    const auto written = store::Lines(folder, "journal.jsonl").Rewrite([&](const store::Lines::Put& put) -> Result<> {
      for (int i = 0; i < kEntries; ++i) TRY(put(json::Write(Stored(i, todos_alone))));
      return {};
    });
    if (written) journal = Journal::Open(folder, "journal").value();
  }

  static Entry Stored(int number, bool is_todo) {
    const core::Action action = Sample(number);
    Entry entry;
    // Numbers start at 0 and ids at 1: 24,999 becomes "journal-25000", the entry that Change asks
    // for.
    entry.id = "journal-" + std::to_string(number + 1);
    entry.key = "0f8fad5b-d9cb-469f-a165-" + std::to_string(number) + "#0";
    entry.capability = is_todo ? "todo.create" : action.capability;
    entry.params = action.params;
    entry.at = Time(1'790'000'000 + number, 123'456'789);
    entry.utterance = kUtterance;
    entry.device = entry.source = "kitchen";
    return entry;
  }

  // Built from the top down and destroyed from the bottom up: the lock needs the folder's path,
  // and the journal goes before the lock and the folder do.
  const TempFolder temp{kMemoryFolder};
  const file::FolderLock folder = file::FolderLock::Take(temp.path()).value();
  std::unique_ptr<Journal> journal;
};

void Capture(benchmark::State& state) {
  const Filled filled(false);
  core::Request request;
  request.text = kUtterance;
  request.device = "kitchen";
  const Context ctx = Context().With(request);
  int number = kEntries;
  for (auto _ : state) {
    // A key that was taken would give the old id and record nothing, so each round needs a new
    // one.
    ++number;
    benchmark::DoNotOptimize(filled.journal->Execute(ctx, std::to_string(number) + "#0", Sample(number)));
  }
}
BENCHMARK(Capture)->Unit(benchmark::kMicrosecond);

void Query(benchmark::State& state, bool todos_alone, const char* person) {
  const Filled filled(todos_alone);
  core::Action query;
  query.capability = "query.todos";
  query.params = {{"person", person}};
  size_t lines = 0;
  for (auto _ : state) lines = filled.journal->Query(Context(), query).value().size();
  // Tells how much was answered: nothing for "eve", whom no entry names, so that run times the
  // search alone.
  state.counters["lines"] = static_cast<double>(lines);
}
BENCHMARK_CAPTURE(Query, OneInFive, false, "")->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(Query, NobodyOfAll, true, "eve")->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(Query, All, true, "")->Unit(benchmark::kMicrosecond);

void List(benchmark::State& state) {
  const Filled filled(false);
  for (auto _ : state) benchmark::DoNotOptimize(filled.journal->List("reminder.create"));
}
BENCHMARK(List)->Unit(benchmark::kMicrosecond);

void Change(benchmark::State& state) {
  const Filled filled(false);
  for (auto _ : state) benchmark::DoNotOptimize(filled.journal->Set("journal-25000", {.done = true}));
}
BENCHMARK(Change)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace kesp::capture

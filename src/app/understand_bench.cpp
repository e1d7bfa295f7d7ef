// How long somebody at a terminal waits for an answer: the whole process, from its start to its end.
#include <benchmark/benchmark.h>

#include <cstdlib>
#include <filesystem>
#include <string>

#include "base/file.h"
#include "base/temp_folder_for_tests.h"
#include "base/text.h"
#include "core/card.h"
#include "store/lines.h"

namespace kesp::app {
namespace {

// The program of the build that this benchmark belongs to.
std::string Program() { return std::filesystem::read_symlink("/proc/self/exe").parent_path() / "../../kesp"; }

// Times the command through the shell, whose start is part of the figure. A status other than 0
// stops the benchmark, as the time of a failed run says nothing.
void Run(benchmark::State& state, const std::string& command) {
  for (auto _ : state) {
    if (std::system(command.c_str()) != 0) return state.SkipWithError(command.c_str());
  }
}

void UnderstandOnTrial(benchmark::State& state) {
  Run(state, Program() + R"( understand -test "Mach das Licht aus" >/dev/null)");
}
// Real time, because the work happens in a child process whose processor time is not counted here.
BENCHMARK(UnderstandOnTrial)->Unit(benchmark::kMillisecond)->UseRealTime();

// Measures the start with a long history. The file is written before the loop, so that is not
// timed.
void UnderstandAmongCards(benchmark::State& state) {
  const TempFolder folder;
  const auto write = [&](const store::Lines::Put& put) -> Result<> {
    core::Card card = {.text = "Erinnere mich morgen um acht an den Müll", .device = "cli", .speaker = "alex"};
    card.actions = {{.capability = "reminder.create", .params = {{"title", "Müll"}, {"text", std::string(500, 'x')}}}};
    for (int64_t i = 0; i < state.range(0); ++i) {
      // Ids of 32 hexadecimal digits, each different: 255 becomes thirty zeros and "ff".
      card.request_id = Format("{:032x}", i);
      TRY(put(json::Write(card)));
    }
    return {};
  };
  // The lock and the writer are temporaries that end with this statement. The program started
  // below needs the folder for itself.
  const Result<> written = store::Lines(file::FolderLock::Take(folder.path()).value(), "cards.jsonl").Rewrite(write);
  if (!written) return state.SkipWithError(written.error().text().c_str());
  Run(state, Format(R"(KESP_DATA_DIR={} {} understand "Mach das Licht aus" >/dev/null)", folder.path(), Program()));
}
// With 500 bytes of text in each, 200,000 cards make a file of over 100 MB.
BENCHMARK(UnderstandAmongCards)->Arg(200'000)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
}  // namespace kesp::app

#include <benchmark/benchmark.h>

#include <string>

#include "models/speakable.h"

namespace kesp::models {
namespace {

// A megabyte of what a hostile page may put into an answer.
void MakeSpeakable(benchmark::State& state, std::string_view piece, std::string_view end) {
  std::string text;
  while (text.size() < 1 << 20) text += piece;
  text += end;
  for (auto _ : state) benchmark::DoNotOptimize(Speakable(text));
}
BENCHMARK_CAPTURE(MakeSpeakable, links, "[a](http://", "")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(MakeSpeakable, closed_links, "[a](http://", ")")->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace kesp::models

/*
 * Times the verification of everyday sentences in both languages, and of single utterances of 64
 * KiB and more. Household, text and intents are built before the timed loop, so building them does
 * not count.
 */
#include "base/measure_for_tests.h"
#include "pipeline/verify/household_for_tests.h"

namespace kesp::pipeline::verify {
namespace {

void Everyday(benchmark::State& state, bool german) {
  const Household household(german, 2000);
  MeasureEach(state, core::EverydaySentences(german), [&](const core::Understood& sentence) {
    benchmark::DoNotOptimize(household.Verify(sentence.utterance, sentence.intents));
  });
}
BENCHMARK_CAPTURE(Everyday, german, true)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Everyday, english, false)->Unit(benchmark::kMillisecond);

// Somebody talks for an hour, or a recogniser runs wild.
void Long(benchmark::State& state, std::string_view part) {
  // One intent stands against a very long text, so the length of the utterance is what grows here,
  // not the number of intents. With "nein, " of six bytes, about 10,900 copies follow the opening
  // words.
  const Household household(true);
  std::string text = "Erinnere mich an den Müll, ";
  while (text.size() < 64 * 1024) text += part;
  const std::vector<core::Intent> intents = {core::Read("reminder.create | time morgen | title den Müll")};
  for (auto _ : state) benchmark::DoNotOptimize(household.Verify(text, intents));
}
BENCHMARK_CAPTURE(Long, commands, "und ruf Anna an, ")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Long, corrections, "nein, ")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Long, titles, "den Müll ")->Unit(benchmark::kMillisecond);

// Here the slot is as long as the utterance: the same text is both spoken and held in the intent's
// "text", so looking one up in the other is part of what is timed.
void LongMessage(benchmark::State& state) {
  const Household household(true);
  std::string text = "ich komme ";
  while (text.size() < 64 * 1024) text += "und mach es morgen, ";
  const std::vector<core::Intent> intents = {
      {.capability = "message.send", .spans = {{"person", "Anna"}, {"text", text}}}};
  for (auto _ : state) benchmark::DoNotOptimize(household.Verify("Schreib Anna " + text, intents));
}
BENCHMARK(LongMessage)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace kesp::pipeline::verify

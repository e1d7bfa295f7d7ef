/*
 * Measures how long a decision takes, once for a message including the detection of its content
 * and once for a plain to-do. The message benchmark runs with a short and a longer text, so the
 * cost of matching the expressions can be compared by length.
 */
#include <benchmark/benchmark.h>

#include "base/text.h"
#include "policy/action.h"

namespace kesp::policy {
namespace {

// Everything from the text of a message to the decision about it.
void DecideAboutMessage(benchmark::State& state, std::string_view text) {
  // The input is built anew in each round and moved into the action, so building it is part of the
  // measured time.
  for (auto _ : state) {
    MessageInput message;
    message.recipient = RecipientClass::kCustomerKnown;
    message.recipient_certainty = RecipientCertainty::kExact;
    message.channel = "mail";
    message.words = static_cast<int>(text::Words(text).size());
    message.content = DetectContentDe(text);
    message.time_critical = DetectTimeCriticalDe(text);
    ActionInput input;
    input.capability = "message.send";
    input.mode = core::mode::kInteractive;
    input.certainty = core::certainty::kSure;
    input.message = std::move(message);
    benchmark::DoNotOptimize(Decide(input));
  }
}
BENCHMARK_CAPTURE(DecideAboutMessage, 10_words, "Ich komme heute etwas später, fangt bitte schon ohne mich an.");
// This text also proposes an appointment, asks a question and mentions an attachment, so more
// expressions match than in the short one.
BENCHMARK_CAPTURE(DecideAboutMessage, 40_words,
                  "Hallo zusammen, das Treffen am Freitag um 10 Uhr fällt leider aus, weil der Raum nicht frei ist. "
                  "Passt euch stattdessen Montag um 14 Uhr? Die Unterlagen schicke ich euch im Anhang noch einmal, "
                  "bitte lest sie bis dahin durch. Danke und viele Grüße");

void DecideAboutTodo(benchmark::State& state) {
  // Built once outside the loop, which leaves Decide alone to be timed.
  ActionInput input;
  input.capability = "todo.create";
  input.certainty = core::certainty::kSure;
  for (auto _ : state) benchmark::DoNotOptimize(Decide(input));
}
BENCHMARK(DecideAboutTodo);

}  // namespace
}  // namespace kesp::policy

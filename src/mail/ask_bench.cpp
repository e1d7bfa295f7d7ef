#include <benchmark/benchmark.h>

#include "mail/ask.h"
#include "mail/far_mailbox_for_tests.h"

namespace kesp::mail {
namespace {

// How many requests the question took; 0 when it was not answered.
long Ask(FarMailbox& mailbox) {
  mailbox.Delay();
  const long before = mailbox.Requests();
  const Question question = {
      .account = "a",
      .text = "Was kostet das Boot mit Motor?",
      .plan = {.terms = {"Boot", "Motor"}, .after = FarMailbox::TheDay() - std::chrono::days(365)}};
  Answer answer;
  const Result<> asked = mail::Ask({}, mailbox.service(), question, answer);
  return asked && answer.found ? mailbox.Requests() - before : 0;
}

// Where each answer of the mailbox takes 50 ms and the model none.
void AskAboutAMailOfThatAge(benchmark::State& state) {
  FarMailbox mailbox(static_cast<int>(state.range(0)));
  long requests = 0;
  for (auto _ : state) {
    requests = Ask(mailbox);
    if (requests == 0) return state.SkipWithError("not answered");
  }
  state.counters["requests"] = static_cast<double>(requests);
}
BENCHMARK(AskAboutAMailOfThatAge)->ArgName("days")->Arg(3)->Arg(200)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
}  // namespace kesp::mail

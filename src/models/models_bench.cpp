#include <benchmark/benchmark.h>

#include <chrono>

#include "models/service_for_tests.h"
#include "models/translate.h"

namespace kesp::models {
namespace {

using namespace std::chrono_literals;

constexpr char kUnderstood[] =
    R"({"out_of_scope":false,"reply":null,"intents":[{"capability":"todo.create","spans":{"title":"Steuer machen"}}]})";

// A sentence that goes to models and comes back understood. The services answer at once, so the time is our own.
class Conversation final {
 public:
  Result<core::Understanding> Translate(const core::Request& request) const {
    return translator_.Translate(Context().Within(20s), {.request = request});
  }

  static constexpr Duration kHedge = 20ms;

  TestService first{kUnderstood};
  TestService second{kUnderstood};

 private:
  const capability::Catalog catalog_ = capability::DefaultCatalog();
  const House house_{.catalog = catalog_};
  const Role role_{{.name = "llm", .models = {first.Client(), second.Client()}, .pace = {3s, kHedge}}};
  const Translator translator_{role_, house_};
};

const core::Request kRequest = {.text = "Ich muss bis Freitag noch die Steuer machen", .language = "de"};

void TranslateSentence(benchmark::State& state) {
  const Conversation talk;
  for (auto _ : state) {
    if (!talk.Translate(kRequest)) state.SkipWithError("not understood");
  }
}
BENCHMARK(TranslateSentence)->UseRealTime()->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);

// What it takes beyond the time after which the second service is asked.
void FirstServiceHangs(benchmark::State& state) {
  Conversation talk;
  for (auto _ : state) {
    talk.first.line.Fail("", http::kSilence);
    const Monotonic::time_point start = Monotonic::now();
    if (!talk.Translate(kRequest)) state.SkipWithError("not understood");
    const std::chrono::duration<double> beyond = Monotonic::now() - start - Conversation::kHedge;
    state.SetIterationTime(beyond.count());
  }
}
BENCHMARK(FirstServiceHangs)->UseManualTime()->MeasureProcessCPUTime()->Iterations(100)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace kesp::models

#include <ranges>

#include "api/api_for_tests.h"
#include "base/log.h"
#include "base/measure_for_tests.h"

namespace kesp::api {
namespace {

// A sentence that was answered before: all of a call but the pipeline's work.
void RepeatedSentence(benchmark::State& state) {
  const log::Capture quiet;
  const ApiForTests api;
  const http::Request request = {
      .method = "POST", .url = "/v1/input/text", .body = R"({"id": "note", "text": "Notiz: Milch holen"})"};
  MeasureEach(state, std::views::iota(0, 1000), [&](int) {
    if (api.Call("kitchen", request).status != 200) state.SkipWithError("refused");
  });
}
BENCHMARK(RepeatedSentence);

}  // namespace
}  // namespace kesp::api

/*
 * Hands the German matcher, the requests and a file of sentences to requests::Measure for timing.
 */
#include "fastpath/matcher.h"
#include "fastpath/time_extractor_for_tests.h"
#include "lang/de/fast_path.h"
#include "lang/de/requests.h"
#include "lang/de/time.h"
#include "lang/requests/speed_for_tests.h"

namespace kesp::lang::de {
namespace {

const Time kNow = *ParseRfc3339("2026-03-11T10:00:00+01:00");
const fastpath::TimeExtractorForTests<ExtractTime> kTime;

requests::Understand CompileMatcher() {
  const std::shared_ptr matcher = fastpath::Matcher::Compile(FastPath(), {.time = &kTime}).value();
  // The lambda holds its own shared_ptr, so the matcher lives as long as the returned function.
  // DoNotOptimize keeps the compiler from dropping a match whose result nobody reads.
  return [=](std::string_view text) { benchmark::DoNotOptimize(matcher->Match(text, "", kNow)); };
}

const bool kMeasured = requests::Measure({
    .compile_matcher = CompileMatcher,
    .requests = Requests,
    .sentences = "testdata/sentences_de.txt",
    .hostile =
        {{"", "a "}, {"Notiz ", "um "}, {"Licht ", "im Bad "}, {"hat Anna ", "schon "}, {"Erinnere mich ", "um 8 "}},
});

}  // namespace
}  // namespace kesp::lang::de

/*
 * Hands requests::Measure what it needs for English: a way to compile the matcher, the requests, a
 * file of sentences and some repetitive phrases.
 */
#include "fastpath/matcher.h"
#include "fastpath/time_extractor_for_tests.h"
#include "lang/en/fast_path.h"
#include "lang/en/requests.h"
#include "lang/en/time.h"
#include "lang/requests/speed_for_tests.h"

namespace kesp::lang::en {
namespace {

const Time kNow = *ParseRfc3339("2026-03-11T10:00:00-05:00");
const fastpath::TimeExtractorForTests<ExtractTime> kTime;

requests::Understand CompileMatcher() {
  const std::shared_ptr matcher = fastpath::Matcher::Compile(FastPath(), {.time = &kTime}).value();
  // The closure copies the shared pointer and so keeps the matcher alive. DoNotOptimize stops the
  // compiler from dropping a match whose result nobody reads.
  return [=](std::string_view text) { benchmark::DoNotOptimize(matcher->Match(text, "", kNow)); };
}

const bool kMeasured = requests::Measure({
    .compile_matcher = CompileMatcher,
    .requests = Requests,
    .sentences = "testdata/sentences_en.txt",
    .hostile = {{"", "a "},
                {"note ", "at "},
                {"turn on the light ", "in the kitchen "},
                {"has Anna ", "yet "},
                {"remind me ", "at 8 "}},
});

}  // namespace
}  // namespace kesp::lang::en

/*
 * Runs the English templates against a handful of capture kinds. The first test compiles a matcher
 * and compares what it makes of whole sentences; the second checks which keywords are refused and
 * why.
 */
#include <gmock/gmock.h>

#include "fastpath/matcher_for_tests.h"
#include "fastpath/time_extractor_for_tests.h"
#include "lang/en/fast_path.h"
#include "lang/en/time.h"

namespace kesp::lang::en {
namespace {

using fastpath::CaptureKind;
using fastpath::Matcher;

// The flags decide which slots a kind can fill. "diary" takes free content, "repair" a title with
// a due date, and "films" sets no flag, so that it takes a title alone.
const std::vector<CaptureKind> kKinds = {
    {.id = "note.create", .capability = "note.create", .keywords = {"jotting"}, .content = true, .builtin = true},
    {.id = "todo.create",
     .capability = "todo.create",
     .keywords = {"chore"},
     .due = true,
     .person = true,
     .builtin = true},
    {.id = "diary", .capability = "capture.diary", .keywords = {"diary", "dear diary"}, .content = true},
    {.id = "repair", .capability = "capture.repair", .keywords = {"repair"}, .due = true},
    {.id = "films", .capability = "capture.films", .keywords = {"film tip"}},
};

TEST(EnglishOwnKeywords, StartCaptures) {
  // The matcher gets the address of this extractor, so it is declared first and outlives the
  // matcher.
  const fastpath::TimeExtractorForTests<ExtractTime> time;
  const auto matcher = Matcher::Compile(FastPath(), {.time = &time, .capture_kinds = kKinds});
  // The test must stop here on failure, because the lambda below dereferences the matcher.
  ASSERT_TRUE(matcher) << matcher.error().text();
  // Each expectation names the capability and then the filled slots. A due date may stand before
  // or after the title with the same result. "Tomorrow" stays in the film title, since that kind
  // has no due date. A keyword in the middle of a sentence starts nothing.
  core::Expect(
      [&](std::string_view text) { return Told((*matcher)->Match(text, "", {})); },
      {
          {"note.create | content we are out of milk", {"Jotting: we are out of milk", "Jotting we are out of milk"}},
          {"capture.diary | content today was a good day",
           {"Diary: today was a good day", "Dear diary, today was a good day",
            "Write in my diary: today was a good day", "Put this in the diary: today was a good day"}},
          {"todo.create | title wash the windows", {"Chore wash the windows", "Add a new chore: wash the windows"}},
          {"todo.create | person Anna | title wash the windows", {"Chore for Anna: wash the windows"}},
          {"todo.create | person me | title wash the windows", {"Add a chore for me: wash the windows"}},
          {"capture.repair | time by Friday | title washing machine",
           {"Repair by Friday: washing machine", "Repair: washing machine by Friday"}},
          {"capture.films | title Tomorrow never dies", {"Film tip: Tomorrow never dies"}},
          {"-", {"Nobody reads the diary"}},
      });
}

TEST(EnglishOwnKeywords, MustMeanNothingYet) {
  using Cases = std::pair<std::string_view, std::string_view>[];
  // Cases is an array type, so the braces make a temporary array that lives as long as the loop.
  for (const auto& [keyword, reason] : Cases{
           {"Codex list", "starts with the name of an agent (codex)"},
           {"Reading lamp", "collides with the built-in template"},
           {"Yesterday", "starts with the day word \"yesterday\""},
           {"Well", "is a very common word"},
       }) {
    // Part of the message is enough, so the wording around the reason may change.
    EXPECT_THAT(fastpath::KeywordError(FastPath(), keyword), testing::HasSubstr(reason));
  }
}

}  // namespace
}  // namespace kesp::lang::en

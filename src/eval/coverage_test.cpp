/*
 * Runs the coverage over five short cases in two sets, one German and one English, and checks the
 * whole table and parts of the lists of what no case met.
 */
#include "eval/coverage.h"

#include <gmock/gmock.h>

#include <string>
#include <vector>

namespace kesp::eval {
namespace {

using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

TEST(Coverage, TellsWhatNoCaseExercises) {
  const auto say = [](std::string id, std::string text, std::string capability) {
    return Case{.id = std::move(id),
                .mode = core::mode::kInteractive,
                .device = "phone",
                .speaker = kDefaultSpeaker,
                .recorded_at = Time(1'773'219'600),
                .text = std::move(text),
                .expect = {{.capability = std::move(capability)}}};
  };
  // Set "a" names no language and counts as "de". Its case 4 is skipped, so note.create gets one
  // fast and one skipped case.
  const std::vector<Set> sets = {
      {.name = "a",
       .cases = {say("1", "Notiz: Der Schlüssel hängt im Flur", "note.create"), say("2", "Danke", "chat.reply"),
                 say("3", "Wer war Goethe?", "chat.reply"), say("4", "Notiz: x", "note.create")},
       .skipped = {{"4", "rain"}}},
      {.name = "b", .language = "en", .cases = {say("1", "Ring Anna maybe", "call.start")}},
  };
  Tasks tasks;
  const Result<std::string> report =
      Coverage(tasks, sets, "testdata/home.json", {.directory_path = "testdata/directory.json"});
  ASSERT_TRUE(report) << report.error().text();
  // Rows are sorted by capability, then language. The totals are the sums of the columns: fast
  // 0+1+1, translator 1+1+0, skipped 0+0+1.
  EXPECT_THAT(*report, testing::StartsWith("capability             lang  fast translator skipped\n"
                                           "call.start             en       0          1       0\n"
                                           "chat.reply             de       1          1       0\n"
                                           "note.create            de       1          0       1\n"
                                           "total                           2          2       1\n\n"
                                           "de: templates never exercised ("));
  // Cut off before the English part, whose lists would otherwise meet or break the checks on the
  // German ones.
  const std::string german = report->substr(0, report->find("\nen: "));
  // The spaces match a whole id in a list; the table's own note.create row starts a line and so
  // does not count.
  EXPECT_THAT(german, AllOf(Not(HasSubstr(" note.create ")), HasSubstr(" todo.self ")));
  EXPECT_THAT(german, AllOf(Not(HasSubstr(" G01")), HasSubstr("\nde: guards never exercised: G02 ")));
  EXPECT_THAT(*report,
              AllOf(HasSubstr("\nen: templates never exercised ("), HasSubstr("\nen: guards never exercised: G01 ")));
}

}  // namespace
}  // namespace kesp::eval

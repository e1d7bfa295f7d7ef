/*
 * Tests LoadSets on real files in a temporary folder, both for what it makes of names and
 * languages and for the text of its errors. Line writes one case from a template, Write puts lines
 * into a file, and Fault loads them and gives back the error, so a test needs little more than the
 * part of the case that matters to it.
 */
#include "eval/sets.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/file.h"
#include "base/temp_folder_for_tests.h"
#include "base/text.h"

namespace kesp::eval {
namespace {

using testing::HasSubstr;

// A format string, in which doubled braces stand for single ones. The first gap takes the id, the
// last takes further members without braces around them. The line break at the end lets lines be
// joined with a plain +.
constexpr char kCase[] =
    R"({{"id":"{}","mode":"one-way","device":"watch","recorded_at":"2026-03-11T10:00:00+01:00","text":"Kauf Brot",{}}})"
    "\n";
// An expectation that passes the check, for tests about something else.
constexpr char kExpect[] = R"("expect":[{"capability":"inbox","status":"inbox"}])";

std::string Line(std::string_view id, std::string_view rest = kExpect) { return Format(kCase, id, rest); }

class Sets : public testing::Test {
 protected:
  std::string Write(const std::string& name, std::string_view content) const {
    const std::string path = folder_.path() + "/" + name;
    // The name may hold a folder, as "more/cases-en.jsonl" does.
    EXPECT_TRUE(file::MakeFolder(file::Parent(path)));
    EXPECT_TRUE(file::Replace(path, content));
    return path;
  }

  std::string Fault(std::string_view lines) const {
    const Result<std::vector<Set>> sets = LoadSets(Write("cases.jsonl", lines), "", capability::DefaultCatalog());
    // Empty means that the lines were loaded without an error.
    return sets ? "" : sets.error().text();
  }

  const TempFolder folder_;
};

TEST_F(Sets, HaveNamesAndLanguagesOfTheirOwn) {
  const std::string meta = R"({"_meta":{"language":"EN_gb","by":"us"}})";
  // The blank line does not count, so the meta line is still the first and its language beats the
  // "de" of the name.
  const std::string told = Write("told-de.jsonl", "\n" + meta + "\n" + Line("A"));
  // Here the meta line comes last: it tells no language and is not counted as a case, so "en" is
  // from the name.
  const std::string named = Write("cases-en.jsonl", Line("A") + Line("B") + meta);
  const std::string again = Write("more/cases-en.jsonl", Line("A"));
  const std::string plain = Write("plain.jsonl", Line("A"));
  // Also covers a space after a comma, an empty entry, and one file given twice, the second time
  // with a prefix that beats its name.
  const std::string files = Format("{}, {},,{},{},de:{}", told, named, again, plain, again);
  const Result<std::vector<Set>> sets = LoadSets(files, "", capability::DefaultCatalog());
  ASSERT_TRUE(sets) << sets.error().text();
  std::vector<std::string> found;
  for (const Set& set : *sets) found.push_back(Format("{} {} {}", set.name, set.language, set.cases.size()));
  // The two blanks in "plain  1" surround an empty language.
  EXPECT_THAT(found,
              testing::ElementsAre("told-de en 1", "cases-en en 2", "cases-en#2 en 1", "plain  1", "cases-en#3 de 1"));
  // The language passed in beats that of the meta line.
  EXPECT_EQ(LoadSets(told, "de", capability::DefaultCatalog())->front().language, "de");
  EXPECT_EQ(LoadSets(" ,", "", capability::DefaultCatalog()).error().text(), "no case files given");
}

TEST_F(Sets, TellAllThatIsWrong) {
  EXPECT_EQ(Fault(Line("A") + "\n" + Line("A") + "{\n" + Line("") + Line("B", R"("expect":[])")),
            Format("cases {}/cases.jsonl: 4 invalid cases:\n  line 2: duplicate case id A\n"
                   "  line 3: invalid JSON\n  line 4: case : missing id\n  line 5: case B: no expectation",
                   folder_.path()));
  // No line is at fault here, but a file without cases is refused all the same.
  EXPECT_THAT(Fault("\n"), HasSubstr("no cases"));
}

TEST_F(Sets, RefuseWhatWouldNotBePlayedAsMeant) {
  // The outer two of each three braces give one literal brace; the innermost pair is the gap.
  const auto expects = [](std::string_view expected) { return Format(R"("expect":[{{{}}}])", expected); };
  // `rest` goes into the case after its text, and `fault` is a part of the error expected. An
  // unknown capability passes in an expectation but is refused in the state of a setup.
  const struct {
    std::string rest;
    std::string_view fault;  // empty for none
  } cases[] = {
      {expects(R"("capability":"todo.create","status":"done","params":{"title":"Brot","person":"alex"})"), ""},
      {expects(R"("capability":"todo.create","status":"done","params":{"title":"Brot"})"),
       "expectation does not state its content (todo.create without person)"},
      {expects(R"("capability":"todo.create","status":"done")") + R"(,"no_content_check":"a list")", ""},
      {expects(R"("capability":"todo.create","status":"done")") + R"(,"preconditions":["rain"])", ""},
      {expects(R"("capability":"todo.create","status":"inbox")"), ""},
      {expects(R"("capability":"fax.send","status":"done")"), ""},
      {expects(R"("capability":"inbox","status":"fine")"), "expect #0: status \"fine\" unknown"},
      {expects(R"("capability":"inbox","status":"inbox","params":{"location":"here"})"),
       "param \"location\" is not compared by the harness (known: agent, all_day, "},
      {expects(R"("capability":"inbox","status":"inbox","params":{"time":"8:00"})"), "want YYYY-MM-DDTHH:MM or HH:MM"},
      {expects(R"("capability":"inbox","status":"inbox","params":{"due":"2026-02-30"})"), "want YYYY-MM-DD"},
      {expects(R"("capability":"inbox","status":"inbox","params":{"title":[]})"), "a list of accepted strings"},
      {expects(R"("capability":"inbox","status":"inbox")") + "," + kExpect, "\"expect\" stands there twice"},
      {std::string(kExpect) + R"(,"setup":{"turn":[]})", "setup.turn: unknown key"},
      {std::string(kExpect) + R"(,"setup":{"turns":[{"text":"Ja","before":"-5m"}]})", "want a positive duration"},
      {std::string(kExpect) + R"(,"setup":{"turns":[{"text":"Ja","before":"0s"}]})", ""},
      {std::string(kExpect) + R"(,"setup":{"open":"door"})", "want question, agent or list"},
      {std::string(kExpect) + R"(,"setup":{"state":[{"capability":"fax.send"}]})", "unknown capability"},
      {std::string(kExpect) + R"(,"home":true,"home_fixture":"../../etc/passwd")", "needs \"home\": true and a plain"},
      {std::string(kExpect) + R"(,"processed_at":"soon")", "processed_at: expected a time"},
  };
  for (const auto& [rest, fault] : cases) {
    const std::string found = Fault(Line("A", rest));
    // Needed beside the next check, because every text contains the empty one: a row without a
    // fault would otherwise pass with any error.
    EXPECT_EQ(found.empty(), fault.empty()) << rest << found;
    EXPECT_THAT(found, HasSubstr(std::string(fault))) << rest;
  }
}

}  // namespace
}  // namespace kesp::eval

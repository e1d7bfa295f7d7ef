/*
 * Loads the example file and parses small JSON texts to pin down three things: what a checked
 * configuration answers, how its texts are normalized, and the exact words of each refusal. Broken
 * inputs stand in two tables, one of whole files and one of single kinds, and a shared helper runs
 * both through Config::Parse. The messages are compared in full, so rewording one in the checks
 * means changing its row here too. The order of the checks shows as well, because some rows break
 * more than one rule and expect the first fault alone.
 */
#include "capture/config/config.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/text.h"

namespace kesp::capture::config {
namespace {

using testing::ElementsAre;

TEST(CaptureConfig, AnswersWhatTheExampleFileAdds) {
  // The path is relative, so the test must be run from the directory that holds "config".
  const Result<Config> config = Config::Load("config/capture.example.json");
  // ASSERT and not EXPECT, because the lines below dereference the result and must not run without
  // a value.
  ASSERT_TRUE(config) << config.error().text();
  EXPECT_THAT(config->Capabilities(), ElementsAre("capture.diary", "capture.repair")) << "an alias adds none";
  EXPECT_THAT(config->Languages(), ElementsAre("de", "en"));
  // The order matters: keywords of built-in capabilities come first, then those of the kinds in
  // the order of the file.
  EXPECT_THAT(config->AllKeywords("de"),
              ElementsAre("gedanke", "geistesblitz", "merker", "tagebuch", "liebes tagebuch", "reparatur", "drogerie"));
  // "fr" does not occur in the file; the answer is an empty list and no error.
  EXPECT_THAT(config->AllKeywords("fr"), ElementsAre());
  // The third kind is an alias, so its capability is the built-in one and not "capture." with its
  // id.
  EXPECT_EQ(config->kinds[2].Capability(), "list.add");
}

TEST(CaptureConfig, BringsTextsIntoTheirNormalForm) {
  const Result<Config> config = Config::Parse(R"({"kinds": [
      {"id": "a", "keywords": {"de": ["  ÜBER\t  Mich ", "über mich", "Notiz"], "en": ["Notiz"]},
       "fields": {"tag": " x y "}, "spoken": {"fr": " Noté. "}},
      {"id": "b", "keywords": {"de": ["b2b"]}, "as": "idea.create"},
      {"id": "c", "keywords": {"de": ["c's"]}, "as": "todo.create", "fields": {"person": "mira"}},
      {"id": "d", "keywords": {"de": ["d-d"]}, "shape": "title_body", "due": true}]})");
  ASSERT_TRUE(config) << config.error().text();
  const std::vector<Kind>& kinds = config->kinds;
  // Three keywords become two, since the first two differ in case and blanks alone. The same
  // "Notiz" under "en" is no clash, because keywords are claimed per language.
  EXPECT_THAT(kinds[0].keywords.at("de"), ElementsAre("über mich", "notiz"));
  EXPECT_EQ(kinds[0].fields.at("tag"), "x y");
  EXPECT_EQ(kinds[0].spoken.at("fr"), "Noté.");
  // Kind "a" names no shape and gets the default, while the alias after it keeps an empty one.
  EXPECT_EQ(kinds[0].shape, shape::kContent);
  EXPECT_EQ(kinds[1].shape, "");
  // "fr" comes from a confirmation alone; no kind has keywords for it.
  EXPECT_THAT(config->Languages(), ElementsAre("de", "en", "fr"));

  std::vector<bool> content;
  for (const Kind& kind : kinds) content.push_back(kind.IsContent());
  EXPECT_THAT(content, ElementsAre(true, true, false, false));
}

TEST(CaptureConfig, NamesTheFaultOfABrokenFile) {
  // An empty fault stands for the reader's own words.
  const struct {
    // The two clash rows show that keywords are compared after lower-casing, "Merker" against
    // "MERKER", and that the owner checked first is named first.
    std::string_view file, fault;
  } kFiles[] = {
      {R"({"kinds": [)", ""},
      {R"({"kind": []})", ""},
      {R"({"kinds": [{"id": "a", "keywords": {"de": ["ab"]}, "colour": "red"}]})", ""},
      {"{} {}", "trailing data after the JSON object"},
      {R"({"keywords": {"reminder.create": {"de": ["Wecker"]}}})",
       R"(keywords: "reminder.create" has no capture keywords (allowed: idea.create, list.add, note.create, )"
       R"(todo.create; own kinds go under "kinds"))"},
      {R"({"keywords": {"note.create": {"deu": ["Merker"]}}})",
       R"(keywords "note.create": "deu" is not a language code ("de", "en"))"},
      {R"({"keywords": {"note.create": {"de": []}}})", R"(keywords "note.create": de: empty keyword list)"},
      {R"({"keywords": {"idea.create": {"de": ["Merker"]}, "note.create": {"de": ["MERKER"]}}})",
       R"(keyword "merker" (de) is used by keywords "idea.create" and by keywords "note.create")"},
      {R"({"keywords": {"idea.create": {"de": ["Merker"]}}, "kinds": [{"id": "a", "keywords": {"de": ["merker"]}}]})",
       R"(keyword "merker" (de) is used by keywords "idea.create" and by kind "a")"},
  };
  // The same for files with this one kind.
  const struct {
    // Each text is the inside of one JSON object. The row with "}, {" closes that object and opens
    // another, which gives two kinds with the same id. Rows with an id alone also lack keywords,
    // yet expect the fault of the id, because the id is checked first.
    std::string_view kind, fault;
  } kKinds[] = {
      {R"("keywords": {"de": ["ab"]})", R"(kinds[0]: "id" missing)"},
      {R"("id": "Diary")",
       R"(kinds[0]: id "Diary": use a lower-case letter, then letters, digits, - and _ (at most 32))"},
      {R"("id": "note")", R"(kinds[0]: id "note" is the name of a built-in kind; choose another id or use "keywords")"},
      {R"("id": "a", "keywords": {"de": ["ab"]}}, {"id": "a")", R"(kinds[1]: id "a" is used twice)"},
      {R"("id": "a", "keywords": {})", R"(kind "a": "keywords" missing)"},

      {R"("id": "a", "keywords": {"de": [" X "]})",
       R"(kind "a": de: keyword " X ": at least two letters are required)"},
      {R"("id": "a", "keywords": {"de": ["x1"]})", R"(kind "a": de: keyword "x1": at least two letters are required)"},
      {R"("id": "a", "keywords": {"de": ["ääääääääääääääääääääääääääääääääääääääääb"]})",
       R"(kind "a": de: keyword "ääääääääääääääääääääääääääääääääääääääääb": at most 40 characters)"},
      {R"("id": "a", "keywords": {"de": ["a b c d e"]})", R"(kind "a": de: keyword "a b c d e": at most four words)"},
      {R"("id": "a", "keywords": {"de": ["los!"]})",
       R"(kind "a": de: keyword "los!": '!' is not allowed (letters, digits, spaces, - and '))"},

      {R"("id": "a", "keywords": {"de": ["ab"]}, "as": "note")",
       R"(kind "a": as "note": allowed are idea.create, list.add, note.create, todo.create)"},
      {R"("id": "a", "keywords": {"de": ["ab"]}, "as": "todo.create", "due": true)",
       R"(kind "a": shape and due are given by todo.create; remove them)"},
      {R"("id": "a", "keywords": {"de": ["ab"]}, "as": "todo.create", "fields": {"list": "x"})",
       R"(kind "a": fields.list: todo.create takes only person)"},
      {R"("id": "a", "keywords": {"de": ["ab"]}, "as": "note.create", "fields": {"list": "x"})",
       R"(kind "a": fields.list: note.create takes no fixed fields)"},

      {R"("id": "a", "keywords": {"de": ["ab"]}, "shape": "title")",
       R"(kind "a": shape "title": use "content" or "title_body")"},
      {R"("id": "a", "keywords": {"de": ["ab"]}, "due": true)",
       R"(kind "a": due needs shape "title_body" (free content has no due date))"},
      {R"("id": "a", "keywords": {"de": ["ab"]}, "fields": {"a-b": "x"})",
       R"(kind "a": field name "a-b": use lower-case letters, digits and _)"},
      {R"("id": "a", "keywords": {"de": ["ab"]}, "fields": {"b": "x\ny"})",
       R"(kind "a": fields.b: a value of one line, 1 to 200 characters, is required)"},
      {R"("id": "a", "keywords": {"de": ["ab"]}, "spoken": {"deu": "x"})",
       R"(kind "a": spoken: "deu" is not a language code ("de", "en"))"},
      {R"("id": "a", "keywords": {"de": ["ab"]}, "spoken": {"de": " "})",
       R"(kind "a": spoken.de: 1 to 120 characters are required)"},
  };

  // Takes a whole file. With an empty fault it asks for a refusal and leaves the wording open.
  const auto check = [](const std::string& file, std::string_view fault) {
    const Result<Config> config = Config::Parse(file);
    // ASSERT ends this call of the lambda alone, so the remaining rows are still tried.
    ASSERT_FALSE(config) << file;
    if (!fault.empty()) EXPECT_EQ(config.error().text(), fault) << file;
  };
  for (const auto& [file, fault] : kFiles) check(std::string(file), fault);
  // Doubled braces stand for single ones in the format, so the row "id": "Diary" becomes {"kinds":
  // [{"id": "Diary"}]}.
  for (const auto& [kind, fault] : kKinds) check(Format(R"({{"kinds": [{{{}}}]}})", kind), fault);
  // A file that cannot be opened gives the system's own message, without a prefix.
  EXPECT_EQ(Config::Load("/nowhere/capture.json").error().text(), "No such file or directory");
}

}  // namespace
}  // namespace kesp::capture::config

/*
 * Applies one change to entries that hold their text under different keys, and checks the main
 * text before and the parameters after.
 */
#include "capture/journal/entry.h"

#include <gtest/gtest.h>

namespace kesp::capture {
namespace {

TEST(Entry, TakesANewTextWhereItHeldTheOld) {
  struct Case {
    core::Params params;
    const char* main_text;
    core::Params changed;
  };
  // In the third case the number is no text to read but still marks the place to write. Without a
  // text key the new text becomes the title.
  const Case cases[] = {
      {{{"content", "old"}, {"title", "old"}}, "old", {{"content", "new"}, {"title", "old"}}},
      {{{"item", "old"}, {"list", "food"}}, "old", {{"item", "new"}, {"list", "food"}}},
      {{{"text", 7}, {"title", "old"}}, "old", {{"text", "new"}, {"title", "old"}}},
      {{{"person", "ann"}}, "", {{"person", "ann"}, {"title", "new"}}},
      {{}, "", {{"title", "new"}}},
  };
  // A null status is read as absent, so the entry's own status must survive.
  const Change change = json::Read<Change>(R"({"text":"new","status":null})").value();
  for (const auto& [params, main_text, changed] : cases) {
    Entry entry;
    entry.params = params;
    entry.status = "kept";
    EXPECT_EQ(entry.MainText(), main_text) << json::Write(entry);
    entry.Apply(change);
    EXPECT_EQ(entry.params, changed) << json::Write(entry);
    EXPECT_EQ(entry.status, "kept");
  }
}

}  // namespace
}  // namespace kesp::capture

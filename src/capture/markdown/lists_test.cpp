#include "capture/markdown/lists.h"

#include <gmock/gmock.h>

#include <filesystem>

#include "base/hash.h"
#include "base/temp_folder_for_tests.h"

namespace kesp::capture::markdown {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class MarkdownLists : public testing::Test {
 protected:
  static core::Action Action(std::string capability, std::string title, std::string list = "Einkaufsliste") {
    return {.capability = std::move(capability), .params = {{"title", title}, {"list", list}}};
  }

  Result<std::string> Do(const core::Action& action) { return lists_.Execute(Context(), NewId(), action); }

  std::vector<std::string> On(const std::string& list) {
    return lists_.Query(Context(), Action("query.list", "", list)).value();
  }

  const TempFolder folder_;
  const std::string path_ = folder_.Path("list/Einkaufsliste.md");
  Lists lists_{Target::New({.name = "shopping", .folder = folder_.path()}).value()};
};

TEST_F(MarkdownLists, AreSharedWithANotesProgram) {
  EXPECT_THAT(On("Einkaufsliste"), IsEmpty()) << "there is no folder yet";
  ASSERT_TRUE(Do(Action("list.add", "Milch")));
  ASSERT_TRUE(Do(Action("list.add", "Schrauben", "Baumarkt")));
  ASSERT_TRUE(Do(Action("list.add", "Salz", "")));
  // Somebody else ticks off nothing, but adds lines of their own, the last one without its end.
  constexpr char kTheirs[] =
      "# Samstag\r\n* [ ] Butter\r\n- [x] Brot\n- [ ] Milch\n- [ ]\n[ ] kein Punkt\n  - [ ] Hafermilch";
  ASSERT_TRUE(file::Replace(path_, kTheirs));

  EXPECT_THAT(On("einkaufsliste"), ElementsAre("Butter", "Milch", "Hafermilch", "Salz"));
  EXPECT_THAT(On("Baumarkt"), ElementsAre("Schrauben", "Salz"));
  EXPECT_THAT(On(""), ElementsAre("Schrauben", "Butter", "Milch", "Hafermilch", "Salz"));

  EXPECT_EQ(Do(Action("list.remove", "butter")).value(), "list/Einkaufsliste.md");
  ASSERT_TRUE(Do(Action("list.remove", "Milch")));
  EXPECT_EQ(file::Read(path_).value(),
            "# Samstag\r\n* [x] Butter\r\n- [x] Brot\n- [x] Milch\n- [ ]\n[ ] kein Punkt\n  - [ ] Hafermilch\n");
  EXPECT_EQ(capability::FailureKind(Do(Action("list.remove", "Brot")).error()), "not_found") << "it is ticked off";
}

TEST_F(MarkdownLists, GiveBackWhatWasStruckOff) {
  for (const char* const title : {"Milch", "Brot", "milch", "Salz"}) ASSERT_TRUE(Do(Action("list.add", title)));
  const core::Action milk = Action("list.remove", "Milch");
  const core::Action all = Action("list.clear", "");
  ASSERT_TRUE(Do(milk));
  EXPECT_THAT(On(""), ElementsAre("Brot", "Salz")) << "whoever strikes milk off wants none";
  ASSERT_TRUE(Do(all));
  EXPECT_THAT(On(""), IsEmpty());
  ASSERT_TRUE(lists_.Undo(Context(), all));
  EXPECT_THAT(On(""), ElementsAre("Brot", "Salz"));
  ASSERT_TRUE(lists_.Undo(Context(), milk));
  EXPECT_THAT(On(""), ElementsAre("Milch", "Brot", "milch", "Salz"));
}

TEST_F(MarkdownLists, SayWhenTheyCannotBeRead) {
  ASSERT_TRUE(Do(Action("list.add", "Milch")));
  const FolderRights rights(folder_.Path("list"), 0);
  EXPECT_FALSE(lists_.Query(Context(), Action("query.list", "")));
  EXPECT_TRUE(capability::IsFinal(Do(Action("list.clear", "")).error())) << "later, more may stand there";
}

}  // namespace
}  // namespace kesp::capture::markdown

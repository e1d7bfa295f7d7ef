/*
 * Checks with real files that a store lies at exactly the path it is given, readable by its owner
 * alone, and that a change is kept whole or undone whole. Add writes into a table of unique names
 * and Names reads it back, so a repeated name is enough to make a change fail in the middle.
 */
#include "messaging/matrix/e2ee/store.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/stat.h>

#include <string>

#include "base/temp_folder_for_tests.h"

namespace kesp::messaging::matrix::e2ee {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

class StoreTest : public testing::Test {
 protected:
  static std::vector<std::string> Names(Store& store) {
    std::vector<std::string> names;
    for (auto& [name] : store.Begin().Rows<std::string>("SELECT name FROM notes")) names.push_back(std::move(name));
    return names;
  }

  static Result<> Add(Store& store, const std::string& name) {
    return store.Do([&name](Store::Change& change) {
      change.Run("CREATE TABLE IF NOT EXISTS notes (name TEXT NOT NULL UNIQUE)");
      change.Run("INSERT INTO notes VALUES (?)", name);
    });
  }

  const TempFolder folder_;
};

TEST_F(StoreTest, LiesWhereItsPathSaysAndForNobodyElse) {
  // In an SQLite URI "?" would begin the parameters and "%20" would be a space. The last name also
  // needs folders that do not exist yet.
  for (const std::string name : {"a?b.db", "file:c", ":memory:", "new/folder/d%20"}) {
    const std::string path = folder_.Path(name);
    EXPECT_TRUE(Add(*Store::Open(path).value(), "kept"));
    // The first store is closed by the end of its statement, so this one reads what was written to
    // disk.
    EXPECT_THAT(Names(*Store::Open(path).value()), ElementsAre("kept")) << name;
    struct stat status = {};
    ASSERT_EQ(::stat(path.c_str(), &status), 0) << name;
    EXPECT_EQ(status.st_mode & 0777, 0600u);
  }
}

TEST_F(StoreTest, AChangeCountsWholeOrNotAtAll) {
  const std::unique_ptr<Store> store = Store::Open(folder_.Path("store")).value();
  ASSERT_TRUE(Add(*store, "first"));
  {
    Store::Change change = store->Begin();
    change.Run("INSERT INTO notes VALUES ('never committed')");
  }
  const Result<> committed = store->Do([](Store::Change& change) {
    // "second" goes in before "first" fails, and must be gone afterwards.
    for (const std::string name : {"second", "first", "third"}) change.Run("INSERT INTO notes VALUES (?)", name);
  });
  ASSERT_FALSE(committed);
  EXPECT_THAT(committed.error().text(), HasSubstr("crypto store: UNIQUE constraint failed"));
  EXPECT_THAT(Names(*store), ElementsAre("first"));
}

}  // namespace
}  // namespace kesp::messaging::matrix::e2ee

/*
 * Writes a file for each case, sets its mode, and compares what ReadPickleKey gives, key or error
 * text, with the expected string. A path without a file comes last.
 */
#include "messaging/matrix/e2ee/pickle_key.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include "base/file.h"
#include "base/temp_folder_for_tests.h"

namespace kesp::messaging::matrix::e2ee {
namespace {

TEST(PickleKeyTest, ReadsAKeyThatNobodyElseCanRead) {
  const TempFolder folder;
  const std::string path = folder.Path("key");
  const std::string zeros(32, '\0');
  // The fourth text needs the trimming: with its two line ends it would have 33 bytes and pass.
  // The last case holds the same key as the first, so it is turned down for its mode alone.
  const struct {
    std::string content;
    mode_t mode;
    std::string key;  // or the error
  } cases[] = {
      {"AAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAA=\n", 0600, zeros},
      {"AAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAA", 0400, zeros},
      {"correct horse battery staple, and more", 0600, "correct horse battery staple, and more"},
      {"only 31 characters: not enough.\n\n", 0600, "pickle key file " + path + " holds fewer than 32 bytes"},
      {"AAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAA=", 0640,
       "pickle key file " + path + " is readable by others (mode -rw-r-----); chmod 600 it"},
  };
  for (const auto& [content, mode, key] : cases) {
    ASSERT_TRUE(file::Replace(path, content));
    ASSERT_EQ(::chmod(path.c_str(), mode), 0);
    const Result<std::string> read = ReadPickleKey(path);
    EXPECT_EQ(read ? *read : read.error().text(), key);
  }
  EXPECT_EQ(ReadPickleKey(folder.Path("none")).error().text(),
            "pickle key file: open " + folder.Path("none") + ": No such file or directory");
}

}  // namespace
}  // namespace kesp::messaging::matrix::e2ee

/*
 * Checks where Secret looks, what it trims and which error it gives, using a temporary folder as
 * the home.
 */
#include "base/environment.h"

#include <gmock/gmock.h>

#include <cstdlib>

#include "base/file.h"
#include "base/temp_folder_for_tests.h"

namespace kesp {
namespace {

TEST(Environment, HoldsSecretsInFilesAndVariables) {
  const TempFolder home;
  ASSERT_TRUE(file::Replace(home.Path("token"), " hidden \n"));
  ASSERT_TRUE(file::Replace(home.Path("blank"), "\n"));
  // Kept so that the end of the test can put it back, since the change of HOME holds for the whole
  // process.
  const std::string old_home = Variable("HOME");
  ::setenv("HOME", home.path().c_str(), 1);
  ::setenv("KESP_TEST_TOKEN", " from outside ", 1);
  ::unsetenv("KESP_TEST_NONE");
  // A named file decides alone: "~/blank" fails although its variable is set. That error names the
  // path as given, while the one for "~/none" names the expanded path.
  const struct {
    std::string file, variable, expected;
  } cases[] = {
      {"~/token", "KESP_TEST_NONE", "hidden"},
      {home.Path("token"), "", "hidden"},
      {"~/blank", "KESP_TEST_TOKEN", "~/blank is empty"},
      {"~/none", "", "open " + home.Path("none") + ": No such file or directory"},
      {"", "KESP_TEST_TOKEN", "from outside"},
      {"", "KESP_TEST_NONE", "environment variable KESP_TEST_NONE is not set"},
      {"", "", ""},
  };
  for (const auto& [file, variable, expected] : cases) {
    const Result<std::string> secret = Secret(file, variable);
    EXPECT_EQ(secret ? *secret : secret.error().text(), expected) << file << variable;
  }
  ::setenv("HOME", old_home.c_str(), 1);
}

}  // namespace
}  // namespace kesp

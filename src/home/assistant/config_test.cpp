/*
 * Loads configs from disk and checks the values and errors that come out. The first test reads the
 * example by a relative path, so it needs a working directory that holds `config/`. The second
 * writes one temporary file again for each case, then calls `Token` on a `Config` built by hand.
 */
#include "home/assistant/config.h"

#include <gmock/gmock.h>

#include "base/file.h"
#include "base/temp_folder_for_tests.h"

namespace kesp::home::assistant {
namespace {

using testing::HasSubstr;

TEST(Config, ReadsTheExample) {
  const Result<Config> config = Config::Load("config/homeassistant.example.json");
  ASSERT_TRUE(config) << config.error().text();
  EXPECT_EQ(config->url, "http://homeassistant.local:8123");
  EXPECT_EQ(config->token_file, "~/.config/kesp/homeassistant.token");
  EXPECT_EQ(config->RefreshEvery(), std::chrono::minutes(5));
  EXPECT_EQ(config->settings.exclude.front(), "lock.*");

  // Every key means something.
  const json::Value file = json::Parse(file::Read("config/homeassistant.example.json").value()).value();
  // Writing the config back gives the keys that it knows; a key of the example that is not among
  // them fails the test.
  const json::Value known = json::ToValue(*config);
  for (const json::Member& member : *file.Object()) EXPECT_NE(known.Object()->Find(member.first), nullptr);
}

TEST(Config, SaysWhatIsWrong) {
  const TempFolder folder;
  const std::string path = folder.Path("config");
  EXPECT_TRUE(file::IsMissing(Config::Load(path).error()));
  const struct {
    std::string_view text;
    std::string error;
  } kCases[] = {
      {"{}", "url missing"},
      {R"({"url": "homeassistant.local:8123"})", "an http(s) URL is required"},
      {R"({"url": "http://ha", "aliases": []})", "aliases"},
  };
  // `{}` gets through the JSON reading and fails at the URL check, while the list for `aliases`
  // already fails in the reading.
  for (const auto& [text, error] : kCases) {
    ASSERT_TRUE(file::Replace(path, text));
    const Result<Config> config = Config::Load(path);
    ASSERT_FALSE(config) << text;
    EXPECT_THAT(config.error().text(), HasSubstr(error));
  }

  Config config;
  EXPECT_EQ(config.Token().error().text(), "token_file missing");
  config.token_file = folder.Path("token");
  EXPECT_THAT(config.Token().error().text(), HasSubstr("token_file: "));
  ASSERT_TRUE(file::Replace(config.token_file, " hush\n"));
  // The same `Config` finds the token now, without the blank and the line break, as the file is
  // read at each call.
  EXPECT_EQ(config.Token().value(), "hush");
}

}  // namespace
}  // namespace kesp::home::assistant

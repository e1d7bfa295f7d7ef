#include "wire/providers.h"

#include <gmock/gmock.h>

#include <cstdlib>

#include "base/file.h"
#include "base/log.h"
#include "base/temp_folder_for_tests.h"
#include "base/text.h"

namespace kesp::wire {
namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::IsEmpty;

class ProvidersTest : public testing::Test {
 protected:
  ProvidersTest() {
    ::setenv("KESP_TEST_KEY", " sk-secret\n", 1);
    ::unsetenv("KESP_TEST_NO_KEY");
    EXPECT_TRUE(file::Replace(folder.Path("key"), "sk-secret\n"));
  }

  Result<Providers> Load(std::string_view content, Options options = {}) const {
    options.providers_path = folder.Path("providers.json");
    EXPECT_TRUE(file::Replace(options.providers_path, content));
    return LoadProviders(options, nullptr);
  }

  const TempFolder folder;
};

TEST_F(ProvidersTest, TakesTheServicesWhoseKeysAreThere) {
  const Result<Providers> providers = Load(Format(R"({{
      "stt": [{{"kind": "other", "key_env": "KESP_TEST_NO_KEY"}}, {{"kind": "openai", "url": "http://box/v1/stt"}}],
      "tts": [{{"kind": "elevenlabs", "key_env": "KESP_TEST_KEY", "voice": "v", "model": "flash"}},
              {{"kind": "openai", "url": "http://box/v1/tts", "model": "m"}}], "later": 1,
      "LLM": [{{"kind": "other", "key_env": "KESP_TEST_NO_KEY"}},
              {{"kind": "openai", "url": "http://me:pass@box:8080/v1/token", "models": ["a", "b"], "model": "c"}},
              {{"kind": "openai", "key_env": "KESP_TEST_KEY", "model": "c"}}],
      "mail": [{{"kind": "openai", "key_file": "{0}/key", "model": "m"}}],
      "polish": [{{"kind": "openai", "key_env": "KESP_TEST_NO_KEY"}}],
      "web": [{{"kind": "openrouter", "key_env": "KESP_TEST_NO_KEY"}},
              {{"kind": "openrouter", "key_file": "{0}/key"}}, {{"kind": "unseen"}}]}})",
                                                  folder.path()));
  ASSERT_TRUE(providers) << providers.error().text();
  EXPECT_THAT(providers->described,
              ElementsAre(testing::Pair("llm", ElementsAre("openai box:8080 a,b", "openai openrouter.ai c")),
                          testing::Pair("mail", ElementsAre("openai openrouter.ai m")),
                          testing::Pair("stt", ElementsAre("openai box")),
                          testing::Pair("tts", ElementsAre("elevenlabs api.elevenlabs.io flash", "openai box m")),
                          testing::Pair("web", ElementsAre("openrouter openrouter.ai google/gemini-4-hydrogen"))));
  EXPECT_EQ(providers->Find("llm")->limit(), 3s);
  EXPECT_EQ(providers->Find("polish"), nullptr);
  EXPECT_NE(providers->web, nullptr);
  EXPECT_NE(providers->recognizer, nullptr);
  EXPECT_NE(providers->synthesizer, nullptr);
  EXPECT_EQ(providers->web_patience, 3500ms);
}

TEST_F(ProvidersTest, WarnsOnceOfWhatCannotBeUsed) {
  log::Capture log;
  const Result<Providers> providers = Load(R"({
      "llm": [{"kind": "openai", "key_file": "/missing", "model": "a"}, {"kind": "openai", "model": "b"}],
      "mail": [{"kind": "openai", "key_file": "/missing", "model": "a"}, {"kind": "openai", "model": "b"}],
      "timeouts": {"llm": "10s", "mail": "slow", "polish": "0s", "llm_hegde": "1s"}})");
  ASSERT_TRUE(providers) << providers.error().text();
  EXPECT_EQ(providers->Find("llm")->limit(), 10s);
  EXPECT_EQ(providers->Find("mail")->limit(), 20s);
  EXPECT_EQ(log.Take().size(), 4u) << "the file that is missing, and three timeouts";

  // Whoever forgets a key hears why nobody understands.
  ASSERT_TRUE(Load("{}", {.llm_url = "http://box/v1", .llm_models = {"a"}}));
  ASSERT_TRUE(Load(R"({"web": [{"kind": "openrouter", "key_env": "KESP_TEST_NO_KEY"}]})"));
  EXPECT_THAT(log.Take(), testing::SizeIs(2));
}

TEST_F(ProvidersTest, TakesTheOptionsWhereNobodyUnderstands) {
  const Options options{.llm_url = "http://box/v1", .llm_key = "sk-secret", .llm_models = {"a", "b"}};
  EXPECT_THAT(Load("{}", options)->described.at("llm"), ElementsAre("openai box a,b"));
  EXPECT_THAT(Load(R"({"llm": [{"kind": "openai", "model": "c"}]})", options)->described.at("llm"),
              ElementsAre("openai openrouter.ai c"));
  EXPECT_THAT(LoadProviders({.llm_key = "sk-secret"}, nullptr)->roles, IsEmpty());
}

// One model stands in for those of the first service that has its key, and of others at the same address.
TEST_F(ProvidersTest, TakesLanguageModelsAloneForCases) {
  const Options options{.llm_model = "new", .stage = [](Application&) -> Result<> { return {}; }};
  const Result<Providers> providers = Load(R"({
      "stt": [{"kind": "openai", "url": "http://box/v1/stt"}], "tts": [{"kind": "openai", "url": "http://box/v1/tts"}],
      "llm": [{"kind": "openai", "url": "http://lost/v1", "key_env": "KESP_TEST_NO_KEY", "model": "a"},
              {"kind": "openai", "url": "http://box/v1", "models": ["b", "c"]}, {"kind": "openai", "model": "d"},
              {"kind": "openai", "url": "http://box/v1", "model": "e"}],
      "answer": [{"kind": "openai", "url": "http://box/v1", "model": "f"}],
      "web": [{"kind": "openrouter", "key_env": "KESP_TEST_KEY"}]})",
                                           options);
  ASSERT_TRUE(providers) << providers.error().text();
  EXPECT_THAT(
      providers->described,
      ElementsAre(testing::Pair("answer", ElementsAre("openai box f")),
                  testing::Pair("llm", ElementsAre("openai box new", "openai openrouter.ai d", "openai box new"))));
  EXPECT_TRUE(providers->web == nullptr && providers->recognizer == nullptr && providers->synthesizer == nullptr);
}

TEST_F(ProvidersTest, StartsWithTheExample) {
  const Options options{.providers_path = "config/providers.example.json"};
  for (const char* const name : {"OPENROUTER_API_KEY", "LOCAL_MODEL_KEY", "LOCAL_SPEECH_KEY", "ELEVENLABS_API_KEY"})
    ::unsetenv(name);
  EXPECT_THAT(LoadProviders(options, nullptr).value().described, IsEmpty());
  for (const char* const name : {"LOCAL_MODEL_KEY", "LOCAL_SPEECH_KEY"}) ::setenv(name, "none", 1);
  const Providers providers = LoadProviders(options, nullptr).value();
  EXPECT_THAT(providers.described.at("llm"), ElementsAre("openai localhost:8080 local"));
  EXPECT_THAT(providers.described.at("tts"), ElementsAre("openai localhost:9001 local"));
}

TEST_F(ProvidersTest, TellsWhatIsWrong) {
  const std::pair<std::string_view, std::string_view> cases[] = {
      {R"({"llm": [{"kind": "x"}]})", R"(unknown llm kind "x")"},
      {R"({"answer": [{"kind": "x", "key_env": "KESP_TEST_NO_KEY"}]})", R"(unknown answer kind "x")"},
      {R"({"llm": [{"kind": "openai", "url": "box:8080"}]})", "llm: url must begin with http:// or https://"},
      {R"({"stt": [{"kind": "x"}]})", R"(unknown stt kind "x")"},
      {R"({"tts": [{"kind": "x"}]})", R"(unknown tts kind "x")"},
      {R"({"tts": [{"kind": "openai"}]})", "tts: url must begin with http:// or https://"},
      {R"({"web": [{"kind": "x"}]})", R"(unknown web kind "x" (supported: openrouter))"},
      {R"({"web": [{"kind": "openrouter"}]})", "web: key_env or key_file required"},
      {"{", "invalid JSON"},
  };
  for (const auto& [content, error] : cases) {
    const Result<Providers> providers = Load(content);
    ASSERT_FALSE(providers) << content;
    EXPECT_THAT(providers.error().text(),
                testing::StartsWith(Format("providers {}: {}", folder.Path("providers.json"), error)));
  }
  EXPECT_FALSE(LoadProviders({.providers_path = "/missing"}, nullptr));
}

}  // namespace
}  // namespace kesp::wire

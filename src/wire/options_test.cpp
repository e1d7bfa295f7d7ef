/*
 * Checks how the program's options come out of the environment and how they are cut down for trial
 * runs and for played cases. The fixture's Read clears and sets variables of the process and then
 * calls FromEnvironment, so each call starts from a known state, whatever the shell or an earlier
 * test left behind. A log capture lives as long as the fixture and gathers what the reading
 * complains of. Taking its records empties it, so a test that reads several times must take them
 * in between, or later checks see old warnings. Keys that are read from files lie in a temporary
 * folder of the fixture.
 */
#include "wire/options.h"

#include <gmock/gmock.h>
#include <unistd.h>

#include <cstdlib>

#include "base/file.h"
#include "base/log.h"
#include "base/temp_folder_for_tests.h"

namespace kesp::wire {
namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Pair;

// Reads the options with these variables and no others of the program.
class OptionsTest : public testing::Test {
 protected:
  // Changes the environment of the whole process. What is set here stays until the next call,
  // which removes it again by its prefix.
  Options Read(const std::map<std::string, std::string>& variables) {
    // Names are gathered first and removed afterwards, because unsetenv changes the very array
    // that the loop walks through.
    std::vector<std::string> old;
    for (char** entry = environ; *entry != nullptr; ++entry) {
      const std::string_view variable = *entry;
      // Copies the name alone, since the view points into the environment: "KESP_MAPS=off" gives
      // "KESP_MAPS".
      if (variable.starts_with("KESP_")) old.emplace_back(variable.substr(0, variable.find('=')));
    }
    for (const std::string& name : old) ::unsetenv(name.c_str());
    for (const auto& [name, value] : variables) ::setenv(name.c_str(), value.c_str(), 1);
    return FromEnvironment();
  }

  // The messages since the last call, each with its first field.
  std::vector<std::string> Warnings() {
    // Needs at least one field in each record, as the first one is read without a check. For a
    // warning about a variable, that field is the value that was rejected.
    std::vector<std::string> warnings;
    for (const log::Record& record : log_.Take()) warnings.push_back(record.message + ": " + record.fields[0].value);
    return warnings;
  }

  log::Capture log_;
  const TempFolder folder_;
};

// Covers the leniency towards hand-written values: blanks around entries, empty entries after a
// trailing comma, capitals, and several spellings of yes and no.
TEST_F(OptionsTest, AreReadAsPeopleWriteThem) {
  const Options options = Read({{"KESP_LLM_MODELS", "small, large,,"},
                                {"KESP_CODER_NAMES", "Claude | Claude Code"},
                                {"KESP_LINEAR_USERS", "alex = 17 ,mira=18"},
                                {"KESP_KEEP_AUDIO_DAYS", " 30 "},
                                {"KESP_RING_EVERY_SEC", "90"},
                                {"KESP_CARDS_IN_MEMORY", "-1"},
                                {"KESP_DATA_DIR", "~/kesp"},
                                {"KESP_REMIND_LATE", "0"},
                                {"KESP_REMIND_CALL", "true"},
                                {"KESP_ROUTER", "off"},
                                {"KESP_NATS_STREAMS", "Existing"}});
  // Of "small, large,," the two empty entries after the last commas vanish, and so does the blank
  // before "large".
  EXPECT_THAT(options.llm_models, ElementsAre("small", "large"));
  // The separator here is a bar, not a comma, so a name may hold a blank. Names end up in lower
  // case.
  EXPECT_THAT(options.coder_names, ElementsAre("claude", "claude code"));
  EXPECT_THAT(options.linear_users, ElementsAre(Pair("alex", "17"), Pair("mira", "18")));
  // 30 days of 24 hours are 720 hours.
  EXPECT_EQ(options.keep_audio, 720h);
  EXPECT_EQ(options.ring_every, 90s);
  // -1 is the lowest number that this variable takes, so it must come through without a warning.
  EXPECT_EQ(options.cards_in_memory, -1);
  // Compared with the expanded path, not with a fixed one, because the home folder differs between
  // machines.
  EXPECT_EQ(options.data_dir, file::ExpandHome("~/kesp"));
  EXPECT_FALSE(options.remind_late);
  EXPECT_TRUE(options.remind_call);
  EXPECT_FALSE(options.router);
  EXPECT_TRUE(options.nats_existing_streams);
  // Every value above is usable, so a warning here means that a valid spelling was turned down.
  EXPECT_THAT(Warnings(), IsEmpty());
}

// Each row holds one variable, an unusable value and the full text expected in the log. The texts
// show two outcomes: some options count as not set, others fall back to a named value.
TEST_F(OptionsTest, TellOnceWhatTheyCannotUse) {
  const struct {
    std::string variable, value, warning;
  } cases[] = {
      {"KESP_KEEP_AUDIO_DAYS", "30d", "KESP_KEEP_AUDIO_DAYS must be a whole number from 0; it counts as not set: 30d"},
      {"KESP_CARDS_IN_MEMORY", "many",
       "KESP_CARDS_IN_MEMORY must be a whole number from -1; it counts as not set: many"},
      {"KESP_TTS_CACHE_MB", "50 MB", "KESP_TTS_CACHE_MB must be -1 to 1048576; using 50: 50 MB"},
      {"KESP_MAPS", "openstreetmap", "KESP_MAPS must be apple, google or off; using apple: openstreetmap"},
      {"KESP_SEND_TO_ME", "late:", "KESP_SEND_TO_ME must be ntfy, late:<device> or off; using off: late:"},
      {"KESP_STT_LANGUAGE", "deutsch", "KESP_STT_LANGUAGE must be a code such as de; it counts as not set: deutsch"},
      {"KESP_NATS_REPLICAS", "6", "KESP_NATS_REPLICAS must be 1 to 5; using 1: 6"},
      {"KESP_NATS_STREAMS", "none", "KESP_NATS_STREAMS must be create or existing; using create: none"},
      {"KESP_REMIND_LATE", "never", "KESP_REMIND_LATE must be 0 or 1; using 1: never"},
      {"KESP_LINEAR_USERS", "alex:17,mira=18",
       "KESP_LINEAR_USERS must be pairs such as name=id; leaving one out: alex:17"},
      {"KESP_LINEAR_KEY_FILE", "/none", "linear key file: open /none: No such file or directory"},
  };
  // Each row is read alone, and the list must match exactly, so a second warning for the same
  // value fails, too.
  for (const auto& [variable, value, warning] : cases) {
    Read({{variable, value}});
    EXPECT_THAT(Warnings(), ElementsAre(warning));
  }
  // Checks the value as well as the text: after "much" the cache has its default of 50.
  EXPECT_EQ(Read({{"KESP_TTS_CACHE_MB", "much"}}).tts_cache_mb, 50);
  // Drops the warning about "much", which would otherwise turn up in the exact comparison of
  // records below.
  Warnings();

  // An address may hold a secret.
  const Options options = Read({{"KESP_NTFY_URL", "ntfy.sh/topic"}, {"KESP_ZEDEDA_URL", "nats:work"}});
  EXPECT_EQ(options.ntfy_url + options.zededa_url, "nats:work");
  // Looks at the whole record in place of using Warnings, which needs a first field. The empty
  // field list proves that the rejected address is not repeated in the log.
  EXPECT_THAT(log_.Take(),
              ElementsAre(log::Record{
                  log::Level::kWarn,
                  "KESP_NTFY_URL must be an address that begins with http:// or https://; it counts as not set",
                  {}}));
}

// A key given directly wins over one from a file, and the file is then not even missed.
TEST_F(OptionsTest, TakeAKeyBeforeItsFile) {
  const std::string file = folder_.Path("key");
  // The blank and the line break around the key must not become part of it.
  ASSERT_TRUE(file::Replace(file, " from-file\n"));
  EXPECT_EQ(Read({{"KESP_LINEAR_KEY_FILE", file}}).linear_key, "from-file");
  // "/none" does not exist and causes a warning when it is the only source, as in the table above.
  // Here the key is known already, so the log has to stay empty.
  EXPECT_EQ(Read({{"KESP_LINEAR_KEY", "known"}, {"KESP_LINEAR_KEY_FILE", "/none"}}).linear_key, "known");
  EXPECT_THAT(Warnings(), IsEmpty());
}

// Sets services, files and a data folder as a real installation might, then checks which of them
// outlive ForTests.
TEST_F(OptionsTest, OfTestsReachNothingReal) {
  // The token comes through a file to show that a value read from one is dropped like those given
  // directly.
  const std::string token = folder_.Path("token");
  ASSERT_TRUE(file::Replace(token, "secret"));
  const Options options = ForTests(Read({{"KESP_DATA_DIR", "/real"},
                                         {"KESP_ROUTING", "routing.json"},
                                         {"KESP_CODER", "coder.json"},
                                         {"KESP_LINEAR_KEY", "secret"},
                                         {"KESP_ZEDEDA_URL", "https://agent.example"},
                                         {"KESP_NATS_URL", "nats://bus.example"},
                                         {"KESP_NTFY_URL", "https://push.example"},
                                         {"KESP_NTFY_TOKEN_FILE", token},
                                         {"KESP_RING_WEBHOOK_URL", "https://ring.example"},
                                         {"KESP_REMIND_CALL", "1"},
                                         {"KESP_CAPTURE", "capture.json"},
                                         {"KESP_LLM_MODELS", "small"}}));
  EXPECT_TRUE(options.test);
  for (const std::string& real :
       {options.data_dir, options.routing_path, options.coder_path, options.linear_key, options.zededa_url,
        options.nats_url, options.ntfy_url, options.ntfy_token, options.ring_webhook_url}) {
    EXPECT_EQ(real, "");
  }
  // The variable turned this on, so false shows that it was reset.
  EXPECT_FALSE(options.remind_call);
  // Captures and language models stay, as a trial run still has to understand what is said.
  EXPECT_EQ(options.capture_path, "capture.json");
  EXPECT_THAT(options.llm_models, ElementsAre("small"));
}

// Fills options of both sorts, those that a case takes over and those that it must set for itself.
TEST_F(OptionsTest, OfCasesAreFew) {
  Options all = Read({{"KESP_CAPTURE", "capture.json"},
                      {"KESP_PROVIDERS", "providers.json"},
                      {"KESP_LLM_KEY", "secret"},
                      {"KESP_TIMEZONE", "Asia/Tokyo"},
                      {"KESP_CALLS", "calls.json"},
                      {"KESP_MAIL", "mail.json"},
                      {"KESP_DATA_DIR", "/real"}});
  // These two are set directly on the options, after the environment has been read.
  all.directory_path = "people.json";
  all.home_fixture = "home.json";
  const Options few = ForCases(all);
  // Joined into one string, so that a single comparison fails if any of the four is lost or
  // changed.
  EXPECT_EQ(few.directory_path + few.capture_path + few.providers_path + few.llm_key,
            "people.jsoncapture.jsonproviders.jsonsecret");
  // The joined string is empty only if each of the five is.
  EXPECT_EQ(few.timezone + few.calls_path + few.mail_path + few.data_dir + few.home_fixture, "");
  // Compares pointers: the case must hold the very same object, not an equal one, or the compiled
  // languages would not be shared.
  EXPECT_EQ(few.languages, all.languages);
}

}  // namespace
}  // namespace kesp::wire

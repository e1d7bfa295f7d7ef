/*
 * Writes mail files into a temporary folder and loads them, to check the values filled in, the
 * faults reported, the URLs accepted for Google and the way spoken names find an account. The
 * fixture's helpers build on each other: With() and AtGmail() wrap a few members in a file that is
 * otherwise complete, and Load() writes and reads it. Each call replaces the file of the one
 * before, so a test may load many in turn.
 */
#include "mail/config.h"

#include <gmock/gmock.h>

#include "base/file.h"
#include "base/temp_folder_for_tests.h"
#include "base/text.h"

namespace kesp::mail {
namespace {

using namespace std::chrono_literals;
using testing::EndsWith;
using testing::HasSubstr;

// Supplies the surroundings that a valid file needs, so that a test names only the members it is
// about.
class MailFile : public testing::Test {
 protected:
  // Goes through a real file because Config::Load() takes a path and resolves the fixture from its
  // folder.
  Result<Config> Load(std::string_view content) {
    EXPECT_TRUE(file::Replace(path_, content));
    return Config::Load(path_);
  }

  // A mailbox from a file, with these members beside it; with one account where they name none.
  Result<Config> With(std::string_view members) {
    // A plain search of the text: the word "accounts" anywhere in the members leaves out the
    // account that is otherwise put in.
    const std::string_view accounts = members.contains("accounts") ? "" : R"("accounts": [{"id": "a"}], )";
    // Doubled braces are how Format() writes a single one, so the outer pair here is that of the
    // JSON object.
    return Load(Format(R"({{"fixture": "box.json", {}{}}})", accounts, members));
  }

  // An account at Gmail whose section "google" has these members beside the file with its token.
  Result<Config> AtGmail(std::string_view members) {
    // The token file is written first so that the section is complete and a refusal can only come
    // from the members under test.
    EXPECT_TRUE(file::Replace(folder_.Path("token"), "secret"));
    return Load(Format(R"({{"accounts": [{{"id": "a", "google": {{"token_file": "{}"{}}}}}]}})", folder_.Path("token"),
                       members));
  }

  // Has to be declared before path_, which is made from it; members are initialized in the order
  // of their declaration.
  const TempFolder folder_;
  const std::string path_ = folder_.Path("mail.json");
};

TEST_F(MailFile, SaysWhatIsNotSaid) {
  const Config config = Load(R"({"fixture": "box.json", "accounts": [{"id": "a"}, {"id": "b"}]})").value();
  EXPECT_EQ(config.provider, "memory");
  EXPECT_EQ(config.fixture, folder_.Path("box.json"));
  EXPECT_EQ(config.mark_read, "never");
  EXPECT_EQ(config.deliver, "draft_first");
  // Neither account is marked as the default, so the first becomes the usual one.
  EXPECT_TRUE(config.accounts.front().usual);
  EXPECT_EQ(config.limits.overview, 20);
  EXPECT_EQ(config.attachments.max_bytes, 10 << 20);
  // Follows the overview of 20, having no value of its own in the file.
  EXPECT_EQ(config.briefing.max, 20);
  EXPECT_EQ(config.timeout, 6s);
  EXPECT_EQ(config.search.deep_interim, 2500ms);
  // Without a fixture the provider falls to Gmail.
  EXPECT_EQ(AtGmail("")->provider, "gmail");

  // One value above its limit, some below zero and some that are fine, to show which are replaced
  // and which stay.
  const Config own = With(R"("limits": {"overview": 500, "new_days": -3}, "attachments": {"max_pages": 7},
                             "search": {"deep_interim": "-1s", "deep_timeout": "-1s"}, "timeout": "2.5s")")
                         .value();
  EXPECT_EQ(own.limits.overview, 50);
  EXPECT_EQ(own.limits.new_days, 14);
  EXPECT_EQ(own.attachments.max_pages, 7);
  // Taken from the overview after that was cut from 500 to 50.
  EXPECT_EQ(own.briefing.max, 50);
  // A negative interim is kept, while the same "-1s" as a timeout is replaced by the usual 45
  // seconds.
  EXPECT_EQ(own.search.deep_interim, -1s);
  EXPECT_EQ(own.search.deep_timeout, 45s);
  EXPECT_EQ(own.timeout, 2500ms);
}

TEST_F(MailFile, IsRefusedWithItsFault) {
  // Whole files, compared with the whole error. The empty object shows the order of the checks:
  // the missing account is reported before anything about Gmail.
  const std::pair<std::string, std::string> files[] = {
      {"{}", "at least one account is required"},
      {R"({"provider": "imap"})", R"(provider "imap" (want gmail or memory))"},
      {R"({"provider": "memory"})", "provider memory needs a fixture"},
      {R"({"accounts": [{"id": "a"}]})", R"(account a: provider gmail needs a "google" section)"},
      {R"({"accounts": [{"id": "a", "google": {}}]})",
       "account a: google: token_file or client_id_file/client_secret_file/refresh_token_file required"},
      {R"({"accounts": [{"id": "a", "google": {"token": "secret"}}]})", "accounts[0].google.token: unknown key"},
  };
  for (const auto& [content, error] : files) {
    const auto config = Load(content);
    ASSERT_FALSE(config) << content;
    EXPECT_EQ(config.error().text(), error);
  }

  // Single members within a file that is otherwise valid, so each row fails for the one reason it
  // names.
  const std::pair<std::string, std::string> members[] = {
      {R"("limit": {})", "limit: unknown key"},
      {R"("timeout": 5)", R"(timeout: expected a duration string such as "5s")"},
      {R"("mark_read": "always")", R"(mark_read is "never" or "when_spoken", not "always")"},
      {R"("deliver": "now")", R"(deliver is "draft_first" or "send", not "now")"},
      {R"("accounts": [{"id": " "}])", "every account needs an id"},
      {R"("accounts": [{"id": "a"}, {"id": "a"}])", R"(account "a" listed twice)"},
      {R"("accounts": [{"id": "a", "default": true}, {"id": "b", "default": true}])",
       "only one account can be the default"},
      {R"("accounts": [{"id": "a", "signature": "A", "signature_file": "/a"}])",
       "account a: signature or signature_file, not both"},
      {R"("accounts": [{"id": "a", "signature_file": "/missing"}])", "account a: signature_file not readable"},
  };
  for (const auto& [member, error] : members) {
    const auto config = With(member);
    ASSERT_FALSE(config) << member;
    // Only the end is compared, so the rows need not repeat what may stand before the fault.
    EXPECT_THAT(config.error().text(), EndsWith(error));
  }
  EXPECT_EQ(Config::Load("/missing").error().text(), "No such file or directory");
}

// The token goes with every call.
TEST_F(MailFile, SendsNoTokenInTheClear) {
  const std::pair<std::string_view, bool> addresses[] = {
      {R"("base_url": "https://mail.example/v1")", true},
      {R"("base_url": "http://localhost:8080")", true},
      {R"("base_url": "http://[::1]:8080")", true},
      {R"("base_url": "http://192.168.0.4")", false},
      {R"("base_url": "http://192.168.0.4", "allow_http": true)", true},
      {R"("token_url": "http://192.168.0.4", "allow_http": true)", false},
      {R"("base_url": "http://localhost@mail.example")", false},
      {R"("base_url": "http://localhost.mail.example")", false},
      {R"("base_url": "https:///v1")", false},
  };
  for (const auto& [members, is_safe] : addresses) {
    const auto config = AtGmail(Format(", {}", members));
    EXPECT_EQ(config.has_value(), is_safe) << members;
    // Makes sure that a refused file failed for its URL and not for some other fault.
    if (!config) EXPECT_THAT(config.error().text(), HasSubstr("must be an https URL"));
  }
}

TEST_F(MailFile, KnowsWhichAccountIsMeant) {
  // "Verein" is also the beginning of "Vereinskasse", and the usual account is the last, so
  // neither the first fit nor the first account would pass for the right answer.
  const Config config = With(R"("accounts": [{"id": "1", "name": "Verein"}, {"id": "2", "name": "Vereinskasse"},
                                             {"id": "3", "name": "Arbeit", "aliases": ["Büro"], "default": true}])")
                            .value();
  // An empty id stands for no account. No words at all give the usual one, but unknown words like
  // "privat" do not fall back on it.
  const std::pair<std::string_view, std::string_view> accounts[] = {
      {"", "3"},      {"Verein", "1"},    {"vereinskonto", "1"},      {"Vereinskasse", "2"},
      {"Buero", "3"}, {"büro", "3"},      {"mein Konto Arbeit", "3"}, {"Arbeitskonto", "3"},
      {"privat", ""}, {"Heimarbeit", ""},
  };
  for (const auto& [spoken, id] : accounts) EXPECT_EQ(config.ParseAccount(spoken).value_or(""), id) << spoken;
}

}  // namespace
}  // namespace kesp::mail

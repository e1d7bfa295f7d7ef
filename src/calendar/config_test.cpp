/*
 * Writes small settings files into a temporary folder and loads them as the program would. One
 * test looks at what Load fills in, the other at the wording of its errors, because that text is
 * what people get to see. Both go through the fixture, which writes the same path anew for each
 * content.
 */
#include "calendar/config.h"

#include <gmock/gmock.h>

#include "base/file.h"
#include "base/log.h"
#include "base/temp_folder_for_tests.h"
#include "base/text.h"

namespace kesp::calendar {
namespace {

using namespace std::chrono_literals;
using testing::HasSubstr;

class CalendarFile : public testing::Test {
 protected:
  // A failed write is reported by itself, so that it is not mistaken for a fault of the content.
  Result<Config> Load(std::string_view content) {
    EXPECT_TRUE(file::Replace(path_, content));
    return Config::Load(path_);
  }

  // A feed with these members beside it.
  Result<Config> With(std::string_view members) {
    // Doubled braces are Format's way to write single ones. The members come last after a comma,
    // so they need none of their own and must not be empty.
    return Load(Format(R"({{"provider": "ics", "ics": ["a.ics"], {}}})", members));
  }

  // Has to stand before path_, which is built from it: members are initialized in the order of
  // their declaration.
  const TempFolder folder_;
  const std::string path_ = folder_.path() + "/calendar.json";
};

TEST_F(CalendarFile, SaysWhatIsNotSaid) {
  const Config config = Load(R"({"provider": "ics", "ics": ["a.ics"]})").value();
  EXPECT_EQ(config.cache, 5s);
  EXPECT_EQ(config.calendars.at(0).id, "primary");
  EXPECT_TRUE(config.calendars.at(0).usual);
  EXPECT_EQ(With(R"("cache": "0s")")->cache, 0s);
  // The two ids differ by their blanks and so are no duplicates. Neither is the default, which
  // makes the first the usual one.
  EXPECT_EQ(With(R"("calendars": [{"id": " work "}, {"id": "work"}])")->calendars.at(0).usual, true);
  // A default in the file keeps the first calendar from being chosen.
  EXPECT_EQ(With(R"("calendars": [{"id": "a"}, {"id": "b", "default": true}])")->calendars.at(0).usual, false);
  // The check of the account opens the token file, so a real one has to be there.
  const std::string token = folder_.path() + "/token";
  ASSERT_TRUE(file::Replace(token, "secret"));
  EXPECT_TRUE(Load(Format(R"({{"provider": "google", "google": {{"token_file": "{}"}}}})", token)));
}

TEST_F(CalendarFile, IsRefusedWithItsFault) {
  // Faults of the whole file or its provider; here the complete text of the error is compared.
  const std::pair<std::string, std::string> files[] = {
      {"", "invalid JSON: the text is empty"},
      {"{}", R"("provider" is required (google, ics, agent))"},
      {R"({"provider": "Google"})", R"(unknown provider "Google")"},
      {R"({"provider": "google"})", R"(provider google needs a "google" section)"},
      {R"({"provider": "ics"})", R"(provider ics needs "ics" feeds)"},
      {R"({"provider": "agent"})", R"(provider agent needs "agent")"},
      {R"({"provider": "google", "google": {"token_file": "/missing"}})",
       "google: token_file not readable: open /missing: No such file or directory"},
      {R"({"provider": "google", "google": {"token": "secret"}})", "google.token: unknown key"},
  };
  for (const auto& [content, error] : files) {
    const auto config = Load(content);
    ASSERT_FALSE(config) << content;
    EXPECT_EQ(config.error().text(), error);
  }

  // Faults of single members beside a valid feed. Values just outside the bounds, such as 31s and
  // 367, show where these lie.
  const std::pair<std::string, std::string> members[] = {
      {R"("search_day": 3)", "search_day: unknown key"},
      {R"("cache": 5)", R"(cache: expected a duration string such as "5s")"},
      {R"("cache": "31s")", "cache must be between 0s and 30s (the calendar is read live)"},
      {R"("cache": "-1s")", "cache must be between 0s and 30s (the calendar is read live)"},
      {R"("search_days": 367)", "search_days must be 1–366"},
      {R"("search_days": -1)", "search_days must be 1–366"},
      {R"("confirm_move": "never")", R"(confirm_move is "attendees" or "always", not "never")"},
      {R"("calendars": [{"name": "Arbeit"}])", R"(every entry of "calendars" needs an id)"},
      {R"("calendars": [{"id": "a"}, {"id": "a"}])", R"(calendar "a" listed twice)"},
      {R"("calendars": [{"id": "a", "default": true}, {"id": "b", "default": true}])",
       "only one calendar can be the default"},
  };
  for (const auto& [member, error] : members) {
    const auto config = With(member);
    ASSERT_FALSE(config) << member;
    EXPECT_THAT(config.error().text(), HasSubstr(error));
  }
  // The error of reading comes through as it is, before there is anything to check.
  EXPECT_EQ(Config::Load("/missing").error().text(), "No such file or directory");
}

}  // namespace
}  // namespace kesp::calendar

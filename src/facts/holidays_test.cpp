/*
 * Checks the holiday client against a test service that gives the same list for each request, with
 * answers kept in a temporary folder. Told turns a result, be it periods or an error, into one
 * string, so that a single comparison covers both. Clients opened within one test share the folder
 * and the service, and the service's count of requests shows when an answer was reused.
 */
#include "facts/holidays.h"

#include <gtest/gtest.h>

#include <chrono>
#include <filesystem>
#include <string>

#include "base/file.h"
#include "base/http/service_for_tests.h"
#include "base/temp_folder_for_tests.h"
#include "base/text.h"

namespace kesp::facts {
namespace {

// The list is laid out around this day: entry 2 ended the day before and has to vanish, entry 4
// ends today and has to stay.
constexpr CivilDay kToday(2026, 9, 20);

// As the service tells them: in no order, and with much beside them.
constexpr std::string_view kHolidays = R"([
    {"id": "1", "startDate": "2027-07-29", "endDate": "2027-09-08", "type": "School", "nationwide": false,
     "name": [{"language": "DE", "text": "Sommerferien"}], "subdivisions": [{"code": "DE-HE"}]},
    {"id": "2", "startDate": "2026-06-29", "endDate": "2026-09-19", "name": [{"language": "DE", "text": "vorbei"}]},
    {"id": "3", "startDate": "2026-10-05", "endDate": "2026-10-17", "name": []},
    {"id": "4", "startDate": "2026-09-18", "endDate": "2026-09-20", "name": [{"language": "DE", "text": "heute noch"}]}
])";
// In order of their start, not of the reply. The nameless entry 3 leaves an empty name before its
// dates, hence the two spaces behind the first comma.
constexpr std::string_view kUpcoming =
    "heute noch 2026-09-18 2026-09-20,  2026-10-05 2026-10-17, "
    "Sommerferien 2027-07-29 2027-09-08";

std::string Told(const Result<std::vector<Period>>& periods) {
  if (!periods) return periods.error().text();
  std::vector<std::string> told;
  for (const Period& period : *periods) told.push_back(Format("{} {} {}", period.name, period.start, period.end));
  return text::Join(told, ", ");
}

class HolidaysTest : public testing::Test {
 protected:
  OpenHolidays Open(const std::string& region = "de-he") {
    // The limit is short so that a request which gets no answer fails soon and does not hold up
    // the test.
    return OpenHolidays({.region = region,
                         .folder = folder_.Path("data/holidays"),
                         .url = service_.url(),
                         .client = http::Client({.limit = std::chrono::milliseconds(300)})});
  }

  const TempFolder folder_;
  http::TestService service_{[](const http::Request&) { return http::Response{.body = std::string(kHolidays)}; }};
};

TEST_F(HolidaysTest, AreAskedForOnceAMonth) {
  {
    OpenHolidays holidays = Open();
    EXPECT_EQ(Told(holidays.School({}, kToday, "de-DE")), kUpcoming);
    // On 30 September the entry that ended on the 20th is gone. Month and language are unchanged,
    // so the first answer still serves. The text sought begins with the space that follows the
    // empty name.
    EXPECT_EQ(Told(holidays.School({}, kToday + 10, "de")), kUpcoming.substr(kUpcoming.find(" 2026-10")));
    EXPECT_EQ(service_.Count(), 1);
    // The next summer holidays are asked for, too, and those that have begun.
    EXPECT_EQ(service_.Requests().front().url,
              "/SchoolHolidays?countryIsoCode=DE&languageIsoCode=DE&subdivisionCode=DE-HE&validFrom=2026-06-01"
              "&validTo=2027-10-31");
  }
  // A new client finds the answer in the folder. English and then 1 October, a new month, cost one
  // request each: 1 + 2 = 3.
  OpenHolidays again = Open();
  EXPECT_EQ(Told(again.School({}, kToday, "de")), kUpcoming);
  EXPECT_EQ(service_.Count(), 1);
  EXPECT_EQ(Told(again.School({}, kToday, "en-US")), kUpcoming);
  EXPECT_EQ(Told(again.School({}, kToday + 11, "de")), kUpcoming.substr(kUpcoming.find(" 2026-10")));
  EXPECT_EQ(service_.Count(), 3);
}

TEST_F(HolidaysTest, OfACountry) {
  OpenHolidays holidays = Open("AT");
  EXPECT_EQ(Told(holidays.Public({}, kToday, "en")), kUpcoming);
  EXPECT_EQ(service_.Requests().front().url,
            "/PublicHolidays?countryIsoCode=AT&languageIsoCode=EN&validFrom=2026-09-01&validTo=2027-10-31");
  // Public holidays can be asked for a whole country, but school holidays need a region within it,
  // which "AT" does not name.
  EXPECT_TRUE(holidays.School({}, kToday, "en").error().Is<NeedsRegion>());
}

TEST_F(HolidaysTest, OutliveTheService) {
  const std::pair<http::Fault, std::string_view> faults[] = {
      {http::Refusal(503), "openholidays: HTTP 503"},
      {http::Refusal(429), "openholidays: HTTP 429"},
      {{.instead = http::Response{.body = R"([{"startDate": "2026-1)"}}, "openholidays: "},
      {{.instead = http::Response{.body = R"({"title": "maintenance"})"}}, "openholidays: no list"},
      {{.instead = http::Response{}}, "openholidays: "},
      {http::kCut, "GET http://127.0.0.1"},
      {http::kSilence, "GET http://127.0.0.1"},
  };
  for (const auto& [fault, error] : faults) {
    service_.Fail("Public", fault);
    EXPECT_TRUE(Told(Open().Public({}, kToday, "de")).starts_with(error)) << Told(Open().Public({}, kToday, "de"));
    // Each round has to begin without a stored answer, or the next fault could be hidden behind
    // it.
    std::filesystem::remove_all(folder_.Path("data"));
  }

  // The fault set last no longer applies here, so a good answer is stored, on which the second
  // loop falls back.
  ASSERT_EQ(Told(Open().Public({}, kToday, "de")), kUpcoming);
  const std::string file = folder_.Path("data/holidays/publicholidays-de-he-de-2026-09.json");
  const auto old = std::filesystem::last_write_time(file) - std::chrono::days(30);
  for (const auto& [fault, error] : faults) {
    // At 30 days the file is too old to do without a request; when that fails, its list is told
    // all the same.
    std::filesystem::last_write_time(file, old);
    const long asked = service_.Count();
    service_.Fail("Public", fault);
    OpenHolidays holidays = Open();
    EXPECT_EQ(Told(holidays.Public({}, kToday, "de")), kUpcoming) << error;
    EXPECT_EQ(service_.Count(), asked + 1);
    EXPECT_EQ(Told(holidays.Public({}, kToday, "de")), kUpcoming) << error;
    EXPECT_EQ(service_.Count(), asked + 1) << "nobody waits for it again";
  }

  // A file that nobody can read is none.
  ASSERT_TRUE(file::Replace(file, "[{"));
  EXPECT_EQ(Told(Open().Public({}, kToday, "de")), kUpcoming);
}

}  // namespace
}  // namespace kesp::facts

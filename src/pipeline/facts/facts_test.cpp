/*
 * Asks questions in their understood form and compares the spoken answers, so the domain and the
 * speech of a language are tested together. The clock of the house stands at 10:00 on Wednesday,
 * March 11, 2026, and the numbers of days in the answers count from there. Holidays come from a
 * local HTTP service with fixed replies, passed to the domain as the address to ask. Where there
 * is no region, or the service fails, the answers must differ, since one of these the user can
 * mend.
 */
#include "pipeline/facts/facts.h"

#include <gtest/gtest.h>

#include "base/http/service_for_tests.h"
#include "pipeline/road/house_for_tests.h"

namespace kesp::pipeline {
namespace {

// The answer to a question that was understood as `question`.
std::string Answer(House& house, std::string_view question, std::string_view language,
                   std::string_view utterance = "") {
  core::Request request = house.Request(utterance);
  request.language = language;
  // Kept in a variable because its language also speaks the answer below; the road gets a copy.
  const Command command = house.road().Begin(Context().With(request).With(core::Session()), Read(question));
  // The card carries the moment of the house, the same one from which the days are counted.
  const core::Card card{.recorded_at = house.now, .actions = {house.road().Handle(command).action}};
  return command.language.speech->Spoken(card);
}

TEST(Facts, AreTold) {
  House house;
  // Without a source of holidays, which times, dates and sums do not need.
  house.road().Add(std::make_unique<Facts>());
  // An empty answer means that the question is not asked in that language. To check the numbers:
  // Mother's Day is May 10, so 20 days are left in March, 30 in April and 10 in May, 60 together.
  // Easter on April 5 makes 25. Tokyo is eight hours ahead of the house, hence 18:00. With "das"
  // the expression is no sum, so the utterance decides between 7,5 and the inbox.
  const struct {
    std::string_view question;
    std::string_view utterance;
    std::string_view german;
    std::string_view english;
  } cases[] = {
      {"query.time | what time", "", "Es ist 10:00 Uhr.", "It's 10 AM."},
      {"query.time", "", "Es ist 10:00 Uhr.", "It's 10 AM."},
      {"query.time | what date", "", "Heute ist Mittwoch, der 11. März.", "Today is Wednesday, March 11."},
      {"query.time | what time | zone Asia/Tokyo | place Tokio", "", "In Tokio ist es 18:00 Uhr.",
       "In Tokio it's 6 PM."},
      {"query.time | what days_until | until 1. April", "", "Noch 21 Tage bis 1. April.", ""},
      {"query.time | what days_until | until April 1", "", "", "There are 21 days until April 1."},
      {"query.time | what days_until | until zum Muttertag", "", "Noch 60 Tage bis zum Muttertag.", ""},
      {"query.time | what date_of | until Ostern", "", "Ostern ist am Sonntag, 5. April, in 25 Tagen.", ""},
      {"query.time | what date_of | until Thanksgiving", "", "",
       "Thanksgiving is on Thursday, November 26, in 260 days."},
      {"query.time | what day_of | until der 24. Dezember", "", "Der 24. Dezember ist ein Donnerstag.", ""},
      {"query.time | what day_of | until am Freitag", "", "Am Freitag ist der 13. März.", ""},
      {"query.time | what day_of | until in drei Wochen", "", "In drei Wochen ist Mittwoch, der 1. April.", ""},
      {"query.time | what day_of | until December 24", "", "", "December 24 is a Thursday."},
      {"query.time | what day_of | until on Friday", "", "", "That's March 13."},
      {"query.time | what days_until | until Blau", "", "Hab ich in den Eingangskorb gelegt.",
       "I put that in your inbox."},
      {"calc | expression 17 * 23", "", "17 * 23 sind 391.", "That's 391."},
      {"calc | expression das", "Was ist 3,5 plus 4?", "3,5 plus 4 sind 7,5.", ""},
      {"calc | expression das", "Was ist das?", "Hab ich in den Eingangskorb gelegt.", "I put that in your inbox."},
  };
  for (const auto& [question, utterance, german, english] : cases) {
    for (const auto& [language, told] : {std::pair("de", german), std::pair("en-US", english)}) {
      // The house can be shared by these cases, as each question starts with a new session.
      if (!told.empty()) EXPECT_EQ(Answer(house, question, language, utterance), told) << question;
    }
  }
}

TEST(Facts, KnowTheHolidaysOfTheRegion) {
  // The path alone decides between school and public holidays; the dates asked for are ignored.
  // Frauentag on March 8 is past and must not be told as the next one, while the Winterferien have
  // begun on March 9 and still count.
  const http::TestService service([](const http::Request& request) {
    return http::Response{.body = request.url.starts_with("/School") ? R"([
        {"startDate": "2026-03-09", "endDate": "2026-03-13", "name": [{"text": "Winterferien"}]},
        {"startDate": "2026-07-09", "endDate": "2026-08-21", "name": [{"text": "Sommerferien"}]}])"
                                                                     : R"([
        {"startDate": "2026-03-08", "endDate": "2026-03-08", "name": [{"text": "Frauentag"}]},
        {"startDate": "2026-04-03", "endDate": "2026-04-03", "name": [{"text": "Karfreitag"}]},
        {"startDate": "2026-04-06", "endDate": "2026-04-06", "name": [{"text": "Ostermontag"}]},
        {"startDate": "2026-05-01", "endDate": "2026-05-01", "name": [{"text": "Maifeiertag"}]},
        {"startDate": "2026-12-25", "endDate": "2026-12-25", "name": [{"text": "Weihnachtstag"}]}])"};
  });
  House house;
  // The service is declared before the house and so outlives the object that asks it.
  house.road().Add(std::make_unique<Facts>(
      std::make_unique<facts::OpenHolidays>(facts::OpenHolidays::Options{.region = "DE-BE", .url = service.url()})));
  // "Ostern" covers April 5 and 6 and so meets Ostermontag, and "im Mai" meets May 1. "morgen"
  // lies within the Winterferien but is still no holiday, as only "school_next" looks at schools.
  // May 1, 2030 is more than 366 days away and goes to the inbox. "summer" finds the Sommerferien
  // by way of the shared season, 120 days ahead: 20 in March, 30 in April, 31 in May, 30 in June
  // and 9 in July. "herbst" leaves nothing of the list.
  const std::pair<std::string_view, std::string_view> answers[] = {
      {"query.time | what holiday_next", "Nächster Feiertag: Karfreitag am Freitag, 3. April, in 23 Tagen."},
      {"query.time | what holiday_next | which weihnachts",
       "Nächster Feiertag: Weihnachtstag am Freitag, 25. Dezember, in 289 Tagen."},
      {"query.time | what holidays_next",
       "Die nächsten Feiertage: Karfreitag am Freitag, 3. April, Ostermontag am Montag, 6. April, Maifeiertag am "
       "Freitag, 1. Mai."},
      {"query.time | what holiday_on | until morgen", "Nein, morgen ist kein Feiertag."},
      {"query.time | what holiday_on | until 1. Mai", "Ja, am 1. Mai ist Maifeiertag."},
      {"query.time | what holiday_on | until Fronleichnam", "Nein, Fronleichnam ist kein Feiertag."},
      {"query.time | what holiday_on | until Ostern", "Ja, am 6. April ist Ostermontag."},
      {"query.time | what holiday_on | until im Mai", "Ja, am 1. Mai ist Maifeiertag."},
      {"query.time | what holiday_on | until nächste Woche", "Nein, nächste Woche ist kein Feiertag."},
      {"query.time | what holiday_on | until 1. Mai 2030", "Hab ich in den Eingangskorb gelegt."},
      {"query.time | what school_next | which ", "Gerade sind Winterferien, noch bis 13. März."},
      {"query.time | what school_next | which summer", "Sommerferien sind vom 9. Juli bis 21. August, in 120 Tagen."},
      {"query.time | what school_next | which herbst", "Ich finde keine passenden Schulferien im nächsten Jahr."},
  };
  for (const auto& [question, answer] : answers) EXPECT_EQ(Answer(house, question, "de"), answer) << question;
}

// Two ways lead to the request for a region: no source of holidays at all, or a region too coarse
// for the question.
TEST(Facts, SayWhatHolidaysNeed) {
  const std::string_view region =
      "Dafür muss ich wissen, wo du wohnst. Trag dein Bundesland als Region ein, zum Beispiel DE-HE.";
  House nowhere;
  nowhere.road().Add(std::make_unique<Facts>());
  EXPECT_EQ(Answer(nowhere, "query.time | what holiday_next", "de"), region);

  // A service that refuses whatever it is asked.
  const http::TestService service([](const http::Request&) { return http::Response{.status = 503}; });
  House house;
  house.road().Add(std::make_unique<Facts>(
      std::make_unique<facts::OpenHolidays>(facts::OpenHolidays::Options{.region = "DE", .url = service.url()})));
  // "DE" names a country without a state, which is not enough for school holidays. The user hears
  // that, and not that the service failed.
  EXPECT_EQ(Answer(house, "query.time | what school_next", "de"), region);
  // For public holidays the country is enough, so the 503 comes through as a plain failure.
  EXPECT_EQ(Answer(house, "query.time | what holiday_next", "de"), "Das hat nicht geklappt.");
}

}  // namespace
}  // namespace kesp::pipeline

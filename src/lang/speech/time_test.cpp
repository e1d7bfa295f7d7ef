/*
 * Checks what is said about times, days and holidays, in German and in English. Each case builds
 * an action with Asked and sets it against the sentence for either language. The moment and the
 * current day come in through the params, so the results don't depend on when the tests run. Names
 * and phrases from the params turn up untranslated in the English sentences.
 */
#include "lang/speech/speech_for_tests.h"

namespace kesp::lang::speech {
namespace {

// Builds a finished time query. The question is set after the extras are taken over, so it wins
// over a "what" among them.
core::Action Asked(std::string_view what, json::Object more = {}) {
  core::Params params(std::move(more));
  params.Set("what", what);
  // A case may bring its own moment. The default is 9:05 at home, an hour ahead of UTC on that
  // day.
  if (!params.Has("now")) params.Set("now", "2026-03-11T08:05:00Z");
  return Done("query.time", std::move(params));
}

TEST(TellTime, HereAndElsewhere) {
  // 20:05 UTC is 5:05 on the next day in Tokyo, so the date cases show that the day is taken there
  // and not at home, where it is still March 11.
  const json::Object tokyo = {{"zone", "Asia/Tokyo"}, {"place", "Tokio"}, {"now", "2026-03-11T20:05:00Z"}};
  // The unknown zone must give the answer for home and keep quiet about "Olympus". In the last
  // case 17:30 UTC plus nine hours is 2:30 on March 29, which has to be spoken unchanged.
  ExpectSaid({
      {Asked("time"), "Es ist 9:05 Uhr.", "It's 9:05 AM."},
      {Asked("date"), "Heute ist Mittwoch, der 11. März.", "Today is Wednesday, March 11."},
      {Asked("time", tokyo), "In Tokio ist es 5:05 Uhr.", "In Tokio it's 5:05 AM."},
      {Asked("date", tokyo), "In Tokio ist Donnerstag, der 12. März.", "In Tokio it's Thursday, March 12."},
      {Asked("time", {{"zone", "Mars/Olympus"}, {"place", "Olympus"}}), "Es ist 9:05 Uhr.", "It's 9:05 AM."},
      // A reading that clocks at home skip on this day.
      {Asked("time", {{"zone", "Asia/Tokyo"}, {"place", "Tokio"}, {"now", "2026-03-28T17:30:00Z"}}),
       "In Tokio ist es 2:30 Uhr.", "In Tokio it's 2:30 AM."},
  });
}

TEST(TellTime, DaysUntil) {
  // The day is given in lower case on purpose: a sentence that begins with it has to capitalize
  // it, and others leave it as it is.
  const auto until = [](int days) { return Asked("days_until", {{"until", "ostern"}, {"days", days}}); };
  // Covers each wording on both sides of today. "zu meinem" must come back as "zu deinem", and a
  // date that is one day off must get the sentence for tomorrow, without the weekday. "zum 12.
  // März" is replaced by "Das" in German only.
  ExpectSaid({
      {until(25), "Noch 25 Tage bis ostern.", "There are 25 days until ostern."},
      {until(1), "Morgen ist ostern.", "Ostern is tomorrow."},
      {until(0), "Ostern ist heute!", "Ostern is today!"},
      {until(-1), "Ostern war gestern.", "Ostern was yesterday."},
      {until(-3), "Ostern war vor 3 Tagen.", "Ostern was 3 days ago."},
      {Asked("days_until", {{"until", "zu meinem Geburtstag"}, {"days", 9}}), "Noch 9 Tage bis zu deinem Geburtstag.",
       "There are 9 days until zu deinem Geburtstag."},
      {Asked("date_of", {{"until", "ostern"}, {"days", 25}, {"date", "2026-04-05"}}),
       "Ostern ist am Sonntag, 5. April, in 25 Tagen.", "Ostern is on Sunday, April 5, in 25 days."},
      {Asked("date_of", {{"until", "ostern"}, {"days", 1}, {"date", "2026-03-12"}}), "Morgen ist ostern.",
       "Ostern is tomorrow."},
      {Asked("days_until", {{"until", "zum 12. März"}, {"days", 1}}), "Das ist morgen.", "Zum 12. März is tomorrow."},
  });
}

TEST(TellTime, Holidays) {
  // Sets the current day along with the periods, since the distance to a holiday is counted from
  // it and not from "now".
  const auto next = [](std::string_view what, const json::Array& periods) {
    return Asked(what, {{"today", "2026-03-11"}, {"periods", periods}});
  };
  // Builds a period with the same field names that Holiday is read from.
  const auto period = [](std::string_view name, std::string_view start, std::string_view end) {
    return json::Value(json::Object{{"name", name}, {"start", start}, {"end", end}});
  };
  // Earlier than the Monday, and listed before it, as the answers follow the order of the list.
  const json::Value friday = period("Karfreitag", "2026-04-03", "2026-04-03");
  const json::Value monday = period("Ostermontag", "2026-04-06", "2026-04-06");
  // The distances are counted from March 11: 20 days to the end of the month and 3 more make 23
  // for April 3. Winterferien begin on the current day and so are already running. Brückentag
  // starts and ends on one day and gets the wording for a single day. The holiday_on cases go
  // without "today", as no distance is told. The last case has no periods either, yet must ask for
  // the region.
  ExpectSaid({
      {next("holiday_next", {friday}), "Nächster Feiertag: Karfreitag am Freitag, 3. April, in 23 Tagen.",
       "The next public holiday is Karfreitag on Friday, April 3, in 23 days."},
      {next("holiday_next", {period("Frauentag", "2026-03-12", "2026-03-12")}),
       "Nächster Feiertag: Frauentag am Donnerstag, 12. März, morgen.",
       "The next public holiday is Frauentag on Thursday, March 12, tomorrow."},
      {next("holidays_next", {friday, monday}),
       "Die nächsten Feiertage: Karfreitag am Freitag, 3. April, Ostermontag am Montag, 6. April.",
       "The next public holidays: Karfreitag on Friday, April 3, Ostermontag on Monday, April 6."},
      {next("school_next", {period("Osterferien", "2026-03-30", "2026-04-10")}),
       "Osterferien sind vom 30. März bis 10. April, in 19 Tagen.",
       "The next school holidays are Osterferien, March 30 to April 10, in 19 days."},
      {next("school_next", {period("Winterferien", "2026-03-11", "2026-03-14")}),
       "Gerade sind Winterferien, noch bis 14. März.", "It's Winterferien right now, until March 14."},
      {next("school_next", {period("Brückentag", "2026-05-15", "2026-05-15")}),
       "Nächster Ferientag: Brückentag am Freitag, 15. Mai, in 65 Tagen.",
       "The next school holiday is Brückentag on Friday, May 15, in 65 days."},
      {Asked("holiday_on", {{"until", "Karfreitag"}, {"periods", json::Array{friday}}}),
       "Ja, am 3. April ist Karfreitag.", "Yes, Karfreitag is on April 3."},
      {Asked("holiday_on", {{"until", "1. November"}}), "Nein, der 1. November ist kein Feiertag.",
       "No, 1. November isn't a public holiday."},
      {Asked("holiday_on", {{"until", "Halloween"}}), "Nein, Halloween ist kein Feiertag.",
       "No, Halloween isn't a public holiday."},
      {next("school_next", {}), "Ich finde keine passenden Schulferien im nächsten Jahr.",
       "I can't find matching school holidays in the next year."},
      {Asked("school_next", {{"missing", "region"}}),
       "Dafür muss ich wissen, wo du wohnst. Trag dein Bundesland als Region ein, zum Beispiel DE-HE.",
       "I need to know your region for that. Set it, for example US-CA or DE-HE."},
  });
}

}  // namespace
}  // namespace kesp::lang::speech

#include "pipeline/facts/facts.h"

#include <gtest/gtest.h>

#include "pipeline/road/house_for_tests.h"

namespace kesp::pipeline {
namespace {

TEST(Facts, AreTold) {
  House house;
  house.road().Add(std::make_unique<Facts>());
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
      {"query.time | what days_until | until Blau", "", "Hab ich in den Eingangskorb gelegt.",
       "I put that in your inbox."},
      {"calc | expression 17 * 23", "", "17 * 23 sind 391.", "That's 391."},
      {"calc | expression das", "Was ist 3,5 plus 4?", "3,5 plus 4 sind 7,5.", ""},
      {"calc | expression das", "Was ist das?", "Hab ich in den Eingangskorb gelegt.", "I put that in your inbox."},
  };
  for (const auto& [question, utterance, german, english] : cases) {
    for (const auto& [language, told] : {std::pair("de", german), std::pair("en-US", english)}) {
      if (told.empty()) continue;
      core::Request request = house.Request(utterance);
      request.language = language;
      const Context ctx = Context().With(request).With(core::Session());
      const Command command = house.road().Begin(ctx, Read(question));
      const core::Card card{.recorded_at = house.now, .actions = {house.road().Handle(command).action}};
      EXPECT_EQ(command.language.speech->Spoken(card), told) << question;
    }
  }
}

}  // namespace
}  // namespace kesp::pipeline

#include <gtest/gtest.h>

#include "core/corpus_for_tests.h"
#include "lang/en/speech.h"

namespace kesp::lang::en {
namespace {

// "that I'm late"
std::string SaidTo(std::string_view recipient, std::string_view clause) {
  const size_t blank = clause.find(' ');
  return Direct(clause.substr(0, blank), clause.substr(blank + 1), recipient, true).value_or("-");
}

std::string Said(std::string_view clause) { return SaidTo("", clause); }

TEST(EnglishDirectSpeech, StatementsStayAsTheyAre) {
  core::Expect(Said, {
                         {"I'm running late", {"that I'm running late.", "That i'm  running late ! ."}},
                         {"I'll be there at 7:30", {"that I'll be there at 7:30"}},
                         {"The plumber came and fixed the sink", {"that the plumber came and fixed the sink"}},
                         {"Dinner is ready", {"that dinner is ready"}},
                         {"Dr. Smith called", {"that Dr. Smith called"}},
                         {"That's fine", {"that that's fine"}},
                         {"-",
                          {"that she is late", "that he’s late", "that your keys are here",
                           "that I forgot her birthday", "that they should come home", "that that I'm late",
                           "that I'm sick, so I stay home", "that I'm late. Start without me",
                           // no reported speech at all
                           "that address", "that photo of the kids", "because I'm late"}},
                     });
}

TEST(EnglishDirectSpeech, AffectionIsForTheReader) {
  core::Expect([](std::string_view clause) { return SaidTo("my wife", clause); },
               {
                   {"I miss you", {"that I miss her"}},
                   {"I love you so much", {"that I love her so much"}},
                   {"I'm proud of you", {"that I'm proud of her"}},
                   {"I miss him", {"that I miss him"}},
                   {"-", {"that I miss her mother", "that I called her", "that she loves her"}},
               });
}

TEST(EnglishDirectSpeech, QuestionsBeginWithTheirVerb) {
  core::Expect(Said, {
                         {"Can you come tomorrow?", {"if he can come tomorrow", "whether she can come tomorrow?"}},
                         {"Are you home?", {"if she is home", "if she's home", "if she’s home"}},
                         {"Have you time?", {"whether he has time"}},
                         {"Do you need the car?", {"whether she needs the car"}},
                         {"Did you not go?", {"whether he did not go"}},
                         {"Am I late?", {"if I am late", "if i am late", "if I'm late"}},
                         {"Is it okay if I come late?", {"if it is okay if I come late"}},
                         {"Is there any milk left?", {"if there is any milk left"}},
                         {"Is the meeting at noon?", {"whether the meeting is at noon"}},
                         {"Is the plumber I called coming?", {"if the plumber I called is coming"}},
                         {"Are Anna and Bob coming?", {"if Anna and Bob are coming"}},
                         {"Has Anna's flight landed?", {"if Anna's flight has landed"}},
                         {"Will Will be there?", {"if Will will be there"}},
                     });
}

TEST(EnglishDirectSpeech, NoQuestionInDoubt) {
  core::Expect(Said, {{"-",
                       {"if he can", "if I is late", "if anna can join us", "if he can, maybe", "if they are hungry",
                        "if he can bring his drill", "if I should pick her up", "if you are home",
                        // other verbs than they seem
                        "whether he did the laundry", "if she does yoga", "if he has to work", "if he had lunch",
                        "if she needs her car", "if he wants to come and brings salad", "if the trash can is full",
                        "if the trash can needs to go out",
                        // a second verb
                        "if Anna thinks it is late", "if I know who is coming", "if the plumber said heating is broken",
                        "if Anna's sure Bob is coming", "if my mom called and is ok",
                        "if he is coming and wants dinner", "if she is home or has to work",
                        // another clause, said without a pause
                        "if the oven is on turn it off", "if he can come I will cook", "if he can come it's fine",
                        "if he can come that would be great",
                        // "has", not "is"
                        "if he's called", "if Anna's back hurts"}}});
}

// "Ask Mom if he is home" does not ask her whether she is home.
TEST(EnglishDirectSpeech, WhoReadsItDecidesWhoIsMeant) {
  const struct {
    std::string_view clause;
    std::string_view to_mom;
    std::string_view to_dad;
  } cases[] = {
      {"if he's home", "Is he home?", "Are you home?"},
      {"if she is home", "Are you home?", "Is she home?"},
      {"if I should pick her up", "-", "Should I pick her up?"},
      {"that he is asleep", "He is asleep", "-"},
  };
  for (const auto& [clause, to_mom, to_dad] : cases) {
    EXPECT_EQ(SaidTo("Mom", clause), to_mom);
    EXPECT_EQ(SaidTo("my dad", clause), to_dad);
  }
}

TEST(EnglishDirectSpeech, NothingForWhatIsNoClause) {
  for (const std::string_view opener : {"that", "if"}) {
    for (const std::string_view text : {"", " ", "...", "he", "'", "the is a \xC3", "I am \x01 late"}) {
      EXPECT_FALSE(Direct(opener, text, "", true)) << opener << " " << text;
    }
    EXPECT_FALSE(Direct(opener, "I am " + std::string(100'000, 'a'), "", true));
  }
}

}  // namespace
}  // namespace kesp::lang::en

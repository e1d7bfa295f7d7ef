/*
 * Checks the parsing of names, labels and numbers with tables of input and expected output. Each
 * failure prints the input, so a new case needs only a new row.
 */
#include "calls/callee.h"

#include <gtest/gtest.h>

namespace kesp::calls {
namespace {

TEST(Callee, Names) {
  const struct {
    std::string_view said, name;
    // False unless a row says otherwise, so a company seen by mistake fails as well.
    bool company = false;
  } cases[] = {
      {"Herrn Winter", "Winter"},
      {"die Frau", "Frau"},  // the speaker's
      {"bei der Firma Nordlicht", "Nordlicht", true},
      {"the company", "", true},
      {"Anna's", "Anna"},
      {"  Anna   Berg’s, ", "Anna Berg"},
      {"Klaus", "Klaus"},
      {"Mr. Jones.", "Jones"},
      {"", ""},
  };
  for (const auto& [said, name, company] : cases) {
    const Query query = ParseName(said);
    EXPECT_EQ(query.name, name) << said;
    EXPECT_EQ(query.company, company) << said;
  }
}

TEST(Callee, Labels) {
  // Whole words count: "zu Hause" is found by its second word, but "Ferienhaus" is not a home.
  const std::pair<std::string_view, std::vector<std::string_view>> cases[] = {
      {"mobile", {"mobile", "Handy", "auf dem Handy", "auf seiner Mobilnummer.", "cell phone"}},
      {"work", {"work", "office", "Büro", "im Büro", "his office line", "Geschäftlich"}},
      {"home", {"home", "zu Hause", "Privat", "auf dem Festnetz"}},
      {"other", {"other"}},
      {"", {"", " . ", "Ferienhaus", "on the phone"}},
  };
  for (const auto& [label, phrases] : cases) {
    for (const std::string_view said : phrases) EXPECT_EQ(ParseLabel(said), label) << said;
  }
}

TEST(Callee, Numbers) {
  // Letters are not dropped, or "030 123 ext. 4" would be dialled as 0301234. The lengths just
  // outside the range, 2 and 21 digits, give nothing, and a plus counts only in front.
  const std::pair<std::string_view, std::string_view> cases[] = {
      {"+49 (0)30 23125-114", "+493023125114"},
      {"0049 (0) 30/23125.114", "00493023125114"},
      {"(030) 23125 114", "03023125114"},
      {"030 – 23125\u00A0114", "03023125114"},
      {"\u202A+49\u2011171\u200B3920001\u202C", "+491713920001"},  // as copied from a web page
      {"110", "110"},
      {"12", ""},
      {"123456789012345678901", ""},
      {"030 123 ext. 4", ""},
      {"030+123", ""},
      {"030123\nVariable: X=1", ""},
      {"", ""},
  };
  for (const auto& [number, digits] : cases) EXPECT_EQ(CleanNumber(number), digits) << number;
}

}  // namespace
}  // namespace kesp::calls

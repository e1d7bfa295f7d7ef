/*
 * Checks the city table and the patterns that find a place in a question. Lookup is tested with
 * names as people say and write them, and the zones it yields are loaded to see that they exist.
 * PlaceIn and FollowUp share the helper Expect, which compares the bare text they cut out, with an
 * empty string for no place. No case there asks whether the city is known.
 */
#include "facts/cities.h"

#include <gtest/gtest.h>

#include <utility>
#include <vector>

#include "base/zone.h"

namespace kesp::facts {
namespace {

using Places = std::vector<std::pair<std::string_view, std::string_view>>;  // of questions

// Takes the function to test as a pointer, as both have the same signature.
void Expect(std::string_view (*find)(std::string_view), const Places& cases) {
  for (const auto& [question, place] : cases) EXPECT_EQ(find(question), place) << question;
}

TEST(Cities, AreFoundAsTheyAreSpoken) {
  // Here the pairs are a spoken name and the English name of the city, empty for none. "der" stays
  // whole, since an article is removed only with a blank behind it, and then matches no row.
  const Places names = {
      {"Tokio", "Tokyo"},
      {"TOKYO", "Tokyo"},
      {" The London. ", "London"},
      {"in New  York City", "New York"},
      {"L.A.", "Los Angeles"},
      {"sao paulo", "São Paulo"},
      {"São Paulo", "São Paulo"},
      {"Hong-Kong", "Hong Kong"},

      {"München", "Munich"},
      {"Washington, D.C.", "Washington"},
      {"Mexiko-Stadt", "Mexico City"},

      {"Bielefeld", ""},
      {"der", ""},
      {"", ""},
  };
  for (const auto& [place, name] : names) {
    const City* city = Lookup(place);
    // Lookup returns null for an unknown place, which has to be caught before Name is called.
    EXPECT_EQ(city != nullptr ? city->Name("en-US") : "", name) << place;
  }
  EXPECT_EQ(Lookup("Beijing")->Name("de"), "Peking");
  EXPECT_EQ(Lookup("Beijing")->Name("EN"), "Beijing");
  // "e" is not enough to count as English, so the German name is given.
  EXPECT_EQ(Lookup("Beijing")->Name("e"), "Peking");
}

TEST(Cities, HaveZonesThatExist) {
  // Together these reach each zone in the table, some more than once. A row with a new zone needs
  // a name here as well, since a misspelt zone would compile.
  for (const std::string_view place :
       {"tokio",    "new york",   "london", "sydney",    "la",        "san francisco", "chicago",     "paris",
        "moskau",   "peking",     "dubai",  "singapur",  "mumbai",    "são paulo",     "rom",         "madrid",
        "istanbul", "hongkong",   "berlin", "wien",      "zürich",    "amsterdam",     "brüssel",     "dublin",
        "lissabon", "kopenhagen", "oslo",   "stockholm", "helsinki",  "warschau",      "prag",        "budapest",
        "athen",    "kiew",       "kairo",  "kapstadt",  "tel aviv",  "bangkok",       "seoul",       "melbourne",
        "auckland", "honolulu",   "denver", "toronto",   "vancouver", "mexiko stadt",  "buenos aires"}) {
    const City* city = Lookup(place);
    // Ends the test at once, because the next line dereferences the pointer.
    ASSERT_NE(city, nullptr) << place;
    EXPECT_TRUE(Zone::Load(city->zone)) << city->zone;
  }
}

TEST(Cities, StandAtTheEndOfAQuestion) {
  // Time words are removed before or behind the place, in any number: "im Augenblick gerade" goes
  // completely and leaves no place. The last cases keep odd text such as "10 Minuten", so that the
  // caller can tell a place it does not know from a question without one.
  Expect(PlaceIn, {
                      {"Wie spät ist es in Tokio?", "Tokio"},
                      {"Wie spät ist es gerade in New York?", "New York"},
                      {"Wie viel Uhr ist es jetzt in Rom, bitte?", "Rom"},
                      {"Sag mir, wie spät es in Dubai ist.", "Dubai"},
                      {"What time is it in New York right now?", "New York"},
                      {"What's the date in L.A. today?", "L.A."},

                      {"Wie spät ist es?", ""},
                      {"Wie spät ist es im Moment?", ""},
                      {"Wie spät ist es im Augenblick gerade?", ""},
                      {"Wie spät ist es im Moment in Tokio?", "Tokio"},
                      {"Wie spät ist es in Tokio im Moment?", "Tokio"},
                      {"What time is it in Tokyo at the moment?", "Tokyo"},

                      // Not the time at home, which is none of theirs.
                      {"What time is it in Sydney, Montana?", "Sydney, Montana"},
                      {"In Tokio, wie spät ist es da?", "Tokio, wie spät ist es da"},
                      {"Wie spät ist es in 10 Minuten?", "10 Minuten"},
                  });
}

TEST(Cities, FollowATimeQuestion) {
  // "Wie spät ist es in Tokio?" is a full question and yields nothing here, while the same words
  // after "Und" do. "Und?" has no place to give.
  Expect(FollowUp, {
                       {"Und in Tokio?", "Tokio"},
                       {"und in New York gerade", "New York"},
                       {"Und was ist mit Paris?", "Paris"},
                       {"Und wie spät ist es in Moskau?", "Moskau"},
                       {"Wie ist es in Rom?", "Rom"},
                       {"And in London?", "London"},
                       {"what about Paris", "Paris"},
                       {"And how about Hong Kong right now?", "Hong Kong"},
                       {"Wie spät ist es?", ""},
                       {"Wie spät ist es in Tokio?", ""},
                       {"Und?", ""},
                       {"Und schreib Anna, ich komme später", ""},
                   });
}

}  // namespace
}  // namespace kesp::facts

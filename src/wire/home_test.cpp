/*
 * Checks that rooms and floors are found by the words people use for them, in German and English,
 * with misspellings, owners and floor names. Meant imitates a listener: it tries the whole phrase
 * first, then takes the floor out of it and searches again, and keeps the rooms that score nearly
 * alike. Check runs a table of phrases through it, where an empty string means that no room may be
 * found.
 */
#include "wire/home.h"

#include <gmock/gmock.h>

#include "base/text.h"
#include "home/fixture.h"
#include "home/index.h"

namespace kesp::wire {
namespace {

std::unique_ptr<home::Index> HomeFrom(const std::string& path) {
  home::Fixture fixture = home::LoadFixture(path).value();
  return std::make_unique<home::Index>(fixture.settings, HomeWords(), std::move(fixture.home));
}

// The rooms between which a listener would waver, best first.
std::string Meant(const home::Index& home, std::string phrase, const std::vector<std::string>& owner) {
  // The whole phrase goes first, as a floor can be part of a room's own name, as in "upstairs
  // bathroom".
  std::vector<home::RoomMatch> matches = home.Match(phrase, {}, owner);
  if (matches.empty() || matches.front().score < home::kFullName) {
    // TakeFloors removes the floor words from the phrase, which is why Meant has its own copy. The
    // second search is for what is left, on those floors alone, so "Bad im Keller" finds nothing
    // although there is a Bad on another floor.
    const std::vector<std::string> floors = home.TakeFloors(phrase);
    if (!floors.empty()) matches = home.Match(phrase, floors, owner);
  }
  std::vector<std::string> ids;
  for (const auto& [room, score] : matches) {
    // A room needs at least 0.75 and has to be within 0.1 of the best. Next to a best score of
    // 1.0, a room with 0.95 stays and one with 0.85 goes. Without matches the loop does not run,
    // so front() is not reached.
    if (score >= 0.75 && score > matches.front().score - 0.1) ids.push_back(room->id);
  }
  return text::Join(ids, " ");
}

struct Case {
  std::string_view rooms;
  std::vector<std::string_view> phrases;
};

void Check(const home::Index& home, const std::vector<Case>& cases, const std::vector<std::string>& owner = {}) {
  for (const auto& [rooms, phrases] : cases) {
    for (const std::string_view phrase : phrases) EXPECT_EQ(Meant(home, std::string(phrase), owner), rooms) << phrase;
  }
}

TEST(Home, RoomsAreFoundAsPeopleCallThem) {
  const auto home = HomeFrom("testdata/home.json");
  Check(*home,
        {
            {"kueche", {"Küche", "in meiner Küche", "in unserer Kuche", "kitchen"}},
            {"wohnzimmer", {"Wohnzimer", "Stube", "in the living room", "lounge"}},
            {"bad", {"in unserem Bad", "Badezimmer", "bathroom", "Bad oben", "Bad im 1. OG", "bathroom upstairs"}},
            {"schlafzimmer", {"Schlafzimmer", "in the bedroom"}},
            {"flur flur_oben", {"im Flur", "hallway"}},
            {"flur_oben", {"im Flur oben", "im oberen Flur", "im Flur im Obergeschoss", "upstairs hallway"}},
            {"flur", {"Flur unten", "Flur im Erdgeschoss", "hallway on the ground floor"}},
            {"miras_zimmer", {"Miras Zimmer", "Mira's room"}},
            {"", {"Sauna", "Gästebad", "Bad im Keller", "", "Kinderzimmer"}},
        });
  // The owner is given as the words of a name in small letters. They turn "mein Zimmer" into Miras
  // Zimmer, while a room that belongs to nobody, like the Heizraum, is found with "mein" too.
  Check(*home, {{"miras_zimmer", {"in meinem Zimmer", "my room"}}, {"heizraum", {"in meinem Heizraum"}}},
        {"mira", "sommer"});
  // The shared surname is not enough to be given Mira's room.
  Check(*home, {{"", {"in meinem Zimmer"}}}, {"alex", "sommer"});
}

TEST(Home, FloorsAreKnownByAllTheirNames) {
  const auto home = HomeFrom("testdata/home-rooms.json");
  Check(*home, {
                   {"upstairs_bathroom",
                    {"upstairs bathroom", "the bathroom upstairs", "Bad oben", "bathroom on the first floor"}},
                   {"downstairs_bathroom", {"downstairs bathroom", "Badezimmer im Erdgeschoss"}},
                   {"kids_room", {"the kid's room", "Kinderzimmer"}},
                   {"cellar", {"the cellar", "Keller", "wine cellar"}},
               });
  // Each round has its own copy of the phrase, as TakeFloors changes it. A failure therefore
  // prints what was left of it.
  for (std::string phrase : {"oben", "upstairs", "im Obergeschoss", "on the upper floor"}) {
    std::vector<std::string> rooms;
    for (const home::Room* const room : home->OnFloor(home->TakeFloors(phrase))) rooms.push_back(room->id);
    EXPECT_THAT(rooms, testing::ElementsAre("upstairs_bathroom", "bedroom", "office")) << phrase;
  }
  // The 2 belongs to the room and must not be taken for a floor. The remaining phrase comes back
  // in small letters and without a blank at its end.
  std::string phrase = "Kinderzimmer 2 oben";
  EXPECT_THAT(home->TakeFloors(phrase), testing::ElementsAre("oben"));
  EXPECT_EQ(phrase, "kinderzimmer 2");
  EXPECT_TRUE(home->words().IsEverywhere("im ganzen haus"));
  EXPECT_FALSE(home->words().IsEverywhere("im ganzen keller"));
}

}  // namespace
}  // namespace kesp::wire

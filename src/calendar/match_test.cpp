/*
 * Checks how Query scores spoken phrases against one event, and in which order Find gives its
 * candidates.
 */
#include "calendar/match.h"

#include <gtest/gtest.h>

namespace kesp::calendar {
namespace {

const std::string kGeneric[] = {"der", "termin", "meeting", "mit", "für"};

TEST(Match, TellsHowWellAnEventFits) {
  const core::Event event = {
      .title = "Zahnarzt Dr. Obermeier, Flug LH4711", .location = "München", .attendees = {"anna.berg7@example.org"}};
  // The spoken word that fits least decides: "Anna und Ben" gets 0 because "und" is not in
  // kGeneric and fits nothing. "Meier" is found inside "Obermeier", but "Arzt" is a byte too short
  // for that. The scores are constants that pass through min and max alone, so they can be
  // compared exactly.
  const struct {
    std::string_view spoken;
    double score;
  } cases[] = {
      {"der Termin für", 1},
      {"Zahnarzt mit Anna Berg", 1},
      {"Muenchen", 1},
      {"LH 4711", 1},
      {"Zahnarzttermin", 0.92},
      {"Zahn", 0.92},
      {"Meier", 0.9},
      {"Zahnarztpraxis", 0.85},  // may be another one
      {"Minchen", 0.85},
      {"Zahnartz", 0.82},
      {"Arzt", 0},
      {"Flug LH4712", 0},
      {"Anna und Ben", 0},
  };
  for (const auto& [spoken, score] : cases) EXPECT_EQ(Query(spoken, kGeneric).Score(event), score) << spoken;
}

TEST(Match, PutsTheBestFirst) {
  // Both "Auto" score 1 and keep their order, "Autowerkstatt" follows with 0.92 for its beginning,
  // and "Chor" is below the limit.
  const core::Event events[] = {{.title = "Autowerkstatt"}, {.title = "Chor"}, {.title = "Auto"}, {.title = "Auto"}};
  const Query query("das Auto", std::vector<std::string>{"das"});
  EXPECT_EQ(query.text(), "Auto");
  std::vector<size_t> found;
  for (const Candidate& candidate : Find(query, events)) found.push_back(candidate.index);
  EXPECT_EQ(found, (std::vector<size_t>{2, 3, 0}));
}

}  // namespace
}  // namespace kesp::calendar

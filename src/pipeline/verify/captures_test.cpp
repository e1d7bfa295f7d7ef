#include "pipeline/verify/captures.h"

#include "pipeline/verify/household_for_tests.h"

namespace kesp::pipeline::verify {
namespace {

TEST(Captures, AreCheckedAsAWhole) {
  ExpectVerified(true,
                 {{"Und Milch", {"todo.create | title Milch"}, {"inbox inbox: V60: continues something not heard"}},
                  {"Milch kaufen",
                   {"note.create | content Milch kaufen", "todo.create | title milch  kaufen"},
                   {"todo.create | title milch  kaufen"}},
                  {"Setz Milch auf die Einkaufsliste",
                   {"todo.create | title Milch", "list.add | list Einkaufsliste | title Milch"},
                   {"list.add | list Einkaufsliste | title Milch"}},
                  {"Ich muss noch Milch kaufen",
                   {"todo.create | title Ich muss noch Milch kaufen"},
                   {"todo.create | title Milch kaufen"}},
                  {"Ich muss Milch", {"todo.create | title Ich muss Milch"}, {"todo.create | title Ich muss Milch"}}});
}

TEST(Captures, HalfARecordingIsFiled) {
  const Household household(true);
  const core::Understanding understanding = {.intents = {core::Read("todo.create | title Brot kaufen")}};
  // A leading ellipsis files the text in one-way mode alone, and not when a keyword such as
  // "Aufgabe:" follows it.
  const struct {
    std::string_view text;
    core::Mode mode;
    bool filed;
  } cases[] = {{"…dann um 8:30 Brot kaufen", core::mode::kOneWay, true},
               {"…dann um 8:30 Brot kaufen", core::mode::kInteractive, false},
               {"...Aufgabe: Brot kaufen", core::mode::kOneWay, false}};
  for (const auto& [text, mode, filed] : cases) {
    core::Request request = household.Request(text);
    request.mode = mode;
    core::Trace trace;
    const Verified verified = CaptureChecks(understanding, household.BackgroundOf(request), trace);
    EXPECT_EQ(verified.understanding.intents.empty(), filed) << text;
    // Asserted, as actions[0] is read below.
    ASSERT_EQ(verified.actions.size(), filed) << text;
    if (!filed) continue;
    EXPECT_EQ(verified.actions[0].capability, "todo.create");
    EXPECT_EQ(verified.actions[0].params, (core::Params{{"text", text}, {"title", "Brot kaufen"}}));
  }
}

}  // namespace
}  // namespace kesp::pipeline::verify

/*
 * Checks which acts `OutwardAct` takes out of work for an agent, and that work is delegated only
 * when the utterance names one. A table plays the model; for a text that it lacks it gives an
 * error, and the rules have to do.
 */
#include "pipeline/road/outward.h"

#include <gtest/gtest.h>

#include <map>

#include "pipeline/road/house_for_tests.h"

namespace kesp::pipeline {
namespace {

const std::map<std::string_view, std::string_view> kTranslations = {
    {"er soll Ben sagen, dass ich komme", "message.send | person Ben | text ich komme"},
    {"lies die Post von Ben vor", "message.send | person Ben"},
    {"sag den Friseur ab", "event.cancel | event Friseur"},
    {"schau, ob Ben da ist", "query.calendar"},
    {"Kümmer dich um ein Hotel", "agent.delegate | text Kümmer dich um ein Hotel"},
    {"Claude soll sich um ein Hotel kümmern", "agent.delegate | text um ein Hotel kümmern"},
};

Result<core::Understanding> Translate(const Context&, const core::Inquiry& inquiry) {
  const auto known = kTranslations.find(inquiry.request.text);
  if (known == kTranslations.end()) return Error("who knows");
  return core::Understanding{.intents = {Read(known->second)}};
}

TEST(Outward, IsFoundInWorkForAgents) {
  House house([](Parts& parts) { parts.services.translate = Translate; });
  const Context ctx = Context().With(house.Request("Sag Zededa …"));
  const auto act = [&](std::string_view work) {
    return core::Told(OutwardAct(house.road(), ctx, {.spans = {{"text", std::string(work)}, {"agent", "Claude"}}}));
  };
  // "Schreib Ben: bin da" is not in the table, so the rules read it, which shows in `verbatim`.
  // "lies die Post von Ben vor" is a `message.send` by the table, but holds no verb of sending and
  // gives nothing. The calendar query is no outward act, and an empty text is not read at all.
  core::Expect(act, {{"message.send | person Ben | text bin da | via_agent claude | +delegated | verbatim",
                      {"Schreib Ben: bin da"}},
                     {"message.send | person Ben | text ich komme | via_agent claude | +delegated",
                      {"er soll Ben sagen, dass ich komme"}},
                     {"event.cancel | event Friseur | via_agent claude | +delegated", {"sag den Friseur ab"}},
                     {"-", {"lies die Post von Ben vor", "schau, ob Ben da ist", "such ein Hotel", "Licht an", ""}}});
}

TEST(Outward, NothingGoesToAnAgentThatNobodyNamed) {
  House house([](Parts& parts) { parts.services.translate = Translate; });
  // The table gives `agent.delegate` without an `agent` for both sentences, so the words of the
  // utterance make the difference.
  const core::Card kept = house.Handle(house.Request("Kümmer dich um ein Hotel"));
  ASSERT_EQ(kept.actions.size(), 1);
  EXPECT_EQ(kept.actions.front().reason, "agent not named: not delegated");
  const core::Card work = house.Handle(house.Request("Claude soll sich um ein Hotel kümmern"));
  EXPECT_EQ(work.actions.front().capability, "agent.delegate");
}

}  // namespace
}  // namespace kesp::pipeline

/*
 * Checks the guards with the German and English word lists, and then when a conversation may go
 * on. Guarded runs the guards one after another and names the first that applies, so the tables
 * also fix their order. The last test moves times around a fixed moment to pin both ends of the
 * window.
 */
#include "pipeline/words/guards.h"

#include "core/corpus_for_tests.h"
#include "pipeline/words/lexicon_for_tests.h"

namespace kesp::pipeline::words {
namespace {

std::string Guarded(std::string_view text, const Lexicon& lexicon) {
  if (IsCourtesy(text, lexicon)) return "courtesy";
  const Noise noise = NoiseIn(text, lexicon);
  // These two are told apart before ToText, which would call both "filler".
  if (noise == Noise::kYesOrNo) return "yes or no";
  if (noise == Noise::kHum) return "hum";
  if (noise != Noise::kNone) return std::string(ToText(noise));
  return IsFragment(text, lexicon) ? "fragment" : "-";
}

TEST(Guards, WhatIsNoCommand) {
  // The last group holds near misses: nine times "danke" is over the eight words of a courtesy,
  // "[Musik" is not closed, "[Tür]" is no listed sound, and "Hallo" stands outside its brackets.
  core::Expect([](std::string_view text) { return Guarded(text, German()); },
               {{"courtesy",
                 {"Danke", "Ok, danke!", "Super, vielen Dank.", "Danke, alles gut", "Vielen Dank, kesp!",
                  "Vielen lieben Dank", "Danke, das war's.", "Okay, das war's erst mal"}},
                {"hum", {"Hmm.", "Ähm", "hmmmm", "Mhm, hm", "Mmh", "Mm-hmm."}},
                {"filler", {"", "...", "Ach so", "Also gut."}},
                {"yes or no", {"Ja.", "Äh, nein", "Okay okay"}},
                {"sound", {"[Musik]", "(lacht) *hust*", "[Applaus, Musik]..."}},
                {"stt_hallucination",
                 {"Vielen Dank für’s Zuschauen!", "Bis zum nächsten Mal, Schatz", "Untertitel von irgendwem", "SWR",
                  "Untertitel der Amara.org-Community"}},
                {"fragment", {"Und morgen?", "Aber"}},
                {"-",
                 {"Danke für die Info", "Danke danke danke danke danke danke danke danke danke", "Hm hm hm hm",
                  "[Musik] Hallo", "[Musik", "[Tür]", "Untertitel", "Und dann noch die Milch kaufen", "Licht an"}}});
  // "Thanks for watching!" begins like a courtesy, but the words after the thanks match no
  // courtesy phrase, so it gets through to the invented ones.
  core::Expect([](std::string_view text) { return Guarded(text, English()); },
               {{"courtesy", {"Thanks a lot!", "Okay, thank you", "Thank you very much, that's all for now."}},
                {"sound", {"[BLANK_AUDIO]"}},
                {"stt_hallucination", {"Thanks for watching!", "Subtitles by somebody"}},
                {"fragment", {"But why"}},
                {"-", {"Thanks for the milk", "Subtitles by"}}});
}

TEST(Guards, TheAnswerToThanks) {
  // The reply comes from the word lists, so it follows their language.
  EXPECT_EQ(CourtesyAction(InGerman()).params.Text("text"), "Gern geschehen.");
  EXPECT_EQ(CourtesyAction(InEnglish()).params.Text("text"), "You're welcome.");
}

TEST(Guards, WhatMayGoOn) {
  using namespace std::chrono_literals;
  // A fixed time keeps the test independent of the clock.
  const Time now = ParseRfc3339("2026-03-11T10:00:00+01:00").value();
  const core::Request request{.mode = core::mode::kInteractive, .recorded_at = now};
  const auto may_continue = [&](const core::Session& session, const core::Card* last = nullptr) {
    return MayContinue(request, session, last, 2min);
  };
  const auto device = [](const Time& at) {
    return core::Session{.last_device = std::make_shared<core::DeviceRef>(core::DeviceRef{.at = at})};
  };
  EXPECT_FALSE(may_continue({}));
  // The window includes its end: 120 seconds still count, 121 do not.
  EXPECT_TRUE(may_continue(device(now - 2min)));
  EXPECT_FALSE(may_continue(device(now - 121s)));
  EXPECT_TRUE(may_continue(device(now + 60s))) << "clocks differ";
  // One second more than the minute allowed for clocks that differ.
  EXPECT_FALSE(may_continue(device(now + 61s)));
  // The history entry has no time, and counts all the same.
  EXPECT_TRUE(may_continue({.history = {{.question = "Wie spät ist es?"}}}));
  const core::Session asked{.question = std::make_shared<core::Question>()};
  EXPECT_TRUE(may_continue(asked));
  // The open question that was enough above does not help a request that is not interactive.
  EXPECT_FALSE(MayContinue({.mode = core::mode::kOneWay, .recorded_at = now}, asked, nullptr, 2min));

  core::Card last{.recorded_at = now - 90s, .actions = {{.capability = "query.time", .status = core::status::kDone}}};
  EXPECT_TRUE(may_continue({}, &last));
  // The card is as recent as before, so only the kind of action makes the difference.
  last.actions[0].capability = "todo.create";
  EXPECT_FALSE(may_continue({}, &last));
  // Now the kind fits again, but three minutes are more than the window.
  last = {.recorded_at = now - 3min, .actions = {{.capability = "query.time", .status = core::status::kDone}}};
  EXPECT_FALSE(may_continue({}, &last));
}

}  // namespace
}  // namespace kesp::pipeline::words

/*
 * Checks that compiled languages can be shared without mixing up the applications that use them,
 * and that a household's own words take effect. Languages are built directly from compiled
 * sources, without a pipeline. Sentences are then matched against their rules, or actions spoken
 * by their speech, and the outcome is compared as text.
 */
#include "wire/languages.h"

#include <gmock/gmock.h>

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/context.h"
#include "base/tasks.h"
#include "core/corpus_for_tests.h"
#include "wire/shared_languages.h"

namespace kesp::wire {
namespace {

// Relies on the order of Sources(): German first, English second.
const Source& kGerman = Sources()[0];
const Source& kEnglish = Sources()[1];
// Half an hour before midnight in Berlin is 7:30 on 12 March in Tokyo. That is why "morgen" is the
// 12th for one and the 13th for the other.
const Time kNow = *ParseRfc3339("2026-03-11T23:30:00+01:00");

// Tells the first intent only, so a sentence with several would pass unnoticed; "-" stands for not
// understood.
std::string Understood(const pipeline::Language& language, std::string_view sentence) {
  const core::FastPath::Outcome outcome = language.rules->Match(sentence, {.reference = kNow});
  return outcome.understanding ? core::Told(outcome.understanding->intents.front()) : "-";
}

// What was compiled serves applications that live in other places and know other people.
TEST(Languages, AreSharedAmongApplications) {
  const auto compiled = Compile(kGerman).value();
  Warm({}, *compiled, true);
  // Given no zone, so it falls back on the home of German. Not const, because it is emptied
  // further down.
  pipeline::Language berlin = MakeLanguage(compiled, {.person = [](std::string_view) { return "Anna Berg"; }});
  const pipeline::Language tokyo = MakeLanguage(
      compiled, {.zone = Zone::Load("Asia/Tokyo").value(), .person = [](std::string_view) { return "Anna Vogel"; }});
  EXPECT_EQ(berlin.words, tokyo.words);
  EXPECT_EQ(berlin.zone, Zone::Load("Europe/Berlin").value());
  const auto told = [](const pipeline::Language& language) {
    const core::Action todo = {
        .capability = "todo.create", .params = {{"person", "anna"}}, .status = core::status::kDone};
    return language.speech->Spoken({.speaker = "ben", .recorded_at = kNow, .actions = {todo}});
  };
  EXPECT_EQ(told(berlin), "To-do für Anna Berg angelegt.");
  EXPECT_EQ(told(tokyo), "To-do für Anna Vogel angelegt.");
  const auto tomorrow = [](const pipeline::Language& language) {
    return language.times->Resolve("morgen", kNow, core::TimeKind::kDeadline).date;
  };
  EXPECT_EQ(tomorrow(berlin), "2026-03-12");
  EXPECT_EQ(tomorrow(tokyo), "2026-03-13");

  // With one language gone the other must still understand, so it may not lean on anything the
  // first one owned.
  berlin = {};
  EXPECT_EQ(Understood(tokyo, "Mach das Licht aus"), "device.off | target Licht");
}

// Four tasks ask at the same time, which would show if two of them compiled side by side and got
// different objects.
TEST(Languages, AreCompiledOnceForTheSameWords) {
  SharedLanguages languages;
  const OwnWords own = {.devices = {"Leselampe"}};
  std::vector<std::shared_ptr<const Compiled>> made(4);
  {
    Tasks tasks;
    // Here one refers to the element of the vector, so each task writes to a slot of its own. The
    // results may be read only after Join.
    for (auto& one : made) tasks.Go("get", [&](const Context&) { one = languages.Get(kEnglish, own).value(); });
    tasks.Join();
  }
  // A fifth call gets the very same object as the four before.
  EXPECT_THAT(made, testing::Each(languages.Get(kEnglish, own).value()));
  // Other words or another language must not be served from what was made for these.
  EXPECT_NE(languages.Get(kEnglish, {}).value(), made.front());
  EXPECT_NE(languages.Get(kGerman, own).value(), made.front());
}

TEST(Languages, LearnTheWordsOfAHousehold) {
  // The diary has two keywords for one capability, and its feature "kind:diary" ties it to the
  // words and the answer given under speech.
  const OwnWords own = {
      .agents = {"jarvis"},
      .coders = {"bob"},
      .devices = {"Leselampe links"},
      .captures = {{.id = "diary",
                    .capability = "capture.diary",
                    .keywords = {"Tagebuch", "Wunschliste"},
                    .content = true,
                    .features = {"kind:diary"}}},
      .kinds = {{"diary", "capture.diary"}},
      .speech = {.words = {{"capture:kind:diary", {"Tagebuch"}}}, .noted = {{"diary", "Steht im Tagebuch."}}},
  };
  const pipeline::Language language = MakeLanguage(Compile(kGerman, own).value(), {});
  EXPECT_EQ(Understood(language, "Frag Jarvis, ob alles läuft"), "agent.delegate | agent zededa | text ob alles läuft");
  // Spoken to directly, Bob is delegated to as an agent. Told through "Sag Bob", the same name
  // gives a coder.request, and "er soll" is dropped from the text.
  EXPECT_EQ(Understood(language, "Bob, räum die Logs auf"), "agent.delegate | agent coder | text räum die Logs auf");
  EXPECT_EQ(Understood(language, "Sag Bob, er soll aufräumen"), "coder.request | text aufräumen");
  EXPECT_EQ(Understood(language, "Mach Leselampe links an"), "device.on | target Leselampe links");
  EXPECT_EQ(Understood(language, "Tagebuch: heute am See"), "capture.diary | content heute am See | +kind:diary");
  // The second keyword leads to the same capability and kind; which of the two was said is not
  // kept.
  EXPECT_EQ(Understood(language, "Wunschliste: ein Rad"), "capture.diary | content ein Rad | +kind:diary");
  EXPECT_EQ(language.words->CaptureKeyword("Tagebuch: heute am See")->kind, "diary");
  const core::Action diary = {
      .capability = "capture.diary", .params = {{"kind", "diary"}}, .status = core::status::kDone};
  // The answer comes from the household's own speech, found by the kind of the action.
  EXPECT_EQ(language.speech->Spoken({.recorded_at = kNow, .actions = {diary}}), "Steht im Tagebuch.");

  // A keyword that is already reserved makes compiling fail, and the error names what holds the
  // word.
  const auto taken = Compile(kEnglish, {.captures = {{.id = "k", .capability = "capture.k", .keywords = {"Anna"}}},
                                        .reserved = {{.word = "Anna", .what = "person Anna"}}});
  // Stops here if compiling succeeded, since there would be no error to read below.
  ASSERT_FALSE(taken);
  EXPECT_TRUE(taken.error().text().contains("person Anna")) << taken.error().text();
}

}  // namespace
}  // namespace kesp::wire

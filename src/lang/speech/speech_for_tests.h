// Sentences in tests: what is said of an action, in both languages.
//
//   ExpectSaid({{Done("list.add", {{"title", "Milch"}}), "Steht drauf.", "Added."}});
//
// It is Wednesday, 11 March 2026, ten o'clock in Berlin; the directory knows Anna, Mama and Wibke by their ids in lower
// case, and Anna speaks.
#pragma once

#include <gtest/gtest.h>

#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/contains.h"
#include "lang/speech/speech.h"

namespace kesp::lang::speech {

// The offset is Berlin's in winter, so the hour is the same in the zone that the settings below
// use.
inline const Time kWednesday = ParseRfc3339("2026-03-11T10:00:00+01:00").value();

// Both objects are made at the first call, whichever language is asked for, and shared by all the
// tests of the program. They are never deleted, so the references stay good to the end.
inline const Speech& InLanguage(bool german) {
  static const requests::EmojiWords emoji;
  static const WordMap no_lists;
  static constexpr auto kMake = [](bool is_german) {
    // Static because Speech keeps only a reference to its language. The lambdas capture nothing
    // and can return references to `emoji` and `no_lists` only because those are static too.
    // English is at index 0 and German at 1, as the choice below expects.
    static const Language languages[] = {{.german = false,
                                          .home_zone = "America/New_York",
                                          .emoji = [] -> const requests::EmojiWords& { return emoji; },
                                          .words = [] -> const WordMap& { return no_lists; }},
                                         {.german = true,
                                          .home_zone = "Europe/Berlin",
                                          .emoji = [] -> const requests::EmojiWords& { return emoji; },
                                          .words = [] -> const WordMap& { return no_lists; }}};
    Settings settings;
    // The same zone for both languages, although their home zones differ, so that one table of
    // cases can expect the same hour in both.
    settings.zone = Zone::Load("Europe/Berlin").value();
    // Ids are compared as they are, in lower case; an unknown one gives an empty name.
    settings.person = [](std::string_view id) {
      constexpr std::string_view kKnown[] = {"anna", "mama", "wibke"};
      return Contains(kKnown, id) ? text::Capitalized(id) : "";
    };
    settings.custom.noted = {{"dream", is_german ? "Traum notiert." : "Dream noted."},
                             {"bill", is_german ? "Erledigt!" : "Done!"}};
    settings.custom.due = {{"bill", true}};
    // Stands still, so that cases without a time of their own have the same answer on any day.
    settings.now = [] { return kWednesday; };
    return new Speech(languages[is_german ? 1 : 0], std::move(settings));
  };
  static const Speech& in_german = *kMake(true);
  static const Speech& in_english = *kMake(false);
  return german ? in_german : in_english;
}

// The status is free here, for answers about actions that are not done; Done() is the short form
// for the others.
inline core::Action Of(std::string_view capability, std::string_view status, core::Params params = {},
                       std::string_view reason = "") {
  return {.capability = std::string(capability),
          .params = std::move(params),
          .status = core::Status(status),
          .reason = std::string(reason)};
}

inline core::Action Done(std::string_view capability, core::Params params = {}) {
  return Of(capability, core::status::kDone, std::move(params));
}

// The texts are views and have to outlive the case, as literals do.
struct Said {
  core::Action action;
  std::string_view german;
  std::string_view english;
};

// What a card with this one action answers.
inline void ExpectSaid(const std::vector<Said>& cases) {
  for (const auto& [action, german, english] : cases) {
    // With `recorded_at` set, days are counted from Wednesday without asking the clock of the
    // settings.
    const core::Card card{.speaker = "anna", .recorded_at = kWednesday, .actions = {action}};
    // All cases fail at the same source line, so the message carries the action with its
    // parameters to tell which one it was.
    const std::string told =
        action.capability + " " + action.status + " " + json::Write(json::Value(action.params.values()));
    EXPECT_EQ(InLanguage(true).Spoken(card), german) << told;
    EXPECT_EQ(InLanguage(false).Spoken(card), english) << told;
  }
}

// What is asked before it is carried out.
inline void ExpectAsked(const std::vector<Said>& cases) {
  // Confirm() gets no card and thus no speaker. Unless a case has a "now" among its parameters,
  // the moment is the Wednesday of the settings.
  for (const auto& [action, german, english] : cases) {
    EXPECT_EQ(InLanguage(true).Confirm(action), german) << action.capability;
    EXPECT_EQ(InLanguage(false).Confirm(action), english) << action.capability;
  }
}

}  // namespace kesp::lang::speech

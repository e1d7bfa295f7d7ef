// A household in which a model has understood something, for tests and benchmarks of the checks. It is Wednesday,
// 11 March 2026, ten o'clock in Berlin, and Anna speaks.
#pragma once

#include <gtest/gtest.h>

#include <iterator>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/text.h"
#include "capability/capability.h"
#include "core/corpus_for_tests.h"
#include "lang/de/time.h"
#include "lang/en/time.h"
#include "lang/time/times.h"
#include "people/directory.h"
#include "people/town_for_tests.h"
#include "pipeline/verify/verify.h"
#include "pipeline/words/lexicon_for_tests.h"

namespace kesp::pipeline::verify {

// The real directory, with Anna's family and friends among other people.
class PeopleForTests final : public core::PersonResolver {
 public:
  explicit PeopleForTests(int strangers) : directory_(Make(strangers)) {}

  std::vector<std::string> Names() const override { return {}; }

  core::PersonValue Resolve(std::string_view name, core::PersonPurpose purpose, std::string_view speaker,
                            std::span<const std::string> recent) const override {
    return {
        .certainty =
            directory_.Resolve(name, people::kind::kPerson, {.speaker = speaker, .recent = recent, .purpose = purpose})
                .certainty};
  }

 private:
  static people::Directory Make(int strangers) {
    std::vector<people::Entity> people = people::Townspeople(strangers);
    // Those who are called by their first names have them as aliases. Mr. Weber has none.
    const std::pair<std::string_view, std::vector<std::string>> known[] = {
        {"Anna Berger", {"Anna"}},         {"Max Berger", {"Max"}},          {"Lena Berger", {"Lena"}},
        {"Helga Berger", {"Mama", "Mom"}}, {"Otto Berger", {"Papa", "Dad"}}, {"Rosa Berger", {"Oma", "Grandma"}},
        {"Peter Vogel", {"Peter"}},        {"Jan Krüger", {"Jan"}},          {"Tom Carter", {"Tom"}},
        {"Bob Miller", {"Bob"}},           {"Will Turner", {"Will"}},        {"Klaus Weber", {}},
    };
    for (const auto& [name, aliases] : known) {
      people::Entity& person = people.emplace_back();
      person.id = text::Lower(name.substr(0, name.find(' ')));
      person.kind = people::kind::kPerson;
      person.name = name;
      person.aliases = aliases;
    }
    return people::Directory::New(std::move(people)).value();
  }

  const people::Directory directory_;
};

class Household final {
 public:
  explicit Household(bool german, int strangers = 0) : german_(german), people_(strangers) {
    catalog_["capture.trips"] = {.id = "capture.trips", .slots = {{.name = "content", .type = "text"}}};
  }

  core::Request Request(std::string_view utterance) const {
    return {.text = std::string(utterance), .speaker = "anna", .recorded_at = now_};
  }

  // Of a request that outlives it.
  Background BackgroundOf(const core::Request& request) const {
    return {.request = request,
            .words = german_ ? words::German() : words::English(),
            .times = german_ ? german_times_ : english_times_,
            .people = people_,
            .catalog = catalog_,
            .lists = lists_,
            .agents = agents_};
  }

  // What comes of an understanding on its way through all checks.
  Verified Verify(std::string_view utterance, const std::vector<core::Intent>& understood) const {
    const core::Request request = Request(utterance);
    core::Trace trace;
    Verified content = GuardContent({.intents = understood}, BackgroundOf(request), trace);
    if (content.understanding.intents.empty()) return content;
    Verified captures = CaptureChecks(content.understanding, BackgroundOf(request), trace);
    std::ranges::move(captures.actions, std::back_inserter(content.actions));
    content.understanding = std::move(captures.understanding);
    return content;
  }

 private:
  const Time now_ = ParseRfc3339("2026-03-11T10:00:00+01:00").value();
  const lang::time::Options options_ = {.location = Zone::Load("Europe/Berlin").value()};
  const lang::time::Times german_times_{
      {lang::de::ParseTime, lang::de::ExtractTime, lang::de::WindowOf, lang::de::Moved}, options_};
  const lang::time::Times english_times_{
      {lang::en::ParseTime, lang::en::ExtractTime, lang::en::WindowOf, lang::en::Moved}, options_};
  const std::vector<std::string> lists_ = {"Einkaufsliste", "Baumarkt"};
  const std::vector<std::string> agents_ = {"zededa", "claude"};
  const bool german_;
  const PeopleForTests people_;
  capability::Catalog catalog_ = capability::DefaultCatalog();
};

// An utterance and what a model understood, each intent as core::Told writes it. Then what comes of it: the intents
// that are left, and behind them the actions, as in "inbox inbox: V03: call not asked for".
struct Case {
  std::string_view utterance;
  std::vector<std::string_view> understood;
  std::vector<std::string> verified;
};

inline void ExpectVerified(bool german, const std::vector<Case>& cases) {
  const Household household(german);
  for (const auto& [utterance, understood, expected] : cases) {
    std::vector<core::Intent> intents;
    for (const std::string_view told : understood) intents.push_back(core::Read(told));
    const Verified verified = household.Verify(utterance, intents);
    std::vector<std::string> outcome;
    for (const core::Intent& intent : verified.understanding.intents) outcome.push_back(core::Told(intent));
    for (const core::Action& action : verified.actions) {
      outcome.push_back(Format("{} {}: {}", action.capability, action.status, action.reason));
    }
    EXPECT_EQ(outcome, expected) << utterance;
  }
}

using core::EverydaySentences;

}  // namespace kesp::pipeline::verify

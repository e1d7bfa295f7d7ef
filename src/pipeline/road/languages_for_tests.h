// German and English as they are, for tests and benchmarks of the pipeline:
//
//   Parts parts{…, .languages = Languages()};
//
// Times are those of Berlin.
#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "fastpath/matcher.h"
#include "fastpath/time_extractor_for_tests.h"
#include "lang/de/durations.h"
#include "lang/de/fast_path.h"
#include "lang/de/mail_when.h"
#include "lang/de/requests.h"
#include "lang/de/speech.h"
#include "lang/de/time.h"
#include "lang/de/timers.h"
#include "lang/en/durations.h"
#include "lang/en/fast_path.h"
#include "lang/en/mail_when.h"
#include "lang/en/requests.h"
#include "lang/en/speech.h"
#include "lang/en/time.h"
#include "lang/en/timers.h"
#include "lang/time/times.h"
#include "pipeline/road/parts.h"

namespace kesp::pipeline {

// Loaded when the program starts; without the time zone data of the system, value() fails before a
// test runs.
inline const Zone kBerlin = Zone::Load("Europe/Berlin").value();

// Compiled once for all tests of a program.
struct Grammar {
  // A plain function, tried before the matcher's patterns.
  std::optional<core::Intent> (*clock)(std::string_view text);
  lang::time::Grammar times;
  std::unique_ptr<const fastpath::Matcher> matcher;
  std::unique_ptr<const lang::requests::Language> requests;
};

// The statics are built at the first call, both languages at once whichever is asked for, and C++
// makes that first call safe for several threads. Later calls return the same objects, so the
// reference stays good until the program ends.
inline const Grammar& GrammarOf(bool german) {
  // Static and declared before the grammars because each matcher is compiled with the address of
  // its extractor, which has to live as long as the matcher.
  static const fastpath::TimeExtractorForTests<lang::de::ExtractTime> german_times;
  static const fastpath::TimeExtractorForTests<lang::en::ExtractTime> english_times;
  // value() makes a pattern that does not compile fail right here instead of leaving a language
  // without rules.
  static const Grammar in_german = {lang::de::ClockCommand,
                                    {lang::de::ParseTime, lang::de::ExtractTime, lang::de::WindowOf, lang::de::Moved},
                                    fastpath::Matcher::Compile(lang::de::FastPath(), {.time = &german_times}).value(),
                                    lang::de::Requests({})};
  static const Grammar in_english = {lang::en::ClockCommand,
                                     {lang::en::ParseTime, lang::en::ExtractTime, lang::en::WindowOf, lang::en::Moved},
                                     fastpath::Matcher::Compile(lang::en::FastPath(), {.time = &english_times}).value(),
                                     lang::en::Requests({})};
  return german ? in_german : in_english;
}

// Tries the clock first, then a request to share, and the matcher last, so an utterance that fits
// several is decided by this order.
class RulesForTests final : public core::FastPath {
 public:
  // Keeps a reference, so the grammar must outlive the rules; the statics of GrammarOf do.
  explicit RulesForTests(const Grammar& grammar) : grammar_(grammar) {}

  Outcome Match(std::string_view text, const core::ActiveContext& context) const override {
    const lang::requests::Sentence sentence(text, grammar_.requests->filter);
    std::optional<core::Intent> intent = grammar_.clock(text);
    if (!intent) intent = ShareRequest(sentence, grammar_.requests->share);
    if (intent) return {core::Understanding{.intents = {*std::move(intent)}}, ""};
    fastpath::Outcome outcome = grammar_.matcher->Match(text, context.kind, context.reference);
    // Without a match the guard's name is passed on, so a caller can tell a blocked utterance from
    // an unknown one.
    if (!outcome.report.matched) return {std::nullopt, outcome.report.guard};
    for (core::Intent& matched : outcome.understanding.intents) {
      // A title can be matched in two parts around something else. "Zahnarzt" with the rest "mit
      // Ben" becomes "Zahnarzt mit Ben", and extract removes the second span so that no one sees
      // it twice.
      if (const auto rest = matched.spans.extract("title_rest")) matched.spans["title"] += " " + rest.mapped();
    }
    return {std::move(outcome.understanding), ""};
  }

 private:
  const Grammar& grammar_;
};

// Each call makes new rules, times, speech and words, while the compiled grammars behind them are
// shared.
inline std::map<std::string, Language, std::less<>> Languages() {
  std::map<std::string, Language, std::less<>> languages;
  for (const bool german : {true, false}) {
    Language& language = languages[german ? "de" : "en"];
    const Grammar& grammar = GrammarOf(german);
    lang::speech::Settings settings;
    settings.zone = kBerlin;
    settings.person = [](std::string_view id) { return text::Capitalized(id); };
    language.rules = std::make_unique<RulesForTests>(grammar);
    language.times = std::make_unique<lang::time::Times>(grammar.times, lang::time::Options{.location = kBerlin});
    language.speech =
        std::make_unique<lang::speech::Speech>(german ? lang::de::Speech() : lang::en::Speech(), settings);
    // Needs the speech made just above: the lexicon is built from it, so these two steps cannot
    // change places.
    language.words = std::make_unique<words::Lexicon>(*language.speech);
    language.duration = german ? lang::de::SpokenDuration : lang::en::SpokenDuration;
    language.mail_when = german ? lang::de::MailWhen : lang::en::MailWhen;
    language.zone = kBerlin;
  }
  return languages;
}

}  // namespace kesp::pipeline

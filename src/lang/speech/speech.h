// What kesp says in one language.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "core/ports/phrases.h"
#include "lang/speech/grammar.h"
#include "lang/speech/language.h"

namespace kesp::lang::speech {

// One object serves all these ports for one language. Its operations are const and work on what
// the constructor was given, so a change of settings takes a new object.
class Speech final : public core::Phrases,
                     public core::ClockPhrases,
                     public core::EventPhrases,
                     public core::ReportedSpeech,
                     public core::EmojiWords,
                     public core::WordLists {
 public:
  // `language` outlives this object, as lang::de::Speech() does.
  Speech(const Language& language, Settings settings);

  Speech(const Speech&) = delete;
  Speech& operator=(const Speech&) = delete;

  // Empty when the card has no question and none of its actions has anything to say.
  std::string Spoken(const core::Card& card) const override;
  std::string Confirm(const core::Action& action) const override;
  std::string Question(std::string_view capability, std::span<const std::string> missing,
                       std::span<const std::string> candidates) const override;
  std::string CallQuestion(const core::Action& action, std::span<const std::string> options) const override;
  std::string PhoneLabel(std::string_view kind) const override;
  // The caller sets the moment that days are counted from, whereas RingText takes it from the
  // settings.
  std::string ClockLabel(const clock::Item& item, const Time& now) const override;
  std::string RingText(const clock::Item& item) const override;
  std::string EventLabel(const core::Event& event, const Time& now) const override;

  // What was said behind "daran, …", as it stands on a list: "Anna anrufen" of "Anna anzurufen".
  std::string Task(std::string_view title) const;

  std::optional<std::string> Direct(std::string_view word, std::string_view content, std::string_view recipient,
                                    bool informal) const override;
  std::optional<std::string> Emoji(std::string_view word) const override;
  // The result may point into this object's own lists and must not be used after it is gone.
  std::span<const std::string> Words(std::string_view key) const override;
  std::vector<std::string_view> Keys() const override;

 private:
  // The speaker stays empty wherever no card tells who it is.
  Grammar At(const Time& now, std::string_view speaker = {}) const;

  const Language& language_;
  // Has to stay above `extended_`: members are initialized in the order of their declaration, and
  // that one is made from these settings.
  const Settings settings_;
  const WordMap extended_;  // the lists to which the settings add something
};

}  // namespace kesp::lang::speech

/*
 * Answers for cards and single actions by making a Grammar for the right moment and speaker and
 * passing it to the sayers of the domains. First asks them in turn; what none of them knows falls
 * to SayOutcome in an answer and to a general question in a confirmation. The labels and questions
 * go straight to the free functions of the same names. Nothing changes after construction, so a
 * call leaves no trace for the next. Word lists are looked up in the extended lists first and then
 * in those of the language.
 */
#include "lang/speech/speech.h"

#include <set>
#include <utility>
#include <vector>

#include "base/contains.h"
#include "lang/speech/sentences.h"

namespace kesp::lang::speech {
namespace {

using Sayer = Sentence (*)(const Grammar&, const core::Action&);

// The first that knows an action speaks for it.
constexpr Sayer kAnswers[] = {SayWeb, SayCoder, SayMessages, SayMail, SayCall, SayClock, SayDevice, SayEvent};
// ConfirmSending stands behind ConfirmMessage, as it is for messages that no chat takes.
constexpr Sayer kConfirmations[] = {ConfirmCall,    ConfirmClock, ConfirmDevice, ConfirmEvent,
                                    ConfirmMessage, ConfirmMail,  ConfirmSending};

// An empty text is still an answer and ends the search; only nullopt passes the action on to the
// next sayer.
Sentence First(std::span<const Sayer> sayers, const Grammar& grammar, const core::Action& action) {
  for (const Sayer sayer : sayers) {
    if (Sentence sentence = sayer(grammar, action)) return sentence;
  }
  return std::nullopt;
}

// The lists that there are more words for, with these behind their own.
WordMap Extended(const WordMap& lists, const WordMap& more) {
  // Only the keys of `more` get in. Lists that the user adds nothing to are left where they are,
  // and Words() finds them there. With "Liste" in the language and "Einkauf" from the user, the
  // result is "Liste", "Einkauf".
  WordMap extended;
  for (const auto& [key, words] : more) {
    const auto known = lists.find(key);
    std::vector<std::string>& list = extended[key];
    if (known != lists.end()) list = known->second;
    list.insert(list.end(), words.begin(), words.end());
  }
  return extended;
}

}  // namespace

// `extended_` reads the settings after they were moved into the member, which works because
// `settings_` is declared before it.
Speech::Speech(const Language& language, Settings settings)
    : language_(language),
      settings_(std::move(settings)),
      extended_(Extended(language.words(), settings_.custom.words)) {}

Grammar Speech::At(const Time& now, std::string_view speaker) const {
  return Grammar(language_, settings_, now, speaker);
}

std::string Speech::Spoken(const core::Card& card) const {
  // An open question is all that is said, whatever the actions have come to.
  if (!card.question.empty()) return card.question;
  // "Morgen" has to mean the day after the card was recorded, even if it is read later, so the
  // clock is asked only when the card has no time at all.
  const Time now = card.recorded_at.IsSet() ? card.recorded_at : card.at.IsSet() ? card.at : settings_.now();
  const Grammar grammar = At(now, card.speaker);
  std::vector<std::string> sentences;
  for (const core::Action& action : card.actions) {
    const Sentence said = First(kAnswers, grammar, action);
    // An empty sentence from a sayer is kept as silence; SayOutcome is asked only when no sayer
    // knew the action.
    std::string sentence = said ? *said : SayOutcome(grammar, action);
    // Equal sentences are said once even if others stand between them: two noted ideas give one
    // "Idee notiert."
    if (!sentence.empty() && !Contains(sentences, sentence)) sentences.push_back(std::move(sentence));
  }
  return text::Join(sentences, " ");
}

std::string Speech::Confirm(const core::Action& action) const {
  // A "now" that is missing or can't be parsed falls back to the clock of the settings.
  const Result<Time> now = ParseRfc3339(action.params.Text("now"));
  const Grammar grammar = At(now ? *now : settings_.now());
  return First(kConfirmations, grammar, action).value_or(grammar.Say("Soll ich das so machen?", "Should I go ahead?"));
}

std::string Speech::Question(std::string_view capability, std::span<const std::string> missing,
                             std::span<const std::string> candidates) const {
  // The namespace is needed here and below, because the member of the same name hides the free
  // function.
  return speech::Question(At(settings_.now()), capability, missing, candidates);
}

std::string Speech::CallQuestion(const core::Action& action, std::span<const std::string> options) const {
  return speech::CallQuestion(At(settings_.now()), action, options);
}

std::string Speech::PhoneLabel(std::string_view kind) const { return speech::PhoneLabel(At(settings_.now()), kind); }

std::string Speech::ClockLabel(const clock::Item& item, const Time& now) const {
  return speech::ClockLabel(At(now), item);
}

std::string Speech::RingText(const clock::Item& item) const { return speech::RingText(At(settings_.now()), item); }

std::string Speech::EventLabel(const core::Event& event, const Time& now) const {
  return speech::EventLabel(At(now), event);
}

std::string Speech::Task(std::string_view title) const {
  return language_.task != nullptr ? language_.task(title) : std::string(title);
}

std::optional<std::string> Speech::Direct(std::string_view word, std::string_view content, std::string_view recipient,
                                          bool informal) const {
  return language_.direct(word, content, recipient, informal);
}

std::optional<std::string> Speech::Emoji(std::string_view word) const {
  return requests::FindEmoji(word, language_.emoji());
}

// The extended lists come first, since they already hold the language's words for their keys. The
// span points into one of the maps and copies nothing; an unknown key gives an empty one.
std::span<const std::string> Speech::Words(std::string_view key) const {
  for (const WordMap* const lists : {&extended_, &language_.words()}) {
    if (const auto list = lists->find(key); list != lists->end()) return list->second;
  }
  return {};
}

// A key can be in both maps; the set keeps it once and puts the keys in order. The views point at
// the keys in the maps.
std::vector<std::string_view> Speech::Keys() const {
  std::set<std::string_view> keys;
  for (const WordMap* const lists : {&extended_, &language_.words()}) {
    for (const auto& [key, words] : *lists) keys.insert(key);
  }
  return {keys.begin(), keys.end()};
}

}  // namespace kesp::lang::speech

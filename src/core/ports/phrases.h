// What one language says. A pack offers the facets below Phrases only where it has them: ask with dynamic_cast.
// All of it may be called from many requests at once.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/time.h"
#include "core/card.h"
#include "core/event.h"

namespace kesp::clock {
struct Item;
}

namespace kesp::core {

class Phrases {
 public:
  virtual ~Phrases() = default;

  virtual std::string CallQuestion(const Action& action, std::span<const std::string> numbers) const = 0;
  virtual std::string Confirm(const Action& action) const = 0;
  virtual std::string PhoneLabel(std::string_view label) const = 0;

  // The question back for missing slots, or for a choice among candidates.
  virtual std::string Question(std::string_view capability, std::span<const std::string> missing,
                               std::span<const std::string> candidates) const = 0;

  // The answer to a finished card.
  virtual std::string Spoken(const Card& card) const = 0;
};

class ClockPhrases {
 public:
  virtual ~ClockPhrases() = default;

  // Names one of several timers and alarms: "den Wecker um 7 Uhr".
  virtual std::string ClockLabel(const clock::Item& item, const Time& now) const = 0;

  // What is said when it rings.
  virtual std::string RingText(const clock::Item& item) const = 0;
};

class EventPhrases {
 public:
  virtual ~EventPhrases() = default;
  virtual std::string EventLabel(const Event& event, const Time& now) const = 0;
};

class ReportedSpeech {
 public:
  virtual ~ReportedSpeech() = default;

  // The clause `content` behind its introducing word in direct speech; nothing when it cannot be turned. `recipient` is
  // whoever reads it, as the user named them: "frag Mama, ob er da ist" does not ask her "Bist du da?".
  virtual std::optional<std::string> Direct(std::string_view word, std::string_view content, std::string_view recipient,
                                            bool informal) const = 0;
};

class EmojiWords {
 public:
  virtual ~EmojiWords() = default;
  virtual std::optional<std::string> Emoji(std::string_view word) const = 0;
};

class WordLists {
 public:
  virtual ~WordLists() = default;

  // The list of this key, such as "courtesy" or "noise:filler"; empty when the language has none.
  virtual std::span<const std::string> Words(std::string_view key) const = 0;

  // The keys of all lists.
  virtual std::vector<std::string_view> Keys() const = 0;
};

}  // namespace kesp::core

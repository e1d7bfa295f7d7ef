// Turns what a template took into an intent.
#pragma once

#include <expected>
#include <optional>
#include <string_view>

#include "base/time.h"
#include "core/intent.h"
#include "fastpath/guards.h"
#include "fastpath/language.h"
#include "fastpath/taken.h"
#include "fastpath/time_extractor.h"

namespace kesp::fastpath {

// Any thread may use one at any time. It keeps references to what it was given.
class IntentBuilder final {
 public:
  // `time` may be null: then templates that need to know a time refuse.
  IntentBuilder(const Language& language, const TimeExtractor* time) : language_(language), time_(time) {}

  // The capability and the captures' texts alone, as a system template has them.
  core::Intent Plain(const Taken& taken) const;

  // With the time phrase cut out of the template's time slot. Refuses when no title is left or a time was only partly
  // understood.
  std::expected<core::Intent, Refusal> Build(const Taken& taken, const std::optional<Dictation>& dictation,
                                             const Time& reference) const;

 private:
  // What a time slot holds: a title and perhaps a time phrase.
  struct Slot {
    std::string_view text;
    Tokens run;
    bool dictated = false;    // as part of a long dictation, whose words stay as they are
    bool on_purpose = false;  // likewise, or behind a colon: whatever it says is a title
  };

  // The first sentence; the others become the span "body".
  static Slot DictatedSlot(const Utterance& utterance, const Dictation& dictation, core::Intent& intent);

  // With the closing courtesies that belong to what was said, although trimming took them for the assistant's.
  Tokens WithCourtesies(const Taken& taken, const Capture& capture) const;
  std::string_view SpanOf(const Taken& taken, const Capture& capture) const;

  // The time phrase of a capture that may hold nothing else: empty when there is none and need be none, null when the
  // capture is something else.
  std::optional<std::string_view> TimeOf(const Taken& taken, const Capture& capture, const Time& reference) const;

  // Without the words that lead to it; empty when they are all there is.
  std::string_view Title(std::string_view text, const Template& form, bool dictated) const;
  std::string_view WithoutTimeLead(std::string_view before) const;

  // The time that a part of the slot names; empty when there is none.
  Tokens TimeIn(const Slot& slot, std::string_view part, const Template& form, const Time& reference) const;

  // Whether a part of the slot tells more of the time that was found in it: its day or its hour, or what goes on
  // directly behind it.
  bool TellsMore(Tokens time, const Slot& slot, std::string_view part, const Template& form,
                 const Time& reference) const;

  // Refuses when more of the time is left before or after it.
  std::optional<Refusal> PartlyUnderstood(Tokens time, const Slot& slot, std::string_view before,
                                          std::string_view after, const Template& form, const Time& reference) const;

  // Each adds the title to the intent, and the time if there is one.
  std::optional<Refusal> AddTitle(const Slot& slot, const Taken& taken, const Time& reference,
                                  core::Intent& intent) const;
  std::optional<Refusal> AddPieces(const Slot& slot, std::string_view phrase, const Template& form,
                                   const Time& reference, core::Intent& intent) const;

  const Language& language_;
  const TimeExtractor* const time_;
};

}  // namespace kesp::fastpath

// Spoken commands about timers, alarms and the reminders that are there: "stell den Wecker auf 7 Uhr, nein, 8 Uhr".
// What they can say is the same in every language; a language brings the words.
#pragma once

#include <cstddef>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "base/duration.h"
#include "base/expression.h"
#include "core/intent.h"
#include "lang/time/language.h"
#include "lang/time/resolver.h"

namespace kesp::lang::time {

// What they are called in intents.
inline constexpr char kTimer[] = "timer";
inline constexpr char kAlarm[] = "alarm";
inline constexpr char kReminder[] = "reminder";

// The word that names a timer or an alarm.
struct ClockWord {
  std::string_view kind;
  std::string name = {};    // when the word tells it too: "pizzatimer"
  std::string before = {};  // words that were joined to it: "10-minuten-timer"
};

// What a language brings. All of it lives as long as the program. Expressions read a text in lower case with single
// blanks, in which "#" stands for the word for timer or alarm: "stell den # auf 7 uhr". Their groups are named below.
struct ClockSpeech {
  std::span<const std::string_view> signs;      // a text without any of these is refused before anything else is asked
  std::span<const std::string_view> idle;       // words without effect, wherever they stand: "bitte"
  std::span<const std::string_view> negations;  // words that no command holds: "nicht"
  size_t max_words;                             // of a command without its idle words and courtesies
  std::span<const Rewrite> spelling;            // of characters, wherever they stand
  const Expression& courtesies;                 // all that it matches is dropped: "kannst du mir"

  const Expression& correction;                   // between what was said and what is meant: ", nein, "
  std::span<const std::string_view> value_leads;  // dropped before a corrected value, each once and in this order

  // Commands without a word for timer or alarm. The first gives for how long, or "" for a while.
  std::optional<std::string> (*snooze)(std::string_view text);
  const Expression& awake;
  const Expression& time_left;
  const Expression& wake;       // time
  const Expression& longer;     // value, by which a timer is to run on
  const Expression& cooking;    // name, of what a timer may run for
  const Expression& not_woken;  // time

  std::optional<ClockWord> (*clock_word)(std::string_view word);
  bool (*is_name)(std::string_view word);  // may an item be called so? Words that tell a time are refused anyway
  bool name_leads;                         // "the pasta timer", not "den Timer Pizza"
  bool capital_names;

  std::span<const Expression> questions;  // day
  const Expression& cancel;  // delete or stop; split when the verb needs a particle, and particle; all; time
  const Expression& pause;
  const Expression& resume;
  const Expression& change;  // value

  const Expression& set;          // what stands before the word, and a blank: verb, definite, lead ("10 minuten")
  const Expression& set_end;      // what belongs to the verb behind a value
  const Expression& value;        // value, behind its preposition
  const Expression& named;        // name and rest: "für die nudeln auf 8 minuten"
  const Expression& named_after;  // value and name: "8 minuten für die nudeln"

  // Of reminders, with the word for them. What is said about one tells its time, too: "an den müll morgen um 8".
  const Expression& which_reminders;  // about
  const Expression& cancel_reminder;  // name; all; about
  const Expression& move_reminder;    // name; about; value
  const Expression& no_reminder;      // about
  const Expression& no_alarm;         // time; with the word for an alarm, as it is said
  std::span<const std::string_view> about_leads;

  std::optional<Duration> (*duration)(std::string_view text);
  Result (*parse_time)(std::string_view phrase, const Time& now, core::TimeKind kind, const Options& options);
  std::string_view hour_lead;       // makes a time of "zehn vor acht": "um "
  std::span<const Rewrite> series;  // how people say a series of alarms: "jeden werktag" is "werktags"
};

// The feature of a question that is about a timer only where one has that name: "Wie lange braucht die Pizza noch?"
inline constexpr char kIfNamed[] = "if_named";

// One intent of the capabilities "clock.…", or none when any part of the text is not understood. Values keep the words
// of the text in lower case. Any thread may call this at any time.
std::optional<core::Intent> ClockCommand(std::string_view text, const ClockSpeech& speech);

}  // namespace kesp::lang::time

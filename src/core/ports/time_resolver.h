// Time phrases of one language.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/time.h"
#include "core/event.h"
#include "core/grades.h"
#include "core/window.h"

namespace kesp::core {

// What a time phrase is for. An alarm differs from a reminder in what a bare hour means: "um sieben" wakes people in
// the morning.
enum class TimeKind { kAppointment, kReminder, kDeadline, kAlarm };

struct TimeValue {
  std::string type;           // "point", "date", "deadline", "range", "allday", "recurrence", "no_due"; "" for none
  std::optional<Time> start;  // of a series: its first time
  std::optional<Time> end;    // of a range, and of several days the end of the last
  std::string date;           // year-month-day; of an all-day span its first day
  std::string rrule;          // of a series, as RFC 5545 writes it
  Certainty certainty;
  std::vector<std::string> rules;         // codes of the rules that decided
  std::vector<std::string> alternatives;  // other readings: a date, or a date, a blank and hour:minute
  std::string reason;                     // why it is uncertain, in words of the language
};

class TimeResolver {
 public:
  // A time phrase found inside a longer text.
  struct Extraction {
    std::string phrase;
    std::string rest;  // the text without it, single blanks between its words
    TimeValue value;
  };

  virtual ~TimeResolver() = default;

  // All count from `reference` and may be called from many requests at once.
  virtual std::optional<Extraction> Extract(std::string_view text, const Time& reference, TimeKind kind) const = 0;
  virtual TimeValue Resolve(std::string_view phrase, const Time& reference, TimeKind kind) const = 0;

  // All that a question about this time looks at: "heute Abend", "next week". Nothing when the phrase names none.
  virtual std::optional<Window> WindowOf(std::string_view phrase, const Time& reference) const = 0;

  // When an event takes place that is moved to this time. Its own day, time of day and length stand for what the phrase
  // leaves out. One of type "allday" takes whole days from its start to its end.
  virtual TimeValue Moved(std::string_view phrase, const Event& event, const Time& reference) const = 0;
};

}  // namespace kesp::core

// What a time phrase means, and how resolvers build it. Not to be mixed up with kesp::Result: understanding never
// fails, it only grades how sure it is.
#pragma once

#include <initializer_list>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"
#include "base/time.h"
#include "core/grades.h"

namespace kesp::lang::time {

// The shapes of a value.
namespace type {
inline constexpr char kPoint[] = "point";            // start, and the end of an appointment
inline constexpr char kDate[] = "date";              // date
inline constexpr char kDeadline[] = "deadline";      // date, and start when it is due at a time of day
inline constexpr char kRange[] = "range";            // from, to, and date for the day that stands for it
inline constexpr char kAllDay[] = "allday";          // from, to
inline constexpr char kRecurrence[] = "recurrence";  // rrule, dtstart, and the end of an appointment
inline constexpr char kNoDue[] = "no_due";
}  // namespace type

// Beside the grades of core/grades.h: a trigger bound to a place or a state.
inline constexpr char kUnsupported[] = "unsupported";

// The codes of Result::rules, which tell what decided.
//
//   D1 a date as said                    D2 a day of the month: the next      D3 a date that has passed: next year's
//   D4 a weekday beside the date         D5 a month or a part of it           D6 a week or a part of it
//   D7 a calendar week                   D8 a quarter, a year or their parts
//   E1 after an event                    E2 before an event                   E3 no such event, or several
//   E4 a daily routine
//   F1 due on a day                      F2 due at a time                     F3 a bare 6 or 7; due inside a week
//   F4 due in a part of today, now past
//   H1 a holiday                         H2 before or after a holiday         H3 over a holiday, between the years
//   H4 the day is a public holiday
//   L1 an hour long, unless said         L2 until the said end                L3 as long as said
//   L4 all day                           L5 only the end was said
//   M2 "morgen" after midnight           M3 "heute" after midnight
//   Q1 a series by days or weeks         Q2 any other series                  Q3 the series ends
//   R1 a span from now                   R2 a day counted from today          R3 weeks after today
//   R4 "acht Tage" for a week
//   S2 clocks skip the time              S3 clocks show the time twice
//   T1 a part of the day, with U2        T2 the usual time of the day         T3 today's time has begun or passed
//   T4 no time was said
//   U1 a clock time as said              U2 a bare hour in a part of the day  U3 a bare hour of what rings
//   U4 a bare hour of all else           U5 "halb acht", "viertel acht"       U6 noon or midnight
//   U7 about, shortly before or after
//   V1 a day that has passed             V2 a time that has passed            V3 "bald", "später"
//   W1 a weekday: the next               W2 "nächsten"                        W3 "kommenden"
//   W4 "diesen"                          W5 of next week                      W6 "übernächsten"
//   W7 weeks after a weekday             W8 a weekend
//   X1 the end of work                   X2 as soon as possible               X4 no due time
//   Z1 bound to a place or a state
//
// Of English phrases, read as the United States do:
//   US-C1 a clock of twelve hours        US-D1 the month before the day       US-D3 only the day can come first
//   US-W2 "next friday": next week's

// Days are texts such as "2026-03-01". What a phrase does not tell is absent.
struct Result {
  std::string type;  // "" when there is only a refusal or a choice between alternatives
  std::optional<Time> start;
  std::optional<Time> end;
  std::string date;
  std::string from;
  std::string to;
  std::string rrule;  // as RFC 5545 writes it
  std::optional<Time> dtstart;
  core::Certainty certainty;
  std::vector<std::string> rules;    // codes as listed above, in the order of the decisions
  std::vector<Result> alternatives;  // other readings, the best first
  std::string reason;                // why it is unsure or refused
  bool approx = false;
  std::string priority;            // "high" or ""
  std::vector<std::string> hints;  // a public holiday or a weekend
  std::string normalized;          // the phrase as it was read

  bool HasValue() const { return !type.empty(); }
  bool operator==(const Result&) const = default;
};
const json::Table& JsonTable(const Result*);

// Values without grade and rules.
Result PointRes(const Time& start);
Result ApptRes(const Time& start, Duration length);
Result DateRes(const CivilDay& day);
Result DeadlineRes(const CivilDay& day, std::optional<Time> due = {});
Result RangeRes(const CivilDay& from, const CivilDay& to, const CivilDay& date);
Result AlldayRes(const CivilDay& from, const CivilDay& to);

// Answers without a value.
Result NotUnderstood(std::string_view reason);
Result AmbiguousOf(std::string_view reason, std::string_view rule, std::vector<Result> alternatives = {});

// The result with its grade and the codes that led to it.
Result Graded(Result result, core::Certainty certainty, std::initializer_list<std::string_view> codes);

// Codes that are empty or already there are left out.
void AddRules(Result& result, std::span<const std::string_view> codes);
void AddRules(Result& result, std::initializer_list<std::string_view> codes);

// The worse of the result's grade and this one; an absent grade counts as none.
void Worsen(Result& result, const core::Certainty& certainty);

}  // namespace kesp::lang::time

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
  std::vector<std::string> rules;    // codes of the rules that decided, in their order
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

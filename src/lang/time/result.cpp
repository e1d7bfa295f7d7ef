/*
 * Builds the answers that the resolvers hand back and maps them to JSON. The builders of values
 * set a type and the fields of that shape, and leave the grade to the caller, who sets it with
 * Graded or directly. Refusals and open choices go the other way: they carry a grade and a reason
 * but no type, so HasValue() is false for them. Rule codes are added through AddRules, which keeps
 * them in the order of the decisions.
 */
#include "lang/time/result.h"

#include "base/contains.h"
#include "base/json_fields.h"
#include "lang/time/calendar.h"

namespace kesp::lang::time {

using json::kOmitEmpty;

// A new member of Result needs its own entry here; the defaulted operator== picks it up without
// one.
JSON_FIELDS(Result,
            Field("type", &Result::type, kOmitEmpty),
            Field("start", &Result::start, kOmitEmpty),
            Field("end", &Result::end, kOmitEmpty),
            Field("date", &Result::date, kOmitEmpty),
            Field("from", &Result::from, kOmitEmpty),
            Field("to", &Result::to, kOmitEmpty),
            Field("rrule", &Result::rrule, kOmitEmpty),
            Field("dtstart", &Result::dtstart, kOmitEmpty),
            Field("certainty", &Result::certainty, kOmitEmpty),
            Field("rules", &Result::rules, kOmitEmpty),
            Field("alternatives", &Result::alternatives, kOmitEmpty),
            Field("reason", &Result::reason, kOmitEmpty),
            Field("approx", &Result::approx, kOmitEmpty),
            Field("priority", &Result::priority, kOmitEmpty),
            Field("hints", &Result::hints, kOmitEmpty),
            Field("normalized", &Result::normalized, kOmitEmpty))

Result PointRes(const Time& start) {
  Result result;
  result.type = type::kPoint;
  result.start = start;
  return result;
}

Result ApptRes(const Time& start, Duration length) {
  Result result = PointRes(start);
  result.end = start + length;
  return result;
}

Result DateRes(const CivilDay& day) {
  Result result;
  result.type = type::kDate;
  result.date = ToText(day);
  return result;
}

Result DeadlineRes(const CivilDay& day, std::optional<Time> due) {
  Result result = DateRes(day);
  // Replaces the type that DateRes has set; the date stays. Without `due` the start remains
  // absent, so the deadline holds for the day only.
  result.type = type::kDeadline;
  result.start = std::move(due);
  return result;
}

Result RangeRes(const CivilDay& from, const CivilDay& to, const CivilDay& date) {
  Result result = AlldayRes(from, to);
  result.type = type::kRange;
  result.date = ToText(date);
  return result;
}

Result AlldayRes(const CivilDay& from, const CivilDay& to) {
  Result result;
  result.type = type::kAllDay;
  result.from = ToText(from);
  result.to = ToText(to);
  return result;
}

Result NotUnderstood(std::string_view reason) {
  Result result;
  result.certainty = core::certainty::kNotUnderstood;
  result.reason = reason;
  return result;
}

Result AmbiguousOf(std::string_view reason, std::string_view rule, std::vector<Result> alternatives) {
  Result result;
  result.certainty = core::certainty::kAmbiguous;
  result.reason = reason;
  result.alternatives = std::move(alternatives);
  // The rule may be empty, as for an undecided date, and then adds no code.
  AddRules(result, {rule});
  return result;
}

Result Graded(Result result, core::Certainty certainty, std::initializer_list<std::string_view> codes) {
  // The old grade is overwritten even if it was worse, while codes already there stay in front.
  result.certainty = std::move(certainty);
  AddRules(result, codes);
  return result;
}

void AddRules(Result& result, std::span<const std::string_view> codes) {
  for (const std::string_view code : codes) {
    // Checked against the growing list, so a code repeated within `codes` is also added once: M3
    // followed by T2, M3 gives M3, T2.
    const bool is_new = !Contains(result.rules, code);
    if (is_new && !code.empty()) result.rules.emplace_back(code);
  }
}

void AddRules(Result& result, std::initializer_list<std::string_view> codes) {
  // The span only borrows the list's array, which outlives this call.
  AddRules(result, std::span(codes.begin(), codes.size()));
}

void Worsen(Result& result, const core::Certainty& certainty) {
  result.certainty = core::Worst(result.certainty, certainty);
}

}  // namespace kesp::lang::time

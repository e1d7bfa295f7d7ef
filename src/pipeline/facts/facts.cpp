#include "pipeline/facts/facts.h"

#include <utility>

#include "base/contains.h"
#include "base/text.h"
#include "facts/calculator.h"

namespace kesp::pipeline {
namespace {

constexpr std::string_view kHolidays[] = {"holiday_next", "holidays_next", "school_next"};

Reply Calculate(Command command) {
  const core::Request& request = command.request();
  std::optional<facts::Calculation> sum = facts::Eval(command.Said("expression"), request.language);
  if (!sum) sum = facts::Eval(request.text, request.language);
  if (!sum) return End(command, core::status::kInbox, "expression not understood");
  command.action.params.Set("expression", std::move(sum->expression));
  command.action.params.Set("result", std::move(sum->result));
  return End(command, core::status::kDone);
}

std::optional<CivilDay> DayOf(const core::TimeValue& time, const Zone& zone) {
  if (!time.start) return ParseDay(time.date);
  return CivilDay(time.start->In(zone).Reading());
}

Reply CountDays(Command command) {
  const Language& language = command.language;
  const Time now = command.request().recorded_at.In(language.zone);
  const std::string until = command.Said("until");
  const auto day = DayOf(language.times->Resolve(until, now, core::TimeKind::kDeadline), language.zone);
  if (!day) return End(command, core::status::kInbox, "date not understood");
  core::Params& params = command.action.params;
  params.Set("until", until);
  params.Set("days", *day - CivilDay(now.Reading()));
  params.Set("date", Format("{:04}-{:02}-{:02}", day->year(), day->month(), day->day()));
  return End(command, core::status::kDone);
}

Reply TellTime(Command command) {
  const std::string what = command.Said("what");
  core::Params& params = command.action.params;
  params.Set("what", what);
  params.Set("now", Rfc3339(command.request().recorded_at));
  if (what == "days_until") return CountDays(std::move(command));
  if (Contains(kHolidays, what)) {
    params.Set("missing", "region");
  } else if (const std::string zone = command.Said("zone"); !zone.empty()) {
    params.Set("zone", zone);
    params.Set("place", command.Said("place"));
  }
  return End(command, core::status::kDone);
}

}  // namespace

std::optional<Reply> Facts::Handle(Command command) const {
  return command.intent.capability == "calc" ? Calculate(std::move(command)) : TellTime(std::move(command));
}

}  // namespace kesp::pipeline

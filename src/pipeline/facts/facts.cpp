/*
 * Answers sums and questions about time, days and holidays by filling the parameters of an action;
 * the wording is left to the speech of the language. Sums are evaluated on the spot. Other
 * questions are told apart by the span "what", and those about holidays also need a list of
 * periods, which is narrowed by name and by day before the first ones are told. The present is the
 * moment the request was recorded, seen in the zone of the language. What cannot be understood
 * goes to the inbox.
 */
#include "pipeline/facts/facts.h"

#include <algorithm>
#include <ranges>
#include <utility>

#include "base/contains.h"
#include "base/text.h"
#include "base/time.h"
#include "facts/calculator.h"
#include "lang/time/calendar.h"
#include "lang/time/named_days.h"

namespace kesp::pipeline {
namespace {

using lang::time::DayOf;

// What is asked about holidays: the next one, the next three, those of schools, and whether a day is one.
constexpr std::string_view kHolidays[] = {"holiday_next", "holidays_next", "school_next", "holiday_on"};

// What names of holidays have in common, in questions and in the answers of the service.
constexpr std::string_view kSeasons[] = {
    "winter",        "frühjahr spring",    "oster easter",        "pfingst whitsun",
    "sommer summer", "herbst autumn fall", "weihnacht christmas",
};

Reply Calculate(Command command) {
  const core::Request& request = command.request();
  std::optional<facts::Calculation> sum = facts::Eval(command.Said("expression"), request.language);
  // The span may hold no sum, as "das" does for "Was ist 3,5 plus 4?". The whole utterance then
  // still gives 7,5.
  if (!sum) sum = facts::Eval(request.text, request.language);
  if (!sum) return End(command, core::status::kInbox, "expression not understood");
  command.action.params.Set("expression", std::move(sum->expression));
  command.action.params.Set("result", std::move(sum->result));
  return End(command, core::status::kDone);
}

// The zone decides the day: 23:30 UTC is already tomorrow in Berlin.
CivilDay Today(const Command& command) { return DayOf(command.request().recorded_at.In(command.language.zone)); }

// The day that a question names: "Muttertag", "the fourth of July", "übermorgen".
std::optional<CivilDay> DayAsked(const Command& command) {
  const Language& language = command.language;
  const std::string said = command.Said("until");
  const Time now = command.request().recorded_at.In(language.zone);
  // Named days go first; the general resolver sees what is not one of them.
  if (const auto named = lang::time::NamedDay(said, DayOf(now))) return named;
  const core::TimeValue time = language.times->Resolve(said, now, core::TimeKind::kDeadline);
  // Without a start there may still be a bare date. If that cannot be read either, the result is
  // empty and the question goes to the inbox.
  if (!time.start) return ParseDay(time.date);
  return DayOf(time.start->In(language.zone));
}

// They begin on a Sunday, and it is their Monday that is free.
constexpr std::string_view kFeasts[] = {"ostern", "easter", "pfingsten", "pentecost", "whitsun"};

// Both ends belong to the span, and a single day has first equal to last.
struct Days {
  CivilDay first;
  CivilDay last;
};

// Likewise, also where these are several: "nächste Woche".
std::optional<Days> DaysAsked(const Command& command) {
  const Language& language = command.language;
  const std::string said = command.Said("until");
  const Time now = command.request().recorded_at.In(language.zone);
  if (const auto named = lang::time::NamedDay(said, DayOf(now))) {
    // "Ostern" in 2026 gives April 5 to 6, so that the free Monday is found.
    return Days{*named, *named + (Contains(kFeasts, text::Lower(said)) ? 1 : 0)};
  }
  const std::optional<core::Window> window = language.times->WindowOf(said, now);
  if (!window) return std::nullopt;
  // A window that ends at midnight must not reach into the next day: one to June 1, 00:00 has May
  // 31 as its last day.
  return Days{DayOf(window->from.In(language.zone)), DayOf(window->to.In(language.zone) - std::chrono::seconds(1))};
}

Reply CountDays(Command command) {
  const std::optional<CivilDay> day = DayAsked(command);
  if (!day) return End(command, core::status::kInbox, "date not understood");
  core::Params& params = command.action.params;
  params.Set("until", command.Said("until"));
  // From March 11 to April 1 these are 21; today gives 0 and a past day a negative number.
  params.Set("days", *day - Today(command));
  params.Set("date", ToText(*day));
  return End(command, core::status::kDone);
}

// Parts of words count, so "weihnachtstag" is of the season "weihnacht christmas".
bool IsOf(std::string_view season, std::string_view name) {
  return std::ranges::any_of(text::Words(season), [name](std::string_view word) { return name.contains(word); });
}

// Leaves those that "which" names: "sommer", "christmas"; all when it names none.
void Choose(std::string_view which, std::vector<facts::Period>& periods) {
  // A line of kSeasons joins the languages: "easter" picks "oster easter", which keeps
  // "Ostermontag".
  for (const std::string_view season : kSeasons) {
    if (!IsOf(season, which)) continue;
    std::erase_if(periods, [season](const facts::Period& period) { return !IsOf(season, text::Lower(period.name)); });
  }
}

}  // namespace

Reply Facts::TellTime(Command command) const {
  const std::string what = command.Said("what");
  core::Params& params = command.action.params;
  params.Set("what", what);
  params.Set("now", Rfc3339(command.request().recorded_at));
  // The parameters set above travel along inside the command, so `params` must not be used after
  // the move.
  if (what == "days_until" || what == "date_of" || what == "day_of") return CountDays(std::move(command));
  if (Contains(kHolidays, what)) return TellHolidays(std::move(command));
  if (const std::string zone = command.Said("zone"); !zone.empty()) {
    params.Set("zone", zone);
    params.Set("place", command.Said("place"));
  }
  return End(command, core::status::kDone);
}

Reply Facts::TellHolidays(Command command) const {
  const std::string what = command.Said("what");
  const CivilDay today = Today(command);
  core::Params& params = command.action.params;
  Result<std::vector<facts::Period>> periods = Upcoming(command, what == "school_next");
  // A missing region counts as done, as the answer then says what to enter. Other errors fail.
  if (!periods && periods.error().Is<facts::NeedsRegion>()) {
    params.Set("missing", "region");
    return End(command, core::status::kDone);
  }
  if (!periods) return Fail(command, periods.error());

  Choose(command.Said("which"), *periods);
  if (what == "holiday_on") {
    const std::optional<Days> days = DaysAsked(command);
    // A span that has already begun is fine while its last day is not past. Beyond 366 days the
    // answer is the inbox, not a "no".
    if (!days || days->last < today || days->last > today + 366) {
      return End(command, core::status::kInbox, "date not understood");
    }
    // Keeps periods that share at least one day with the span. The dates are compared as text,
    // which works because year, month and day stand in this order.
    std::erase_if(*periods, [first = ToText(days->first), last = ToText(days->last)](const facts::Period& period) {
      return last < period.start || period.end < first;
    });
    params.Set("until", command.Said("until"));
  }
  json::Array told;
  // The list may be empty by now, and that is an answer as well: no such holiday.
  for (const facts::Period& period : *periods | std::views::take(what == "holidays_next" ? 3 : 1)) {
    told.push_back(json::ToValue(period));
  }
  params.Set("periods", std::move(told));
  // Not null here, since Upcoming gives an error without it and that has returned above.
  params.Set("region", holidays_->region());
  params.Set("today", ToText(today));
  return End(command, core::status::kDone);
}

Result<std::vector<facts::Period>> Facts::Upcoming(const Command& command, bool of_schools) const {
  if (holidays_ == nullptr) return Error("no region", facts::NeedsRegion());
  const std::string& language = command.request().language;
  return of_schools ? holidays_->School(command.ctx, Today(command), language)
                    : holidays_->Public(command.ctx, Today(command), language);
}

std::optional<Reply> Facts::Handle(Command command) const {
  return command.intent.capability == "calc" ? Calculate(std::move(command)) : TellTime(std::move(command));
}

}  // namespace kesp::pipeline

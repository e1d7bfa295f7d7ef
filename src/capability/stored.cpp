/*
 * Reads events, titles and list names out of stored parameters and decides which of them a query
 * or a spoken title means. A Question takes person, list and time from the query once, and is then
 * asked about one stored action after another. EventOf settles what a stored time covers, whole
 * days included, both for that test and for the events handed out. FindTitle works on titles alone
 * and answers with a place or a final error.
 */
#include "capability/stored.h"

#include <algorithm>
#include <chrono>
#include <optional>
#include <vector>

#include "base/contains.h"
#include "base/text.h"
#include "capability/capability.h"
#include "capability/target.h"

namespace kesp::capability {
namespace {

// Text that cannot be read gives a default Time, which the code below treats as not set.
Time Read(std::string_view text) { return ParseRfc3339(text).value_or(Time()); }

// A household has one shopping list, whoever speaks of it.
std::string ListOf(const core::Params& params) {
  constexpr std::string_view kShopping[] = {"einkaufsliste", "einkaufszettel", "groceries list", "grocery list",
                                            "shopping list"};
  std::string list = text::Lower(params.Text("list"));
  // Each name of the shopping list becomes the first one, so "Grocery list" and "Einkaufszettel"
  // compare equal. Other names are only put in lower case.
  return Contains(kShopping, list) ? std::string(kShopping[0]) : list;
}

}  // namespace

core::Event EventOf(const core::Params& params, const Zone& zone) {
  const json::Value& time = params.values()["time"];
  core::Event event{.title = AnswerLine("", params),
                    .start = Read(time["start"].TextOrEmpty()),
                    .end = Read(time["end"].TextOrEmpty()),
                    .location = params.Text("location")};
  std::optional<CivilDay> day = ParseDay(time["date"].TextOrEmpty());
  if (event.start.IsSet()) {
    // A start settles the times unless the event is flagged as lasting all day; then the day of
    // the start replaces the "date".
    if (!params.Flag("all_day")) return event;
    day = CivilDay(event.start.Reading());
  }
  if (!day) return event;
  // The end is exclusive, hence the second less: an end at midnight before the 15th makes the 14th
  // the last day, and the new end is again the start of the 15th. Without an end, `max` below
  // leaves the first day as the only one.
  const CivilDay last((event.end - std::chrono::seconds(1)).Reading());
  event.all_day = true;
  event.start = Time::At(CivilSecond(*day), zone);
  event.end = Time::At(CivilSecond(std::max(*day, last) + 1), zone);
  return event;
}

Question::Question(const core::Action& query)
    : capability_(QueriedCapability(query.capability)),
      person_(query.capability == "query.todos" ? query.params.Text("person") : ""),
      list_(ListOf(query.params)),
      time_{Read(query.params.Text("from")), Read(query.params.Text("to"))},
      any_time_(time_ == core::Window()) {}

bool Question::IsAbout(const core::Params& stored) const {
  // Most queries ask for neither, and need not look into what is stored.
  if (!list_.empty()) {
    const std::string list = ListOf(stored);
    if (!list.empty() && list != list_) return false;
  }
  if (any_time_) return true;
  const core::Event event = EventOf(stored);
  // Whole days go by the calendar: clocks may have changed between the two ends of the time.
  const auto before = [&event](const Time& a, const Time& b) {
    return event.all_day ? a.Reading() < b.Reading() : a < b;
  };
  const bool has_begun = !time_.to.IsSet() || before(event.start, time_.to);
  // It starts within the time or is still running when that begins: an event from 15:00 to 16:00
  // counts from 15:30 on, but no longer from 16:00 on.
  return has_begun && (!before(event.start, time_.from) || before(time_.from, event.end));
}

std::string AnswerLine(std::string_view capability, const core::Params& params) {
  for (const std::string_view key : {"title", "content", "text", "list"}) {
    if (std::string text = params.Text(key); !text.empty()) return text;
  }
  return std::string(capability);
}

Result<size_t> FindTitle(std::span<const std::string> titles, std::string_view spoken, std::string_view name) {
  const std::string wanted = text::Lower(text::Trim(spoken));
  std::vector<size_t> equal;
  std::vector<size_t> similar;
  for (size_t i = 0; i < titles.size(); ++i) {
    const std::string title = text::Lower(text::Trim(titles[i]));
    // Every title contains the empty string, so a blank wish has to be turned away here.
    if (wanted.empty() || !title.contains(wanted)) continue;
    similar.push_back(i);
    if (title == wanted) equal.push_back(i);
  }
  // Equal titles beat those that merely hold the words: "Milch kaufen" finds itself beside "Milch
  // kaufen gehen". Two equal ones remain ambiguous.
  const std::vector<size_t>& matches = equal.empty() ? similar : equal;
  if (matches.size() == 1) return matches.front();
  const std::string quoted = text::Quote(spoken);
  return Error(matches.empty() ? Format("no open {} matches {}", name, quoted)
                               : Format("{} open {}s match {}", matches.size(), name, quoted),
               Failure(matches.empty() ? "not_found" : "", true));
}

}  // namespace kesp::capability

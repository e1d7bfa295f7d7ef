/*
 * Asks each source for its events in the window and makes one list of them, sorted by start. The
 * first source has to answer, or its error is the result; others that fail are logged and left
 * out. Events with the same key become one: the earliest source's version stays, and later copies
 * only fill its gaps.
 */
#include "calendar/listing.h"

#include <algorithm>
#include <chrono>
#include <map>
#include <utility>

#include "base/each_of.h"
#include "base/log.h"
#include "base/text.h"

namespace kesp::calendar {
namespace {

using Events = std::vector<core::Event>;

constexpr std::chrono::seconds kPatience(4);  // for calendars that may be missing: somebody waits for an answer

// Takes from a copy what the event itself does not know.
void Complete(core::Event& event, core::Event copy) {
  for (const auto field : {&core::Event::kind, &core::Event::customer, &core::Event::location}) {
    if ((event.*field).empty()) event.*field = std::move(copy.*field);
  }
  if (event.attendees.empty()) event.attendees = std::move(copy.attendees);
  if (!event.end.IsSet()) event.end = copy.end;
}

}  // namespace

// Built from the seconds alone, so the zone an event is shown in makes no difference. Cut after 16
// characters, 16:00:00 and 16:00:30 give the same key.
std::string KeyOf(const core::Event& event) {
  const std::string minute = Rfc3339(Time(event.start.seconds())).substr(0, 16);
  return Format("{}|{}", minute, text::Lower(text::Trim(event.title)));
}

Result<Events> ListAll(const Context& ctx, std::span<const std::shared_ptr<Source>> sources,
                       const core::Window& window) {
  const auto list = [&](const Context& life, size_t place) {
    const Context limited = place == 0 ? life : life.Within(kPatience);
    return Wrap(sources[place]->Name(), sources[place]->List(limited, window));
  };
  std::vector<Result<Events>> listed = EachOf<Events>(ctx, sources.size(), sources.size(), list);
  if (!listed.empty() && !listed.front()) return std::move(listed.front()).error();

  Events all;
  std::map<std::string, size_t> places;  // by key
  for (Result<Events>& events : listed) {
    if (!events) {
      log::Warn("calendar left out", {{"err", events.error()}});
      continue;
    }
    for (core::Event& event : *events) {
      if (!Touches(event, window)) continue;
      // Holds an index, as `all` may move its events when it grows. Sorting has to wait until the
      // merging is done, or the indexes would point at other events.
      const auto [known, is_new] = places.try_emplace(KeyOf(event), all.size());
      if (is_new) {
        all.push_back(std::move(event));
      } else {
        Complete(all[known->second], std::move(event));
      }
    }
  }
  std::ranges::stable_sort(all, {}, &core::Event::start);
  return all;
}

}  // namespace kesp::calendar

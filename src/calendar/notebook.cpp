/*
 * Shows the "event.create" entries of the journal as calendar events and turns writes into changes
 * of such entries; no event is kept here. Create packs a draft into the parameters of an action,
 * and Read makes an event of an entry again, with its times in zone_. List unrolls each series
 * into its appointments, which all carry the id of their one entry.
 */
#include "calendar/notebook.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "base/recurrence.h"
#include "capability/stored.h"

namespace kesp::calendar {
namespace {

constexpr char kEvent[] = "event.create";

// As reminders of appointments read it, too.
json::Object TimeOf(const Time& start, const Time& end, bool all_day) {
  const std::string begin = Rfc3339(start);
  json::Object time = {{"type", "range"}, {"end", Rfc3339(EndOf(start, end, all_day))}};
  // A whole day is stored as the date that the start shows in its own zone, but with a full end:
  // 2026-05-05T00:00:00+02:00 without an end gives the date 2026-05-05 and the end
  // 2026-05-06T00:00:00+02:00.
  if (all_day) {
    time.Set("date", begin.substr(0, begin.find('T')));
  } else {
    time.Set("start", begin);
  }
  return time;
}

// Empty for a single appointment. List uses the reference while it still holds the entry.
const std::string& SeriesOf(const capture::Entry& entry) {
  return entry.params.values()["time"]["rrule"].TextOrEmpty();
}

}  // namespace

Result<std::vector<core::Event>> Notebook::List(const Context&, const core::Window& window) {
  std::vector<core::Event> events;
  for (const capture::Journal::EntryPtr& entry : journal_.List(kEvent)) {
    core::Event event = Read(*entry);
    if (entry->done || !event.start.IsSet()) continue;
    const std::string& rrule = SeriesOf(*entry);
    if (rrule.empty()) {
      if (Touches(event, window)) events.push_back(std::move(event));
      continue;
    }
    // A write by this id would reach the entry, and with it the whole series.
    event.read_only = true;
    const Duration length = event.end - event.start;
    const Time first = event.start;
    // The search starts one length before the window, to find an appointment that is already
    // running. With a window from 10:00 and a length of two hours it looks behind 8:00, as one
    // that starts at 8:00 is over by 10:00. It goes back no further than one tick before the first
    // appointment, so that this one is still found.
    const Time before = std::max(first - Duration(1), window.from - length).In(zone_);
    for (auto next = NextOccurrence(rrule, first, before); next && (!window.to.IsSet() || *next < window.to);
         next = NextOccurrence(rrule, first, *next)) {
      event.start = *next;
      event.end = *next + length;
      if (Touches(event, window)) events.push_back(event);
      // A series may have no end, so for a window without one it gives at most one appointment.
      if (!window.to.IsSet()) break;
    }
  }
  // Entries are worked through one by one, so the appointments of a series still have to be mixed
  // with the others.
  std::ranges::stable_sort(events, {}, &core::Event::start);
  return events;
}

Result<core::Event> Notebook::Create(const Context& ctx, std::string_view key, const Draft& draft) {
  json::Object time = TimeOf(draft.start, draft.end, draft.all_day);
  // Goes inside the time, where SeriesOf looks for it.
  if (!draft.rrule.empty()) time.Set("rrule", draft.rrule);
  core::Action action = {.capability = kEvent, .params = {{"title", draft.title}, {"time", std::move(time)}}};
  if (!draft.location.empty()) action.params.Set("location", draft.location);
  const std::string id = TRY(journal_.Execute(ctx, key, action));
  const capture::Journal::EntryPtr entry = journal_.Get(id);
  // Execute gives just an id, and by the time the entry is fetched it may have been deleted.
  if (entry == nullptr) return Failed("gone", "the event was deleted", true);
  return Read(*entry);
}

Result<core::Event> Notebook::Update(const Context&, const core::Event& event, const Change& change) {
  capture::Change changed;
  if (!change.title.empty()) changed.text = change.title;
  if (change.start.IsSet()) changed.time = TimeOf(change.start, change.end, change.all_day);
  const Result<capture::Journal::EntryPtr> entry = journal_.Set(event.id, changed);
  if (entry) return Read(**entry);
  return entry.error().Is<capture::UnknownEntry>() ? Failed("not_found", "no such event", true) : entry.error();
}

Result<> Notebook::Delete(const Context&, const core::Event& event, bool) {
  const Result<capture::Journal::EntryPtr> deleted = journal_.Set(event.id, {.deleted = true});
  // An entry that the journal does not know counts as deleted, whereas Update reports it as
  // "not_found".
  if (!deleted && !deleted.error().Is<capture::UnknownEntry>()) return deleted.error();
  return {};
}

core::Event Notebook::Read(const capture::Entry& entry) const {
  core::Event event = capability::EventOf(entry.params, zone_);
  // Comes back without id and source; List leaves such an entry out.
  if (!event.start.IsSet()) return event;
  // The start has to be in zone_ before EndOf is called, which takes the day, and the midnight
  // that ends it, from the zone of the start.
  event.start = event.start.In(zone_);
  event.end = EndOf(event.start, event.end, event.all_day).In(zone_);
  event.id = entry.id;
  event.source = Name();
  return event;
}

}  // namespace kesp::calendar

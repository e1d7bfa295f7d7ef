/*
 * Keeps events in a vector and looks them up by id, with one mutex around each access to it.
 * Create, Update and Delete first refuse a calendar that is read-only as a whole, then note what
 * they changed in writes_. Store and Find do not lock, since their callers hold the mutex already
 * and it cannot be taken twice. Events are handed out as copies, so nobody outside holds a
 * reference into the vector.
 */
#include "calendar/memory.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "base/text.h"

namespace kesp::calendar {
namespace {

std::string Line(std::string_view what, std::string_view id, bool notify) {
  return Format("{} {}{}", what, id, notify ? " notify" : "");
}

Error Forbidden(std::string_view what) {
  return Failed("forbidden", Format("only the organizer can {} this event", what), true, 403);
}

}  // namespace

core::Event Memory::Add(core::Event event) {
  const std::unique_lock lock(mutex_);
  return Store(std::move(event));
}

std::vector<std::string> Memory::Writes() const {
  const std::unique_lock lock(mutex_);
  return writes_;
}

capability::CalendarCaps Memory::Caps() const {
  return {.create = !read_only_, .update = !read_only_, .remove = !read_only_, .notify = !read_only_};
}

Result<std::vector<core::Event>> Memory::List(const Context&, const core::Window& window) {
  const std::unique_lock lock(mutex_);
  std::vector<core::Event> found;
  std::ranges::copy_if(events_, std::back_inserter(found),
                       [&window](const core::Event& event) { return Touches(event, window); });
  // Events that start at the same time stay in the order in which they were added.
  std::ranges::stable_sort(found, {}, &core::Event::start);
  return found;
}

Result<core::Event> Memory::Create(const Context&, std::string_view key, const Draft& draft) {
  if (read_only_) return ReadOnly();
  const std::unique_lock lock(mutex_);
  // A key outlives its event, so two lookups are needed. If the event still stands, it is given as
  // it is now, later changes included, and nothing is written. If it was deleted, the call creates
  // a new one.
  const auto made = by_key_.find(key);
  const auto stored = made != by_key_.end() ? Find(made->second) : events_.end();
  if (stored != events_.end()) return *stored;

  core::Event event = Store({.title = draft.title,
                             .start = draft.start,
                             .end = EndOf(draft.start, draft.end, draft.all_day),
                             .all_day = draft.all_day,
                             .location = draft.location,
                             .attendees = draft.attendees,
                             .calendar = draft.calendar});
  // Must replace the id of a deleted event: if the old one stayed, each further call with this key
  // would create yet another event.
  by_key_.insert_or_assign(std::string(key), event.id);
  writes_.push_back(Line("create", event.id, false));
  return event;
}

Result<core::Event> Memory::Update(const Context&, const core::Event& event, const Change& change) {
  if (read_only_) return ReadOnly();
  const std::unique_lock lock(mutex_);
  const auto stored = Find(event.id);
  if (stored == events_.end()) return Failed("not_found", "no such event", true, 404);
  // The stored event decides, not the flag in the copy that the caller passes.
  if (stored->read_only) return Forbidden("change");

  if (!change.title.empty()) stored->title = change.title;
  // Start, end and whole day change together. The old length is not carried over: without a new
  // end, EndOf gives an hour or the day. Without a new start, the other two are ignored.
  if (change.start.IsSet()) {
    stored->start = change.start;
    stored->end = EndOf(change.start, change.end, change.all_day);
    stored->all_day = change.all_day;
  }
  writes_.push_back(Line("update", event.id, change.notify));
  return *stored;
}

Result<> Memory::Delete(const Context&, const core::Event& event, bool notify) {
  if (read_only_) return ReadOnly();
  const std::unique_lock lock(mutex_);
  const auto stored = Find(event.id);
  // Succeeds without a line in writes_, so that deleting twice is noted once.
  if (stored == events_.end()) return {};
  if (stored->read_only) return Forbidden("delete");
  events_.erase(stored);
  writes_.push_back(Line("delete", event.id, notify));
  return {};
}

core::Event Memory::Store(core::Event event) {
  // Counts events that bring their own id, too: after one with the id "t", the next without an id
  // becomes "mem-2".
  ++last_id_;
  if (event.id.empty()) event.id = Format("mem-{}", last_id_);
  if (event.calendar.empty()) event.calendar = "primary";
  event.source = name_;
  events_.push_back(event);
  return event;
}

std::vector<core::Event>::iterator Memory::Find(std::string_view id) {
  return std::ranges::find(events_, id, &core::Event::id);
}

}  // namespace kesp::calendar

/*
 * Carries out event actions on one provider and answers queries from all sources through ListAll.
 * ExecuteEvent passes an action to Write, which checks what the provider can do and goes on to
 * Create, Move or Remove; then Forget tells the sources that their earlier listings are out of
 * date. Undo calls Move or Remove directly. In a dry run the provider is not written to, and the
 * resulting event is worked out from the parameters.
 */
#include "calendar/target.h"

#include <algorithm>
#include <utility>

#include "base/contains.h"
#include "base/text.h"
#include "calendar/listing.h"
#include "capability/stored.h"
#include "people/phonetic.h"

namespace kesp::calendar {
namespace {

// What stands around the name of a calendar.
constexpr std::string_view kAround[] = {"im",  "in", "den", "dem", "der",      "meinem",  "meinen",
                                        "the", "my", "on",  "to",  "kalender", "calendar"};
constexpr std::string_view kEndings[] = {"kalender", "calendar"};

// A time that is missing or cannot be read comes back unset, not as an error.
Time ReadTime(const core::Params& params, std::string_view key) {
  return ParseRfc3339(params.Text(key)).value_or(Time());
}

// The event that an action is about, as far as its parameters know it.
Result<core::Event> Meant(const core::Params& params) {
  // The id is all that must be there; title and times may stay empty.
  if (params.Text("event_id").empty()) return Failed("not_found", "no event id", true);
  return core::Event{.title = params.Text("resolved"),
                     .start = ReadTime(params, "resolved_start"),
                     .end = ReadTime(params, "resolved_end"),
                     .all_day = params.Flag("resolved_all_day"),
                     .id = params.Text("event_id"),
                     .calendar = params.Text("event_calendar")};
}

// An error after which nobody tries again.
Error Final(const Error& error) {
  // Text, kind and status stay, and just the final flag is set. The error is built directly,
  // because Failed would put "calendar" and the kind in front of a text that has them already.
  if (const auto* failure = error.As<capability::Failure>()) {
    return Error(error.text(), capability::Failure(failure->kind, true, failure->status));
  }
  const std::string kind = capability::FailureKind(error);
  return Failed(kind.empty() ? "unavailable" : kind, error.text(), true);
}

// By which a calendar is known, however it was said: "in meinem Arbeits Kalender" and "Arbeitskalender" are "arbeits".
std::string NameIn(std::string_view said) {
  std::string name;
  for (std::string_view word : people::Tokens(said)) {
    if (Contains(kAround, word)) continue;
    for (const std::string_view ending : kEndings) {
      if (word.ends_with(ending)) word.remove_suffix(ending.size());
    }
    // Joined without blanks, so that a name said in two words equals one written as a single word:
    // "Team Nord" becomes "teamnord".
    name += word;
  }
  return name;
}

}  // namespace

std::vector<capability::Trait> Target::Traits() const { return {"due", "duration", "attendees", "location", "query"}; }

capability::CalendarCaps Target::Caps() const {
  return options_.provider != nullptr ? options_.provider->Caps() : capability::CalendarCaps();
}

Result<core::Event> Target::ExecuteEvent(const Context& ctx, std::string_view key, const core::Action& action) {
  // Not with TRY, which would return on a failure before Forget is reached.
  Result<core::Event> written = Write(ctx, key, action);
  Forget();
  return written;
}

// Also after a failure: it may be only the answer that got lost.
void Target::Forget() const {
  // Nothing was written, so what the sources keep still holds.
  if (options_.dry_run) return;
  for (const std::shared_ptr<Source>& source : options_.sources) source->Forget();
}

Result<std::string> Target::Execute(const Context& ctx, std::string_view key, const core::Action& action) {
  core::Event event = TRY(ExecuteEvent(ctx, key, action));
  return std::move(event.id);
}

Result<> Target::Undo(const Context& ctx, const core::Action& done) {
  // The event as it stood after the action. Without it there is nothing to take back, and one with
  // attendees is refused.
  const std::optional<core::Event> event = done.params.As<core::Event>("stored");
  const bool is_new = done.capability == "event.create";
  const bool can_undo = (is_new || done.capability == "event.move") && event && event->attendees.empty();
  if (!can_undo) return Failed("bad_request", done.capability + " cannot be taken back", true);
  // A new event is removed. A moved one goes back to the "resolved" times, which Meant reads. If
  // these are missing, or there is no event id, the start is unset and Move refuses. Attendees are
  // not told in either case.
  const Result<core::Event> undone =
      is_new ? Remove(ctx, *event, false) : Move(ctx, *event, Meant(done.params).value_or(core::Event()), false);
  Forget();
  if (!undone) return undone.error();
  return {};
}

Result<core::Event> Target::Write(const Context& ctx, std::string_view key, const core::Action& action) const {
  const std::string& capability = action.capability;
  const capability::CalendarCaps caps = Caps();
  // Errors of Create go out as they are, so they may be tried again: the key makes a second call
  // give the event of the first. Move and Remove take no key, and their errors are made final
  // below.
  if (capability == "event.create") return caps.create ? Create(ctx, key, action) : ReadOnly();
  const bool moves = capability == "event.move";
  const bool cancels = capability == "event.cancel";
  if (!moves && !cancels && capability != "event.delete") {
    return Failed("bad_request", "calendar cannot " + capability, true);
  }
  // Moving needs the right to update; cancelling and deleting both need the right to remove.
  if (!(moves ? caps.update : caps.remove)) return ReadOnly();
  const core::Event event = TRY(Meant(action.params));
  // Meant has read which event it is, and EventOf reads the new time from the same parameters.
  // Attendees hear of a move if the action says so, of a cancellation if the provider can tell
  // them, and of a deletion not at all.
  const Result<core::Event> written =
      moves ? Move(ctx, event, capability::EventOf(action.params, options_.zone), action.params.Flag("notify"))
            : Remove(ctx, event, cancels && caps.notify);
  return written ? written : Final(written.error());
}

Result<core::Event> Target::Create(const Context& ctx, std::string_view key, const core::Action& action) const {
  // Comes before the dry run is split off, so that a missing time, an unknown calendar or a
  // missing address shows up there, too.
  const Draft draft = TRY(DraftOf(action));
  if (options_.dry_run) {
    return core::Event{.title = draft.title,
                       .start = draft.start,
                       .end = EndOf(draft.start, draft.end, draft.all_day),
                       .all_day = draft.all_day,
                       .location = draft.location,
                       .calendar = draft.calendar};
  }
  core::Event event = TRY(options_.provider->Create(ctx, key, draft));
  // If the provider gives no attendees back, the invited people are filled in by name. An event
  // that looked as if it had none could be taken back by Undo.
  if (event.attendees.empty()) event.attendees = action.params.Texts("invite");
  return event;
}

Result<core::Event> Target::Move(const Context& ctx, const core::Event& event, const core::Event& to,
                                 bool notify) const {
  // Also what ends an Undo that does not know the old time.
  if (!to.start.IsSet()) return Failed("bad_request", "move without a new time", true);
  if (!options_.dry_run) {
    // No title is passed, so the provider leaves it as it is.
    return options_.provider->Update(ctx, event,
                                     {.start = to.start, .end = to.end, .all_day = to.all_day, .notify = notify});
  }
  core::Event moved = event;
  moved.start = to.start;
  // Derived from the new start alone, as a provider that uses EndOf does it: a move to 15:00
  // without an end lasts until 16:00, however long the event was before.
  moved.end = EndOf(to.start, to.end, to.all_day);
  moved.all_day = to.all_day;
  return moved;
}

Result<core::Event> Target::Remove(const Context& ctx, const core::Event& event, bool notify) const {
  // Delete gives no event back, so the caller gets the one it passed in, as far as the parameters
  // knew it.
  if (!options_.dry_run) TRY(options_.provider->Delete(ctx, event, notify));
  return event;
}

Result<Draft> Target::DraftOf(const core::Action& action) const {
  const core::Event event = capability::EventOf(action.params, options_.zone);
  if (!event.start.IsSet()) return Failed("bad_request", "event without a time", true);
  std::string calendar = TRY(CalendarOf(action.params.Text("calendar")));
  Draft draft = {.calendar = std::move(calendar),
                 .title = capability::AnswerLine(action.capability, action.params),
                 .start = event.start,
                 .end = event.end,
                 .all_day = event.all_day,
                 .location = event.location,
                 .rrule = action.params.values()["time"]["rrule"].TextOrEmpty()};
  for (const std::string& person : action.params.Texts("invite")) {
    if (person.empty()) continue;
    // Checked per person, so a calendar that cannot notify still takes events without invitations.
    if (!Caps().notify) return Failed("bad_request", "this calendar cannot send invitations", true);
    std::string address = options_.address(person);
    // One person without an address fails the whole action before anything is written, rather than
    // being left out silently.
    if (address.empty()) return Failed("bad_request", "no e-mail address for " + person, true);
    draft.attendees.push_back(std::move(address));
  }
  return draft;
}

// The id of the calendar that is meant; empty for the usual one.
Result<std::string> Target::CalendarOf(const std::string& spoken) const {
  const std::string name = NameIn(spoken);
  // "in meinem Kalender" consists of surrounding words alone and so means the usual calendar.
  if (name.empty()) return "";
  for (const Named& calendar : options_.calendars) {
    std::vector<std::string> names = calendar.aliases;
    names.insert(names.end(), {calendar.name, calendar.id});
    // Known names go through NameIn as well, so an alias "Arbeitskalender" fits a spoken "Arbeits
    // Kalender". As `name` is not empty here, a known name of which nothing is left cannot match.
    // If several calendars fit, the first in the options is taken.
    if (std::ranges::any_of(names, [&name](const std::string& known) { return NameIn(known) == name; })) {
      return calendar.id;
    }
  }
  return Failed("no_calendar", Format("no calendar named {}", text::First(text::Trim(spoken), 60)), true);
}

Result<std::vector<core::Event>> Target::QueryEvents(const Context& ctx, const core::Action& action) {
  const core::Window window = {ReadTime(action.params, "from"), ReadTime(action.params, "to")};
  // Also refuses a `from` that could not be read, and a window that is empty or runs backwards.
  if (!window.from.IsSet() || window.to <= window.from) return Error("calendar: no time window");
  std::vector<core::Event> events = TRY(ListAll(ctx, options_.sources, window));
  if (action.params.Text("filter") == "customer") events = options_.customers.Among(ctx, events);
  const int64_t limit = action.params.Int("limit");
  // Cuts after the filter, so a limit of 3 gives the first three events with customers, not those
  // among the first three. Zero or less means no limit. The comparison takes a signed and an
  // unsigned number without converting either.
  if (limit > 0 && std::cmp_less(limit, events.size())) events.resize(limit);
  return events;
}

Result<std::vector<std::string>> Target::Query(const Context& ctx, const core::Action& action) {
  const std::vector<core::Event> events = TRY(QueryEvents(ctx, action));
  std::vector<std::string> titles;
  for (const core::Event& event : events) titles.push_back(event.title);
  return titles;
}

}  // namespace kesp::calendar

/*
 * Lists, creates, changes and deletes events through Google's calendar API. List asks the
 * calendars side by side and merges their events by start; Create and Update build a JSON body and
 * leave it to Write, which gives back the event as stored. Writing is made to survive lost
 * answers: an id is derived from the key of the request, so a repeat finds the first event, and
 * after a timeout the calendar is looked at to see what has happened. ToGoogle and FromGoogle
 * translate times, and ToEvent drops what is no appointment of the user.
 */
#include "calendar/google.h"

#include <algorithm>
#include <chrono>
#include <iterator>
#include <optional>
#include <utility>

#include "base/each_of.h"
#include "base/hash.h"
#include "base/http/url.h"
#include "base/text.h"

namespace kesp::calendar {
namespace {

constexpr char kName[] = "google";
constexpr char kUrl[] = "https://www.googleapis.com/calendar/v3/";
constexpr size_t kAtOnce = 8;
// With 250 events asked for per page, this allows up to 2500 items for one calendar.
constexpr int kMostPages = 10;

// What Google's calendar means by these, unlike its other services: an event of this id exists; it exists no more.
constexpr int kExists = 409;
constexpr int kGone = 410;

google::Api::Options ApiOptions(const Google::Options& options) {
  google::Api::Options api = {
      .url = options.url.empty() ? kUrl : options.url,
      .tokens = options.tokens,
      .service = "the calendar",
      .failed = Failed,
      .refusals = {{kExists, "bad_request", false}, {kGone, "gone", true}},
  };
  // Without a limit of its own, the API client keeps the one it comes with.
  if (options.limit > Duration()) api.limit = options.limit;
  return api;
}

// Ids of calendars may look like mail addresses; encoding keeps such an id one segment of the
// path.
std::string EventsOf(std::string_view calendar) { return Format("calendars/{}/events", http::EncodeSegment(calendar)); }

std::string PathOf(std::string_view calendar, std::string_view id) {
  return EventsOf(calendar) + "/" + http::EncodeSegment(id);
}

// The id of the event that is made for a key, so that no second one can be. Google takes digits and letters up to "v".
std::string IdFor(std::string_view key) {
  // 32 digits of 5 bits each take 160 bits, the first 20 bytes of the hash, and nothing is left
  // over. The same key gives the same id each time.
  constexpr std::string_view kDigits = "0123456789abcdefghijklmnopqrstuv";
  constexpr size_t kLength = 32;
  std::string id;
  unsigned bits = 0;
  int count = 0;
  for (const unsigned char byte : Sha256(Format("kesp:{}", key)).substr(0, kLength * 5 / 8)) {
    // Digits already written stay in the upper bits until they are shifted out, which does no
    // harm, as the mask below takes only five.
    bits = bits << 8 | byte;
    count += 8;
    while (count >= 5) {
      count -= 5;
      // A first byte of 255 gives 255 >> 3 = 31, the digit "v", and leaves three bits for the next
      // one.
      id += kDigits[bits >> count & 31];
    }
  }
  return id;
}

json::Object ToGoogle(const Time& time, bool all_day, const Zone& zone) {
  // The day is the one that the time shows in its own zone. It is not converted, since that could
  // move it to the day before or after.
  if (all_day) return {{"date", ToText(CivilDay(time.Reading()))}};
  json::Object written = {{"dateTime", Rfc3339(time.In(zone).WholeSeconds())}};
  // A zone without a name is left to the offset within dateTime.
  if (const std::string name = zone.Name(); !name.empty()) written.Set("timeZone", name);
  return written;
}

// For an event that has a time already: Google keeps every member that it is not told of, and refuses a time of both
// kinds.
json::Object InPlace(json::Object time) {
  // Members that are not set are sent as null, which clears them. When an all-day event gets a
  // time, "date" has to go, or the event would have both kinds.
  for (const char* member : {"date", "dateTime", "timeZone"}) {
    if (time.Find(member) == nullptr) time.Set(member, json::Value());
  }
  return time;
}

// An unset time when there is none that can be read.
Time FromGoogle(const json::Value& written, const Zone& zone) {
  // A dateTime that is there but cannot be read gives an unset time; "date" is not tried in its
  // place.
  if (const std::string* time = written["dateTime"].Text()) return ParseRfc3339(*time).value_or(Time()).In(zone);
  const std::optional<CivilDay> day = ParseDay(written["date"].TextOrEmpty());
  return day ? Time::At(CivilSecond(*day), zone) : Time();
}

std::string NameOf(const json::Value& person) {
  const std::string_view name = text::Trim(person["displayName"].TextOrEmpty());
  return name.empty() ? person["email"].TextOrEmpty() : std::string(name);
}

Error WithoutId() { return Failed("not_found", "event without id", true); }

// Of the answer that the error tells of; 0 without one.
int StatusOf(const Error& error) {
  const auto* failure = error.As<capability::Failure>();
  return failure != nullptr ? failure->status : 0;
}

// Whether the calendar may have done all the same what it was asked for: it took it, perhaps, and then said nothing.
bool MayBeDone(const Error& error) {
  const std::string kind = capability::FailureKind(error);
  // With a status the server has answered, so the outcome is known. Only silence or a broken
  // connection leaves it open.
  return StatusOf(error) == 0 && (kind == "timeout" || kind == "unavailable");
}

// Whether the event is as it was to become.
bool HasBecome(const json::Value& event, const json::Value& wanted, const Zone& zone) {
  // What was not asked for is not compared: after a change of title alone, the times play no part.
  // Times are parsed first, so two ways of writing the same one do not count as a difference.
  const auto has_time = [&](const char* member) {
    return wanted[member].IsNull() || FromGoogle(event[member], zone) == FromGoogle(wanted[member], zone);
  };
  const bool has_title = wanted["summary"].IsNull() || event["summary"] == wanted["summary"];
  return has_title && has_time("start") && has_time("end");
}

// None for what is no appointment of the user: cancelled, declined, or only the place where they work.
std::optional<core::Event> ToEvent(const json::Value& item, const std::string& calendar, const Zone& zone) {
  const Time start = FromGoogle(item["start"], zone);
  // Without a start there is nothing to place in a calendar, so this also drops items whose time
  // cannot be read.
  if (!start.IsSet() || item["status"] == "cancelled" || item["eventType"] == "workingLocation") return std::nullopt;
  core::Event event = {
      .title = std::string(text::Trim(item["summary"].TextOrEmpty())),
      .start = start,
      .end = FromGoogle(item["end"], zone),
      .all_day = item["start"]["dateTime"].Text() == nullptr,
      .location = item["location"].TextOrEmpty(),
      .source = kName,
      .id = item["id"].TextOrEmpty(),
      .calendar = calendar,
  };
  if (event.all_day) event.end = EndOf(start, event.end, true);

  for (const json::Value& attendee : item["attendees"].ListOrEmpty()) {
    const bool is_user = attendee["self"] == true;
    // Drops the whole event, whatever has been gathered of it so far.
    if (is_user && attendee["responseStatus"] == "declined") return std::nullopt;
    std::string name = NameOf(attendee);
    // Neither the user nor rooms and equipment are listed among the attendees.
    if (!is_user && attendee["resource"] != true && !name.empty()) event.attendees.push_back(std::move(name));
  }

  const json::Value& organizer = item["organizer"];
  // An event without an organizer counts as the user's own. One by somebody else can be changed
  // only where its guests may do so.
  event.read_only = !organizer.IsNull() && organizer["self"] != true && item["guestsCanModify"] != true;
  if (event.read_only) event.organizer = NameOf(organizer);
  return event;
}

http::Parameter SendUpdates(bool notify) { return {"sendUpdates", notify ? "all" : "none"}; }

// Built from the seconds alone, which leaves the zone of the time behind.
std::string InUtc(const Time& time) { return Rfc3339(Time(time.seconds())); }

}  // namespace

// Reads options_ and not the parameter, which has been moved from by then.
Google::Google(Options options) : options_(std::move(options)), api_(ApiOptions(options_)) {}

capability::CalendarCaps Google::Caps() const {
  return {.create = true, .update = true, .remove = true, .notify = true};
}

Result<std::vector<core::Event>> Google::List(const Context& ctx, const core::Window& window) {
  using Events = std::vector<core::Event>;
  // Each place stands for one calendar of the options.
  const auto list = [&](const Context& life, size_t place) { return ListOne(life, options_.calendars[place], window); };
  Events all;
  for (Result<Events>& events : EachOf<Events>(ctx, options_.calendars.size(), kAtOnce, list)) {
    // One calendar that fails makes the whole listing fail, so that a partial one is not taken for
    // complete.
    if (!events) return std::move(events).error();
    std::ranges::move(*events, std::back_inserter(all));
  }
  // Each calendar comes sorted, but together they are not. Being stable, the sort keeps events of
  // the same start in the order of the calendars.
  std::ranges::stable_sort(all, {}, &core::Event::start);
  return all;
}

Result<std::vector<core::Event>> Google::ListOne(const Context& ctx, const std::string& calendar,
                                                 const core::Window& window) const {
  // "singleEvents" has Google break series up into their single dates, and ordering by start is
  // allowed only together with it.
  std::vector<http::Parameter> query = {{"maxResults", "250"}, {"orderBy", "startTime"}, {"singleEvents", "true"}};
  // A bound that is not set is left out, and the listing is open on that side.
  if (window.from.IsSet()) query.push_back({"timeMin", InUtc(window.from)});
  if (window.to.IsSet()) query.push_back({"timeMax", InUtc(window.to)});
  if (const std::string zone = options_.zone.Name(); !zone.empty()) query.push_back({"timeZone", zone});

  std::vector<core::Event> events;
  std::string page;
  for (int pages = 0; pages < kMostPages; ++pages) {
    // The query is copied for each page, so page tokens do not pile up in it.
    google::Api::Call call = {.path = EventsOf(calendar), .query = query};
    if (!page.empty()) call.query.push_back({"pageToken", page});
    const json::Value answer = TRY(api_.Ask(ctx, call));
    for (const json::Value& item : answer["items"].ListOrEmpty()) {
      if (std::optional<core::Event> event = ToEvent(item, calendar, options_.zone)) {
        events.push_back(*std::move(event));
      }
    }
    page = answer["nextPageToken"].TextOrEmpty();
    // Without a further token this was the last page.
    if (page.empty()) return events;
  }
  // An error and not a shortened list: whoever asks would otherwise take missing events for free
  // time.
  return Failed("unavailable", Format("more than {} pages of events", kMostPages));
}

Result<core::Event> Google::Create(const Context& ctx, std::string_view key, const Draft& draft) {
  const std::string& calendar = CalendarOf(draft.calendar);
  // A repeated request with the same key meets the event of the first one, and Write then fetches
  // that.
  const std::string id = IdFor(key);
  json::Object body = {
      {"id", id},
      {"summary", draft.title},
      {"start", ToGoogle(draft.start, draft.all_day, options_.zone)},
      {"end", ToGoogle(EndOf(draft.start, draft.end, draft.all_day), draft.all_day, options_.zone)},
  };
  if (!draft.location.empty()) body.Set("location", draft.location);
  if (!draft.attendees.empty()) {
    json::Array attendees;
    for (const std::string& address : draft.attendees) attendees.push_back(json::Object{{"email", address}});
    body.Set("attendees", std::move(attendees));
  }
  if (!draft.rrule.empty()) {
    // Accepts a rule with or without its prefix: "FREQ=WEEKLY" is sent as "RRULE:FREQ=WEEKLY".
    const std::string_view prefix = draft.rrule.starts_with("RRULE:") ? "" : "RRULE:";
    body.Set("recurrence", json::Array{Format("{}{}", prefix, draft.rrule)});
  }
  return Write(ctx,
               {.method = "POST",
                .path = EventsOf(calendar),
                .query = {SendUpdates(!draft.attendees.empty())},
                .body = std::move(body)},
               calendar, id);
}

// Sends only what changes, as a PATCH leaves other members alone. An empty title means that the
// title stays, and both times stay unless a new start is given.
Result<core::Event> Google::Update(const Context& ctx, const core::Event& event, const Change& change) {
  if (event.id.empty()) return WithoutId();
  const std::string& calendar = CalendarOf(event.calendar);
  json::Object body;
  if (!change.title.empty()) body.Set("summary", change.title);
  if (change.start.IsSet()) {
    // Start and end are sent together, so that they are of the same kind, both days or both times.
    const Time end = EndOf(change.start, change.end, change.all_day);
    body.Set("start", InPlace(ToGoogle(change.start, change.all_day, options_.zone)));
    body.Set("end", InPlace(ToGoogle(end, change.all_day, options_.zone)));
  }
  return Write(ctx,
               {.method = "PATCH",
                .path = PathOf(calendar, event.id),
                .query = {SendUpdates(change.notify)},
                .body = std::move(body)},
               calendar, event.id);
}

Result<> Google::Delete(const Context& ctx, const core::Event& event, bool notify) {
  if (event.id.empty()) return WithoutId();
  const Result<json::Value> answer = api_.Ask(ctx, {.method = "DELETE",
                                                    .path = PathOf(CalendarOf(event.calendar), event.id),
                                                    .query = {SendUpdates(notify)},
                                                    .answered = false});
  // An event that is gone already is what was wanted, so deleting twice succeeds.
  if (answer || StatusOf(answer.error()) == kGone) return {};
  if (MayBeDone(answer.error())) {
    // Google still shows a deleted event for a while, as cancelled. Anything else found here
    // leaves the first error standing.
    const Result<json::Value> left = Look(ctx, CalendarOf(event.calendar), event.id);
    if (left && (*left)["status"] == "cancelled") return {};
  }
  return answer.error();
}

// The event as it stands there after a write without an answer. Whoever waits has waited for that already.
Result<json::Value> Google::Look(const Context& ctx, const std::string& calendar, const std::string& id) const {
  // A fresh look must not double the wait, but it cannot outlast the caller's own deadline either.
  constexpr std::chrono::seconds kPatience(2);
  return api_.Ask(ctx.Within(kPatience), {.path = PathOf(calendar, id)});
}

// Gives the event as it is stored now. It is fetched when only the answer got lost, or when an earlier attempt had
// created it.
Result<core::Event> Google::Write(const Context& ctx, const google::Api::Call& call, const std::string& calendar,
                                  const std::string& id) const {
  const bool creates = call.method == "POST";
  Result<json::Value> stored = api_.Ask(ctx, call);
  // Stays 0 for success and for an error without an answer; the branches below tell the two apart
  // by stored.
  const int status = stored ? 0 : StatusOf(stored.error());
  // A status of 200 to 299 within an error means that the write was accepted but its answer could
  // not be used. Fetching the event gives the answer anew.
  if ((creates && status == kExists) || (status >= 200 && status < 300)) {
    // Where it is not there after all, something on the way has answered in Google's place: it is to be tried again.
    if (Result<json::Value> found = api_.Ask(ctx, {.path = PathOf(calendar, id)})) stored = std::move(found);
  } else if (!stored && MayBeDone(stored.error())) {
    Result<json::Value> found = Look(ctx, calendar, id);
    // That the event is there proves nothing for an update, since it was there before. It counts
    // as written when title and times are as asked; otherwise the error stays.
    if (found && HasBecome(*found, call.body, options_.zone)) stored = std::move(found);
  }
  if (!stored) return std::move(stored).error();
  // ToEvent gives nothing for a cancelled event, as when a repeated request meets the id of one
  // that was deleted in between.
  if (std::optional<core::Event> event = ToEvent(*stored, calendar, options_.zone)) return *std::move(event);
  return Failed("gone", creates ? "the event of this request was deleted meanwhile" : "the event is cancelled", true);
}

// Gives a reference to the argument or into options_, so the argument has to outlive its use.
// Without a usual calendar the list must not be empty.
const std::string& Google::CalendarOf(const std::string& named) const {
  if (!named.empty()) return named;
  return options_.usual.empty() ? options_.calendars.front() : options_.usual;
}

}  // namespace kesp::calendar

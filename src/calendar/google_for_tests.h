// A small Google Calendar on the loopback for tests. Of a series it shows the first event.
#pragma once

#include <algorithm>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/http/service_for_tests.h"
#include "base/json.h"
#include "base/text.h"
#include "base/time.h"
#include "google/login_for_tests.h"

namespace kesp::calendar {

// Each request goes from `service_` to Answer, which admits it by `login_` and then reads or
// changes the JSON objects in `calendars_`. Tests reach the same objects through Add and Events,
// so each way in takes the lock, while the static helpers below expect it to be held already.
class TestGoogle final {
 public:
  google::TestLogin& login() { return login_; }
  http::TestService& service() { return service_; }

  // An account that may use it.
  google::Account account() const { return login_.account(service_.url() + kBase); }

  // Puts an event there as it stands.
  void Add(const std::string& calendar, json::Object event) {
    const std::unique_lock lock(mutex_);
    calendars_[calendar].push_back(std::move(event));
  }

  // All that the calendar ever held; what was deleted is "cancelled".
  std::vector<json::Object> Events(const std::string& calendar = "primary") const {
    // The copy is made under the lock, so that a request under way cannot change what the test
    // looks at.
    const std::unique_lock lock(mutex_);
    const auto found = calendars_.find(calendar);
    return found != calendars_.end() ? found->second : std::vector<json::Object>();
  }

 private:
  static constexpr char kBase[] = "/calendar/v3";

  struct Span {
    Time start;
    Time end;
  };

  static http::Response Show(const json::Object& event) { return {.body = json::Write(event)}; }

  http::Response Answer(const http::Request& request) {
    if (!login_.Admits(request)) return google::Refuse(401, "Invalid Credentials");
    const std::unique_lock lock(mutex_);
    const std::string_view url = request.url;
    const std::string_view path = url.substr(0, url.find('?'));
    // The leading slash makes the first part empty, so a calendar's id is part 4, "events" part 5
    // and an event's id part 6.
    const std::vector<std::string_view> parts = text::Split(path, "/");  // "/calendar/v3/calendars/ID/events/ID"
    if (!path.starts_with(kBase) || parts.size() < 6 || parts[3] != "calendars" || parts[5] != "events") {
      return google::Refuse(404, "");
    }
    // A calendar comes into being when it is first asked for; an unknown one is empty, not an
    // error.
    std::vector<json::Object>& events = calendars_[std::string(parts[4])];
    if (parts.size() == 6) return request.method == "POST" ? Insert(events, request.body) : List(events, request);

    const auto event = Find(events, parts[6]);
    if (event == events.end()) return google::Refuse(404, "Not Found");
    // Reading comes before the check for deletion: a deleted event can still be looked at, with
    // its status "cancelled", while changing or deleting it gives 410.
    if (request.method == "GET") return Show(*event);
    if ((*event)["status"] == "cancelled") return google::Refuse(410, "Resource has been deleted");
    if (request.method == "DELETE") {
      // The event stays in the list, so its id remains taken and Insert answers 409 to it from
      // then on.
      event->Set("status", "cancelled");
      return {.status = 204};
    }
    return Patch(*event, request.body);
  }

  static std::vector<json::Object>::iterator Find(std::vector<json::Object>& events, std::string_view id) {
    return std::ranges::find(events, id, [](const json::Object& event) { return event["id"].TextOrEmpty(); });
  }

  static http::Response Insert(std::vector<json::Object>& events, std::string_view body) {
    json::Object event = *json::Parse(body).value().Object();
    const std::string& id = event["id"].TextOrEmpty();
    // The caller has to choose the id: at least five characters of 0-9 and a-v. "r1#0" fails by
    // its length and its "#", and a missing id counts as empty and fails too.
    const bool is_id = id.size() >= 5 && id.find_first_not_of("0123456789abcdefghijklmnopqrstuv") == std::string::npos;
    if (!is_id || !SpanOf(event)) return google::Refuse(400, "Bad Request");
    // Deleted events count here as well, since Find does not look at the status.
    if (Find(events, id) != events.end()) {
      return google::Refuse(409, "The requested identifier already exists.");
    }
    event.Set("status", "confirmed");
    event.Set("organizer", json::Object{{"self", true}});
    events.push_back(event);
    return Show(event);
  }

  static http::Response Patch(json::Object& event, std::string_view body) {
    // The merged event is a copy that replaces the old one only when its times are proper, so a
    // refused change leaves nothing half done.
    const json::Value patched = Merge(event, json::Parse(body).value());
    if (!SpanOf(*patched.Object())) return google::Refuse(400, "Invalid start time.");
    event = *patched.Object();
    return Show(event);
  }

  // Member by member; null takes one away.
  static json::Value Merge(const json::Value& old, const json::Value& change) {
    // What is no object, a list for instance, replaces the old value as a whole.
    if (change.Object() == nullptr) return change;
    json::Object merged = old.Object() != nullptr ? *old.Object() : json::Object();
    for (const auto& [key, value] : *change.Object()) {
      if (value.IsNull()) {
        merged.Remove(key);
      } else {
        // Objects are merged in depth, so a start with "dateTime" that is sent only a "date" ends
        // up with both, and SpanOf refuses it. Who moves an event to whole days must send
        // "dateTime" as null along with it.
        merged.Set(key, Merge(merged[key], value));
      }
    }
    return merged;
  }

  // From when to when the event takes place; none when it does not say so properly: both by day or both by the clock.
  static std::optional<Span> SpanOf(const json::Object& event) {
    const auto read = [](const json::Value& time) -> Time {
      const std::string* day = time["date"].Text();
      const std::string* exact = time["dateTime"].Text();
      // Exactly one of the two must be there; with both or neither the time stays unset.
      if ((day == nullptr) == (exact == nullptr)) return {};
      return ParseRfc3339(day != nullptr ? *day + "T00:00:00Z" : *exact).value_or(Time());
    };
    const Span span = {read(event["start"]), read(event["end"])};
    // The end is exclusive and must lie after the start: a day from 2026-05-01 to 2026-05-01 is
    // refused, one to 2026-05-02 is proper. An event by the clock that repeats must also name the
    // time zone of its start.
    const bool is_proper = span.start.IsSet() && span.end > span.start &&
                           event["start"]["date"].IsNull() == event["end"]["date"].IsNull() &&
                           (event["recurrence"].IsNull() || event["start"]["dateTime"].IsNull() ||
                            event["start"]["timeZone"].Text() != nullptr);
    return is_proper ? std::optional(span) : std::nullopt;
  }

  // The events of the window by their start, a page at a time; a page's token is the number of those before it.
  static http::Response List(const std::vector<json::Object>& events, const http::Request& request) {
    const Time from = ParseRfc3339(http::ParameterOf(request, "timeMin")).value_or(Time());
    const Time to = ParseRfc3339(http::ParameterOf(request, "timeMax")).value_or(Time(INT64_MAX));
    std::vector<std::pair<Time, json::Object>> found;
    for (const json::Object& event : events) {
      const std::optional<Span> span = SpanOf(event);
      // Both borders are open: an event that ends just when the window begins is left out. One
      // without a proper span is always shown, so that tests can hand odd events to the client.
      const bool touches = !span || (span->start < to && span->end > from);
      if (touches && event["status"] != "cancelled") found.emplace_back(span ? span->start : Time(), event);
    }
    // Stable, so that events with the same start keep their order from one page to the next and
    // none is skipped or shown twice.
    std::ranges::stable_sort(found, {}, &std::pair<Time, json::Object>::first);

    // The request must say "maxResults", as `stoul` throws on an empty text.
    const size_t size = std::stoul(http::ParameterOf(request, "maxResults"));
    // The "0" in front turns a missing token into 0 and leaves others as they are: "0250" is read
    // as 250.
    const size_t first = std::stoul("0" + http::ParameterOf(request, "pageToken"));
    json::Array items;
    for (size_t i = first; i < std::min(first + size, found.size()); ++i) items.push_back(found[i].second);
    json::Object page = {{"items", std::move(items)}};
    // With 600 events and a size of 250 the tokens are "250" and "500"; the third page has none,
    // which ends the list.
    if (first + size < found.size()) page.Set("nextPageToken", std::to_string(first + size));
    return Show(page);
  }

  google::TestLogin login_;
  mutable std::mutex mutex_;  // guards `calendars_`
  std::map<std::string, std::vector<json::Object>> calendars_;
  // Declared last, so that it is built after all that Answer uses and destroyed before it.
  http::TestService service_{[this](const http::Request& request) { return Answer(request); }};
};

}  // namespace kesp::calendar

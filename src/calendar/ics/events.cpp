#include "calendar/ics/events.h"

#include <algorithm>
#include <chrono>
#include <cstdint>
#include <iterator>
#include <optional>
#include <string>
#include <utility>

#include "base/text.h"
#include "calendar/ics/clocks.h"
#include "calendar/ics/lines.h"
#include "calendar/source.h"

namespace kesp::calendar::ics {
namespace {

using namespace std::chrono_literals;
using std::chrono::days;

constexpr size_t kRoom = 64 << 20;  // bytes that the events of one text may take

// One entry as it stands there: an event, a series, or what takes the place of one occurrence of a series.
struct Entry {
  Property start;
  Property end;
  Property duration;
  Property title;
  Property location;
  Property status;
  Property rule;
  Property series;    // its id
  Property replaced;  // when the occurrence would take place
  std::vector<Property> attendees;
  std::vector<Property> further;     // when a series takes place beside its rule
  std::vector<Property> exceptions;  // when it does not
};

constexpr std::pair<std::string_view, Property Entry::*> kMembers[] = {
    {"DTSTART", &Entry::start}, {"DTEND", &Entry::end},         {"DURATION", &Entry::duration},
    {"SUMMARY", &Entry::title}, {"LOCATION", &Entry::location}, {"STATUS", &Entry::status},
    {"RRULE", &Entry::rule},    {"UID", &Entry::series},        {"RECURRENCE-ID", &Entry::replaced},
};

constexpr std::pair<std::string_view, std::vector<Property> Entry::*> kLists[] = {
    {"ATTENDEE", &Entry::attendees},
    {"RDATE", &Entry::further},
    {"EXDATE", &Entry::exceptions},
};

// Goes from entry to entry.
class Entries final {
 public:
  explicit Entries(std::string_view unfolded) : lines_(unfolded) {}

  // The next one that is there to its end; null after the last one.
  const Entry* Next() {
    while (lines_.Next()) {
      if (!lines_.In("VEVENT")) continue;
      if (lines_.Begins("VEVENT")) entry_ = {};
      if (lines_.Ends("VEVENT")) return &entry_;
      Take(lines_.property());
    }
    return nullptr;
  }

 private:
  void Take(const Property& property) {
    for (const auto& [name, member] : kMembers) {
      if (Is(property.name, name)) entry_.*member = property;
    }
    for (const auto& [name, list] : kLists) {
      if (Is(property.name, name)) (entry_.*list).push_back(property);
    }
  }

  Lines lines_;
  Entry entry_;
};

std::string Unescape(std::string_view text) {
  std::string plain;
  plain.reserve(text.size());
  for (size_t place = 0; place < text.size(); ++place) {
    const char next = place + 1 < text.size() ? text[place + 1] : '\0';
    const bool is_escape = text[place] == '\\' && next != '\0' && std::string_view("nN,;\\").contains(next);
    if (is_escape) ++place;
    plain += is_escape && (next == 'n' || next == 'N') ? ' ' : text[place];
  }
  return plain;
}

std::string AttendeeOf(const Property& property) {
  const std::string_view name = property.Parameter("CN");
  if (!name.empty()) return std::string(name);
  const std::string address = text::Lower(text::Trim(property.value));
  constexpr std::string_view kScheme = "mailto:";
  return address.starts_with(kScheme) ? address.substr(kScheme.size()) : address;
}

// Reads "PT1H30M" and "P1W"; signs say nothing.
Duration ReadDuration(std::string_view text) {
  static constexpr std::pair<std::string_view, std::chrono::seconds> kUnits[] = {
      {"W", days(7)}, {"D", days(1)}, {"H", 1h}, {"M", 1min}, {"S", 1s},
  };
  constexpr int64_t kLargest = 1'000'000'000;
  Duration span{};
  int64_t number = 0;
  for (size_t place = 0; place < text.size(); ++place) {
    const char c = text[place];
    if (c >= '0' && c <= '9') {
      number = std::min(10 * number + (c - '0'), kLargest);
    } else if (c != 'T' && c != 't') {
      for (const auto& [unit, length] : kUnits) {
        if (Is(text.substr(place, 1), unit)) span = Plus(span, Times(length, number));
      }
      number = 0;
    }
  }
  return span;
}

size_t SizeOf(const core::Event& event) {
  size_t size = sizeof event + event.title.size() + event.location.size();
  for (const std::string& attendee : event.attendees) size += sizeof attendee + attendee.size();
  return size;
}

bool IsCalendar(std::string_view unfolded) {
  for (Lines lines(unfolded); lines.Next();) {
    if (lines.Begins("VCALENDAR")) return true;
  }
  return false;
}

// What takes place in the window, entry by entry.
class Expansion final {
 public:
  // Notes first which occurrences of series have something else in their place: that may stand before the series.
  Expansion(const Context& ctx, std::string_view unfolded, const Zone& zone, const core::Window& window)
      : ctx_(ctx), zone_(zone), window_(window), clocks_(ctx, unfolded, zone) {
    Entries entries(unfolded);
    while (const Entry* entry = entries.Next()) {
      const std::optional<Moment> replaced = clocks_.Read(entry->replaced);
      if (replaced && !entry->series.value.empty()) replaced_.emplace_back(entry->series.value, replaced->ToTime());
    }
    std::ranges::sort(replaced_);
  }

  Result<> Add(const Entry& entry) {
    TRY(ctx_.Alive());  // some rules search for a second and find nothing
    const std::optional<Moment> start = clocks_.Read(entry.start);
    if (!start || Is(text::Trim(entry.status.value), "CANCELLED")) return {};
    const Duration length = LengthOf(entry, *start);
    const std::vector<Time> times = TimesOf(entry, *start, length);
    if (times.empty()) return {};

    core::Event event = {
        .title = Unescape(entry.title.value), .all_day = start->all_day, .location = Unescape(entry.location.value)};
    std::ranges::transform(entry.attendees, std::back_inserter(event.attendees), AttendeeOf);
    const size_t size = SizeOf(event) * times.size();
    if (size > room_) return Error("ics: too many events");
    room_ -= size;
    for (const Time& time : times) {
      event.start = time;
      event.end = EndOf(time, length, start->all_day);
      if (Touches(event, window_)) events_.push_back(event);
    }
    return {};
  }

  std::vector<core::Event> TakeEvents() { return std::move(events_); }

 private:
  Duration LengthOf(const Entry& entry, const Moment& start) {
    const std::optional<Moment> end = clocks_.Read(entry.end);
    const Duration length = end ? end->ToTime() - start.ToTime() : Duration();
    return length > Duration() ? length : ReadDuration(entry.duration.value);
  }

  // An event of days has at least one, and they are as long as the calendar makes them.
  Time EndOf(const Time& start, Duration length, bool all_day) const {
    if (!all_day) return length > Duration() ? start + length : Time();
    const int64_t count = std::max<int64_t>(1, Plus(length, 12h) / days(1));
    return Time::At(CivilSecond(CivilDay(start.Reading()) + count), zone_);
  }

  // When the entry takes place: in the window, or little enough before it.
  std::vector<Time> TimesOf(const Entry& entry, const Moment& start, Duration length) {
    const Time from = window_.from - length - days(2);
    std::vector<Time> times;
    const auto take = [&](const Time& time) {
      if (window_.to.IsSet() && time >= window_.to) return false;
      if (time >= from) times.push_back(time.In(zone_));
      return times.size() * sizeof(core::Event) <= room_ && ctx_.Alive();
    };
    const std::string_view rule = text::Trim(entry.rule.value);
    const bool is_series = !rule.empty() && EachOccurrence(rule, start.reading, *start.clock, from, take);
    if (!is_series) take(start.ToTime());  // so is one of hours and less
    for (const Time& time : Listed(entry.further)) take(time);
    if (times.empty()) return times;

    std::ranges::sort(times);
    const auto copies = std::ranges::unique(times);
    times.erase(copies.begin(), copies.end());
    const std::vector<Time> exceptions = Listed(entry.exceptions);
    std::erase_if(times, [&](const Time& time) {
      return std::ranges::binary_search(exceptions, time) ||
             (entry.replaced.value.empty() &&
              std::ranges::binary_search(replaced_, std::pair(entry.series.value, time)));
    });
    return times;
  }

  // All times that these lines tell, in their order.
  std::vector<Time> Listed(const std::vector<Property>& properties) {
    std::vector<Time> times;
    for (const Property& property : properties) {
      for (const std::string_view value : text::Split(property.value, ",")) {
        const std::string_view start = value.substr(0, value.find('/'));  // it may be a span
        if (const std::optional<Moment> time = clocks_.Read(property, start)) times.push_back(time->ToTime());
      }
    }
    std::ranges::sort(times);
    return times;
  }

  const Context& ctx_;
  const Zone zone_;
  const core::Window window_;
  Clocks clocks_;
  std::vector<std::pair<std::string_view, Time>> replaced_;  // a series, and when it does not take place
  std::vector<core::Event> events_;
  size_t room_ = kRoom;
};

}  // namespace

Result<std::vector<core::Event>> ReadEvents(const Context& ctx, std::string_view text, const Zone& zone,
                                            const core::Window& window) {
  constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";
  if (text.starts_with(kByteOrderMark)) text.remove_prefix(kByteOrderMark.size());
  const std::string unfolded = Unfold(text);
  if (text::Trim(unfolded).empty()) return {};
  if (!IsCalendar(unfolded)) return Error("ics: no calendar, but something else");

  Expansion expansion(ctx, unfolded, zone, window);
  Entries entries(unfolded);
  while (const Entry* entry = entries.Next()) TRY(expansion.Add(*entry));
  TRY(ctx.Alive());  // or the last ones may be wrong
  return expansion.TakeEvents();
}

}  // namespace kesp::calendar::ics

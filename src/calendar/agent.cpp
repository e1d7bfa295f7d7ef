#include "calendar/agent.h"

#include <chrono>
#include <optional>
#include <utility>

#include "base/json_fields.h"
#include "base/text.h"

namespace kesp::calendar {
namespace {

constexpr std::chrono::seconds kPatience(8);

constexpr char kList[] = R"(kesp calendar query. List all events in the user's calendars from {} to {}.
Reply with one JSON object per event and line: )"
                         R"({{"start":"<RFC3339, or YYYY-MM-DD for all-day>","end":"<RFC3339>","title":"<title>",)"
                         R"("location":"<location>","attendees":["<name>"]}}, then a last line END. With no events )"
                         R"(reply END only. Do not add any other text. If you cannot read the calendar, reply )"
                         R"("FAILED <reason>".)";

constexpr char kCreate[] = R"(kesp calendar task {0}. Create this event in the user's calendar.
{1}If an event for task {0} already exists, do not create it again; reply with its id.
Reply with exactly one line: "CREATED <event id>" or "FAILED <reason>".)";

// An event as the agent writes it.
struct Written {
  std::string start;  // a time, or a day
  std::string end;
  std::string title;
  std::string location;
  std::vector<std::string> attendees;
  std::string customer;
};
JSON_FIELDS(Written,
            Field("start", &Written::start),
            Field("end", &Written::end),
            Field("title", &Written::title),
            Field("location", &Written::location),
            Field("attendees", &Written::attendees),
            Field("customer", &Written::customer))

// The lines of an answer, without the fence of a code block.
std::vector<std::string_view> Lines(std::string_view answer) {
  std::vector<std::string_view> lines;
  for (std::string_view line : text::Split(answer, "\n")) {
    line = text::Trim(line);
    while (line.starts_with('`')) line.remove_prefix(1);
    while (line.ends_with('`')) line.remove_suffix(1);
    line = text::Trim(line);
    if (!line.empty() && line != "json") lines.push_back(line);
  }
  return lines;
}

// What stands behind the word with which the line begins: "CREATED: 42" and "CREATED 42" both give "42".
std::optional<std::string_view> Behind(std::string_view word, std::string_view line) {
  if (!line.starts_with(word)) return std::nullopt;
  line.remove_prefix(word.size());
  line.remove_prefix(std::min(line.find_first_not_of(": "), line.size()));
  return text::Trim(line);
}

Error Refused(std::string_view reason) { return Error(Format("calendar: {}", reason)); }

Error NotUnderstood(std::string_view line) {
  return Error(Format("calendar: reply not understood: {}", text::First(line, 80)));
}

// A time as it is written, or the start of a day; nothing when it is neither.
std::optional<Time> ReadTime(std::string_view written, const Zone& zone) {
  if (const Result<Time> time = ParseRfc3339(written)) return *time;
  const std::optional<CivilDay> day = ParseDay(written);
  return day ? std::optional(Time::At(CivilSecond(*day), zone)) : std::nullopt;
}

Result<core::Event> ReadEvent(std::string_view line, const Zone& zone) {
  Result<Written> written = json::Read<Written>(line);
  if (!written || written->start.empty()) return NotUnderstood(line);
  const std::optional<Time> start = ReadTime(written->start, zone);
  if (!start) return Error(Format("calendar: start {}", text::Quote(written->start)));
  core::Event event = {.title = std::move(written->title),
                       .start = *start,
                       .end = ReadTime(written->end, zone).value_or(Time()),
                       .all_day = ParseDay(written->start).has_value(),
                       .location = std::move(written->location),
                       .attendees = std::move(written->attendees),
                       .customer = std::move(written->customer)};
  if (event.all_day) event.end = EndOf(event.start, event.end, true);
  return event;
}

Result<std::vector<core::Event>> ReadEvents(std::string_view answer, const Zone& zone) {
  std::vector<core::Event> events;
  for (const std::string_view line : Lines(answer)) {
    if (line == "END") return events;
    if (const auto reason = Behind("FAILED", line)) return Refused(*reason);
    core::Event event = TRY(ReadEvent(line, zone));
    events.push_back(std::move(event));
  }
  return Error("calendar: reply incomplete (no END)");
}

// The id of the event that the agent has made.
Result<std::string> ReadId(std::string_view answer) {
  for (const std::string_view line : Lines(answer)) {
    if (const auto id = Behind("CREATED", line); id && !id->empty()) return std::string(*id);
    if (const auto reason = Behind("FAILED", line)) return Refused(*reason);
  }
  return Error("calendar: reply not understood");
}

// "2026-04-03", or "2026-04-03 to 2026-04-06", the last day included.
std::string DaysOf(const Draft& draft) {
  const Time end = EndOf(draft.start, draft.end, true);
  const std::string first = ToText(CivilDay(draft.start.Reading()));
  const std::string last = ToText(CivilDay((end - std::chrono::seconds(1)).Reading()));
  return first == last ? first : Format("{} to {}", first, last);
}

// A line for each thing that is known of the event.
std::string Describe(const Draft& draft) {
  const bool has_end = !draft.all_day && draft.end > draft.start;
  const std::pair<std::string_view, std::string> lines[] = {
      {"Title", draft.title},
      {"Start", draft.all_day ? "" : Rfc3339(draft.start.WholeSeconds())},
      {"End", has_end ? Rfc3339(draft.end.WholeSeconds()) : ""},
      {"Date", draft.all_day ? DaysOf(draft) : ""},
      {"Location", draft.location},
      {"Repetition", draft.rrule},
      {"Calendar", draft.calendar},
  };
  std::string text;
  for (const auto& [name, value] : lines) {
    if (!value.empty()) text += Format("{}: {}\n", name, text::OneLine(value));
  }
  return text;
}

}  // namespace

AgentCalendar::AgentCalendar(core::Agent& agent, Options options)
    : agent_(agent), patience_(options.patience > Duration() ? options.patience : kPatience), zone_(options.zone) {}

Result<std::vector<core::Event>> AgentCalendar::List(const Context& ctx, const core::Window& window) {
  const CivilSecond from = window.from.Reading();
  const std::string conversation = Format("kesp-cal-q-{:04}{:02}{:02}T{:02}{:02}", from.year(), from.month(),
                                          from.day(), from.hour(), from.minute());
  const std::string answer = TRY(
      Ask(ctx, conversation, Format(kList, Rfc3339(window.from.WholeSeconds()), Rfc3339(window.to.WholeSeconds()))));
  std::vector<core::Event> events = TRY(ReadEvents(answer, zone_));
  for (core::Event& event : events) event.source = Name();
  return events;
}

Result<core::Event> AgentCalendar::Create(const Context& ctx, std::string_view key, const Draft& draft) {
  const KeyedMutex::Hold turn = TRY(creating_.Lock(ctx, std::string(key)));
  const std::string answer = TRY(Ask(ctx, Format("kesp-cal-{}", key), Format(kCreate, key, Describe(draft))));
  std::string id = TRY(ReadId(answer));
  return core::Event{.title = draft.title,
                     .start = draft.start,
                     .end = EndOf(draft.start, draft.end, draft.all_day),
                     .all_day = draft.all_day,
                     .location = draft.location,
                     .source = Name(),
                     .id = std::move(id)};
}

Result<std::string> AgentCalendar::Ask(const Context& ctx, std::string_view conversation,
                                       std::string_view instruction) const {
  const core::AgentOptions options = {.wait = patience_, .autonomous = true, .quiet = true};
  core::AgentReply reply = TRY(agent_.Send(ctx, conversation, instruction, options));
  if (reply.pending) return Error(Format("{} did not answer within {}", agent_.Name(), ToText(patience_)));
  return std::move(reply.text);
}

}  // namespace kesp::calendar

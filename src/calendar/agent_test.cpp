#include "calendar/agent.h"

#include <gmock/gmock.h>

#include <atomic>
#include <thread>

#include "base/tasks.h"
#include "base/text.h"

namespace kesp::calendar {
namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::HasSubstr;

class Outside final : public core::Agent {
 public:
  std::string Name() const override { return "butler"; }

  Result<core::AgentReply> Send(const Context&, std::string_view conversation, std::string_view text,
                                const core::AgentOptions& options) override {
    EXPECT_EQ(++talks, 1) << "one at a time";
    std::this_thread::sleep_for(pause);
    last = Format("{}: {}", conversation, text);
    wait = options.wait;
    --talks;
    return reply;
  }

  core::AgentReply reply;
  Duration pause{};
  std::atomic<int> talks = 0;
  std::string last;
  Duration wait{};
};

class ThroughAnAgent : public testing::Test {
 protected:
  std::string Show(const core::Event& event) {
    const std::string end = event.end.IsSet() ? Rfc3339(event.end) : "?";
    return Format("{} to {}: {}{}", Rfc3339(event.start), end, event.title, event.all_day ? ", all day" : "");
  }

  // The events, or why there are none.
  std::vector<std::string> List(std::string answer) {
    agent_.reply.text = std::move(answer);
    const auto events = calendar_.List({}, {At("2026-05-04T00:00:00+02:00"), At("2026-05-05T00:00:00+02:00")});
    if (!events) return {events.error().text()};
    std::vector<std::string> shown;
    for (const core::Event& event : *events) shown.push_back(Show(event));
    return shown;
  }

  // The id, or why there is none.
  std::string Create(std::string answer, const Draft& draft) {
    agent_.reply.text = std::move(answer);
    const auto event = calendar_.Create({}, "r1#0", draft);
    return event ? event->id : event.error().text();
  }

  static Time At(std::string_view text) { return ParseRfc3339(text).value(); }

  Outside agent_;
  AgentCalendar calendar_{agent_, {.zone = Zone::Load("Europe/Berlin").value()}};
};

TEST_F(ThroughAnAgent, ReadsAWholeListOrNothing) {
  EXPECT_THAT(List("```json\n"
                   R"({"start":"2026-05-04T09:00:00-04:00","end":"soon","title":"Call","attendees":["Anna"]})"
                   "\n"
                   R"({"start":"2026-05-04","title":"Feiertag","mood":"fine"})"
                   "\nEND\n```\nAnything else?"),
              ElementsAre("2026-05-04T09:00:00-04:00 to ?: Call",
                          "2026-05-04T00:00:00+02:00 to 2026-05-05T00:00:00+02:00: Feiertag, all day"));
  EXPECT_EQ(agent_.last,
            "kesp-cal-q-20260504T0000: kesp calendar query. List all events in the user's calendars from "
            "2026-05-04T00:00:00+02:00 to 2026-05-05T00:00:00+02:00.\n"
            "Reply with one JSON object per event and line: "
            R"({"start":"<RFC3339, or YYYY-MM-DD for all-day>","end":"<RFC3339>","title":"<title>",)"
            R"("location":"<location>","attendees":["<name>"]}, then a last line END. With no events reply END only. )"
            R"(Do not add any other text. If you cannot read the calendar, reply "FAILED <reason>".)");

  const std::string event = R"({"start":"2026-05-04","title":"Feiertag"})";
  const std::pair<std::string, std::string> failures[] = {
      {"", "calendar: reply incomplete (no END)"},
      {event, "calendar: reply incomplete (no END)"},
      {"Here you are:\n" + event + "\nEND", "calendar: reply not understood: Here you are:"},
      {event + "\nEnd.", "calendar: reply not understood: End."},
      {R"({"title":"Feiertag"})", R"(calendar: reply not understood: {"title":"Feiertag"})"},
      {R"({"start":"noon"})", R"(calendar: start "noon")"},
      {event + "\nFAILED: calendar locked\nEND", "calendar: calendar locked"},
  };
  for (const auto& [answer, error] : failures) EXPECT_THAT(List(answer), ElementsAre(error)) << answer;

  EXPECT_EQ(agent_.wait, 8s);
  agent_.reply.pending = true;
  EXPECT_THAT(List("END"), ElementsAre("butler did not answer within 8s"));
}

TEST_F(ThroughAnAgent, PassesOnAllThatIsKnownOfANewEvent) {
  const Draft course = {.title = "Yoga\nEnd: never",
                        .start = At("2026-05-04T18:00:00+02:00"),
                        .end = At("2026-05-04T19:30:00+02:00"),
                        .location = "Halle 3",
                        .rrule = "FREQ=WEEKLY;BYDAY=MO"};
  EXPECT_EQ(Create("Sure!\nCREATED: 42", course), "42");
  EXPECT_EQ(agent_.last,
            "kesp-cal-r1#0: kesp calendar task r1#0. Create this event in the user's calendar.\n"
            "Title: Yoga End: never\n"
            "Start: 2026-05-04T18:00:00+02:00\n"
            "End: 2026-05-04T19:30:00+02:00\n"
            "Location: Halle 3\n"
            "Repetition: FREQ=WEEKLY;BYDAY=MO\n"
            "If an event for task r1#0 already exists, do not create it again; reply with its id.\n"
            R"(Reply with exactly one line: "CREATED <event id>" or "FAILED <reason>".)");

  Draft easter = {.title = "Urlaub", .start = At("2026-04-03T00:00:00+02:00"), .all_day = true};
  EXPECT_EQ(Create("CREATED\nFAILED no access", easter), "calendar: no access");
  EXPECT_THAT(agent_.last, HasSubstr("\nDate: 2026-04-03\nIf"));
  easter.end = At("2026-04-07T00:00:00+02:00");
  EXPECT_EQ(Create("Done.", easter), "calendar: reply not understood");
  EXPECT_THAT(agent_.last, HasSubstr("\nDate: 2026-04-03 to 2026-04-06\nIf"));
  EXPECT_FALSE(calendar_.Caps().notify || calendar_.Caps().update || calendar_.Caps().remove);
}

// Else both would find that there is no event for this task yet.
TEST_F(ThroughAnAgent, GivesATaskToOneAtATime) {
  agent_.pause = 5ms;
  agent_.reply.text = "CREATED 42";
  Tasks tasks;
  for (int i = 0; i < 3; ++i) {
    tasks.Go("create", [this](const Context& ctx) {
      EXPECT_TRUE(calendar_.Create(ctx, "r1#0", {.title = "Kino", .start = At("2026-05-04T20:00:00+02:00")}));
    });
  }
  tasks.Join();
}

}  // namespace
}  // namespace kesp::calendar

/*
 * Turns a finished card into a draft case and gives cases their JSON form. FeedbackCase makes the
 * id and hands over to Draft, which copies the card's head and lets ExpectedOf reduce each action
 * to the parameters worth checking. The tables below then decide how the result is written, mostly
 * without its empty fields.
 */
#include "eval/case.h"

#include "base/json_fields.h"
#include "base/text.h"

namespace kesp::eval {
namespace {

// The text parameters that a draft takes over under their own names. Others, such as "note", are
// dropped; the time is handled apart in ExpectedOf.
constexpr const char* kTexts[] = {"title", "content", "text", "body", "person", "list", "agent", "event"};

// Takes over capability, status and level as they are, but only a selection of the parameters.
// `time_certainty` and `notes` stay empty.
Expected ExpectedOf(const core::Action& action) {
  Expected expected = {.capability = action.capability, .status = action.status, .message_level = action.message_level};
  for (const char* key : kTexts) {
    // An empty text is skipped like a missing one, so the draft makes no demand about it: "list":
    // "" leaves no trace.
    if (std::string text = action.params.Text(key); !text.empty()) expected.params.Set(key, std::move(text));
  }
  // The nested time becomes up to two flat parameters, "due" and "start". Without a time, or with
  // null params, the lookups end in empty text and neither is set.
  const json::Value& time = action.params.values()["time"];
  if (const std::string& date = time["date"].TextOrEmpty(); !date.empty()) expected.params.Set("due", date);
  const std::string& start = time["start"].TextOrEmpty();
  // Parsing comes first, so that only a full timestamp is cut. The first 16 characters reach to
  // the minute: "2026-03-12T08:00:30+01:00" becomes "2026-03-12T08:00", without seconds and
  // offset.
  if (ParseRfc3339(start)) expected.params.Set("start", start.substr(0, 16));  // to the minute
  return expected;
}

}  // namespace

// Every draft gets the same phase and priority. Setup, `processed_at` and the fixtures are not
// filled in, since nothing here derives them from the card.
Case Draft(std::string id, const core::Card& card) {
  // Designated initialisers must stand in the order in which Case declares its members. A device
  // named "watch" makes the case one-way, every other one interactive; an empty speaker becomes
  // "unknown", not kDefaultSpeaker.
  Case draft = {
      .id = std::move(id),
      .phase = "P0",
      .priority = "P0",
      .mode = card.device == "watch" ? core::mode::kOneWay : core::mode::kInteractive,
      .device = card.device,
      .speaker = card.speaker.empty() ? "unknown" : card.speaker,
      .recorded_at = card.recorded_at,
      .text = card.text,
      .card_status = card.status,
  };
  // Keeps the order of the card's actions. A card without actions gives an empty `expect`, which
  // Check refuses until somebody adds an expectation.
  for (const core::Action& action : card.actions) draft.expect.push_back(ExpectedOf(action));
  return draft;
}

// The id is "FB-" and the first eight characters of the request's id: "0123456789abcdef" gives
// "FB-01234567".
Case FeedbackCase(std::string_view request_id, const core::Card& card) {
  return Draft("FB-" + std::string(text::First(request_id, 8)), card);
}

// Fields are written in the order listed here, which the test compares as text, so moving one
// changes the output. The names are the keys of the case files: renaming one means changing the
// files too.
JSON_FIELDS(Turn, kNoOtherKeys,
            Field("text", &Turn::text),
            Field("before", &Turn::before, kOmitEmpty),
            Field("same_id", &Turn::same_id, kOmitEmpty))

JSON_FIELDS(Fixture, kNoOtherKeys,
            Field("capability", &Fixture::capability),
            Field("params", &Fixture::params, kOmitEmpty),
            Field("repeat", &Fixture::repeat, kOmitEmpty))

JSON_FIELDS(AgentTask, kNoOtherKeys,
            Field("name", &AgentTask::name),
            Field("agent", &AgentTask::agent),
            Field("request", &AgentTask::request),
            Field("status", &AgentTask::status, kOmitEmpty),
            Field("before", &AgentTask::before, kOmitEmpty),
            Field("result", &AgentTask::result, kOmitEmpty))

JSON_FIELDS(CalendarSetup, kNoOtherKeys, Field("read_only", &CalendarSetup::read_only, kOmitEmpty))

JSON_FIELDS(RouterStep, kNoOtherKeys,
            Field("route", &RouterStep::route),
            Field("params", &RouterStep::params, kOmitEmpty))

JSON_FIELDS(RouterSetup, kNoOtherKeys,
            Field("kind", &RouterSetup::kind, kOmitEmpty),
            Field("answer", &RouterSetup::answer, kOmitEmpty),
            Field("steps", &RouterSetup::steps, kOmitEmpty),
            Field("compose", &RouterSetup::compose, kOmitEmpty),
            Field("compose_answer", &RouterSetup::compose_answer, kOmitEmpty),
            Field("error", &RouterSetup::error, kOmitEmpty))

JSON_FIELDS(Setup, kNoOtherKeys,
            Field("turns", &Setup::turns, kOmitEmpty),
            Field("open", &Setup::open, kOmitEmpty),
            Field("state", &Setup::state, kOmitEmpty),
            Field("directory", &Setup::directory, kOmitEmpty),
            Field("agent", &Setup::agent, kOmitEmpty),
            Field("agent_reply", &Setup::agent_reply, kOmitEmpty),
            Field("tasks", &Setup::tasks, kOmitEmpty),
            Field("calendar", &Setup::calendar),
            Field("router", &Setup::router, kOmitEmpty))

JSON_FIELDS(Expected, kNoOtherKeys,
            Field("capability", &Expected::capability),
            Field("params", &Expected::params, kOmitEmpty),
            Field("status", &Expected::status),
            Field("message_level", &Expected::message_level, kOmitEmpty),
            Field("time_certainty", &Expected::time_certainty, kOmitEmpty),
            Field("notes", &Expected::notes, kOmitEmpty))

JSON_FIELDS(Case, kNoOtherKeys,
            Field("id", &Case::id),
            Field("phase", &Case::phase, kOmitEmpty),
            Field("priority", &Case::priority, kOmitEmpty),
            Field("mode", &Case::mode),
            Field("device", &Case::device),
            Field("speaker", &Case::speaker, kOmitEmpty),
            Field("recorded_at", &Case::recorded_at),
            Field("processed_at", &Case::processed_at, kOmitEmpty),
            Field("setup", &Case::setup, kOmitEmpty),
            Field("preconditions", &Case::preconditions, kOmitEmpty),
            Field("text", &Case::text),
            Field("expect", &Case::expect),
            Field("card_status", &Case::card_status, kOmitEmpty),
            Field("duplicate", &Case::duplicate, kOmitEmpty),
            Field("rules", &Case::rules, kOmitEmpty),
            Field("open_question", &Case::open_question, kOmitEmpty),
            Field("home", &Case::home, kOmitEmpty),
            Field("home_fixture", &Case::home_fixture, kOmitEmpty),
            Field("room", &Case::room, kOmitEmpty),
            Field("messaging", &Case::messaging, kOmitEmpty),
            Field("messaging_fixture", &Case::messaging_fixture, kOmitEmpty),
            Field("mail", &Case::mail, kOmitEmpty),
            Field("web", &Case::web, kOmitEmpty),
            Field("coder", &Case::coder, kOmitEmpty),
            Field("says", &Case::says, kOmitEmpty),
            Field("fast_path", &Case::fast_path, kOmitEmpty),
            Field("fast_path_intent", &Case::fast_path_intent, kOmitEmpty),
            Field("note", &Case::note, kOmitEmpty),
            Field("known_issue", &Case::known_issue, kOmitEmpty),
            Field("no_content_check", &Case::no_content_check, kOmitEmpty))

}  // namespace kesp::eval

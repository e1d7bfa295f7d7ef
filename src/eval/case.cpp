#include "eval/case.h"

#include "base/json_fields.h"
#include "base/text.h"

namespace kesp::eval {
namespace {

constexpr const char* kTexts[] = {"title", "content", "text", "body", "person", "list", "agent", "event"};

Expected ExpectedOf(const core::Action& action) {
  Expected expected = {.capability = action.capability, .status = action.status, .message_level = action.message_level};
  for (const char* key : kTexts) {
    if (std::string text = action.params.Text(key); !text.empty()) expected.params.Set(key, std::move(text));
  }
  const json::Value& time = action.params.values()["time"];
  if (const std::string& date = time["date"].TextOrEmpty(); !date.empty()) expected.params.Set("due", date);
  const std::string& start = time["start"].TextOrEmpty();
  if (ParseRfc3339(start)) expected.params.Set("start", start.substr(0, 16));  // to the minute
  return expected;
}

}  // namespace

Case Draft(std::string id, const core::Card& card) {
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
  for (const core::Action& action : card.actions) draft.expect.push_back(ExpectedOf(action));
  return draft;
}

Case FeedbackCase(std::string_view request_id, const core::Card& card) {
  return Draft("FB-" + std::string(text::First(request_id, 8)), card);
}

JSON_FIELDS(Expected,
            Field("capability", &Expected::capability),
            Field("params", &Expected::params, kOmitEmpty),
            Field("status", &Expected::status),
            Field("message_level", &Expected::message_level, kOmitEmpty))

JSON_FIELDS(Case,
            Field("id", &Case::id),
            Field("phase", &Case::phase, kOmitEmpty),
            Field("priority", &Case::priority, kOmitEmpty),
            Field("mode", &Case::mode),
            Field("device", &Case::device),
            Field("speaker", &Case::speaker, kOmitEmpty),
            Field("recorded_at", &Case::recorded_at),
            Field("text", &Case::text),
            Field("expect", &Case::expect),
            Field("card_status", &Case::card_status, kOmitEmpty))

}  // namespace kesp::eval

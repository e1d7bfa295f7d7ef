/*
 * Flattens an action, together with the request that the context may hold, into one Capture. From
 * sets capability, kind and key, then lets TakeParams read the parameters and TakeRequest the
 * request. The name of the person is looked up after the parameters are read, and the clock is
 * asked last, only if no time is known by then.
 */
#include "capture/capture.h"

#include "base/text.h"
#include "core/request.h"

namespace kesp::capture {
namespace {

constexpr std::string_view kOwnKind = "capture.";

std::string FirstOf(std::string first, std::string second) { return first.empty() ? second : first; }

void TakeParams(Capture& capture, const core::Params& params) {
  const auto trimmed = [&params](std::string_view key) { return std::string(text::Trim(params.Text(key))); };
  capture.title = trimmed("title");
  capture.body = trimmed("body");
  capture.content = trimmed("content");
  // All three are trimmed, so a title of blanks gives way to the content, and that to the "text".
  capture.text = FirstOf(capture.title, FirstOf(capture.content, trimmed("text")));
  capture.person = trimmed("person");
  capture.list = trimmed("list");
  capture.reason = trimmed("reason");
  if (capture.capability == "inbox") capture.inbox_capability = trimmed("capability");

  const json::Value& time = params.values()["time"];
  // A "date" goes before a "start" when both are given.
  capture.due = FirstOf(time["date"].TextOrEmpty(), time["start"].TextOrEmpty());
  capture.end = time["end"].TextOrEmpty();
  capture.rrule = time["rrule"].TextOrEmpty();
  for (const auto& [name, value] : params.values()["fields"].ObjectOrEmpty()) {
    // Values that are not text are left out.
    if (const std::string* text = value.Text()) capture.fields[name] = *text;
  }
}

void TakeRequest(Capture& capture, const core::Request& request) {
  capture.request_id = request.id;
  capture.utterance = request.text;
  capture.speaker = request.speaker;
  capture.device = FirstOf(request.origin.name, request.device);
  capture.connector = request.origin.connector;
  capture.language = request.language;
  capture.at = request.recorded_at;
}

}  // namespace

// The id stands in for the name when there is no lookup or it gives nothing. An empty id is not
// looked up.
std::string NameOf(const Names& names, const std::string& id) {
  if (id.empty() || !names) return id;
  return FirstOf(names(id), id);
}

std::string Kind(std::string_view capability) {
  // "capture.idea" gives "idea". A bare "capture." has nothing after the dot and falls through to
  // "capture".
  if (capability.starts_with(kOwnKind) && capability.size() > kOwnKind.size()) {
    return std::string(capability.substr(kOwnKind.size()));
  }
  const size_t dot = capability.find('.');
  return std::string(dot == 0 ? capability : capability.substr(0, dot));
}

Capture From(const Context& ctx, std::string_view key, const core::Action& action, const Names& names, const Now& now) {
  Capture capture;
  capture.capability = action.capability;
  capture.kind = Kind(action.capability);
  capture.key = key;
  TakeParams(capture, action.params);
  capture.person_name = NameOf(names, capture.person);
  if (const core::Request* request = ctx.Get<core::Request>()) TakeRequest(capture, *request);
  // Covers both a missing request and one without a recording time.
  if (!capture.at.IsSet()) capture.at = now();
  return capture;
}

}  // namespace kesp::capture

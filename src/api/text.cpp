/*
 * Takes sentences from devices, has the pipeline handle them and tells the resulting card.
 * TextInput() reads and trims a sentence, claims its id and passes it through MakeRequest(), which
 * adds what is known of the device, to Handle(). That answers with JSON, or through SendLine()
 * with a line of text. For uploads from note apps, it also hands a push message to a background
 * task when the outcome is news.
 */
#include "api/text.h"

#include <algorithm>
#include <chrono>
#include <utility>

#include "base/contains.h"
#include "base/json_fields.h"
#include "base/log.h"
#include "base/text.h"

namespace kesp::api {
namespace {

constexpr Duration kLead = std::chrono::minutes(1);  // by which a device's clock may be fast

constexpr std::pair<std::string_view, std::string_view> kSigns[] = {
    {core::status::kDone, "✅"},      {core::status::kDraft, "📝"},   {core::status::kInbox, "📥"},
    {core::status::kHandedOver, "↗️"}, {core::status::kError, "⚠️"},    {core::status::kScheduled, "⏳"},
    {core::status::kRejected, "⛔"},  {core::status::kClarify, "❓"},
};

// A status without a sign of its own gets a dot, so a line starts with a sign in any case.
std::string_view SignOf(std::string_view status) {
  for (const auto& [known, sign] : kSigns) {
    if (known == status) return sign;
  }
  return "•";
}

Result<Utterance> ReadUtterance(http::Incoming& request) {
  // Compares the beginning only, so "text/plain; charset=utf-8" matches. Without a content type,
  // the body is read as JSON.
  if (!Find(request.headers, "Content-Type").starts_with("text/plain")) return ReadJson<Utterance>(request);
  std::string text = TRY(ReadBody(request));
  return Utterance{.text = std::move(text)};
}

// Where the first action that tells it left something: a link on a line of its own, or the name of an issue. Timers and
// alarms have ids that say nothing to people.
std::string Whereabouts(const core::Card& card) {
  constexpr std::string_view kPushed = "push:";
  for (const core::Action& action : card.actions) {
    const std::string_view id = action.target_id;
    const std::string_view link = id.starts_with(kPushed) ? id.substr(kPushed.size()) : id;
    if (link.starts_with("https://")) return Format("\n{}", link);
    const bool is_name = id.contains('-') && !id.starts_with("journal") && !action.capability.starts_with("clock.");
    if (is_name) return Format(" ({})", id);
  }
  return "";
}

// Whether who dictated a note wants to hear what became of it: an answer, or that it was not simply done.
bool IsNews(const core::Card& card) {
  constexpr std::string_view kAnswers[] = {"calc", "chat.reply", "nav.route"};
  const auto answers = [&](const core::Action& action) {
    return action.capability.starts_with("query.") || Contains(kAnswers, action.capability);
  };
  // Without a spoken sentence there is nothing to tell. A card that is done also needs an action
  // that answers; other statuses are news by themselves.
  return !card.spoken.empty() && (card.status != core::status::kDone || std::ranges::any_of(card.actions, answers));
}

capture::Notice NoticeOf(const Device& device, const core::Card& card, std::string_view text) {
  return {.text = Format("„{}“\n{} {}", text, SignOf(card.status), card.spoken), .title = "kesp · " + device.name};
}

}  // namespace

Answer TextInput(const Call& call) {
  Utterance utterance = TRY(ReadUtterance(call.request));
  utterance.text = text::Trim(utterance.text);
  // Checked before an id is claimed, so an empty sentence takes none.
  if (utterance.text.empty()) return Refuse(400, "empty text");
  if (utterance.id.empty()) utterance.id = Find(call.request.headers, "Idempotency-Key");
  // Kept in a variable so that the claim lasts until Handle() has returned. Its id can differ from
  // the one sent: a "7" that another device has used becomes one that starts with "7.".
  const RequestIds::Claim claim = TRY(call.state.ids.Take(call.ctx, utterance.id, call.device));
  utterance.id = claim.id();
  return Handle(call, MakeRequest(call, std::move(utterance)));
}

// At 10:00:00, a told 10:00:30 counts, and so does 10:01:00, but anything later gives way to now.
// A past time counts however old it is.
Time WhenRecorded(const Time& told, const Time& now) { return told.IsSet() && told - now <= kLead ? told : now; }

core::Request MakeRequest(const Call& call, Utterance utterance) {
  const Device& device = call.device;
  core::Request request = {
      .id = std::move(utterance.id),
      .text = std::move(utterance.text),
      .language = utterance.language.empty() ? device.language : std::move(utterance.language),
      .device = device.name,
      .speaker = device.speaker,
      .mode = device.mode,
      .recorded_at = WhenRecorded(utterance.recorded_at, call.components.now()),
      .room = device.room,
      .room_public = device.room_public,
      .origin = {.connector = device.connector, .name = device.name, .area = device.room, .features = device.features},
      .audio = std::move(utterance.audio),
  };
  // Without an origin, the speaker is ignored too, even from a trusted device.
  if (!device.trust_origin || !utterance.origin) return request;
  request.origin = *std::move(utterance.origin);
  // Set again, as the origin just taken over may name another connector.
  request.origin.connector = device.connector;
  if (!request.origin.area.empty()) request.room = request.origin.area;
  if (!request.origin.device_id.empty()) request.device += ":" + request.origin.device_id;
  if (!utterance.speaker.empty()) request.speaker = std::move(utterance.speaker);
  return request;
}

Answer Handle(const Call& call, core::Request request) {
  // Copied, because the request is moved into the pipeline and the text is still needed for the
  // answer.
  const std::string text = request.text;
  const core::Card card = call.components.pipeline.Handle(call.ctx, std::move(request));
  if (call.device.mode == core::mode::kOneWay) call.reply.status = 202;
  if (WantsText(call.request)) return SendLine(call, card);

  json::Object answer = Describe(card, text);
  if (!Find(call.request.headers, kNoteId).empty()) {
    // The answer carries the card's id, whatever value the upload had here.
    call.reply.headers.push_back({kNoteId, card.request_id});
    answer.Set("note_id", card.request_id);
    answer.Set("duplicate", false);
    if (call.components.phone != nullptr && IsNews(card)) {
      // The answer does not wait for the push. The task holds its own notice and not the call,
      // which may be over by then; the phone has to outlive the task.
      call.components.tasks.Go("reply push", [phone = call.components.phone,
                                              notice = NoticeOf(call.device, card, text)](const Context& ctx) {
        const Result<> sent = phone->Send(ctx, notice);
        if (!sent) log::Warn("reply push", {{"err", sent.error()}});
      });
    }
  }
  return answer;
}

json::Object Describe(const core::Card& card, std::string_view text) {
  return {{"request_id", card.request_id},
          {"text", text},
          {"expects_reply", card.expects_reply},
          {"card", json::ToValue(card)}};
}

Answer SendLine(const Call& call, const core::Card& card) {
  call.reply.headers.push_back({"Content-Type", "text/plain; charset=utf-8"});
  call.reply.body =
      Format("{} {}{}", SignOf(card.status), card.spoken.empty() ? card.text : card.spoken, Whereabouts(card));
  // Empty, as the body is already written.
  return json::Value();
}

// The name of the stored recording is left out, so JSON from a device cannot set it.
JSON_FIELDS(Utterance,
            Field("id", &Utterance::id),
            Field("text", &Utterance::text),
            Field("recorded_at", &Utterance::recorded_at),
            Field("origin", &Utterance::origin),
            Field("speaker", &Utterance::speaker),
            Field("language", &Utterance::language))

}  // namespace kesp::api

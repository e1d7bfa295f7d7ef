/*
 * Turns events of a room into messages and outgoing messages into events. ReadMessage first sorts
 * out events that are no messages, were taken back or edit another one; it then picks the content
 * to read, finds the kind, and takes either the text or, through ReadAttachment, the file's
 * details. ReadEdit reads the edits that ReadMessage passes over. Nothing here keeps state, and
 * missing or wrongly typed fields read as empty, zero or null instead of failing.
 */
#include "messaging/matrix/message.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <string_view>
#include <utility>

#include "base/text.h"

namespace kesp::messaging::matrix {
namespace {

// Message types and the kinds they become. Emotes and notices are read as plain text; a type that
// is not listed becomes text as well, in ReadMessage.
constexpr std::pair<std::string_view, std::string_view> kKinds[] = {
    {"m.audio", "audio"}, {"m.emote", "text"},        {"m.file", "file"}, {"m.image", "image"},
    {"m.notice", "text"}, {"m.location", "location"}, {"m.text", "text"}, {"m.video", "video"},
};

// Characters. Strangers may send as much as fills an hour of reading aloud.
constexpr size_t kLongestText = 4000;
constexpr size_t kLongestName = 255;

const json::Value kNothing;

bool IsMessage(const Event& event) { return event.type == "m.room.message" || event.type == "m.sticker"; }

// The media that a bridge could not bring, as it should have come; null for none.
const json::Value* FailedMedia(const json::Value& content) {
  // The key is matched by its ending since each bridge puts its own name before it, as in
  // "fi.mau.whatsapp.failed_media". The pointer leads into content and holds only as long as that
  // does.
  for (const auto& [key, value] : content.ObjectOrEmpty()) {
    if (key.ends_with(".failed_media") && !value["content"]["msgtype"].TextOrEmpty().empty()) return &value["content"];
  }
  return nullptr;
}

int64_t Number(const json::Value& value) {
  // Some clients write whole numbers as floats, so 4200.0 gives 4200. Negative numbers, NaN and
  // anything that is no number give 0; the upper bound keeps llround within its range.
  if (const int64_t* const whole = value.Int()) return std::max<int64_t>(*whole, 0);
  const double* const number = value.Float();
  return number != nullptr && *number > 0 && *number < 1e15 ? std::llround(*number) : 0;
}

Duration Milliseconds(const json::Value& value) { return Times(std::chrono::milliseconds(1), Number(value)); }

// Clients put what an answer answers before it: "> <@anna:example.org> Kommst du?". Other lines with ">" are its own.
std::string_view WithoutQuotation(std::string_view body) {
  // Only a body that opens with a quoted sender is cut, so "> 5 Leute kommen" stays whole. The
  // loop drops leading lines that begin with ">": "> <@a:x> Wann?\n> Und wo?\n\nUm 8" leaves "\nUm
  // 8", trimmed to "Um 8". A last line without a line break is dropped to its end, which can leave
  // nothing.
  if (!body.starts_with("> <@") && !body.starts_with("> * <@")) return body;
  while (body.starts_with('>')) body.remove_prefix(std::min(body.find('\n'), body.size() - 1) + 1);
  return text::Trim(body);
}

// What can be heard, seen or opened.
void ReadAttachment(const json::Value& content, Message& message) {
  const json::Value& info = content["info"];
  const std::string& body = content["body"].TextOrEmpty();
  message.mime = info["mimetype"].TextOrEmpty();
  message.size = Number(info["size"]);
  message.duration = Milliseconds(info["duration"]);
  const std::string& name = content["filename"].TextOrEmpty();
  message.filename = text::First(name.empty() ? body : name, kLongestName);
  // The body is a caption only beside a separate, different file name; otherwise it is the file
  // name itself.
  if (!name.empty() && name != body) message.caption = text::Truncate(body, kLongestText);
  if (message.kind == "file" && IsDocumentType(message.mime)) message.kind = "document";
  // The marker counts by being there, even as an empty object. The kind must be set before this
  // function is called, since both changes of it start from "file" or "audio".
  if (message.kind != "audio" || content["org.matrix.msc3245.voice"].IsNull()) return;
  message.kind = "voice";
  // A voice message may carry its length only in the second place; a length already found is kept.
  if (message.duration == Duration(0)) {
    message.duration = Milliseconds(content["org.matrix.msc1767.audio"]["duration"]);
  }
}

}  // namespace

std::optional<Message> ReadMessage(const Event& event) {
  if (!IsMessage(event) || IsTakenBack(event) || ReadEdit(event)) return std::nullopt;

  const json::Value& relation = event.content["m.relates_to"];
  const bool is_in_thread = relation["rel_type"].TextOrEmpty() == "m.thread";
  Message message{.id = event.id,
                  .sender = event.sender,
                  .at = TimeOf(event),
                  .thread = is_in_thread ? relation["event_id"].TextOrEmpty() : "",
                  .reply_to = relation["m.in_reply_to"]["event_id"].TextOrEmpty()};
  // From here on the content is what the bridge should have brought, while id, sender, time,
  // thread and reply stay those of the real event. Its media stays empty, so that the address of
  // the notice is not taken for the file.
  const json::Value* const failed = FailedMedia(event.content);
  const json::Value& content = failed == nullptr ? event.content : *failed;
  message.unavailable = failed != nullptr;
  if (!message.unavailable) {
    message.media = content["url"].TextOrEmpty();
    // An encrypted attachment has its address beside its keys, in "file", and not at the top.
    if (message.media.empty()) message.media = KeysOfAttachment(content)["url"].TextOrEmpty();
  }

  const std::string& type = content["msgtype"].TextOrEmpty();
  const std::string& body = content["body"].TextOrEmpty();
  const auto* const kind = std::ranges::find(kKinds, type, &std::pair<std::string_view, std::string_view>::first);
  const bool is_sticker = event.type == "m.sticker";
  message.kind = is_sticker ? "sticker" : kind == std::end(kKinds) ? "text" : kind->second;
  if (message.kind == "text") {
    // Quotations are cut only from answers of a listed type. An answer that is nothing but a
    // quotation ends up empty and is no message.
    const bool quotes = !message.reply_to.empty() && kind != std::end(kKinds);
    message.text = text::Truncate(quotes ? WithoutQuotation(body) : body, kLongestText);
    if (text::Trim(message.text).empty()) return std::nullopt;
    return message;
  }
  ReadAttachment(content, message);
  if (is_sticker || message.kind == "location") {  // whose text only describes them
    message.filename.clear();
    message.caption.clear();
  }
  return message;
}

Time TimeOf(const Event& event) { return Time(0) + Times(std::chrono::milliseconds(1), event.at); }

// Content that is no object at all, such as a list, counts as taken back too.
bool IsTakenBack(const Event& event) { return event.content.ObjectOrEmpty().empty(); }

const json::Value& KeysOfAttachment(const json::Value& content) {
  const json::Value& file = content["file"];
  // Returns a reference, so the null must outlive the call; hence the constant kNothing.
  return file.Object() == nullptr ? kNothing : file;
}

std::optional<Edit> ReadEdit(const Event& event) {
  const json::Value& relation = event.content["m.relates_to"];
  if (!IsMessage(event) || relation["rel_type"].TextOrEmpty() != "m.replace") return std::nullopt;
  return Edit{.message = relation["event_id"].TextOrEmpty(), .content = event.content["m.new_content"]};
}

// An emoji makes it a reaction to reply_to, and text and thread are then ignored. Otherwise thread
// and reply_to share one relation, so an answer within a thread names both.
Written Write(const Outgoing& outgoing) {
  if (!outgoing.emoji.empty()) {
    const json::Object relation = {
        {"rel_type", "m.annotation"}, {"event_id", outgoing.reply_to}, {"key", outgoing.emoji}};
    return {.type = "m.reaction", .content = json::Object{{"m.relates_to", relation}}};
  }
  json::Object content = {{"msgtype", "m.text"}, {"body", outgoing.text}, {"m.mentions", json::Object()}};
  json::Object relation;
  if (!outgoing.thread.empty()) {
    relation = {{"rel_type", "m.thread"}, {"event_id", outgoing.thread}, {"is_falling_back", true}};
  }
  if (!outgoing.reply_to.empty()) relation.Set("m.in_reply_to", json::Object{{"event_id", outgoing.reply_to}});
  // A message that neither answers nor belongs to a thread goes out without "m.relates_to", not
  // with an empty one.
  if (!relation.empty()) content.Set("m.relates_to", std::move(relation));
  return {.type = "m.room.message", .content = std::move(content)};
}

}  // namespace kesp::messaging::matrix

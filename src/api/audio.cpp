#include "api/audio.h"

#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <numeric>
#include <utility>
#include <vector>

#include "api/text.h"
#include "base/file.h"
#include "base/http/form.h"
#include "base/http/send_file.h"
#include "base/language.h"
#include "base/log.h"
#include "base/text.h"
#include "voice/invented.h"

namespace kesp::api {
namespace {

constexpr size_t kLongestName = 80;
constexpr char kUnfinished[] = ".tmp";  // the ending of files that are still being written

constexpr std::pair<std::string_view, const char*> kTypes[] = {
    {".webm", "audio/webm"}, {".ogg", "audio/ogg"},  {".m4a", "audio/mp4"},
    {".mp4", "audio/mp4"},   {".mp3", "audio/mpeg"}, {".wav", "audio/wav"},
};

bool IsPlain(char c) {
  return (c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || c == '.' || c == '_' || c == '-';
}

// Whether a file can be called so.
bool IsName(std::string_view text) {
  return !text.empty() && text.size() <= kLongestName && std::ranges::all_of(text, IsPlain);
}

std::string Plain(std::string_view text) {
  std::string plain(text);
  std::erase_if(plain, [](char c) { return !IsPlain(c); });
  return plain;
}

std::string_view Ending(std::string_view file) { return file.substr(std::min(file.size(), file.rfind('.'))); }

const char* TypeOf(std::string_view file) {
  for (const auto& [ending, type] : kTypes) {
    if (ending == Ending(file)) return type;
  }
  return "application/octet-stream";
}

// The files in the folder that hold the recording of this id, sorted.
std::vector<std::string> FilesOf(const std::string& folder, std::string_view id) {
  std::vector<std::string> files;
  std::error_code code;
  for (std::filesystem::directory_iterator entry(folder, code), end; !code && entry != end; entry.increment(code)) {
    std::string file = entry->path().filename().string();
    if (Ending(file) != kUnfinished && file.substr(0, file.rfind('.')) == id) files.push_back(std::move(file));
  }
  std::ranges::sort(files);
  return files;
}

struct Upload {
  Utterance utterance;
  std::string title;  // of a note whose title somebody heard in it
  http::Form::File recording;
};

Result<Upload> ReadUpload(http::Incoming& request) {
  Result<http::Form> form = http::ReadForm(request);
  if (!form) {
    if (form.error().Is<http::BodyTooLarge>()) return Refuse(413, "request body too large");
    return Refuse(400, "multipart with field audio expected");
  }
  http::Form::File* const recording = form->FileIn("audio");
  if (recording == nullptr) return Refuse(400, "field audio missing");
  if (recording->content.size() > kLargestRecording) return Refuse(413, "recording too large");
  const auto add = [](size_t sum, const http::Parameter& field) { return sum + field.value.size(); };
  if (std::accumulate(form->fields.begin(), form->fields.end(), size_t{0}, add) > kLargestRest) {
    return Refuse(413, "request body too large");
  }

  // What an app that takes notes says about one; nothing of it has to be there.
  const json::Value note = json::Parse(form->Value("metadata"), json::Rest::kIgnored).value_or(json::Value());
  Upload upload = {.recording = std::move(*recording)};
  Utterance& utterance = upload.utterance;
  utterance.id = form->Value("id");
  if (utterance.id.empty()) utterance.id = Plain(note["note_id"].TextOrEmpty()).substr(0, kLongestName);
  if (utterance.id.empty()) utterance.id = Plain(Find(request.headers, kNoteId));
  utterance.language = form->Value("language");
  utterance.recorded_at = ParseRfc3339(form->Value("recorded_at")).value_or(Time());
  if (!utterance.recorded_at.IsSet()) {
    utterance.recorded_at = ParseRfc3339(note["created_at"].TextOrEmpty()).value_or(Time());
  }
  if (const std::string_view origin = form->Value("origin"); !origin.empty()) {
    utterance.origin = json::Read<core::Origin>(origin, json::Rest::kIgnored).value_or(core::Origin());
  }
  if (note["title_source"].TextOrEmpty() == "transcription") upload.title = text::Trim(note["title"].TextOrEmpty());
  return upload;
}

// Keeps the recording, in place of an earlier one of this id, and gives the name of its file: empty when it is not
// kept.
std::string Store(const std::string& folder, const std::string& id, const http::Form::File& recording) {
  if (folder.empty() || !IsName(id) || recording.content.empty()) return "";
  std::string ending = text::Lower(Ending(std::string_view(recording.name).substr(recording.name.rfind('/') + 1)));
  if (!IsName(ending) || ending == kUnfinished) ending = ".webm";
  std::string file = id + ending;
  const Result<> stored = file::Replace(folder + "/" + file, recording.content);
  if (!stored) log::Warn("recording not stored", {{"request", id}, {"err", stored.error()}});
  if (!stored && !stored.error().Is<file::NotDurable>()) return "";
  for (const std::string& other : FilesOf(folder, id)) {
    if (other != file) ::unlink((folder + "/" + other).c_str());
  }
  return file;
}

bool IsQueued(const store::RetryQueue* retry, const std::string& id) {
  return retry != nullptr && retry->Has([&](const store::RetryJob& job) {
    return job.kind == store::retry_kind::kSpeech && job.request.id == id;
  });
}

// The card of a recording that the pipeline has not seen.
core::Card CardOf(const Call& call, const core::Request& request, core::Status status, const char* german,
                  const char* english) {
  return {.request_id = request.id,
          .at = call.components.now(),
          .text = request.text,
          .audio = request.audio,
          .device = request.device,
          .speaker = request.speaker,
          .recorded_at = request.recorded_at,
          .status = std::move(status),
          .path = core::path::kNone,
          .spoken = IsEnglish(request.language) ? english : german};
}

Answer AnswerHandled(const Call& call, const core::Card& card) {
  call.reply.headers.push_back({kNoteId, card.request_id});
  return json::Object{{"note_id", card.request_id},
                      {"duplicate", true},
                      {"request_id", card.request_id},
                      {"text", card.text},
                      {"card", json::ToValue(card)}};
}

Answer AnswerQueued(const Call& call, const core::Request& request) {
  const core::Card card =
      CardOf(call, request, core::status::kScheduled, "Aufnahme gespeichert, ich verarbeite sie gleich.",
             "Recording saved, I'll process it shortly.");
  call.reply.status = 202;
  if (WantsText(call.request)) return SendLine(call, card);
  json::Object answer = Describe(card, "");
  answer.Set("pending", true);
  return answer;
}

Answer AnswerNothingSaid(const Call& call, const core::Request& request) {
  return Describe(
      CardOf(call, request, core::status::kDiscarded, "Ich habe dich nicht verstanden.", "Sorry, I didn't catch that."),
      request.text);
}

// Nobody waits for the answer any more when the recording is listened to later.
bool Queue(store::RetryQueue* retry, core::Request request, std::string file, const Error& error) {
  if (retry == nullptr || file.empty()) return false;
  request.mode = core::mode::kOneWay;
  const std::string id = request.id;
  const Result<> queued = retry->Add({.id = "stt:" + id,
                                      .kind = store::retry_kind::kSpeech,
                                      .request = std::move(request),
                                      .file = std::move(file),
                                      .error = error.text()});
  if (!queued) log::Error("cannot queue a recording", {{"request", id}, {"err", queued.error()}});
  return queued.has_value();
}

}  // namespace

Answer AudioInput(const Call& call) {
  const Components& components = call.components;
  const Place place = TRY(TakePlace(call));
  Upload upload = TRY(ReadUpload(call.request));
  Utterance& utterance = upload.utterance;
  const RequestIds::Claim claim = TRY(call.state.ids.Take(call.ctx, utterance.id, call.device));
  utterance.id = claim.id();
  if (const store::Cards::CardPtr card = components.cards.Card(utterance.id)) return AnswerHandled(call, *card);
  if (IsQueued(components.retry, utterance.id)) {
    utterance.audio = utterance.id;
    return AnswerQueued(call, MakeRequest(call, std::move(utterance)));
  }

  std::string file = Store(components.recordings, utterance.id, upload.recording);
  if (!file.empty()) utterance.audio = utterance.id;
  Result<voice::Transcript> heard = Transcribe(call, std::move(upload.recording), utterance.language);
  if (!heard) {
    log::Warn("transcription failed",
              {{"device", call.device.name}, {"request", utterance.id}, {"err", heard.error()}});
    const core::Request request = MakeRequest(call, std::move(utterance));
    if (!Queue(components.retry, request, std::move(file), heard.error())) return Refuse(502, "transcription failed");
    return AnswerQueued(call, request);
  }

  utterance.text = std::move(heard->text);
  if (utterance.language.empty() && call.device.language.empty()) utterance.language = std::move(heard->language);
  const bool is_noise = voice::IsInvented(utterance.text);
  const bool has_title = is_noise && !voice::IsInvented(upload.title);
  if (has_title) utterance.text = std::move(upload.title);
  core::Request request = MakeRequest(call, std::move(utterance));
  return is_noise && !has_title ? AnswerNothingSaid(call, request) : Handle(call, std::move(request));
}

Answer StoredRecording(const Call& call) {
  const std::string& folder = call.components.recordings;
  const std::string_view id = call.request.Value("id");
  const store::Cards::CardPtr card = call.components.cards.Card(id);
  // The recording may be another device's, of which came no card: then it is not the card's.
  const bool is_own = card != nullptr && card->audio == id && call.device.Owns(card->device);
  const Error none = Refuse(404, "no recording");
  if (folder.empty() || !IsName(id) || (!is_own && !call.device.Has(scope::kReadAll))) return none;
  const std::vector<std::string> files = FilesOf(folder, id);
  if (files.empty()) return none;

  http::Headers& headers = call.reply.headers;
  const http::Headers before = headers;
  headers.push_back({"Content-Type", TypeOf(files.front())});
  headers.push_back({"Cache-Control", "private, max-age=86400"});
  if (http::SendFile(folder + "/" + files.front(), call.request, call.reply)) return json::Value();
  headers = before;
  return none;
}

Result<Place> TakePlace(const Call& call) {
  if (call.components.recognizer == nullptr) return Refuse(501, "speech recognition not configured");
  if (call.state.recordings.try_acquire()) return Place(&call.state);
  call.reply.headers.push_back({"Retry-After", "2"});
  return Refuse(429, "too many recordings at once, try again shortly");
}

Result<voice::Transcript> Transcribe(const Call& call, http::Form::File recording, std::string_view language) {
  const auto& hints = call.components.hints;
  return call.components.recognizer->Transcribe(call.ctx, {.data = recording.content,
                                                           .name = std::move(recording.name),
                                                           .language = voice::LanguageOf(language),
                                                           .hints = hints ? hints() : std::vector<std::string>()});
}

}  // namespace kesp::api

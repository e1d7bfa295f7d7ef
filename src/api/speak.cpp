/*
 * Turns a posted text into sound, from the phrase cache or from the synthesizer. Speak checks the
 * request and then looks for a kept phrase, which SendPhrase returns in one go. Otherwise
 * SendSound writes the headers, lets SendPieces pass the sound on piece by piece, and keeps a
 * whole sound for next time. Once pieces flow the status can no longer change, so a break shows
 * only in the log.
 */
#include "api/speak.h"

#include <cstdint>
#include <optional>
#include <utility>

#include "base/contains.h"
#include "base/json_fields.h"
#include "base/log.h"
#include "base/text.h"

namespace kesp::api {
namespace {

// The empty format is that of a request that names none.
constexpr std::string_view kFormats[] = {"", "mp3", "wav", "opus", "aac", "flac"};
constexpr int64_t kLowestRate = 8000;
constexpr int64_t kHighestRate = 48'000;

constexpr char kCache[] = "X-Kesp-TTS-Cache";
constexpr char kFirst[] = "X-Kesp-TTS-First-Byte-Ms";
constexpr char kTotal[] = "X-Kesp-TTS-Total-Ms";

struct Wanted {
  std::string text;
  std::string format;
  int64_t rate = 0;
  int64_t channels = 0;
};
JSON_FIELDS(Wanted,
            Field("text", &Wanted::text),
            Field("format", &Wanted::format),
            Field("sample_rate", &Wanted::rate),
            Field("channels", &Wanted::channels))

Result<voice::Speech> ReadSpeech(http::Incoming& request) {
  Result<Wanted> wanted = ReadJson<Wanted>(request);
  // Trimming serves only this check; the text is spoken as it was sent.
  if (!wanted || text::Trim(wanted->text).empty()) return Refuse(400, "text required");
  const std::string format = text::Lower(text::Trim(wanted->format));
  // Zero means that no rate was given and passes through as such. The limits here and on the
  // channels also keep the narrowing casts below from losing anything.
  const bool is_rate = wanted->rate == 0 || (wanted->rate >= kLowestRate && wanted->rate <= kHighestRate);
  if (!Contains(kFormats, format) || !is_rate || wanted->channels < 0 || wanted->channels > 2) {
    return Refuse(400, "format: mp3, wav, opus, aac or flac; sample_rate 8000–48000; channels 1 or 2");
  }
  return voice::Speech{.text = std::move(wanted->text),
                       .format = format,
                       .rate = static_cast<uint32_t>(wanted->rate),
                       .channels = static_cast<uint16_t>(wanted->channels)};
}

Answer SendPhrase(const Call& call, const voice::Speech& speech, Monotonic::time_point start, voice::Phrase phrase) {
  // Logged before the sound is moved into the reply, while its size can still be read.
  log::Info("speak", {{"device", call.device.name},
                      {"chars", text::CountCharacters(speech.text)},
                      {"cache", "hit"},
                      {"bytes", phrase.sound.size()},
                      {"total_ms", Milliseconds(Monotonic::now() - start)}});
  http::Headers& headers = call.reply.headers;
  headers.insert(headers.end(), {{"Content-Type", std::move(phrase.type)}, {kCache, "hit"}, {kFirst, "0"}});
  call.reply.body = std::move(phrase.sound);
  return json::Value();
}

// What became of a sound on its way to the device.
struct Sent {
  size_t size = 0;
  bool is_whole = false;
  std::string sound = {};  // all of it, or more than the phrase cache takes
};

// Passes each piece on as soon as it is there.
Sent SendPieces(const Call& call, voice::Audio& audio) {
  Sent sent;
  while (true) {
    Result<std::string> piece = audio.next(call.ctx);
    if (!piece && !piece.error().Is<Cancelled>()) {
      log::Warn("text-to-speech stream broke off", {{"err", piece.error()}, {"bytes", sent.size}});
    }
    // An empty piece marks the end. An error leaves this false, so a sound that broke off is never
    // taken for a whole one.
    sent.is_whole = piece && piece->empty();
    if (!piece || sent.is_whole) return sent;
    const size_t size = piece->size();
    // Tested before adding, so a sound that is too long ends up above the limit instead of cut to
    // fit it. Memory stays within the limit plus one piece.
    if (sent.sound.size() <= voice::PhraseCache::kLargestSound) sent.sound += *piece;
    call.reply.body = *std::move(piece);
    // The device no longer takes the sound; this piece is not counted and the sound stays
    // incomplete.
    if (!call.reply.Flush()) return sent;
    sent.size += size;
  }
}

Answer SendSound(const Call& call, const voice::Speech& speech, Monotonic::time_point start, voice::Audio audio) {
  const int64_t first = Milliseconds(Monotonic::now() - start);
  voice::PhraseCache* const phrases = call.components.phrases;
  const bool may_keep = phrases != nullptr && voice::PhraseCache::Takes(audio.voice, speech.text);
  const char* const cache = may_keep ? "miss" : "off";
  http::Headers& headers = call.reply.headers;
  // These must be in place before the first flush. The total time is not known yet, so it is only
  // announced here and follows as a trailer.
  headers.insert(headers.end(), {{"Content-Type", audio.type},
                                 {"Cache-Control", "no-store"},
                                 {kFirst, std::to_string(first)},
                                 {kCache, cache},
                                 {"Trailer", kTotal}});
  Sent sent = SendPieces(call, audio);
  const int64_t total = Milliseconds(Monotonic::now() - start);
  call.reply.trailers.push_back({kTotal, std::to_string(total)});
  // Keeping a partial sound would replay the break at each later call.
  if (may_keep && sent.is_whole) {
    const Result<> kept = phrases->Put(audio.voice, speech.text, {audio.type, std::move(sent.sound)});
    if (!kept) log::Warn("phrase cache", {{"err", kept.error()}});
  }
  log::Info("speak", {{"device", call.device.name},
                      {"chars", text::CountCharacters(speech.text)},
                      {"cache", cache},
                      {"bytes", sent.size},
                      {"first_byte_ms", first},
                      {"total_ms", total},
                      {"complete", sent.is_whole}});
  return json::Value();
}

}  // namespace

Answer Speak(const Call& call) {
  const voice::Synthesizer* const synthesizer = call.components.synthesizer;
  if (synthesizer == nullptr) return Refuse(501, "text-to-speech not configured");
  const voice::Speech speech = TRY(ReadSpeech(call.request));
  // Taken after the body was read, so a slow upload does not count.
  const Monotonic::time_point start = Monotonic::now();

  if (voice::PhraseCache* const phrases = call.components.phrases) {
    // SendSound stores under the voice that the audio names, so that must equal this one for a
    // later hit.
    std::optional<voice::Phrase> phrase = phrases->Get(synthesizer->Voice(speech), speech.text);
    if (phrase) return SendPhrase(call, speech, start, *std::move(phrase));
  }
  Result<voice::Audio> audio = synthesizer->Speak(call.ctx, speech);
  if (audio) return SendSound(call, speech, start, *std::move(audio));
  if (!audio.error().Is<Cancelled>()) log::Warn("text-to-speech", {{"err", audio.error()}});
  // Nothing has been sent at this point, so the device still gets a proper error status.
  return Refuse(502, "text-to-speech failed");
}

}  // namespace kesp::api

/*
 * Turns an uploaded recording into a JSON answer with its text, its language and the time taken.
 * SpeechToText() takes a place, reads the whole body and lets ReadSound() choose by content type:
 * raw samples get a WAV header, other known kinds pass unchanged. Sounds found silent are answered
 * without asking a recogniser. Otherwise the transcript is trimmed, and one that IsInvented()
 * reports counts as no speech.
 */
#include <algorithm>
#include <cstdint>
#include <iterator>
#include <optional>
#include <utility>

#include "api/audio.h"
#include "base/contains.h"
#include "base/http/media_type.h"
#include "base/log.h"
#include "base/text.h"
#include "voice/invented.h"
#include "voice/wav.h"

namespace kesp::api {
namespace {

constexpr std::string_view kRawTypes[] = {"audio/l16", "audio/pcm", "audio/x-raw"};

constexpr char kWav[] = ".wav";
struct Kind {
  std::string_view type;
  std::string_view ending;  // of a file's name, which tells recognisers the kind
};
constexpr Kind kKinds[] = {
    {"audio/wav", kWav},     {"audio/x-wav", kWav},   {"audio/wave", kWav},      {"audio/vnd.wave", kWav},
    {"audio/webm", ".webm"}, {"audio/ogg", ".ogg"},   {"audio/opus", ".ogg"},    {"audio/mpeg", ".mp3"},
    {"audio/mp3", ".mp3"},   {"audio/mp4", ".m4a"},   {"audio/m4a", ".m4a"},     {"audio/x-m4a", ".m4a"},
    {"audio/aac", ".aac"},   {"audio/flac", ".flac"}, {"audio/x-flac", ".flac"},
};

constexpr int kQuiet = 64;  // of 32,768

struct Sound {
  http::Form::File file;
  bool is_silent;
};

// Reads 16-bit samples, low byte first, and stops at the first one beyond the limit: bytes 65, 0
// make 65, which is loud; 0xC0, 0xFF make -64, which is still quiet. An odd last byte is ignored,
// and no samples are quiet.
bool IsQuiet(std::string_view samples) {
  for (size_t i = 0; i + 1 < samples.size(); i += 2) {
    // Unsigned first: where char is signed, a negative low byte would set all the high bits.
    const auto low = static_cast<uint8_t>(samples[i]);
    const int sample = static_cast<int16_t>(low | static_cast<uint8_t>(samples[i + 1]) << 8);
    if (sample < -kQuiet || sample > kQuiet) return false;
  }
  return true;
}

// Whether nobody can have spoken: for want of sound, or within 150 ms.
bool IsSilent(std::string_view samples, const voice::PcmFormat& format) {
  // 4800 bytes are 150 ms of 16-bit sound at 16 kHz in one channel; 48 kHz needs 14,400. The
  // product needs 64 bits, as a WAV header may claim huge numbers.
  const uint64_t least = uint64_t{format.rate} * format.channels * 4800 / 16'000;
  return samples.size() < least || IsQuiet(samples);
}

Sound FromRaw(const http::MediaType& type, std::string samples) {
  const uint32_t rate = Number(type, "rate");
  // Values out of range are replaced, not refused: rate=96000; channels=6 is read as 16 kHz in one
  // channel.
  const voice::PcmFormat format = {.rate = rate >= 8000 && rate <= 48'000 ? rate : 16'000,
                                   .channels = static_cast<uint16_t>(Number(type, "channels") == 2 ? 2 : 1)};
  // With half a sample at the end, the swap below would reach past the last byte.
  if (samples.size() % 2 == 1) samples.pop_back();
  if (type.type == "audio/l16") {  // highest byte first
    for (size_t i = 0; i < samples.size(); i += 2) std::swap(samples[i], samples[i + 1]);
  }
  // After the swap, as IsQuiet() expects the low byte first, and before the header is inserted,
  // whose bytes would count as samples.
  const bool is_silent = IsSilent(samples, format);
  samples.insert(0, voice::WavHeader(format, static_cast<uint32_t>(samples.size())));
  return {{.name = "audio.wav", .content = std::move(samples)}, is_silent};
}

// Recognisers may understand what we do not.
bool IsSilentWav(std::string_view file) {
  constexpr size_t kHeader = 44;
  const Result<std::optional<voice::Wav>> wav = voice::ParseWav(file);
  // What cannot be parsed still goes to the recogniser if it is longer than a plain header: 44
  // bytes are silent, 45 are not.
  if (!wav || !*wav) return file.size() <= kHeader;
  const auto& [format, begin, length] = **wav;
  return format.bits == 16 && IsSilent(file.substr(begin, length), format);
}

Result<Sound> ReadSound(std::string_view content_type, std::string body) {
  http::MediaType type = http::ParseMediaType(content_type).value_or(http::MediaType());
  if (type.type.empty() || type.type == "application/octet-stream") {
    // A WAV file shows itself at bytes 0 and 8. An empty body is let through as WAV too, so that
    // it is answered as silence and not with 415.
    const bool is_wav = body.size() >= 12 && body.starts_with("RIFF") && body.compare(8, 4, "WAVE") == 0;
    if (!is_wav && !body.empty()) {
      return Refuse(415, "send WAV, raw PCM (audio/pcm; rate=16000; channels=1) or a compressed audio type");
    }
    type.type = "audio/wav";
  }
  if (Contains(kRawTypes, type.type)) return FromRaw(type, std::move(body));
  const Kind* const kind = std::ranges::find(kKinds, type.type, &Kind::type);
  if (kind == std::end(kKinds)) return Refuse(415, "unsupported audio type " + type.type);
  // Compressed sound is not decoded here, so only an empty body is silent.
  const bool is_silent = kind->ending == kWav ? IsSilentWav(body) : body.empty();
  return Sound{{.name = "audio" + std::string(kind->ending), .content = std::move(body)}, is_silent};
}

json::Value Describe(std::string text, const std::string& language, int64_t milliseconds) {
  json::Object answer = {{"no_speech", text.empty()}, {"ms", milliseconds}};
  answer.Set("text", std::move(text));
  if (!language.empty()) answer.Set("language", language);
  return answer;
}

}  // namespace

Answer SpeechToText(const Call& call) {
  // Held until the function returns, through both upload and transcription.
  const Place place = TRY(TakePlace(call));
  const Monotonic::time_point start = Monotonic::now();
  Result<std::string> body = call.request.ReadAll();
  if (!body && body.error().Is<http::BodyTooLarge>()) return Refuse(413, "recording too large");
  if (!body) return Refuse(400, "could not read the audio");
  const int64_t upload = Milliseconds(Monotonic::now() - start);
  Sound sound = TRY(ReadSound(Find(call.request.headers, "Content-Type"), *std::move(body)));
  const size_t size = sound.file.content.size();

  const std::string wanted = voice::LanguageOf(call.request.Query("language"));
  // The device's language only fills the answer; the recogniser is told just what the request
  // asked for.
  std::string language = wanted.empty() ? call.device.language : wanted;
  if (sound.is_silent) {
    log::Info("speech to text", {{"device", call.device.name},
                                 {"upload_ms", upload},
                                 {"bytes", size},
                                 {"no_speech", true},
                                 {"why", "silence"}});
    return Describe("", language, 0);
  }

  const Monotonic::time_point asked = Monotonic::now();
  Result<voice::Transcript> heard = Transcribe(call, std::move(sound.file), wanted);
  const int64_t milliseconds = Milliseconds(Monotonic::now() - asked);
  if (!heard) {
    log::Warn("transcription failed", {{"device", call.device.name}, {"err", heard.error()}});
    return Refuse(502, "transcription failed");
  }
  // What was heard counts only if the request named no usable language: asked for "en", the answer
  // stays "en" when "de" is heard.
  if (wanted.empty() && !heard->language.empty()) language = std::move(heard->language);
  std::string text(voice::IsInvented(heard->text) ? "" : text::Trim(heard->text));
  log::Info("speech to text", {{"device", call.device.name},
                               {"upload_ms", upload},
                               {"ms", milliseconds},
                               {"bytes", size},
                               {"no_speech", text.empty()}});
  return Describe(std::move(text), language, milliseconds);
}

}  // namespace kesp::api

/*
 * Turns text into sound by posting it to one of two HTTP services and handing the answer on as a
 * stream. Speak sends the request through Open, which refuses any status but 200, and lets the
 * sound out through Begin, which waits for a first piece. WAV goes a longer way: raw samples are
 * resampled in BeginWav and get a new header of open length. Two contexts travel together: the
 * caller's rules the whole sound, `until_first` the reads up to its start. The name made by Voice
 * goes along with the sound, unless the answer calls itself text.
 */
#include "voice/speech_services.h"

#include <algorithm>
#include <utility>

#include "base/contains.h"
#include "base/http/media_type.h"
#include "base/http/url.h"
#include "base/json.h"
#include "base/text.h"
#include "voice/wav.h"

namespace kesp::voice {
namespace {

// Ties a format, as requests name it, to the media type that is assumed until the service names an
// audio type itself.
struct Kind {
  std::string_view format;
  std::string_view type;
};
constexpr Kind kKinds[] = {
    {"mp3", "audio/mpeg"}, {"opus", "audio/ogg"},  {"wav", "audio/wav"},
    {"aac", "audio/aac"},  {"flac", "audio/flac"}, {"pcm", "audio/pcm"},
};

// Taken for raw samples whose media type names no rate, and asked of ElevenLabs when the wanted
// rate is not in its list.
constexpr uint32_t kUsualRate = 24'000;
constexpr uint32_t kElevenLabsRates[] = {8000, 16'000, 22'050, 24'000, 44'100, 48'000};
constexpr size_t kLongestReason = 4096;  // bytes of a refusal that are read

std::string_view TypeOf(std::string_view format) {
  const auto* const kind = std::ranges::find(kKinds, format, &Kind::format);
  return kind == std::end(kKinds) ? "application/octet-stream" : kind->type;
}

// The last field of a voice's name: two WAV files are the same sound only at the same rate.
std::string WavDetails(std::string_view format, const Speech& speech) {
  return format == "wav" ? Format("{}/{}", speech.rate, speech.channels) : "";
}

// Until when the first sample has to be there.
Context UntilFirst(const Context& ctx, Duration limit) { return limit > Duration() ? ctx.Within(limit) : ctx; }

// Runs under `until_first`, so a slow error text is not waited for any longer than a first sample
// would be. The key goes along so that it is blanked out where the service repeats it.
Error ReadRefusal(const Context& until_first, http::Reader& reader, std::string_view key) {
  http::Response answer = {.status = reader.status()};
  // The size is checked before a read, so the last piece may carry the body past the limit. A read
  // that fails just ends the text: the refusal is told with what has come so far.
  while (answer.body.size() < kLongestReason) {
    const Result<std::string> piece = reader.Read(until_first);
    if (!piece || piece->empty()) break;
    answer.body += *piece;
  }
  return http::RefusalOf("tts", answer, key, 200);
}

// Calls a service. `sound` says what comes when the service itself does not.
Result<Audio> Open(const Context& ctx, const Context& until_first, const http::Client& client, http::Request request,
                   std::string_view key, Audio sound) {
  // The caller's context is used here, since the call goes on after the first sample and
  // `until_first` would cut the sound off.
  http::Reader reader = TRY(client.Open(ctx, std::move(request)));
  if (reader.status() != 200) return ReadRefusal(until_first, reader, key);
  const std::string type = text::Lower(http::Find(reader.headers(), "Content-Type"));
  // The type is kept whole and in lower case: SpeakRaw reads the rate and the channels from its
  // parameters. Any other type leaves the assumed one in place.
  if (type.starts_with("audio/")) sound.type = type;
  // May be an error page: played, but never kept.
  if (type.starts_with("text/") || type.starts_with("application/json")) sound.voice.clear();
  // The reader moves into the closure, so the call lives as long as the sound, and dropping the
  // sound ends it.
  sound.next = [reader = std::move(reader)](const Context& piece) mutable { return reader.Read(piece); };
  return sound;
}

// Waits for the first sample, without which there is no sound. `header` leaves together with it.
Result<Audio> Begin(const Context& until_first, Audio audio, std::string header = {}) {
  const std::string first = TRY(audio.next(until_first));
  if (first.empty()) return Error("tts: empty audio");
  // `begin` is not empty at first, because `first` is not. The first call hands it out and leaves
  // it empty, which sends later calls on to `next`.
  audio.next = [begin = std::move(header) + first,
                next = std::move(audio.next)](const Context& ctx) mutable -> Result<std::string> {
    return begin.empty() ? next(ctx) : std::exchange(begin, {});
  };
  return audio;
}

// A WAV file of open length, at the rate that was asked for.
Result<Audio> BeginWav(const Context& until_first, Samples samples, const Speech& speech, std::string voice) {
  // Zero keeps what the samples have: 24000 Hz and one channel stay so for 0/0, while 16000/2
  // changes both. This must be worked out before `samples` is moved away.
  const PcmFormat format = {.rate = speech.rate > 0 ? speech.rate : samples.format.rate,
                            .channels = speech.channels > 0 ? speech.channels : samples.format.channels};
  Pieces resampled = TRY(Wrap("tts", Resample(std::move(samples), format.rate, format.channels)));
  return Begin(until_first, {.type = "audio/wav", .voice = std::move(voice), .next = std::move(resampled)},
               WavHeader(format, kOpenEnd));
}

}  // namespace

OpenAi::OpenAi(Options options) : options_(std::move(options)), client_({.limit = options_.limit}) {}

std::string OpenAi::FormatOf(const Speech& speech) const {
  // Raw samples stand in the table for SpeakRaw; a speech that asks for them gets the configured
  // format or mp3, like one that asks for an unknown format.
  const bool is_known =
      speech.format != "pcm" && std::ranges::find(kKinds, speech.format, &Kind::format) != std::end(kKinds);
  if (is_known) return speech.format;
  return options_.format.empty() ? "mp3" : options_.format;
}

// Uses the format that will really be asked for, so with no configured format an empty one and
// "mp3" share a name.
std::string OpenAi::Voice(const Speech& speech) const {
  const std::string format = FormatOf(speech);
  return Format("openai|{}|{}|{}|{}|{}", options_.url, options_.model, options_.voice, format,
                WavDetails(format, speech));
}

Result<Audio> OpenAi::Speak(const Context& ctx, const Speech& speech) const {
  // The time starts here and is not renewed for a second attempt with raw samples.
  const Context until_first = UntilFirst(ctx, options_.limit);
  const std::string format = FormatOf(speech);
  const bool is_wav = format == "wav";
  if (is_wav && refuses_wav_) return SpeakRaw(ctx, until_first, speech);

  Result<Audio> audio = Ask(ctx, until_first, speech, format);
  if (audio && !is_wav) return Begin(until_first, *std::move(audio));
  if (audio) {
    // The service's own header is taken off, since its rate and length may no longer fit after
    // resampling.
    Samples samples = TRY(Wrap("tts", OpenWav(until_first, std::move(audio->next))));
    return BeginWav(until_first, std::move(samples), speech, std::move(audio->voice));
  }
  const auto* const refused = audio.error().As<http::Refused>();
  // Status 400 is the one taken as a possible refusal of the format. After other failures, raw
  // samples are not tried.
  if (!is_wav || refused == nullptr || refused->status != 400) return audio;
  Result<Audio> raw = SpeakRaw(ctx, until_first, speech);
  if (!raw) return audio;
  // Set once raw samples have really begun to come, so a 400 with another cause, which refuses
  // them too, changes nothing. It is never cleared; being atomic, it may be set while other
  // threads speak.
  refuses_wav_ = true;
  return raw;
}

Result<Audio> OpenAi::Ask(const Context& ctx, const Context& until_first, const Speech& speech,
                          const std::string& format) const {
  const json::Object body = {
      {"model", options_.model}, {"voice", options_.voice}, {"input", speech.text}, {"response_format", format}};
  http::Request request = http::PostJson(options_.url, json::Write(body));
  http::Authorize(request, options_.key);
  // The name follows the speech and not `format`: a WAV made of raw samples is called the same as
  // one the service made itself.
  return Open(ctx, until_first, client_, std::move(request), options_.key,
              {.type = std::string(TypeOf(format)), .voice = Voice(speech)});
}

Result<Audio> OpenAi::SpeakRaw(const Context& ctx, const Context& until_first, const Speech& speech) const {
  Audio audio = TRY(Ask(ctx, until_first, speech, "pcm"));
  const http::MediaType type = http::ParseMediaType(audio.type).value_or(http::MediaType());
  const uint32_t rate = http::Number(type, "rate");
  // A missing number becomes one channel, and the upper bound keeps the cast to 16 bits from
  // wrapping.
  const uint32_t channels = std::clamp<uint32_t>(http::Number(type, "channels"), 1, UINT16_MAX);
  const PcmFormat format = {.rate = rate > 0 ? rate : kUsualRate, .channels = static_cast<uint16_t>(channels)};
  return BeginWav(until_first, {.format = format, .next = std::move(audio.next)}, speech, std::move(audio.voice));
}

ElevenLabs::ElevenLabs(Options options) : options_(std::move(options)), client_({.limit = options_.limit}) {}

std::string ElevenLabs::Model() const { return options_.model.empty() ? "eleven_flash_v2_5" : options_.model; }

std::string ElevenLabs::Voice(const Speech& speech) const {
  const std::string_view format = speech.format == "wav" ? "wav" : "mp3";
  return Format("elevenlabs|{}|{}|{}|{}", options_.voice, Model(), format, WavDetails(format, speech));
}

Result<Audio> ElevenLabs::Speak(const Context& ctx, const Speech& speech) const {
  const Context until_first = UntilFirst(ctx, options_.limit);
  const bool is_wav = speech.format == "wav";
  // A rate outside the list is fetched at 24000 Hz and resampled: 32000 asks for `pcm_24000`, yet
  // the sound still leaves at 32000 and is named so.
  const uint32_t rate = Contains(kElevenLabsRates, speech.rate) ? speech.rate : kUsualRate;
  std::string url = Format("{}/v1/text-to-speech/{}/stream", options_.url, http::EncodeSegment(options_.voice));
  if (is_wav) url += Format("?output_format=pcm_{}", rate);
  const json::Object body = {{"text", speech.text}, {"model_id", Model()}};
  http::Request request = http::PostJson(std::move(url), json::Write(body));
  request.headers.push_back({"xi-api-key", options_.key});
  Audio audio = TRY(Open(ctx, until_first, client_, std::move(request), options_.key,
                         {.type = "audio/mpeg", .voice = Voice(speech)}));
  if (!is_wav) return Begin(until_first, std::move(audio));
  // Raw samples carry no header, so their format is stated from the request.
  Samples samples = {.format = {.rate = rate, .channels = 1}, .next = std::move(audio.next)};
  return BeginWav(until_first, std::move(samples), speech, std::move(audio.voice));
}

}  // namespace kesp::voice

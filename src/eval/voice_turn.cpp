/*
 * Goes through one spoken turn as a device would and measures its parts. Run calls Hear, Ask and
 * Speak in this order, as each needs what the one before has put into the turn: the transcript is
 * asked, and the answer to it is spoken. All requests pass through Post, which turns a refusal
 * into an error, and Fetch adds reading the whole body. An error in any step ends the turn without
 * a result.
 */
#include "eval/voice_turn.h"

#include <algorithm>
#include <thread>
#include <utility>

#include "base/http/url.h"
#include "base/json.h"
#include "base/text.h"

namespace kesp::eval {
namespace {

constexpr std::chrono::milliseconds kPiece(20);
constexpr size_t kShown = 500;  // bytes of an answer that refuses

// The recording in pieces of 20 ms.
class Recording final {
 public:
  Recording(const std::string& samples, const voice::PcmFormat& format, bool realtime)
      : samples_(samples), realtime_(realtime) {
    // A sample takes two bytes for each channel. At 16000 Hz with one channel, 20 ms are 320
    // samples or 640 bytes. At least one sample is taken, so that very low rates do not give
    // pieces of nothing, which would look like the end.
    const size_t sample = size_t{2} * format.channels;
    piece_ = std::max<size_t>(format.rate * kPiece.count() / 1000, 1) * sample;
  }

  // The next piece, an empty one at the end. Whoever has heard enough takes no further one.
  std::string Next() {
    // Waits for a moment counted from the beginning and not for 20 ms each time, so delays do not
    // add up: the fourth piece is due 60 ms after the first.
    if (realtime_ && sent_ > 0) std::this_thread::sleep_until(begun_ + kPiece * (sent_ / piece_));
    if (sent_ == 0) begun_ = Monotonic::now();
    std::string piece = samples_.substr(sent_, piece_);
    sent_ += piece.size();
    // Set anew by each call, the one that gives the empty piece included, so in the end it tells
    // when the sound was used up.
    ended_ = Monotonic::now();
    return piece;
  }

  Monotonic::time_point ended() const { return ended_; }

 private:
  const std::string& samples_;
  const bool realtime_;
  size_t piece_ = 0;
  size_t sent_ = 0;
  Monotonic::time_point begun_;
  Monotonic::time_point ended_;
};

http::Request Json(const json::Object& body) {
  return {.headers = {{"Content-Type", "application/json"}}, .body = json::Write(body)};
}

}  // namespace

Result<http::Reader> VoiceDevice::Post(const Context& ctx, const std::string& path, http::Request request) const {
  request.method = "POST";
  request.url = options_.url + path;
  http::Authorize(request, options_.token);
  http::Reader reader = TRY(client_.Open(ctx, std::move(request)));
  if (reader.status() == 200 || reader.status() == 202) return reader;
  std::string body;
  // The status has already decided that this is an error, so a failed read only ends the search
  // for more words.
  while (body.size() < kShown) {
    const Result<std::string> piece = reader.Read();
    if (!piece || piece->empty()) break;
    body += *piece;
  }
  // The last piece may go beyond the limit, so the body is cut again. The cut can fall within a
  // character, hence Valid.
  const std::string shown = text::Valid(text::Trim(std::string_view(body).substr(0, kShown)));
  return Error(Format("{}: HTTP {}: {}", path, reader.status(), shown));
}

Result<std::string> VoiceDevice::Fetch(const Context& ctx, const std::string& path, http::Request request) const {
  http::Reader reader = TRY(Post(ctx, path, std::move(request)));
  std::string body;
  // An empty piece marks the end of the body. A read that fails loses what came before it.
  for (;;) {
    const std::string piece = TRY(Wrap(path, reader.Read()));
    if (piece.empty()) return body;
    body += piece;
  }
}

Result<> VoiceDevice::Hear(const Context& ctx, VoiceTurn& turn) const {
  const voice::PcmFormat& format = options_.recorded;
  // Has to stay here until Fetch returns, since the request takes its pieces through a reference
  // to it.
  Recording recording(options_.samples, format, options_.realtime);
  const std::string path = "/v1/stt?" + http::WriteQuery({{"language", options_.language}});
  const std::string type = Format("audio/pcm; rate={}; channels={}", format.rate, format.channels);
  const std::string answer =
      TRY(Fetch(ctx, path, {.headers = {{"Content-Type", type}}, .pieces = [&recording] { return recording.Next(); }}));
  const json::Value heard = TRY(Wrap("/v1/stt", json::Parse(answer)));
  // Counted from the end of the sound, so the time it took to send the recording is left out, in
  // real time or not.
  turn.stt = Monotonic::now() - recording.ended();
  turn.transcript = heard["text"].TextOrEmpty();
  turn.no_speech = heard["no_speech"] == true;
  return {};
}

Result<> VoiceDevice::Ask(const Context& ctx, VoiceTurn& turn) const {
  const Monotonic::time_point begin = Monotonic::now();
  const std::string path = "/v1/input/text";
  const std::string answer = TRY(Fetch(ctx, path, Json({{"language", options_.language}, {"text", turn.transcript}})));
  const json::Value answered = TRY(Wrap(path, json::Parse(answer)));
  turn.text = Monotonic::now() - begin;
  turn.spoken = answered["card"]["spoken"].TextOrEmpty();
  return {};
}

Result<> VoiceDevice::Speak(const Context& ctx, VoiceTurn& turn) const {
  json::Object wanted = {{"format", options_.format}, {"text", turn.spoken}};
  // Channels and rate are asked for only with WAV; for other formats they are not sent.
  if (options_.format == "wav") {
    wanted.Set("channels", 1);
    wanted.Set("sample_rate", options_.rate);
  }
  const Monotonic::time_point begin = Monotonic::now();
  http::Reader sound = TRY(Post(ctx, "/v1/speak", Json(wanted)));
  // The clock is read after the first piece of sound has arrived, so waiting for headers alone
  // does not count as the first byte.
  std::string piece = TRY(Wrap("/v1/speak", sound.Read()));
  turn.first_byte = Monotonic::now() - begin;
  turn.cache = http::Find(sound.headers(), "X-Kesp-TTS-Cache");
  // The sound itself is thrown away piece by piece; only the time until its end matters.
  while (!piece.empty()) {
    std::string next = TRY(Wrap("/v1/speak", sound.Read()));
    piece = std::move(next);
  }
  turn.speak_all = Monotonic::now() - begin;
  return {};
}

Result<VoiceTurn> VoiceDevice::Run(const Context& ctx) const {
  VoiceTurn turn;
  TRY(Hear(ctx, turn));
  // Without speech there is nothing to ask, and the later times stay zero. The same goes below for
  // an answer of mere blanks, which is not sent to be spoken.
  if (turn.no_speech) return turn;
  TRY(Ask(ctx, turn));
  if (text::Trim(turn.spoken).empty()) return turn;
  TRY(Speak(ctx, turn));
  return turn;
}

}  // namespace kesp::eval

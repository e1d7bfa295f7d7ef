// How long one spoken turn takes for the device that has it: its sound is sent, its words are, and the answer is
// fetched as sound.
#pragma once

#include <cstdint>
#include <string>

#include "base/context.h"
#include "base/duration.h"
#include "base/http/client.h"
#include "voice/wav.h"

namespace kesp::eval {

struct VoiceTurn {
  std::string transcript;
  std::string spoken;
  bool no_speech = false;  // the server heard none, and the turn ended there
  Duration stt{};          // from the end of the sound
  Duration text{};
  Duration first_byte{};  // of the spoken answer
  Duration speak_all{};
  std::string cache;  // what the server says of its phrase cache

  Duration ToFirstAudio() const { return stt + text + first_byte; }
};

class VoiceDevice final {
 public:
  struct Options {
    std::string url;  // of the server, to which the paths are added
    std::string token;
    std::string language;
    std::string format;  // of the answer's sound
    int64_t rate = 0;    // of a WAV answer
    std::string samples;
    voice::PcmFormat recorded;
    bool realtime = false;  // sent as fast as it was spoken, as devices do
  };

  explicit VoiceDevice(Options options) : options_(std::move(options)) {}

  Result<VoiceTurn> Run(const Context& ctx) const;

 private:
  Result<http::Reader> Post(const Context& ctx, const std::string& path, http::Request request) const;
  Result<std::string> Fetch(const Context& ctx, const std::string& path, http::Request request) const;
  Result<> Hear(const Context& ctx, VoiceTurn& turn) const;
  Result<> Ask(const Context& ctx, VoiceTurn& turn) const;
  Result<> Speak(const Context& ctx, VoiceTurn& turn) const;

  const Options options_;
  const http::Client client_{{.limit = std::chrono::seconds(120)}};
};

}  // namespace kesp::eval

// Text to speech.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "base/context.h"
#include "voice/audio.h"

namespace kesp::voice {

struct Speech {
  std::string text;
  std::string format = {};  // "mp3", "wav", "opus", "aac", "flac", or empty for the service's own
  uint32_t rate = 0;        // of "wav"; 0 leaves it as it comes
  uint16_t channels = 0;
};

class Synthesizer {
 public:
  virtual ~Synthesizer() = default;

  // Gives the sound as soon as its first sample is there, or fails. May be called from many requests at once; the
  // sound ends with `ctx`.
  virtual Result<Audio> Speak(const Context& ctx, const Speech& speech) const = 0;

  // The voice that this would be spoken with, as in Audio::voice.
  virtual std::string Voice(const Speech& speech) const = 0;
};

// Several services, asked in order: the next one when one fails.
std::unique_ptr<Synthesizer> InOrder(std::vector<std::unique_ptr<Synthesizer>> synthesizers);

}  // namespace kesp::voice

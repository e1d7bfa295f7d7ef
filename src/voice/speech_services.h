// Services that turn text into sound.
#pragma once

#include <atomic>
#include <string>

#include "base/http/client.h"
#include "voice/synthesizer.h"

namespace kesp::voice {

// A service behind the common protocol for speech. All operations may run at once from any thread.
class OpenAi final : public Synthesizer {
 public:
  struct Options {
    std::string url;
    std::string key = {};  // none is sent when empty
    std::string model = {};
    std::string voice = {};
    std::string format = {};                   // where none is asked for
    Duration limit = std::chrono::seconds(8);  // until the first sample
  };

  explicit OpenAi(Options options);

  Result<Audio> Speak(const Context& ctx, const Speech& speech) const override;
  std::string Voice(const Speech& speech) const override;

 private:
  std::string FormatOf(const Speech& speech) const;
  Result<Audio> Ask(const Context& ctx, const Context& until_first, const Speech& speech,
                    const std::string& format) const;
  Result<Audio> SpeakRaw(const Context& ctx, const Context& until_first, const Speech& speech) const;

  const Options options_;
  const http::Client client_;
  mutable std::atomic<bool> refuses_wav_ = false;  // WAV files are made of raw samples from then on
};

class ElevenLabs final : public Synthesizer {
 public:
  struct Options {
    std::string key;
    std::string voice;
    std::string model = {};
    std::string url = "https://api.elevenlabs.io";
    Duration limit = std::chrono::seconds(8);  // until the first sample
  };

  explicit ElevenLabs(Options options);

  Result<Audio> Speak(const Context& ctx, const Speech& speech) const override;
  std::string Voice(const Speech& speech) const override;

 private:
  std::string Model() const;

  const Options options_;
  const http::Client client_;
};

}  // namespace kesp::voice

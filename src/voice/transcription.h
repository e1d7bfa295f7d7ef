// A service that turns recordings into text, behind the common protocol for audio transcriptions.
#pragma once

#include <string>

#include "base/http/client.h"
#include "voice/recognizer.h"

namespace kesp::voice {

// All operations may run at once from any thread.
class Transcription final : public Recognizer {
 public:
  struct Options {
    std::string url;
    std::string key = {};       // none is sent when empty
    std::string model = {};     // the service's usual one when empty
    std::string language = {};  // of all recordings; empty or "auto" asks the service, save where a recording names one
  };

  explicit Transcription(Options options);

  Result<Transcript> Transcribe(const Context& ctx, const Recording& recording) const override;

 private:
  const Options options_;
  const http::Client client_;
};

}  // namespace kesp::voice

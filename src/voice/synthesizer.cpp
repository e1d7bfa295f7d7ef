/*
 * Asks several services in turn and gives the first sound that begins. A service counts as failed
 * until its first sample is there; once a sound has begun, a later failure reaches the listener
 * and no other service steps in.
 */
#include "voice/synthesizer.h"

#include <utility>

#include "base/first_of.h"
#include "voice/failure.h"

namespace kesp::voice {
namespace {

class Chain final : public Synthesizer {
 public:
  explicit Chain(std::vector<std::unique_ptr<Synthesizer>> synthesizers) : synthesizers_(std::move(synthesizers)) {}

  Result<Audio> Speak(const Context& ctx, const Speech& speech) const override {
    // The sound goes on after its attempt, so it is opened under the caller's context.
    auto first = FirstOf<Audio>(ctx, synthesizers_.size(), {},
                                [&](const Context&, size_t place) { return synthesizers_[place]->Speak(ctx, speech); });
    if (first) return *std::move(first);
    return AllFailed("tts", std::move(first).error());
  }

  // Names the first service even when another ends up speaking; the true name is in Audio::voice.
  std::string Voice(const Speech& speech) const override {
    return synthesizers_.empty() ? "" : synthesizers_.front()->Voice(speech);
  }

 private:
  const std::vector<std::unique_ptr<Synthesizer>> synthesizers_;
};

}  // namespace

std::unique_ptr<Synthesizer> InOrder(std::vector<std::unique_ptr<Synthesizer>> synthesizers) {
  return std::make_unique<Chain>(std::move(synthesizers));
}

}  // namespace kesp::voice

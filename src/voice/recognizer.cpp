/*
 * Offers a recording to several recognisers by way of FirstOf and returns the first transcript, or
 * one error made of all of theirs. The chain is itself a recogniser and changes nothing in itself
 * during a call, so many requests can share it.
 */
#include "voice/recognizer.h"

#include <algorithm>
#include <utility>

#include "base/first_of.h"
#include "base/text.h"
#include "voice/failure.h"

namespace kesp::voice {
namespace {

constexpr size_t kBytesASecond = 256 << 10;  // of an upload over a slow line

class Chain final : public Recognizer {
 public:
  Chain(std::vector<std::unique_ptr<Recognizer>> recognizers, Duration limit)
      : recognizers_(std::move(recognizers)), limit_(limit) {}

  Result<Transcript> Transcribe(const Context& ctx, const Recording& recording) const override {
    // Whole seconds, rounded down: 600 KiB give 2 s, anything below 256 KiB none.
    const std::chrono::seconds upload(recording.data.size() / kBytesASecond);
    // Without a positive limit the pace gets zero, not the upload time alone, which would be a
    // limit after all.
    const Pace pace{.limit = limit_ > Duration() ? limit_ + upload : Duration()};
    auto first = FirstOf<Transcript>(ctx, recognizers_.size(), pace, [&](const Context& attempt, size_t place) {
      return recognizers_[place]->Transcribe(attempt, recording);
    });
    if (first) return *std::move(first);
    return AllFailed("stt", std::move(first).error());
  }

 private:
  const std::vector<std::unique_ptr<Recognizer>> recognizers_;
  const Duration limit_;
};

}  // namespace

std::string LanguageOf(std::string_view tag) {
  std::string language = text::Lower(text::Trim(tag));
  // Without a separator the search gives npos, and the minimum leaves the tag whole; "en-us" is
  // cut to 2.
  language.resize(std::min(language.size(), language.find_first_of("-_")));
  return language == "de" || language == "en" ? language : "";
}

std::unique_ptr<Recognizer> InOrder(std::vector<std::unique_ptr<Recognizer>> recognizers, Duration limit) {
  return std::make_unique<Chain>(std::move(recognizers), limit);
}

}  // namespace kesp::voice

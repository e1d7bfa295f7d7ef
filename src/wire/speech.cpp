// What devices say, and what is said to them.
#include <memory>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/environment.h"
#include "base/text.h"
#include "wire/application.h"
#include "wire/components.h"

namespace kesp::wire {
namespace {

// Counts the sample too: where the language has one, at most 59 words follow it.
constexpr size_t kMostHints = 60;

// Recognisers write like what they have read last. By language.
constexpr std::pair<std::string_view, const char*> kSamples[] = {
    {"de",
     "Ruf Anna Berger an. Erinnere mich morgen um 9 an den Zahnarzt. Mach ein To-do für Anna. Licht an. "
     "Timer 10 Minuten."},
    {"en",
     "Call Anna Berger. Remind me tomorrow at 9 to call the dentist. Add a to-do for Anna. Lights on. "
     "Set a timer for 10 minutes."},
};

// The sample first, then as many words as there is room for, each once.
std::vector<std::string> Hints(std::string_view language, std::span<const std::vector<std::string>> all_words) {
  std::vector<std::string> hints;
  for (const auto& [code, sample] : kSamples) {
    // The whole code must match: "DE" gets the German sample, "de-DE" gets none and leaves all 60
    // places to words.
    if (text::EqualIgnoringCase(code, language)) hints.emplace_back(sample);
  }
  std::set<std::string> known;
  for (const std::vector<std::string>& words : all_words) {
    for (const std::string_view word : words) {
      const std::string_view hint = text::Trim(word);
      if (hints.size() == kMostHints) return hints;
      // Compared in lower case but kept as first written: after "Anna", a later "anna" is dropped
      // and takes up no room.
      if (!hint.empty() && known.insert(text::Lower(hint)).second) hints.emplace_back(hint);
    }
  }
  return hints;
}

}  // namespace

// The callback holds `app` by reference, so the application must stay at its address for as long
// as the pipeline may call it. Without a folder nothing is opened, and that counts as success.
Result<> AddLateAnswers(Application& app) {
  app.pipeline.parts().services.tell = [&app](const core::Request& request, std::string text) {
    app.late.Add({.at = app.options.now(),
                  .device = request.device,
                  .speaker = request.speaker,
                  .origin = request.origin,
                  .text = std::move(text)});
  };
  return app.stores.folder ? app.late.Open(*app.stores.folder) : Result<>();
}

std::string RecordingsOf(const Application& app) { return app.stores.folder ? app.stores.folder->Path("audio") : ""; }

Result<> AddSpeech(Application& app) {
  const Options& options = app.options;
  // The order decides who gets the room: configured hints, then people's names, then what
  // `app.hints` held before. That last list is moved out here because the next line replaces it
  // with the result.
  const std::vector<std::string> words[] = {Items(options.stt_hints), app.people.Names(), std::move(app.hints)};
  app.hints = Hints(options.stt_language, words);
  // The cache needs a synthesizer, a folder and a size above zero. The shift turns mebibytes into
  // bytes: 50 becomes 52428800.
  if (app.providers.synthesizer != nullptr && app.stores.folder && options.tts_cache_mb > 0) {
    app.phrases =
        std::make_unique<voice::PhraseCache>(app.stores.folder->Path("tts-cache"), options.tts_cache_mb << 20);
  }
  return {};
}

}  // namespace kesp::wire

#include <ranges>

#include "api/api_for_tests.h"
#include "base/http/service_for_tests.h"
#include "base/log.h"
#include "base/measure_for_tests.h"
#include "base/temp_folder_for_tests.h"
#include "voice/speech_services.h"
#include "voice/wav.h"

namespace kesp::api {
namespace {

constexpr uint32_t kSecond = 48'000;  // bytes of the service's samples

// Has a device ask for speech again and again. The service speaks for so long at 24 kHz, the device wants 16 kHz.
void Speak(benchmark::State& state, uint32_t length, bool keeps_phrases) {
  const log::Capture quiet;
  const std::string wav = voice::WavHeader({.rate = 24'000, .channels = 1}, length) + std::string(length, 'x');
  const http::TestService service([&](const http::Request&) { return http::Response{.body = wav}; });
  const voice::OpenAi voice({.url = service.url()});
  const TempFolder folder;
  voice::PhraseCache phrases(folder.path(), 50 << 20);
  const ApiForTests api([&](Components& components) {
    components.synthesizer = &voice;
    if (keeps_phrases) components.phrases = &phrases;
  });
  const http::Request request = {
      .method = "POST",
      .url = "/v1/speak",
      .body = R"({"text": "Erledigt.", "format": "wav", "sample_rate": 16000, "channels": 1})"};
  MeasureEach(state, std::views::iota(0, 1000), [&](int) {
    if (api.Call("kitchenette", request).status != 200) state.SkipWithError("refused");
  });
}

// The whole call for a first sound of 50 ms: more than the way of the service's first sample to the device.
void FirstSample(benchmark::State& state) { Speak(state, kSecond / 20, false); }
BENCHMARK(FirstSample);

void KeptPhrase(benchmark::State& state) { Speak(state, 2 * kSecond, true); }
BENCHMARK(KeptPhrase);

}  // namespace
}  // namespace kesp::api

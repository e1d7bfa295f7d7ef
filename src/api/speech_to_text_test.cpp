/*
 * Sends recordings to the speech endpoint of a test API and compares what comes back. Ear plays
 * the recogniser: it returns a transcript that tests can replace and records what it was given, so
 * that both the answer and the sound passed on can be checked. Hear() posts a sound as the device
 * "kitchen", and Read() folds the response into one string.
 */
#include <gmock/gmock.h>

#include "api/api_for_tests.h"
#include "api/audio.h"
#include "base/log.h"
#include "voice/wav.h"

namespace kesp::api {
namespace {

using testing::HasSubstr;

// Hears `transcript`, and keeps what it was given last.
class Ear final : public voice::Recognizer {
 public:
  Result<voice::Transcript> Transcribe(const Context&, const voice::Recording& recording) const override {
    name = recording.name;
    data = recording.data;
    language = recording.language;
    return transcript;
  }

  Result<voice::Transcript> transcript = voice::Transcript{" Milch kaufen ", "en"};
  mutable std::string name;
  mutable std::string data;
  mutable std::string language;
};

class SpeechToText : public testing::Test {
 protected:
  // The text that was heard, "silence", or the error.
  std::string Hear(std::string_view type, std::string sound) {
    // Emptied first, so a name afterwards proves that this call reached the recogniser.
    ear_.name.clear();
    http::Request request = {.method = "POST", .url = "/v1/stt", .body = std::move(sound)};
    if (!type.empty()) request.headers.push_back({"Content-Type", std::string(type)});
    return Read(api_.Call("kitchen", std::move(request)));
  }

  static std::string Read(const http::Response& response) {
    const json::Value answer = json::Parse(response.body).value_or(json::Value());
    if (response.status != 200) return Format("{} {}", response.status, answer["error"].TextOrEmpty());
    const bool is_silent = *answer["no_speech"].Flag();
    // The flag and the empty text have to agree.
    EXPECT_EQ(is_silent, answer["text"].TextOrEmpty().empty());
    return is_silent ? "silence" : answer["text"].TextOrEmpty();
  }

  // Declared before api_, which keeps a pointer to it.
  Ear ear_;
  const ApiForTests api_{[this](Components& components) { components.recognizer = &ear_; }};
};

// 150 ms at 16 kHz, in which somebody speaks.
std::string Words() {
  // 4800 bytes are 2400 samples. Byte 2000 is the low byte of sample 1000, which becomes 65, one
  // more than still counts as quiet.
  std::string samples(4800, '\0');
  samples[2000] = 65;
  return samples;
}

std::string Wav(uint16_t bits, const std::string& samples) {
  return voice::WavHeader({16'000, 1, bits}, static_cast<uint32_t>(samples.size())) + samples;
}

TEST_F(SpeechToText, HearsEverySoundThatDevicesSend) {
  constexpr char kMilk[] = "Milch kaufen";
  constexpr char kSend[] = "415 send WAV, raw PCM (audio/pcm; rate=16000; channels=1) or a compressed audio type";
  const std::string quiet(4800, '\0');
  std::string swapped = Words();
  std::swap(swapped[2000], swapped[2001]);
  struct Case {
    std::string type;
    std::string sound;
    std::string text;
    std::string name = {};  // what recognisers are told; none when they are not asked
  };
  // Several cases sit on a border. 4799 bytes lose their odd one and fall short of 150 ms; at 48
  // kHz, 4800 bytes last just 50 ms. In audio/l16, 0 and 0x40 make 64, still quiet, while the
  // other byte order would make 16,384. The header with 4,000,000,000 Hz checks that the shortest
  // length is reckoned without overflow. 8-bit sound is not judged and goes to the recogniser.
  const Case cases[] = {
      {"audio/pcm; rate=16000; channels=1", Words(), kMilk, "audio.wav"},
      {"audio/pcm; rate=16000; channels=1", quiet, "silence"},
      {"audio/pcm; rate=16000; channels=1", Words().substr(0, 4799), "silence"},
      {"audio/pcm; rate=96000; channels=6", Words() + "x", kMilk, "audio.wav"},
      {"audio/x-raw; rate=48000", Words(), "silence"},
      {"audio/L16; rate=8000", swapped, kMilk, "audio.wav"},
      {"audio/l16", quiet + std::string("\0\x40", 2), "silence"},
      {"audio/wav", Wav(16, Words()), kMilk, "audio.wav"},
      {"audio/vnd.wave", Wav(16, Words() + "x"), kMilk, "audio.wav"},
      {"audio/wav", Wav(16, quiet), "silence"},
      {"audio/wav", Wav(8, quiet), kMilk, "audio.wav"},
      {"audio/wav", std::string(44, 'x'), "silence"},
      {"audio/wav", std::string(45, 'x'), kMilk, "audio.wav"},
      {"audio/wav", voice::WavHeader({4'000'000'000, 60'000}, voice::kOpenEnd) + Words(), "silence"},
      {"application/octet-stream", Wav(16, Words()), kMilk, "audio.wav"},
      {"", Wav(16, Words()), kMilk, "audio.wav"},
      {"", "", "silence"},
      {"", "OggS and more", kSend},
      {"audio/ogg; codecs=opus", "OggS", kMilk, "audio.ogg"},
      {"audio/x-m4a", "x", kMilk, "audio.m4a"},
      {"audio/flac", "", "silence"},
      {"video/mp4", "x", "415 unsupported audio type video/mp4"},
  };
  for (const Case& each : cases) {
    EXPECT_EQ(Hear(each.type, each.sound), each.text) << each.type << ", " << each.sound.size() << " bytes";
    EXPECT_EQ(ear_.name, each.name) << each.type << ", " << each.sound.size() << " bytes";
  }

  // Two channels at 8 kHz need 4800 bytes for 150 ms, exactly what is sent. The recogniser must
  // get them with the low byte first.
  Hear("audio/l16; rate=8000; channels=2", swapped);
  EXPECT_EQ(ear_.data, voice::WavHeader({8000, 2}, 4800) + Words());
}

TEST_F(SpeechToText, TellsTheLanguage) {
  // Returns the language of the answer and the one the recogniser was told, with a blank between
  // them.
  const auto language = [this](std::string_view device, std::string_view wanted, std::string heard) {
    ear_.transcript = voice::Transcript{"Hi there", std::move(heard)};
    const http::Response response = api_.Call(device, {.method = "POST",
                                                       .url = "/v1/stt" + std::string(wanted),
                                                       .headers = {{"Content-Type", "audio/ogg"}},
                                                       .body = "OggS"});
    return json::Parse(response.body).value()["language"].TextOrEmpty() + " " + ear_.language;
  };
  EXPECT_EQ(language("kitchen", "?language=en-US", "de"), "en en");
  // "fr" is not passed on, so the language that was heard is told.
  EXPECT_EQ(language("kitchen", "?language=fr", "en"), "en ");
  // With nothing asked or heard, the answer falls back to the device's language, which the
  // recogniser is not told.
  EXPECT_EQ(language("kitchen", "", ""), "de ");
  EXPECT_EQ(language("watch", "", ""), " ");
}

TEST_F(SpeechToText, SaysWhenItCannotHear) {
  ear_.transcript = voice::Transcript{"Untertitel der Amara.org-Community", "de"};
  EXPECT_EQ(Hear("audio/ogg", "OggS"), "silence");
  const log::Capture log;
  ear_.transcript = Error("service down");
  EXPECT_EQ(Hear("audio/ogg", "OggS"), "502 transcription failed");
  // One byte over the limit is refused before the recogniser is asked; its error set above would
  // give 502.
  EXPECT_EQ(Hear("audio/ogg", std::string(kLargestRecording + 1, 'x')), "413 recording too large");
  // Has no recogniser. A body without a type would otherwise get 415, so 501 shows that this is
  // checked before the sound.
  const ApiForTests deaf;
  EXPECT_EQ(Read(deaf.Call("kitchen", {.method = "POST", .url = "/v1/stt", .body = "x"})),
            "501 speech recognition not configured");
}

}  // namespace
}  // namespace kesp::api

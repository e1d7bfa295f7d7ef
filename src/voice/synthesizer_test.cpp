/*
 * Tests both speech services and their chain against an HTTP service on the loopback. Voices
 * answers by what a request asks for, and Fail puts a fault in the place of an answer. Most tests
 * go through Say, which reads a sound to its end, and then compare bytes, names or error texts.
 * The last test runs a server of its own, because it has to decide when each part of the sound is
 * sent.
 */
#include "voice/synthesizer.h"

#include <gmock/gmock.h>

#include "base/file.h"
#include "base/http/server.h"
#include "base/http/service_for_tests.h"
#include "base/json.h"
#include "base/queue.h"
#include "base/temp_folder_for_tests.h"
#include "voice/sound_for_tests.h"
#include "voice/speech_services.h"
#include "voice/wav.h"

namespace kesp::voice {
namespace {

using namespace std::chrono_literals;
using testing::AllOf;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

// 0.2 seconds at 24000 Hz are 4800 samples of two bytes, 9600 bytes in all.
const std::string kSamples = Sox("-n -r 24000 -b 16 -c 1 -t raw - synth 0.2 sine 440 vol 0.5");
const std::string kWav = WavHeader({.rate = 24'000, .channels = 1}, static_cast<uint32_t>(kSamples.size())) + kSamples;
// What a sound starts with when neither rate nor channels are asked for: the service's format, but
// an open length in place of the 9600 in `kWav`.
const std::string kOpenHeader = WavHeader({.rate = 24'000, .channels = 1}, kOpenEnd);

http::Response Sound(std::string type, std::string sound) {
  return {.headers = {{"Content-Type", std::move(type)}}, .body = std::move(sound)};
}

http::Fault Instead(std::string type, std::string sound) {
  return {.instead = Sound(std::move(type), std::move(sound))};
}

// A service of speech on the loopback, which speaks both protocols.
class Voices : public testing::Test {
 protected:
  // A sound that was read to its end, so that it can be compared as a whole.
  struct Spoken {
    std::string type;
    std::string voice;
    std::string sound;
  };

  // Sets the address, the model and the voice over whatever was passed; key, format and limit stay
  // as the test gives them.
  OpenAi Anna(OpenAi::Options options = {}) const {
    options.url = service_.url() + "/v1/audio/speech";
    options.model = "m";
    options.voice = "anna";
    return OpenAi(std::move(options));
  }

  ElevenLabs Ben(std::string key = "secret") const {
    return ElevenLabs({.key = std::move(key), .voice = "b/en", .url = service_.url()});
  }

  // The 20 seconds keep a hanging call from blocking the tests. A stream that breaks off after its
  // first sample fails here as well.
  static Result<Spoken> Say(const Synthesizer& voice, const Speech& speech) {
    Audio audio = TRY(voice.Speak(Context().Within(20s), speech));
    std::string sound = TRY(ReadAll(audio.next));
    return Spoken{audio.type, audio.voice, std::move(sound)};
  }

  // The request that came last: its path and its body.
  std::string Asked() const {
    const http::Request request = service_.Requests().back();
    return request.url + " " + request.body;
  }

  // WAV and raw samples are told by the quoted word in the body, or by the query for ElevenLabs.
  // Everything else is mp3, with a parameter in its type to show that the type is passed on whole.
  http::TestService service_{[](const http::Request& request) {
    if (request.body.contains("\"wav\"")) return Sound("audio/wav", kWav);
    if (request.url.contains("pcm_") || request.body.contains("\"pcm\"")) return Sound("audio/pcm", kSamples);
    return Sound("audio/mpeg; x=1", "mp3");
  }};
};

TEST_F(Voices, SpeakInTheFormatThatIsWanted) {
  struct Case {
    Speech speech;
    std::string format;  // asked for
    std::string type;
    std::string voice;  // how its name ends
  };
  // The opus case expects the type that the service names, not the one from the table, and no rate
  // in the name although one was given. The first text has quotes in it, to be escaped in the
  // body.
  for (const Case& each : {
           Case{{"Hallo \"du\""}, "mp3", "audio/mpeg; x=1", "|m|anna|mp3|"},
           Case{{"Hallo", "opus", 16'000, 1}, "opus", "audio/mpeg; x=1", "|m|anna|opus|"},
           Case{{"Hallo", "wav"}, "wav", "audio/wav", "|m|anna|wav|0/0"},
           Case{{"Hallo", "wav", 16'000, 1}, "wav", "audio/wav", "|m|anna|wav|16000/1"},
       }) {
    const OpenAi anna = Anna({.key = "secret"});
    const Result<Spoken> spoken = Say(anna, each.speech);
    ASSERT_TRUE(spoken) << spoken.error().text();
    EXPECT_THAT(Asked(), AllOf(HasSubstr(R"("response_format":")" + each.format + "\""),
                               HasSubstr(json::Write(json::Value(each.speech.text)))));
    EXPECT_EQ(spoken->type, each.type);
    EXPECT_EQ(spoken->voice, "openai|" + service_.url() + "/v1/audio/speech" + each.voice);
    EXPECT_EQ(spoken->voice, anna.Voice(each.speech));
  }
  EXPECT_EQ(http::Find(service_.Requests().back().headers, "Authorization"), "Bearer secret");

  // The usual format of a voice is treated like one that is asked for.
  const Result<Spoken> usual = Say(Anna({.format = "wav"}), {.text = "Hallo", .rate = 48'000});
  // No format is asked for here, so the configured "wav" has to lead through resampling too: the
  // header says 48000 although the service sends 24000.
  ASSERT_TRUE(usual);
  EXPECT_TRUE(usual->sound.starts_with(WavHeader({.rate = 48'000, .channels = 1}, kOpenEnd)));
}

TEST_F(Voices, SpeakWavAtTheRateOfTheDevice) {
  // With no rate asked for, the samples must come through byte for byte.
  EXPECT_EQ(Say(Anna(), {"Hallo", "wav"})->sound, kOpenHeader + kSamples);
  EXPECT_EQ(Say(Ben(), {"Hallo", "wav"})->sound, kOpenHeader + kSamples);

  const TempFolder folder;
  const std::string file = folder.Path("heard.wav");
  for (const uint32_t rate : {16'000U, 48'000U}) {
    ASSERT_TRUE(file::Replace(file, Say(Anna(), {"Hallo", "wav", rate, 2})->sound));
    EXPECT_EQ(Sox("--i -r " + file) + Sox("--i -c " + file), Format("{}\n2\n", rate));
    // The header has an open length, which sox must not take for the real one.
    const size_t length = Sox("--ignore-length " + file + " -t raw -").size();
    // Two channels of two bytes make four bytes a frame: at 16000 Hz, 0.2 seconds are 12800 bytes.
    // Resampling may be off by two frames.
    EXPECT_NEAR(static_cast<double>(length), rate * 4 * 0.2, 8) << rate;
  }
}

TEST_F(Voices, MakeWavOfRawSamplesWhereItIsRefused) {
  const OpenAi anna = Anna();
  service_.Fail("\"wav\"", http::Refusal(500));
  EXPECT_THAT(Say(anna, {"Hallo", "wav"}).error().text(), StartsWith("tts: HTTP 500"));
  // A 500 says nothing about the format, so no raw samples may have been asked for.
  EXPECT_EQ(service_.Count("\"pcm\""), 0);

  // When both are refused, WAV is asked for again.
  service_.Fail("\"wav\"", http::Refusal(400, "no wav"));
  service_.Fail("\"pcm\"", http::Refusal(400, "no pcm"));
  // The first refusal is the one told, as it is about the format that was wanted.
  EXPECT_EQ(Say(anna, {"Hallo", "wav"}).error().text(), "tts: HTTP 400: no wav");

  // Now WAV alone is refused. Raw samples take its place, and the voice remembers it.
  service_.Fail("\"wav\"", http::Refusal(400));
  EXPECT_EQ(Say(anna, {"Hallo", "wav"})->sound, kOpenHeader + kSamples);
  // The capital in `Rate` checks that parameters are found in any case. The samples stay as they
  // are, and the header takes 16000 and 2 from the type.
  service_.Fail("\"pcm\"", Instead("audio/pcm; Rate=16000; channels=2", kSamples));
  EXPECT_EQ(Say(anna, {"Hallo", "wav"})->sound, WavHeader({.rate = 16'000, .channels = 2}, kOpenEnd) + kSamples);
  // One for the 500 and two for the 400s; the last sound was asked for as raw samples at once.
  EXPECT_EQ(service_.Count("\"wav\""), 3);
}

TEST_F(Voices, OfElevenLabsAreAskedForTheirRates) {
  struct Case {
    Speech speech;
    std::string query;
    std::string voice;
  };
  // 22050 is in the list and is asked for as it is. 32000 is not, so the query falls back while
  // the name keeps the wanted rate. Opus turns into mp3, which needs no query.
  for (const Case& each : {
           Case{{"Hallo", "wav", 22'050}, "?output_format=pcm_22050", "wav|22050/0"},
           Case{{"Hallo", "wav", 32'000}, "?output_format=pcm_24000", "wav|32000/0"},
           Case{{"Hallo", "opus"}, "", "mp3|"},
       }) {
    EXPECT_EQ(Say(Ben(), each.speech)->voice, "elevenlabs|b/en|eleven_flash_v2_5|" + each.voice);
    // The keys of the body come out sorted, not in the order in which Speak lists them.
    EXPECT_EQ(Asked(),
              "/v1/text-to-speech/b/en/stream" + each.query + R"( {"model_id":"eleven_flash_v2_5","text":"Hallo"})");
  }
  EXPECT_EQ(http::Find(service_.Requests().back().headers, "xi-api-key"), "secret");
  // An empty key is still sent as an empty header, unlike that of OpenAi.
  EXPECT_TRUE(Say(Ben(""), {"Hallo"}));
  EXPECT_THAT(service_.Requests().back().headers, testing::Contains(http::Header{"xi-api-key", ""}));
}

TEST_F(Voices, AreNotHeardWithoutSamples) {
  // A short limit, so that the silent case ends soon.
  const OpenAi anna = Anna({.limit = 200ms});
  // The header takes 44 bytes: 12 for RIFF and WAVE, 24 for the format and 8 in front of the
  // samples.
  const std::string no_samples = kWav.substr(0, 44);
  struct Case {
    std::string name;
    http::Fault fault;
    std::string error;
  };
  // The faults strike at different steps. The header alone passes OpenWav and fails in Begin; the
  // empty body and the error page fail in OpenWav, though their status is 200. One hertz is a
  // readable header that Resample turns down. The broken connection must show as an error of the
  // call, not as an empty sound. The 401 comes back without a try for raw samples.
  for (const Case& each : {
           Case{"a header alone", Instead("audio/wav", no_samples), "tts: empty audio"},
           Case{"nothing at all", Instead("audio/wav", ""), "tts: audio: wav header: unexpected end"},
           Case{"an error page", Instead("text/html", "<html>Too many requests"), "tts: audio: not a PCM WAV stream"},
           Case{"a rate of 1 Hz", Instead("audio/wav", WavHeader({.rate = 1, .channels = 1}, kOpenEnd) + kSamples),
                "tts: audio: cannot convert 1 Hz, 1 channels to 16000 Hz, 1 channels"},
           Case{"silence", http::kSilence, "deadline"},
           Case{"a header, and good-bye",
                {.raw = "HTTP/1.1 200 OK\r\nContent-Length: 100000\r\n\r\n" + no_samples},
                "POST http://127.0.0.1"},
           Case{"a refusal", http::Refusal(401, "Wrong key " + std::string(500, 'x')), "tts: HTTP 401: Wrong key xxx"},
       }) {
    service_.Fail("\"wav\"", each.fault);
    const Result<Spoken> spoken = Say(anna, {"Hallo", "wav", 16'000, 1});
    ASSERT_FALSE(spoken) << each.name;
    EXPECT_THAT(spoken.error().text(), HasSubstr(each.error)) << each.name;
  }
  // An mp3 has no header to be parsed, so Begin itself has to notice that nothing came.
  service_.Fail("mp3", Instead("audio/mpeg", ""));
  EXPECT_EQ(Say(anna, {"Hallo"}).error().text(), "tts: empty audio");
  service_.Fail("", http::Refusal(401, "Wrong key secret!"));
  // The service repeats Ben's key in its refusal, and the error must not show it.
  EXPECT_EQ(Say(Ben(), {"Hallo"}).error().text(), "tts: HTTP 401: Wrong key …!");
}

TEST_F(Voices, AreNotKeptWhenTheyCallThemselvesText) {
  for (const char* type : {"text/plain", "Application/JSON; charset=utf-8"}) {
    service_.Fail("mp3", Instead(type, "{}"));
    const Result<Spoken> spoken = Say(Anna(), {"Hallo"});
    // The assumed type stays and the name is empty, so both together are just the type. The mixed
    // case of the second type checks that case does not matter.
    EXPECT_EQ(spoken->type + spoken->voice, "audio/mpeg") << type;
  }
}

TEST_F(Voices, StepInForEachOther) {
  std::vector<std::unique_ptr<Synthesizer>> both;
  both.push_back(std::make_unique<OpenAi>(OpenAi::Options{.url = service_.url() + "/first", .limit = 200ms}));
  both.push_back(std::make_unique<OpenAi>(OpenAi::Options{.url = service_.url() + "/second", .limit = 200ms}));
  const std::unique_ptr<Synthesizer> chain = InOrder(std::move(both));
  const Speech speech = {"Hallo", "wav", 16'000, 1};
  EXPECT_THAT(Say(*chain, speech)->voice, HasSubstr("/first"));
  // The names agree because the first service speaks; below, the second one does and its own name
  // comes with the sound.
  EXPECT_EQ(chain->Voice(speech), Say(*chain, speech)->voice);
  // A refusal, an answer that comes too late and a header without samples all have to lead to the
  // second service.
  for (const http::Fault& fault : {http::Refusal(503), http::kSilence, Instead("audio/wav", kWav.substr(0, 44))}) {
    service_.Fail("/first", fault);
    EXPECT_THAT(Say(*chain, speech)->voice, HasSubstr("/second"));
  }
  service_.Fail("/first", http::Refusal(503, "a"));
  service_.Fail("/second", http::Refusal(503, "b"));
  EXPECT_EQ(Say(*chain, speech).error().text(), "tts: all providers failed: tts: HTTP 503: a | tts: HTTP 503: b");
  // A chain of no services fails too, with an empty list of reasons.
  EXPECT_EQ(Say(*InOrder({}), speech).error().text(), "tts: all providers failed: ");
}

// The sound is a stream: what is there is heard, and who stops listening ends the call.
TEST(VoicesInTime, AreHeardWhileTheySpeak) {
  Queue<int> go(2);
  Queue<bool> ended(2);
  // Sends the header, waits for a `go`, sends half of the samples and waits again. No second `go`
  // is given, so the last wait ends with the call, and `ended` then gets true.
  http::Server server([&](const Context& ctx, http::Incoming&, http::Reply& reply) {
    reply.headers.push_back({"Content-Type", "audio/wav"});
    reply.body = kWav.substr(0, 44);
    (void)reply.Flush();
    (void)go.Pop(ctx);
    reply.body = kSamples.substr(0, 4800);
    (void)reply.Flush();
    ended.TryPush(!go.Pop(ctx).has_value());
  });
  const std::string url = Format("http://127.0.0.1:{}", server.Listen("127.0.0.1:0").value());

  std::vector<std::unique_ptr<Synthesizer>> one;
  one.push_back(std::make_unique<OpenAi>(OpenAi::Options{.url = url, .limit = 300ms}));
  const std::unique_ptr<Synthesizer> chain = InOrder(std::move(one));
  const Context patience = Context().Within(20s);

  // A header is no sound: nobody waits for more behind it than for the first sample.
  EXPECT_FALSE(chain->Speak(patience, {"Hallo", "wav", 16'000, 1}));
  // The failed attempt must also have ended its call, or the server would still be waiting.
  EXPECT_TRUE(ended.Pop(patience).value());

  // The queue keeps this until the server has sent its header and asks for it.
  go.TryPush(1);
  Result<Audio> audio = chain->Speak(patience, {"Hallo", "wav", 16'000, 1});
  ASSERT_TRUE(audio) << audio.error().text();
  // 4800 bytes at 24000 Hz become about 3200 at 16000 Hz, behind a header of 44; the bound leaves
  // room for samples still held back in resampling.
  EXPECT_GT(audio->next(patience)->size(), 44 + 3000);
  EXPECT_TRUE(audio->next(Context().Within(500ms)).error().Is<DeadlinePassed>());  // longer than the first may take
  // Replacing the sound destroys its stream and the reader within, which ends the call on the
  // server's side.
  audio = Error("stopped");
  EXPECT_TRUE(ended.Pop(patience).value());
}

}  // namespace
}  // namespace kesp::voice

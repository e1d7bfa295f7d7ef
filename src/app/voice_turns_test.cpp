/*
 * Runs whole voice turns against a started kesp server whose speech providers are an HTTP service
 * inside the test. That service gives fixed answers after a known delay, so the measured times can
 * be checked against limits. The turns build on each other: the first fills the cache that the
 * second hits, and the later ones change the transcription and then the token.
 */
#include <gmock/gmock.h>

#include <string>

#include "app/server_for_tests.h"
#include "base/http/service_for_tests.h"
#include "base/temp_folder_for_tests.h"
#include "eval/voice_turn.h"
#include "voice/sound_for_tests.h"

namespace kesp::app {
namespace {

using eval::VoiceDevice;
using eval::VoiceTurn;
using testing::HasSubstr;

constexpr std::chrono::milliseconds kDelay(200);  // of everything that hears or speaks

// Plays both providers, told apart by the URL: a request without "transcriptions" in it gets one
// second of a 300 Hz tone.
http::Response HearOrSpeak(const http::Request& request) {
  if (request.url.contains("transcriptions")) return {.body = R"({"text": "Notiz: Milch kaufen"})"};
  return {.headers = {{"Content-Type", "audio/wav"}},
          .body = voice::Sox("-n -r 16000 -b 16 -c 1 -t wav - synth 1 sine 300")};
}

TEST(VoiceTurns, AreTimedAgainstARealServer) {
  http::TestService speech(HearOrSpeak);
  const TempFolder folder;
  const std::string providers = folder.Path("providers.json");
  // Doubled braces stand for single ones in the JSON, and both {0} become the address of the same
  // test service.
  ASSERT_TRUE(file::Replace(providers, Format(R"({{"stt": [{{"kind": "openai", "url": "{0}/v1/audio/transcriptions"}}],
      "tts": [{{"kind": "openai", "url": "{0}/v1/audio/speech", "voice": "anna"}}]}})",
                                              speech.url())));
  ServerForTests server(kLocal, {"KESP_PROVIDERS=" + providers, "KESP_DATA_DIR=" + folder.Path("data")});
  ASSERT_TRUE(server.Start()) << server.Log();

  VoiceDevice::Options options = {.url = "http://" + server.Address(),
                                  .token = kBrowser,
                                  .language = "de",
                                  .format = "wav",
                                  .rate = 16000,
                                  .samples = voice::Sox("-n -r 16000 -b 16 -e signed -c 1 -t raw - synth 0.5 sine 300"),
                                  .recorded = {.rate = 16000, .channels = 1},
                                  .realtime = true};
  // Delays the answers of both services; the transcript checked below shows that their content
  // stays the same.
  for (const std::string_view word : {"transcriptions", "speech"}) speech.Fail(std::string(word), {.wait = kDelay});
  const Monotonic::time_point begin = Monotonic::now();
  const Result<VoiceTurn> turn = VoiceDevice(options).Run({});
  ASSERT_TRUE(turn) << turn.error().text() << server.Log();
  // At least 500 + 2 * 200 = 900 ms: half a second of sound sent at speaking pace, then one delay
  // for hearing and one for speaking.
  EXPECT_GE(Monotonic::now() - begin, std::chrono::milliseconds(500) + 2 * kDelay);
  EXPECT_EQ(turn->transcript, "Notiz: Milch kaufen");
  EXPECT_EQ(turn->spoken, "Notiz gespeichert.");
  EXPECT_GE(turn->stt, kDelay);
  // The limit is 600 ms. Counted from the start of the sound, the time would be at least 500 + 200
  // = 700 ms and fail here.
  EXPECT_LT(turn->stt, kDelay + std::chrono::milliseconds(400)) << "counts from the end of the sound";
  EXPECT_GE(turn->first_byte, kDelay);
  EXPECT_GE(turn->speak_all, turn->first_byte);
  EXPECT_EQ(turn->cache, "miss");

  // The same answer is spoken again, so this turn has to come after the one that missed the cache.
  const Result<VoiceTurn> warm = VoiceDevice(options).Run({});
  ASSERT_TRUE(warm) << warm.error().text();
  EXPECT_EQ(warm->cache, "hit");

  speech.Fail("transcriptions", {.instead = http::Response{.body = R"({"text": ""})"}});
  const Result<VoiceTurn> silent = VoiceDevice(options).Run({});
  ASSERT_TRUE(silent) << silent.error().text();
  EXPECT_TRUE(silent->no_speech);
  // Without speech there is no answer to wait for, so the time to the first audio is that of the
  // transcription alone.
  EXPECT_EQ(silent->ToFirstAudio(), silent->stt);

  options.token = "wrong";
  // A wrong token already ends the turn at the transcription, and the error names the path and the
  // status.
  EXPECT_THAT(VoiceDevice(options).Run({}).error().text(), HasSubstr("/v1/stt?language=de: HTTP 401: "));
}

}  // namespace
}  // namespace kesp::app

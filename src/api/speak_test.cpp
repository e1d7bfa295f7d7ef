/*
 * Asks the speak endpoint for sounds through a test API and checks bodies, headers and refusals,
 * while a local HTTP service plays the synthesizer. In the fixture, a request is answered from the
 * phrase cache or by that service. The cache is new for each test, so the order of calls within a
 * test decides between hit and miss. The last test runs its own server to see when the device
 * hangs up.
 */
#include "api/speak.h"

#include <gmock/gmock.h>

#include <filesystem>

#include "api/api_for_tests.h"
#include "base/http/service_for_tests.h"
#include "base/log.h"
#include "base/queue.h"
#include "base/temp_folder_for_tests.h"
#include "voice/sound_for_tests.h"
#include "voice/speech_services.h"

namespace kesp::api {
namespace {

using testing::HasSubstr;

// The kitchenette, and a service of speech for it.
class Speaking : public testing::Test {
 protected:
  http::Response Say(std::string body) const {
    return api_.Call("kitchenette", {.method = "POST", .url = "/v1/speak", .body = std::move(body)});
  }

  // How the phrase cache had to do with it.
  std::string Cache(const std::string& body) const {
    const http::Response response = Say(body);
    return std::string(http::Find(response.headers, "X-Kesp-TTS-Cache"));
  }

  // Built from top to bottom and destroyed in reverse: the cache needs the folder, anna_ the
  // service's address, and api_ points to anna_ and phrases_, so it comes last.
  const TempFolder folder_;
  std::string sound_ = "so klingt es";
  // Reads sound_ anew at each request, so a test can change it between calls.
  http::TestService service_{[this](const http::Request&) {
    return http::Response{.headers = {{"Content-Type", "audio/mpeg"}}, .body = sound_};
  }};
  const voice::OpenAi anna_{{.url = service_.url()}};
  voice::PhraseCache phrases_{folder_.path(), 50 << 20};
  const ApiForTests api_{[this](Components& components) {
    components.synthesizer = &anna_;
    components.phrases = &phrases_;
  }};
};

TEST_F(Speaking, ASoundIsMadeOnce) {
  const std::string asked = R"({"text": "Erledigt.", "format": " MP3 ", "more": 1})";
  const http::Response first = Say(asked);
  EXPECT_EQ(first.status, 200);
  EXPECT_EQ(first.body, sound_);
  EXPECT_EQ(http::Find(first.headers, "Content-Type"), "audio/mpeg");
  EXPECT_EQ(http::Find(first.headers, "Cache-Control"), "no-store");
  EXPECT_EQ(http::Find(first.headers, "X-Kesp-TTS-Cache"), "miss");
  // No length on a miss, as the sound is passed on before its end is known; the hit below tells
  // its 12 bytes.
  EXPECT_EQ(http::Find(first.headers, "Content-Length"), "");
  EXPECT_FALSE(http::Find(first.headers, "X-Kesp-TTS-First-Byte-Ms").empty());

  // The same phrase once blanks are trimmed; leaving out the format must lead to the same entry as
  // " MP3 ".
  const http::Response again = Say(R"({"text": " Erledigt.\n"})");
  EXPECT_EQ(again.body, sound_);
  EXPECT_EQ(http::Find(again.headers, "Content-Type"), "audio/mpeg");
  EXPECT_EQ(http::Find(again.headers, "X-Kesp-TTS-Cache"), "hit");
  EXPECT_EQ(http::Find(again.headers, "X-Kesp-TTS-First-Byte-Ms"), "0");
  EXPECT_EQ(http::Find(again.headers, "Content-Length"), std::to_string(sound_.size()));
  EXPECT_EQ(service_.Count(), 1);

  // A new phrase, so a miss. With --raw, curl leaves the chunks undecoded, which shows the closing
  // chunk of size 0 and the total time behind it as a trailer.
  const std::string call = R"(curl -s --raw -H "Authorization: Bearer kitchenette" -d '{"text": "Neu"}' )";
  EXPECT_THAT(voice::Run(call + api_.Url("/v1/speak")), HasSubstr("\r\n0\r\nX-Kesp-TTS-Total-Ms: "));
}

// One phrase is used up to the hit: the miss before it proves that the cut sound, the HTML page
// and the overlong sound left nothing in the cache.
TEST_F(Speaking, OnlyWholeShortSoundsAreKept) {
  const std::string phrase = R"({"text": "Erledigt."})";
  service_.Fail("", http::kCut);
  const log::Capture log;
  EXPECT_EQ(Say(phrase).body, sound_.substr(0, sound_.size() / 2));
  service_.Fail("", {.instead = http::Response{.headers = {{"Content-Type", "text/html"}}, .body = "Busy"}});
  EXPECT_EQ(Cache(phrase), "off");
  // 1,048,577 bytes are delivered whole but are one too many to keep; pop_back() then leaves
  // exactly 1 MiB, which is kept.
  sound_.assign((1 << 20) + 1, 'x');
  EXPECT_EQ(Say(phrase).body, sound_);
  sound_.pop_back();
  EXPECT_EQ(Cache(phrase), "miss");
  EXPECT_EQ(Cache(phrase), "hit");
  EXPECT_EQ(Cache(R"({"text": ")" + std::string(81, 'a') + "\"}"), "off");
}

TEST_F(Speaking, WhatCannotBeSaidIsRefused) {
  constexpr char kForm[] = "format: mp3, wav, opus, aac or flac; sample_rate 8000–48000; channels 1 or 2";
  struct Case {
    std::string body;
    std::string error;  // none when it is spoken
  };
  // The rates 7999 and 48001 lie just outside the range, 8000 and 48000 on its ends. An empty
  // format counts as none given.
  for (const Case& each : {
           Case{"", "text required"},
           Case{"Hallo", "text required"},
           Case{R"({"text": " \n"})", "text required"},
           Case{R"({"text": 7})", "text required"},
           Case{R"({"text": ")" + std::string(70'000, 'a') + "\"}", "text required"},
           Case{R"({"text": "a", "format": "pcm"})", kForm},
           Case{R"({"text": "a", "sample_rate": 7999})", kForm},
           Case{R"({"text": "a", "sample_rate": 48001})", kForm},
           Case{R"({"text": "a", "sample_rate": -1})", kForm},
           Case{R"({"text": "a", "channels": 3})", kForm},
           Case{R"({"text": "a", "channels": -1})", kForm},
           Case{R"({"text": "a", "sample_rate": 8000, "channels": 2})", ""},
           Case{R"({"text": "a", "sample_rate": 48000, "channels": 1, "format": ""})", ""},
       }) {
    const http::Response response = Say(each.body);
    EXPECT_EQ(response.status, each.error.empty() ? 200 : 400) << each.body.substr(0, 80);
    if (!each.error.empty()) EXPECT_EQ(json::Parse(response.body).value()["error"].TextOrEmpty(), each.error);
  }

  const log::Capture log;
  // "b" has not been said before in this test, so the cache cannot hide the service's failure.
  service_.Fail("", http::Refusal(503));
  const http::Response failed = Say(R"({"text": "b"})");
  EXPECT_EQ(failed.status, 502);
  EXPECT_THAT(failed.body, HasSubstr("text-to-speech failed"));
  EXPECT_EQ(http::Find(failed.headers, "Content-Type"), "application/json; charset=utf-8");
  // Has no synthesizer. "{}" would otherwise get 400 for want of a text, so 501 shows which check
  // comes first.
  const ApiForTests mute;
  EXPECT_EQ(mute.Call("kitchenette", {.method = "POST", .url = "/v1/speak", .body = "{}"}).status, 501);
}

// The device hears what is there, and its leaving ends the service's work.
TEST(SpeakingInPieces, LastsAsLongAsTheDeviceListens) {
  using namespace std::chrono_literals;
  const Context patience = Context().Within(20s);
  Queue<bool> ended(1);
  http::Server service([&](const Context& ctx, http::Incoming&, http::Reply& reply) {
    reply.body = "first";
    (void)reply.Flush();
    // Sleep() tells whether it lasted its full time, so true is pushed when the context ended
    // before that.
    ended.TryPush(!Sleep(ctx, 20s));
  });
  const voice::OpenAi voice({.url = Format("http://127.0.0.1:{}", service.Listen("127.0.0.1:0").value())});
  const TempFolder folder;
  voice::PhraseCache phrases(folder.path(), 50 << 20);
  const ApiForTests api([&](Components& components) {
    components.synthesizer = &voice;
    components.phrases = &phrases;
  });
  {
    // The reader lives in this block alone: leaving it closes the connection while the service is
    // still at work.
    Result<http::Reader> device = http::Client().Open(patience, {.method = "POST",
                                                                 .url = api.Url("/v1/speak"),
                                                                 .headers = {{"Authorization", "Bearer kitchenette"}},
                                                                 .body = R"({"text": "Erledigt."})"});
    ASSERT_TRUE(device);
    EXPECT_EQ(device->Read().value(), "first");
  }
  EXPECT_TRUE(ended.Pop(patience).value());
  EXPECT_TRUE(std::filesystem::is_empty(folder.path()));
}

}  // namespace
}  // namespace kesp::api

// The page in a real browser.
#include "api/page.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <array>
#include <cstdio>

#include "api/api_for_tests.h"
#include "base/contains.h"
#include "base/log.h"
#include "base/queue.h"
#include "base/temp_folder_for_tests.h"
#include "voice/sound_for_tests.h"
#include "voice/wav.h"

namespace kesp::api {
namespace {

using std::chrono::seconds;
using testing::HasSubstr;
using testing::StartsWith;

// Chromium, worked through its driver. Its microphone plays a file.
class Browser final {
 public:
  // Learns the driver's port from its output and opens the session that all later commands go
  // through.
  explicit Browser(const std::string& microphone) {
    std::array<char, 256> line{};
    // Ends as soon as the port is known, or when the driver has ended without naming one; `port_`
    // is empty then, and the requests below fail.
    while (port_.empty() && fgets(line.data(), line.size(), driver_.get()) != nullptr) {
      const std::string_view said = text::Trim(line.data());
      constexpr std::string_view kStarted = "successfully on port ";
      const size_t port = said.find(kStarted);
      if (port == std::string_view::npos) continue;
      // Takes what stands between the phrase and the last full stop: "successfully on port 41234."
      // gives "41234".
      port_ = said.substr(port + kStarted.size(), said.rfind('.') - port - kStarted.size());
    }
    // Nobody is there to click: sound may play without a gesture, the question about the
    // microphone is answered by itself, and the recording comes from the given file.
    const json::Array arguments = {"--headless=new",
                                   "--no-sandbox",
                                   "--disable-dev-shm-usage",
                                   "--autoplay-policy=no-user-gesture-required",
                                   "--use-fake-ui-for-media-stream",
                                   "--use-fake-device-for-media-stream",
                                   "--use-file-for-fake-audio-capture=" + microphone};
    const json::Object options = {{"goog:chromeOptions", json::Object{{"args", arguments}}}};
    const json::Object wanted = {{"capabilities", json::Object{{"alwaysMatch", options}}}};
    session_ = "/session/" + Ask("/session", wanted)["sessionId"].TextOrEmpty();
  }

  // Closing the pipe waits for the driver, which has to be told to end.
  ~Browser() { (void)client_.Fetch({}, {.url = Url("/shutdown")}); }

  void Open(const std::string& url) { Ask(session_ + "/url", json::Object{{"url", url}}); }

  // What the script returns; a promise is waited for.
  std::string Run(std::string_view script) {
    // A result that is no text, such as that of a script without "return", comes back empty.
    return Ask(session_ + "/execute/sync", json::Object{{"script", script}, {"args", json::Array()}}).TextOrEmpty();
  }

  // The text of the first such element, as soon as it holds `words`.
  std::string Await(std::string_view selector, std::string_view words) {
    // The page itself looks every 20 milliseconds, for up to 20 seconds. After that it gives the
    // text of the whole page, so that the failed expectation shows what was there instead. Both
    // arguments are pasted into the script as they are, so they must hold no double quotes or
    // backslashes, and the element must exist already. Doubled braces are Format's way to write
    // single ones.
    const std::string text = Run(Format(R"(const end = Date.now() + 20000;
                                           return new Promise(done => (function look() {{
                                             const text = document.querySelector("{}").innerText;
                                             if (text.includes("{}")) done(text);
                                             else if (Date.now() > end) done(document.body.innerText);
                                             else setTimeout(look, 20);
                                           }})());)",
                                        selector, words));
    EXPECT_THAT(text, HasSubstr(words));
    return text;
  }

  // Into what has the focus.
  void Type(std::string_view keys) {
    json::Array moves;
    // Goes byte by byte, so it is for ASCII text only.
    for (const char key : keys) {
      moves.push_back(Move("keyDown", key));
      moves.push_back(Move("keyUp", key));
    }
    Do(std::move(moves));
  }
  void Press(char key) { Do({Move("keyDown", key)}); }
  void Release(char key) { Do({Move("keyUp", key)}); }

 private:
  static json::Object Move(std::string_view how, char key) {
    // WebDriver has its own code for the Enter key, which is sent for a line feed.
    return {{"type", how}, {"value", key == '\n' ? "\uE007" : std::string(1, key)}};
  }

  void Do(json::Array moves) {
    // The id is the same in each request, so it remains one keyboard: a key that Press put down
    // stays down until Release.
    const json::Object keyboard = {{"type", "key"}, {"id", "keyboard"}, {"actions", std::move(moves)}};
    Ask(session_ + "/actions", json::Object{{"actions", json::Array{keyboard}}});
  }

  std::string Url(std::string_view path) const { return Format("http://127.0.0.1:{}{}", port_, path); }

  // Sends one command and gives the "value" that WebDriver wraps its results in. A failure is
  // noted against the test but does not stop it; the caller then goes on with whatever value the
  // body has, or null.
  json::Value Ask(std::string_view path, const json::Value& what) {
    const Result<http::Response> response =
        client_.Fetch({}, {.method = "POST", .url = Url(path), .body = json::Write(what)});
    const std::string body = response ? response->body : response.error().text();
    if (!response || response->status != 200) ADD_FAILURE() << path << ": " << body;
    return json::Parse(body).value_or(json::Value())["value"];
  }

  // Port 0 lets the driver choose a free one. As the first member it is destroyed last, after the
  // destructor's body has asked the driver to end.
  const std::unique_ptr<FILE, int (*)(FILE*)> driver_{popen("exec chromedriver --port=0", "r"), pclose};
  const http::Client client_;
  std::string port_;
  std::string session_;
};

// Hears the same in every recording.
class Ears final : public voice::Recognizer {
 public:
  Result<voice::Transcript> Transcribe(const Context&, const voice::Recording& recording) const override {
    // The name and the first four bytes are enough to tell in which format the page recorded. The
    // queue is mutable because this method is const, and it hands the text over to the waiting
    // test.
    heard.TryPush(recording.name + " " + std::string(recording.data.substr(0, 4)));
    return voice::Transcript{.text = "Licht an", .language = "de"};
  }

  mutable Queue<std::string> heard{10};
};

class Mouth final : public voice::Synthesizer {
 public:
  Result<voice::Audio> Speak(const Context&, const voice::Speech& speech) const override {
    spoken.TryPush(speech.text);
    // Given out in pieces of 1000 bytes, so the page gets a sound that arrives bit by bit.
    return voice::Audio{.type = "audio/wav", .next = voice::InPieces(sound_, 1000)};
  }
  std::string Voice(const voice::Speech&) const override { return ""; }

  mutable Queue<std::string> spoken{10};

 private:
  // A tenth of a second at 16,000 samples of two bytes makes 3,200 bytes, hence several pieces. It
  // must stand before `sound_`, which is built from it.
  const std::string samples_ = voice::Sox("-n -r 16000 -b 16 -c 1 -t raw - synth 0.1 sine 440 vol 0.5");
  const std::string sound_ =
      voice::WavHeader({.rate = 16'000, .channels = 1}, static_cast<uint32_t>(samples_.size())) + samples_;
};

// Goes through one visit in order: a refused token, a new one, a typed sentence, the same again,
// and a spoken one. Each step relies on the page as the step before left it.
TEST(Page, TakesTypedAndSpokenSentences) {
  const TempFolder folder;
  const std::string microphone = folder.Path("microphone.wav");
  voice::Sox("-n -r 48000 -b 16 -c 1 " + microphone + " synth 1 sine 300-900 vol 0.5");
  const Context patience = Context().Within(seconds(20));
  const Ears ears;
  const Mouth mouth;
  const ApiForTests api([&](Components& components) {
    components.recognizer = &ears;
    components.synthesizer = &mouth;
  });
  // Begins before the browser does, so that the count at the end sees every refusal.
  log::Capture log;
  Browser browser(microphone);

  // A token that was good once is refused once, and not used again.
  browser.Open(api.Url("/healthz"));
  // Browsers keep this storage by origin, so a page of this server has to be open first. The
  // health report serves for that, as the real page would already run its own script.
  browser.Run("localStorage.setItem('kesp.token', 'old'); localStorage.setItem('kesp.accepted', 'yes');");
  browser.Open(api.Url("/ui"));
  browser.Await("#refused", "Der Server kennt dieses Token nicht.");
  browser.Run("document.getElementById('token').value = '';");
  // No field is focused by the test here: the page has to put the focus on the token's field
  // itself.
  browser.Type("browser\n");
  browser.Await("#link", "Verbunden");

  // What looks like HTML is text.
  browser.Run("document.getElementById('sentence').focus();");
  browser.Type("Notiz: <b>Brot</b>\n");
  // Had the page taken the sentence for HTML, its text would read "Notiz: Brot", without the tags.
  EXPECT_THAT(browser.Await("#talked", "gespeichert"), HasSubstr("Notiz: <b>Brot</b>"));
  EXPECT_THAT(mouth.spoken.Pop(patience).value_or("nothing"), StartsWith("Notiz gespeichert"));

  // Its first answer stands, so nothing new appears among what was said.
  browser.Type("Notiz: <b>Brot</b>\n");
  browser.Await("#state", "eben schon gesagt");

  // The space bar is held while speaking: the recording runs from here to the release.
  browser.Press(' ');
  browser.Await("#state", "Ich höre zu");
  // Gives the microphone half a second of sound to record.
  browser.Run("return new Promise(done => setTimeout(done, 500));");
  browser.Release(' ');
  // "Licht an" is what Ears makes of any recording, so it shows that the transcript came back to
  // the page.
  EXPECT_THAT(browser.Await("#talked", "Okay."), HasSubstr("Licht an"));
  EXPECT_EQ(ears.heard.Pop(patience).value_or("nothing"), "audio.webm \x1A\x45\xDF\xA3");
  EXPECT_EQ(mouth.spoken.Pop(patience).value_or("nothing"), "Okay.");

  // Exactly one 401: the stored "old" was tried a single time, and everything after it used the
  // new token.
  EXPECT_EQ(std::ranges::count_if(
                log.Take(), [](const auto& record) { return Contains(record.fields, log::Field("status", 401)); }),
            1);
}

}  // namespace
}  // namespace kesp::api

/*
 * Sends recordings through real Transcription objects to a service on the loopback, then checks
 * the form that arrived and the transcript or error that came back. Text and language are folded
 * into one string, so that one comparison covers both. The last test puts two such services into a
 * chain and lets them fail in turn.
 */
#include "voice/recognizer.h"

#include <gmock/gmock.h>

#include "base/http/service_for_tests.h"
#include "voice/transcription.h"

namespace kesp::voice {
namespace {

using namespace std::chrono_literals;
using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

// A recogniser on the loopback that answers with `answer_`.
class Recognizers : public testing::Test {
 protected:
  // Sets the address itself, so that a test names only the options it is about.
  Transcription Ask(Transcription::Options options = {}) const {
    options.url = service_.url() + "/v1/audio/transcriptions";
    return Transcription(std::move(options));
  }

  // "text (language)", or the error.
  std::string Hear(const Recognizer& recognizer, const Recording& recording = {.data = "sound"}) const {
    const Result<Transcript> heard = recognizer.Transcribe(Context().Within(20s), recording);
    return heard ? heard->text + " (" + heard->language + ")" : heard.error().text();
  }

  // The value of a part of the last form; "none" when there is none.
  std::string Sent(const std::string& part) const {
    // Reads the latest request alone, so it belongs after the call it is about. The value begins
    // behind the empty line that ends the headers of the part, 4 characters long, and stops at the
    // next line that starts with two hyphens.
    const std::string body = service_.Requests().back().body;
    const size_t name = body.find("name=\"" + part + "\"");
    if (name == std::string::npos) return "none";
    const size_t value = body.find("\r\n\r\n", name) + 4;
    return body.substr(value, body.find("\r\n--", value) - value);
  }

  // Read anew for each request, so a test can change it between calls. It stands before the
  // service, which uses it and must be destroyed first.
  std::string answer_ = R"({"text": "Milch kaufen", "language": "german"})";
  http::TestService service_{[this](const http::Request&) { return http::Response{.body = answer_}; }};
};

TEST_F(Recognizers, GetTheRecordingAndWhatIsKnownOfIt) {
  EXPECT_EQ(Hear(Ask()), "Milch kaufen (de)");
  EXPECT_EQ(Sent("file"), "sound");
  EXPECT_EQ(Sent("model"), "whisper-large-v3-turbo");
  EXPECT_EQ(Sent("response_format"), "verbose_json");
  // The parts are missing altogether, not sent empty.
  EXPECT_EQ(Sent("language") + " " + Sent("prompt"), "none none");
  EXPECT_THAT(service_.Requests().back().body, HasSubstr("filename=\"recording.m4a\""));
  EXPECT_EQ(http::Find(service_.Requests().back().headers, "Authorization"), "");

  // A zero byte and a line that looks like the boundary of a form: the sound must arrive
  // unchanged. Sent would cut it at the hyphens, so the whole body is searched below.
  const std::string sound("\0\r\n--x\r\n", 8);
  Hear(Ask({.key = "secret", .model = "small"}),
       {.data = sound, .name = "a\"\r\nX: y\r\n\r\n.wav", .hints = {"Lisp", "Tango"}});
  EXPECT_EQ(Sent("prompt") + " " + Sent("model"), "Lisp, Tango small");
  // Unescaped, the quote would end the file name and the line breaks would begin a header of their
  // own.
  EXPECT_THAT(service_.Requests().back().body,
              AllOf(HasSubstr("filename=\"a%22%0D%0AX: y%0D%0A%0D%0A.wav\"\r\n"), HasSubstr(sound)));
  EXPECT_EQ(http::Find(service_.Requests().back().headers, "Authorization"), "Bearer secret");
}

TEST_F(Recognizers, AreToldTheLanguageWhereItIsKnown) {
  struct Case {
    std::string fixed;
    std::string spoken;
    std::string heard;
    std::string sent;
    std::string language;
  };
  // A fixed language wins over that of the speaker, and this over the one heard; "auto" fixes
  // nothing. What is heard but is neither German nor English ends as "de".
  for (const Case& each : {
           Case{"", "", "german", "none", "de"},
           Case{"", "", "English ", "none", "en"},
           Case{"", "", "french", "none", "de"},
           Case{"auto", "", "en", "none", "en"},
           Case{"auto", "en", "german", "en", "en"},
           Case{"de", "en", "english", "de", "de"},
       }) {
    // Doubled braces come out of Format as single ones.
    answer_ = Format(R"({{"text": "Hi", "language": "{}"}})", each.heard);
    const std::string heard = Hear(Ask({.language = each.fixed}), {.data = "sound", .language = each.spoken});
    EXPECT_EQ(heard + " " + Sent("language"), Format("Hi ({}) {}", each.language, each.sent));
  }
  // Case, blanks and region do not matter, but "deutsch" is no tag and is not shortened to "de".
  EXPECT_THAT((std::vector{LanguageOf(" EN-us"), LanguageOf("de_AT"), LanguageOf("fr"), LanguageOf("deutsch")}),
              ElementsAre("en", "de", "", ""));
}

TEST_F(Recognizers, HearNoWordsInSilence) {
  const auto segment = [](std::string_view text, double silence, double likelihood, double repetition) {
    return Format(R"({{"text": "{}", "no_speech_prob": {}, "avg_logprob": {}, "compression_ratio": {}}})", text,
                  silence, likelihood, repetition);
  };
  struct Case {
    std::string segments;
    std::string text;
  };
  // Probable silence alone drops nothing: "kaufen" stays with 0.9 and -0.5, while "Vielen Dank"
  // goes with 0.9 and -1. A repetition of 2.5 is enough by itself. When every segment goes, text
  // and language are empty; when there are none, the text of the whole answer counts.
  for (const Case& each : {
           Case{segment(" Milch ", 0, -0.2, 1), "Milch (de)"},
           Case{segment(" Milch ", 0, 0, 1) + "," + segment("Vielen Dank", 0.9, -1, 1) + "," +
                    segment("kaufen", 0.9, -0.5, 1),
                "Milch kaufen (de)"},
           Case{segment("ja ja ja", 0, 0, 2.5), " ()"},
           Case{segment("Vielen Dank", 0.9, -1, 1), " ()"},
           Case{"", "alles (de)"},
       }) {
    answer_ = Format(R"({{"text": " alles ", "segments": [{}]}})", each.segments);
    EXPECT_EQ(Hear(Ask()), each.text);
  }
}

TEST_F(Recognizers, SayWhyTheyFail) {
  const Transcription recognizer = Ask({.key = "se-cret"});
  // The service repeats the key, which must not reach the error: an ellipsis takes its place.
  service_.Fail("", http::Refusal(500, "Wrong key se-cret. " + std::string(1000, 'x')));
  const std::string refusal = Hear(recognizer);
  EXPECT_THAT(refusal, AllOf(testing::StartsWith("stt: HTTP 500: Wrong key …. xxx"), Not(HasSubstr("cret"))));
  // What the service said is cut to 300 characters behind the prefix. Characters are counted
  // because the ellipsis has several bytes.
  EXPECT_EQ(text::CountCharacters(refusal), std::string_view("stt: HTTP 500: ").size() + 300);
  // A success by its status, but no JSON.
  service_.Fail("", http::Refusal(200, "<html>"));
  EXPECT_THAT(Hear(recognizer), testing::StartsWith("stt: response: "));
  service_.Fail("", http::kCut);
  EXPECT_THAT(Hear(recognizer), testing::StartsWith("POST http://127.0.0.1:"));
}

TEST_F(Recognizers, StepInForEachOther) {
  http::TestService first([](const http::Request&) { return http::Response{.body = R"({"text": "eins"})"}; });
  std::vector<std::unique_ptr<Recognizer>> both;
  both.push_back(std::make_unique<Transcription>(Transcription::Options{.url = first.url()}));
  both.push_back(std::make_unique<Transcription>(Transcription::Options{.url = service_.url()}));
  // Short, so that a silent service is given up quickly and the next one is asked.
  const std::unique_ptr<Recognizer> chain = InOrder(std::move(both), 200ms);

  EXPECT_EQ(Hear(*chain), "eins (de)");
  first.Fail("", http::Refusal(503));
  EXPECT_EQ(Hear(*chain), "Milch kaufen (de)");
  first.Fail("", http::kSilence);
  EXPECT_EQ(Hear(*chain), "Milch kaufen (de)");
  first.Fail("", http::Refusal(200, R"({"text": ""})"));  // nobody spoke: that is an answer
  EXPECT_EQ(Hear(*chain), " ()");

  // A long recording takes its time to get there.
  first.Fail("", {.wait = 500ms});
  // Exactly 256 KiB add 1 s to the 200 ms, so an answer after 500 ms is still in time. The string
  // lives until the end of the statement, as long as the call needs it.
  EXPECT_EQ(Hear(*chain, {.data = std::string(256 << 10, 'x')}), "eins (de)");

  first.Fail("", http::Refusal(503, "down"));
  service_.Fail("", http::Refusal(401, "who?"));
  // The errors stand in the order in which the services were asked.
  EXPECT_EQ(Hear(*chain), "stt: all providers failed: stt: HTTP 503: down | stt: HTTP 401: who?");
  // A chain of none fails like any other, with nothing behind the colon.
  EXPECT_EQ(Hear(*InOrder({}, 1s)), "stt: all providers failed: ");
}

}  // namespace
}  // namespace kesp::voice

#include "api/audio.h"

#include <gmock/gmock.h>

#include <future>
#include <set>

#include "api/api_for_tests.h"
#include "base/http/form.h"
#include "base/log.h"
#include "base/queue.h"
#include "base/temp_folder_for_tests.h"

namespace kesp::api {
namespace {

using std::chrono::seconds;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::StartsWith;

// Hears in each recording the very words of which it consists, once the test lets it.
class Ears final : public voice::Recognizer {
 public:
  Result<voice::Transcript> Transcribe(const Context& ctx, const voice::Recording& recording) const override {
    const std::string words(recording.data);
    heard.TryPush(Format("{} [{}] {} {}", words, recording.name, recording.language, text::List(recording.hints)));
    if (waits) (void)TRY(released.Pop(ctx));
    if (is_deaf) return Error("stt: status 503");
    return voice::Transcript{.text = words, .language = words.starts_with("Note") ? "en" : "de"};
  }

  bool waits = false;
  bool is_deaf = false;
  mutable Queue<std::string> heard{100};
  mutable Queue<int> released{100};
};

class AudioTest : public testing::Test {
 protected:
  http::Response Upload(std::string_view device, std::string_view words, std::string_view file = "memo.wav",
                        std::vector<http::Part> fields = {}, std::string_view query = "") {
    http::Request request = {.method = "POST", .url = "/v1/input/audio" + std::string(query)};
    fields.push_back({"audio", words, file});
    http::SetForm(request, fields);
    return api_.Call(device, std::move(request));
  }

  static std::string IdOf(const http::Response& response) {
    return json::Parse(response.body).value_or(json::Value())["request_id"].TextOrEmpty();
  }

  std::string Heard() { return ears_.heard.Pop(Context().Within(seconds(20))).value_or("nothing"); }

  std::set<std::string> Stored() const {
    std::set<std::string> names;
    std::error_code none;
    for (const auto& entry : std::filesystem::directory_iterator(folder_.Path("audio"), none)) {
      names.insert(entry.path().filename().string());
    }
    return names;
  }

  const log::Capture log_;
  const TempFolder folder_;
  const std::unique_ptr<store::RetryQueue> retry_ = *store::RetryQueue::Open(*file::FolderLock::Take(folder_.path()));
  Ears ears_;
  ApiForTests api_{[this](Components& components) {
    components.recognizer = &ears_;
    components.hints = [] { return std::vector<std::string>{"Wibke"}; };
    components.recordings = folder_.Path("audio");
    components.retry = retry_.get();
  }};
};

TEST_F(AudioTest, WhatWasSaidIsHandledLikeASentence) {
  const std::string heard_in_title = R"({"note_id": "n/1", "title": " Licht an ", "title_source": "transcription"})";
  const std::string typed_title = R"({"note_id": "n/2", "title": "Licht an", "title_source": "user"})";
  struct Case {
    std::string device;
    std::string words;
    std::string told;
    std::vector<http::Part> fields = {};
  };
  const Case cases[] = {
      {"kitchen", "Licht an", "200 Okay."},
      {"watch", "Licht an", "202 Okay."},
      {"browser", "Note: buy milk", "200 Note saved."},  // its language is heard
      {"kitchen", "Note: buy flour", "200 Note saved.", {{"language", "en-GB"}}},
      {"kitchen", "Vielen Dank.", "200 Ich habe dich nicht verstanden."},
      {"kitchen", "", "200 Sorry, I didn't catch that.", {{"language", "EN"}}},
      {"kitchen", "Vielen Dank.", "200 Okay.", {{"metadata", heard_in_title}}},
      {"kitchen", "Vielen Dank.", "200 Ich habe dich nicht verstanden.", {{"metadata", typed_title}}},
      {"kitchen", "Licht an", "200 Okay.", {{"metadata", "{"}, {"origin", "7"}, {"recorded_at", "today"}}},
  };
  for (const Case& one : cases) {
    EXPECT_EQ(Told(Upload(one.device, one.words, "memo.wav", one.fields)), one.told) << one.words;
  }
  EXPECT_EQ(Heard(), "Licht an [memo.wav]  [Wibke]");
  EXPECT_NE(api_.house().cards().Card("n1"), nullptr);

  const http::Request not_a_form = {.method = "POST", .url = "/v1/input/audio", .body = "RIFF"};
  EXPECT_EQ(Told(api_.Call("kitchen", not_a_form)), "400 multipart with field audio expected");
  EXPECT_EQ(Told(Upload("kitchen", "Licht an", "")), "400 field audio missing");
  EXPECT_EQ(Told(Upload("kitchen", std::string(kLargestRecording + 1, 'a'))), "413 recording too large");
  EXPECT_EQ(Told(Upload("kitchen", std::string(kLargestRecording + kLargestRest, 'a'))), "413 request body too large");
  const std::string long_text(kLargestRest + 1, 'a');
  EXPECT_EQ(Told(Upload("kitchen", "Licht an", "memo.wav", {{"metadata", long_text}})), "413 request body too large");
}

// The words of a person are not lost because a service is down, nor said twice because a device asks again.
TEST_F(AudioTest, ARecordingWaitsForItsService) {
  ears_.is_deaf = true;
  const std::vector<http::Part> fields = {{"id", "7"}, {"recorded_at", "2026-03-11T07:30:00Z"}, {"language", "en"}};
  for (int i = 0; i < 2; ++i) {
    const http::Response response = Upload("kitchen", "Licht an", "Memo 1.M4A", fields);
    EXPECT_EQ(Told(response), "202 Recording saved, I'll process it shortly.");
    EXPECT_EQ(json::Parse(response.body).value()["pending"], true);
  }
  EXPECT_EQ(Upload("watch", "Licht aus", "memo.wav", {{"id", "7"}}, "?format=text").body,
            "⏳ Aufnahme gespeichert, ich verarbeite sie gleich.");

  const std::vector<store::RetryJob> jobs = retry_->Pending();
  ASSERT_EQ(jobs.size(), 2u);
  EXPECT_EQ(jobs[0].id, "stt:7");
  EXPECT_EQ(jobs[0].file, "7.m4a");
  EXPECT_EQ(jobs[0].request.mode, core::mode::kOneWay);
  EXPECT_EQ(Rfc3339(jobs[0].request.recorded_at), "2026-03-11T07:30:00Z");
  EXPECT_EQ(file::Read(folder_.Path("audio/7.m4a")).value_or(""), "Licht an");
  EXPECT_EQ(file::Read(folder_.Path("audio/" + jobs[1].file)).value_or(""), "Licht aus");

  // No file can have this name, so nothing is kept of it.
  EXPECT_EQ(Told(Upload("kitchen", "Licht an", "memo.wav", {{"id", "Memo/1"}})), "502 transcription failed");
}

TEST_F(AudioTest, AnUploadThatRepeatsWaitsForTheFirst) {
  ears_.waits = true;
  const auto upload = [this](std::string_view device, std::string_view words) {
    return std::async(std::launch::async, [=, this] { return Upload(device, words, "memo.wav", {{"id", "memo"}}); });
  };
  std::future<http::Response> first = upload("kitchen", "Licht an");
  EXPECT_THAT(Heard(), StartsWith("Licht an"));
  std::future<http::Response> repeat = upload("kitchen", "Licht an");
  std::future<http::Response> other = upload("watch", "Notiz: Milch");
  EXPECT_THAT(Heard(), StartsWith("Notiz: Milch"));
  EXPECT_EQ(repeat.wait_for(std::chrono::milliseconds(50)), std::future_status::timeout);
  for (int i = 0; i < 2; ++i) ears_.released.TryPush(i);

  EXPECT_EQ(IdOf(first.get()), "memo");
  const http::Response again = repeat.get();
  EXPECT_EQ(IdOf(again), "memo");
  EXPECT_EQ(json::Parse(again.body).value()["duplicate"], true);
  EXPECT_EQ(Find(again.headers, "X-Vell-Note-ID"), "memo");
  const std::string id = IdOf(other.get());
  EXPECT_THAT(id, StartsWith("memo."));

  // Each hears its own words again.
  const auto recording = [&](std::string_view device, std::string_view name) {
    return api_.Call(device, {.url = "/v1/audio/" + std::string(name)}).body;
  };
  EXPECT_EQ(recording("kitchen", "memo"), "Licht an");
  EXPECT_EQ(recording("watch", id), "Notiz: Milch");
}

TEST_F(AudioTest, FourAreListenedToAtOnce) {
  ears_.waits = true;
  std::vector<std::future<http::Response>> uploads;
  for (int i = 0; i < State::kRecordings; ++i) {
    uploads.push_back(std::async(std::launch::async, [this] { return Upload("kitchen", "Licht an"); }));
    Heard();
  }
  const http::Response fifth = Upload("kitchen", "Licht an");
  EXPECT_EQ(Told(fifth), "429 too many recordings at once, try again shortly");
  EXPECT_EQ(Find(fifth.headers, "Retry-After"), "2");
  for (int i = 0; i <= State::kRecordings; ++i) ears_.released.TryPush(i);
  for (std::future<http::Response>& upload : uploads) EXPECT_EQ(upload.get().status, 200);
  EXPECT_EQ(Upload("kitchen", "Licht an").status, 200);
}

TEST_F(AudioTest, RecordingsAreReadByTheirOwners) {
  const std::pair<std::string, std::string> files[] = {
      {"Memo 1.M4A", "audio/mp4"},
      {"voice", "audio/webm"},
      {"../../x.ogg", "audio/ogg"},
      {"a.b/c", "audio/webm"},
      {"x.a b", "audio/webm"},
      {"x.tmp", "audio/webm"},
      {"x.aiff", "application/octet-stream"},
  };
  for (const auto& [name, type] : files) {
    const std::string url = "/v1/audio/" + IdOf(Upload("kitchen", "Licht an", name));
    const http::Response response = api_.Call("kitchen", {.url = url});
    EXPECT_EQ(response.body, "Licht an") << name;
    EXPECT_EQ(Find(response.headers, "Content-Type"), type) << name;
  }
  EXPECT_EQ(Stored().size(), std::size(files));

  Upload("kitchen", "Licht an", "a.wav", {{"id", "own"}});
  Upload("kitchen", "Vielen Dank.", "a.wav", {{"id", "noise"}});
  const http::Response part = api_.Call("kitchen", {.url = "/v1/audio/own", .headers = {{"Range", "bytes=6-"}}});
  EXPECT_EQ(Format("{} {}", part.status, part.body), "206 an");
  struct Case {
    std::string device;
    std::string id;
    int status;
  };
  const Case cases[] = {
      {"kitchenette", "own", 404}, {"owner", "own", 200},     {"kitchen", "noise", 404}, {"owner", "noise", 200},
      {"owner", "ow", 404},        {"owner", "own.wav", 404}, {"owner", "*", 404},       {"owner", "..%2Fown", 404},
  };
  for (const Case& one : cases) {
    const http::Response response = api_.Call(one.device, {.url = "/v1/audio/" + one.id});
    EXPECT_EQ(response.status, one.status) << one.device << " " << one.id;
    if (one.status == 404) EXPECT_EQ(Told(response), "404 no recording");
  }

  // Whoever takes the id of a recording that nobody owns does not hear it, and may record it anew.
  const http::Request typed = {.method = "POST", .url = "/v1/input/text", .body = R"({"id": "noise", "text": "Uhr"})"};
  EXPECT_EQ(IdOf(api_.Call("kitchenette", typed)), "noise");
  EXPECT_EQ(api_.Call("kitchenette", {.url = "/v1/audio/noise"}).status, 404);
  Upload("kitchen", "Vielen Dank.", "a.wav", {{"id", "hum"}});
  Upload("kitchenette", "Licht an", "a.webm", {{"id", "hum"}});
  EXPECT_EQ(api_.Call("kitchenette", {.url = "/v1/audio/hum"}).body, "Licht an");
}

}  // namespace
}  // namespace kesp::api

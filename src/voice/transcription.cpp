/*
 * Sends a recording as a form to a transcription service and makes a transcript of its JSON
 * answer. Transcribe settles the language first, since that decides both what is sent and whether
 * the answer's own language counts. The text is put together from the segments that pass for
 * speech.
 */
#include "voice/transcription.h"

#include <utility>
#include <vector>

#include "base/http/form.h"
#include "base/json_fields.h"
#include "base/text.h"

namespace kesp::voice {
namespace {

constexpr size_t kLargestAnswer = 4 << 20;

// The numbers by which IsSpeech judges a piece of the text. A segment left at its zeros counts as
// speech.
struct Segment {
  std::string text;
  double silence = 0;     // how likely nobody speaks in it
  double likelihood = 0;  // of its words, as a logarithm
  double repetition = 0;  // how well it can be compressed
};
JSON_FIELDS(Segment,
            Field("text", &Segment::text),
            Field("no_speech_prob", &Segment::silence),
            Field("avg_logprob", &Segment::likelihood),
            Field("compression_ratio", &Segment::repetition))

struct Answer {
  std::string text;
  std::string language;
  std::vector<Segment> segments;
};
JSON_FIELDS(Answer,
            Field("text", &Answer::text),
            Field("language", &Answer::language),
            Field("segments", &Answer::segments))

std::string_view Or(std::string_view text, std::string_view otherwise) { return text.empty() ? otherwise : text; }

// Silence needs both signs: 0.9 with a likelihood of -0.3 is kept, with -1.0 it is dropped. Text
// that repeats itself compresses well, so a ratio of 2.5 is dropped whatever the other numbers
// say.
bool IsSpeech(const Segment& segment) {
  const bool is_silence = segment.silence > 0.6 && segment.likelihood < -0.7;
  return !is_silence && segment.repetition <= 2.4;
}

std::string TextOf(const Answer& answer) {
  // The whole text serves when there are no segments to judge. If there are some and none passes,
  // the result is empty and does not fall back to it.
  if (answer.segments.empty()) return std::string(text::Trim(answer.text));
  std::vector<std::string> spoken;
  for (const Segment& segment : answer.segments) {
    if (IsSpeech(segment)) spoken.emplace_back(text::Trim(segment.text));
  }
  return std::string(text::Trim(text::Join(spoken, " ")));
}

// Services write languages out; whatever is not English counts as German.
std::string Heard(std::string_view language) {
  const std::string name = text::Lower(text::Trim(language));
  return name == "en" || name == "english" ? "en" : "de";
}

}  // namespace

Transcription::Transcription(Options options)
    : options_(std::move(options)), client_({.limit = std::chrono::seconds(90), .cap = kLargestAnswer}) {}

Result<Transcript> Transcription::Transcribe(const Context& ctx, const Recording& recording) const {
  // A language set in the options wins over the recording's. Empty or "auto" leaves it to the
  // recording, and if that names none, no language is sent.
  const bool is_fixed = !options_.language.empty() && options_.language != "auto";
  const std::string& language = is_fixed ? options_.language : recording.language;
  const std::string hints = text::Join(recording.hints, ", ");

  std::vector<http::Part> parts = {
      {"file", recording.data, Or(recording.name, "recording.m4a")},
      {"model", Or(options_.model, "whisper-large-v3-turbo")},
  };
  if (!language.empty()) parts.push_back({"language", language});
  parts.push_back({"response_format", "verbose_json"});
  if (!hints.empty()) parts.push_back({"prompt", hints});

  http::Request request = {.method = "POST", .url = options_.url};
  http::Authorize(request, options_.key);
  http::SetForm(request, parts);
  const http::Response response = TRY(client_.Fetch(ctx, std::move(request)));
  if (response.status != 200) return http::RefusalOf("stt", response, options_.key, 300);
  const Answer answer = TRY(Wrap("stt: response", json::Read<Answer>(response.body)));

  std::string text = TextOf(answer);
  // The service's guess counts when no language was named and something was said. Otherwise the
  // named one is returned, which is empty for a silent recording without one.
  const bool is_detected = language.empty() && !text.empty();
  return Transcript{.text = std::move(text), .language = is_detected ? Heard(answer.language) : language};
}

}  // namespace kesp::voice

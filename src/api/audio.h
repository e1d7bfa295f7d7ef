// Recordings from devices.
#pragma once

#include <memory>
#include <string_view>

#include "api/call.h"
#include "base/http/form.h"
#include "voice/recognizer.h"

namespace kesp::api {

inline constexpr size_t kLargestRecording = 25 << 20;
inline constexpr size_t kLargestRest = 1 << 20;  // of a form with a recording

// POST /v1/input/audio: a recording in a form. What was said is handled like a typed sentence.
Answer AudioInput(const Call& call);

// POST /v1/stt: the text of a recording, and nothing else.
Answer SpeechToText(const Call& call);

// GET /v1/audio/{id}: a stored recording.
Answer StoredRecording(const Call& call);

// For everything that listens to recordings.

// One of the few places for that, held until this goes. Refused when nobody can listen, or when all are taken.
struct Leave {
  void operator()(State* state) const { state->recordings.release(); }
};
using Place = std::unique_ptr<State, Leave>;
Result<Place> TakePlace(const Call& call);

// What is said in a recording, whose memory is free again afterwards. The ending of its name tells its kind; `language`
// is that of the speaker, where it is known.
Result<voice::Transcript> Transcribe(const Call& call, http::Form::File recording, std::string_view language);

}  // namespace kesp::api

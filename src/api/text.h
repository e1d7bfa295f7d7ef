// Sentences from devices, and the card that answers them.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "api/call.h"
#include "core/card.h"
#include "core/request.h"

namespace kesp::api {

// POST /v1/input/text: a sentence as plain text, or as JSON with what is known about it.
Answer TextInput(const Call& call);

// For everything that becomes a sentence.

// The header with the id of a note, in uploads from apps that take notes and in their answers.
inline constexpr char kNoteId[] = "X-Vell-Note-ID";

// What a device says about an utterance.
struct Utterance {
  std::string id = {};  // one that the device has claimed
  std::string text = {};
  std::string language = {};  // the device's own when empty
  Time recorded_at = {};
  std::optional<core::Origin> origin = {};  // this and the speaker count for devices that are trusted with it
  std::string speaker = {};
  std::string audio = {};  // name of the stored recording: no device can say that
};
const json::Table& JsonTable(const Utterance*);

// When an utterance was recorded. `told` by a device, it counts unless it is unset or lies ahead.
Time WhenRecorded(const Time& told, const Time& now);

core::Request MakeRequest(const Call& call, Utterance utterance);

// Has the pipeline handle the request, and answers with its card: as JSON, or as one line for devices that want text.
Answer Handle(const Call& call, core::Request request);

// How a card is told as JSON. `text` is what was said.
json::Object Describe(const core::Card& card, std::string_view text);

// Writes the card as one line, for watches and other small displays.
Answer SendLine(const Call& call, const core::Card& card);

}  // namespace kesp::api

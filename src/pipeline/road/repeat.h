// What is heard twice: a request that is sent once more, and kesp's own voice.
#pragma once

#include <optional>
#include <string_view>

#include "core/card.h"
#include "core/request.h"
#include "core/session.h"
#include "pipeline/road/parts.h"

namespace kesp::pipeline {

// The answer to a request that repeats an earlier one. Nothing for a new one, of which the store takes note. While a
// question is open, the same words answer it anew.
std::optional<core::Card> Repeated(const Parts& parts, const core::Request& request, const core::Session& session);

// Whether the utterance is what the device said last.
bool IsEcho(std::string_view utterance, std::string_view last_spoken);

// The utterance behind kesp's own words, which the microphone caught before it: "Wen soll ich anrufen? Anna".
std::string_view WithoutEcho(std::string_view utterance, std::string_view last_spoken);

}  // namespace kesp::pipeline

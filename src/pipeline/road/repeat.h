// What is heard twice: a request that is sent once more, and kesp's own voice.
#pragma once

#include <optional>
#include <string_view>

#include "core/card.h"
#include "core/request.h"
#include "core/session.h"
#include "pipeline/road/parts.h"

namespace kesp::pipeline {

// The card of an earlier request that this one repeats. Nothing for a new one, of which the store takes note, and for
// one that broke off without a card. While a question is open, the same words answer it anew. Nobody else may handle
// the request, or the same words of its device, meanwhile.
std::optional<core::Card> Repeated(const Parts& parts, const core::Request& request, const core::Session& session);

// Whether the utterance is what the device said last. A short one counts only for the question that is open: "Wann?"
bool IsEcho(std::string_view utterance, const core::Session& session);

// The utterance behind kesp's own words, which the microphone caught before it: "Wen soll ich anrufen? Anna".
std::string_view WithoutEcho(std::string_view utterance, std::string_view last_spoken);

}  // namespace kesp::pipeline

// What is no command, told without asking a model: thanks, what a recogniser makes of sounds and silence, and pieces of
// sentences.
#pragma once

#include <string_view>

#include "base/time.h"
#include "core/action.h"
#include "core/card.h"
#include "core/ports/phrases.h"
#include "core/request.h"
#include "core/session.h"
#include "pipeline/words/lexicon.h"

namespace kesp::pipeline::words {

// Whether the utterance is a thank-you and nothing more: "Super, vielen Dank!"
bool IsCourtesy(std::string_view utterance, const Lexicon& lexicon);

// The answer to it.
core::Action CourtesyAction(const core::WordLists& lists);

enum class Noise {
  kNone,
  kInvented,  // what recognisers hear in silence: "Thanks for watching!"
  kSound,     // "[Musik]"
  kHum,       // "Hmm"
  kFiller,    // "Ach so", "..."
  kWait,      // "Moment mal"
  kYesOrNo,   // among fillers; noise only where it can answer nothing (MayContinue)
};

// The word for it in guards and answers, such as "filler".
std::string_view ToText(Noise noise);

Noise NoiseIn(std::string_view utterance, const Lexicon& lexicon);

// Whether the utterance goes on from something: "Und …"
bool OpensWithConjunction(std::string_view utterance, const Lexicon& lexicon);

// Whether it is no more than such a piece: "Und morgen?"
bool IsFragment(std::string_view utterance, const Lexicon& lexicon);

// Whether a short utterance can belong to the conversation so far. The session's question and history must be such as
// still count; `last` is the card of its last request, or null, and `window` for how long the rest counts.
bool MayContinue(const core::Request& request, const core::Session& session, const core::Card* last, Duration window);

}  // namespace kesp::pipeline::words

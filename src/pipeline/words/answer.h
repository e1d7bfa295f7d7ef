// How the answer to an open question is read. Which of several things it names, pipeline/words/choice.h tells.
#pragma once

#include <string>
#include <string_view>

#include "core/question.h"
#include "pipeline/words/lexicon.h"

namespace kesp::pipeline::words {

enum class Answer {
  kOther,    // neither yes nor no: it may name a choice, fill the slot, or be a new request
  kYes,      // "Ja, danke.", "Schick ab"; while a list goes on, "Weiter" too
  kNo,       // "Nein, danke.", "Nicht abschicken"
  kUnclear,  // a yes that says more or asks back, and may not be taken for one: "Ja, ruf sie an", "Ist das gut?"
};

// Goes before NoiseIn, for which "Gut" and "Nö" are mere fillers. What is unclear may still be a command of its own:
// "Mach das Licht aus".
Answer ReadAnswer(std::string_view utterance, const core::Question& question, const Lexicon& lexicon);

// Whether the answer is taken down word for word.
bool TakesDictation(const core::Question& question);

// What the answer fills the question's slot with: "Äh, Kathrin bitte" is "Kathrin".
std::string Filling(std::string_view utterance, const core::Question& question, const Lexicon& lexicon);

}  // namespace kesp::pipeline::words

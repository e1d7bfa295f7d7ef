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

// Whether somebody will answer, but not yet: "Moment mal".
bool AsksToWait(std::string_view utterance, const Lexicon& lexicon);

// Whether the utterance can only answer, and says nothing where no question is open: "Yes please", "Weiter".
bool AnswersOnly(std::string_view utterance, const Lexicon& lexicon);

// Whether the answer is taken down word for word.
bool TakesDictation(const core::Question& question);

// The part of an answer that holds: "den zweiten" of "Den ersten, nein, den zweiten" and "Nicht den ersten, den
// zweiten". A mere no at its start stays.
std::string_view Corrected(std::string_view utterance);

// What is said instead of what was asked: "Nein, Anna" is "Anna". The whole utterance when it begins without a no.
std::string_view BehindNo(std::string_view utterance);

// What a message is to say when it is ordered once more: "Schreib ihr, dass ich komme" gives "dass ich komme". Empty
// for any other text.
std::string_view Dictated(std::string_view utterance);

// A title that was dictated: "Ähm, Brot kaufen bitte." is "Brot kaufen". What somebody wants to be reminded of often
// begins with "an die" or "to".
std::string Title(std::string_view utterance, const Lexicon& lexicon);

// What an answer that is not dictated fills the slot with: "Äh, an Kathrin bitte" is "Kathrin".
std::string Filling(std::string_view utterance, std::string_view slot, const Lexicon& lexicon);

}  // namespace kesp::pipeline::words

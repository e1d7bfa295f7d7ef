// What a message is to say after a word about it, while it waits for a yes: "Nein, um neun".
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "pipeline/road/domain.h"

namespace kesp::pipeline {

// Whether the command is a message or a mail, which says what somebody dictated.
bool IsDictated(const core::Intent& message);

// The message with one thing more: "Und sag ihr, dass ich Brot mitbringe". Nothing when none is added.
std::optional<std::string> Extended(const Command& message, std::string_view said);

// The message as it was read back, with what was said in it: "um neun" in place of "um acht", the whole anew, or one
// thing more. Nothing when it is not clear what is meant.
std::optional<std::string> Reworded(const Command& message, std::string_view said);

// Whether a few words about the message name a time, and so may correct the one in it: "Um neun wäre besser".
bool NamesTime(const Command& message, std::string_view said);

// The subject of a mail that is asked for instead: "Ändere den Betreff in Urlaub". Empty for any other utterance.
std::string SubjectIn(std::string_view said);

// Whether somebody wants the message to say something else, whatever that is: "Nein, lieber anders". A question must
// ask for that: "Kann ich das noch ändern?"
bool FindsFault(std::string_view said, bool is_question = false);

// The message with this text, in direct or in reported speech.
core::Intent WithText(core::Intent message, std::string_view text, const words::Lexicon& words);

}  // namespace kesp::pipeline

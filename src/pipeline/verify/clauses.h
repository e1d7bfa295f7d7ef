// An utterance in parts that each have one command or question of their own: "Mach das Licht aus | ruf Anna an".
#pragma once

#include <span>
#include <vector>

#include "pipeline/verify/utterance.h"
#include "pipeline/words/lexicon.h"

namespace kesp::pipeline::verify {

// From left to right. The words that join two of them belong to none, and nothing ends inside one of the places
// `together`, where what is dictated may sound like a command.
std::vector<Span> Clauses(const Utterance& utterance, std::span<const Span> together, const words::Lexicon& lexicon);

}  // namespace kesp::pipeline::verify

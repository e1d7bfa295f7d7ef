// From words to the parsed phrase.
#pragma once

#include <expected>
#include <string>

#include "lang/time/phrase.h"
#include "lang/time/tokens.h"

namespace kesp::lang::time {

// What the words say, or why they are no time phrase, in German. Knows neither the time nor what the phrase is for.
std::expected<Phrase, std::string> ReadPhrase(const Tokens& tokens, const Language& language);

}  // namespace kesp::lang::time

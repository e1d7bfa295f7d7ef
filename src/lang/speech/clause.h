// A reported clause, "I'm late" of "tell Anna that I'm late", before a language makes a sentence of it.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace kesp::lang::speech {

// The words of `content` without the marks at its end. None when it is more than one plain clause: when it holds a
// comma, a colon, brackets, quotation marks or the end of a sentence, or is longer than anybody speaks. Marks inside a
// number ("18:30") and the dot of a short form ("Dr.") do not count.
std::vector<std::string_view> ClauseWords(std::string_view content);

// These words with single blanks between them.
std::string Joined(std::span<const std::string_view> words);

// By its first character.
bool IsNumber(std::string_view word);

}  // namespace kesp::lang::speech

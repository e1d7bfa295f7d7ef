// What models write, made fit to be read aloud.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>

namespace kesp::models {

// The text without links, marks of sources and Markdown, and at most so many of its sentences.
std::string Speakable(std::string_view text, size_t sentences = 4);

// The text without what was broken off behind its last whole sentence; empty when not even the first one ends.
std::string_view WholeSentences(std::string_view text);

}  // namespace kesp::models

/*
 * Looks for marks and trims them character by character, so that multibyte ones such as "…" are
 * matched whole.
 */
#include "pipeline/verify/marks.h"

#include "base/text.h"

namespace kesp::pipeline::verify {

bool HasMark(std::string_view text, std::u32string_view marks) {
  while (!text.empty()) {
    if (marks.contains(text::Next(text))) return true;
  }
  return false;
}

std::string_view WithoutMarks(std::string_view text, std::u32string_view marks) {
  // With nothing but marks and spaces both stay at the end, which gives an empty view that still
  // points into the text.
  size_t start = text.size();
  size_t end = text.size();
  for (std::string_view rest = text; !rest.empty();) {
    const size_t at = text.size() - rest.size();
    const char32_t character = text::Next(rest);
    if (text::IsSpace(character) || marks.contains(character)) continue;
    if (start == text.size()) start = at;
    end = text.size() - rest.size();
  }
  return text.substr(start, end - start);
}

}  // namespace kesp::pipeline::verify

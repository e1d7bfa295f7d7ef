/*
 * Joins words into alternatives for patterns and finds a slot kind by name, where the first of
 * that name counts.
 */
#include "fastpath/language.h"

#include <algorithm>

#include "base/text.h"

namespace kesp::fastpath {

std::string Alternatives(std::span<const std::string_view> words) {
  return text::Join(std::vector<std::string>(words.begin(), words.end()), "|");
}

const SlotKind* FindKind(const Language& language, std::string_view name) {
  const auto kind = std::ranges::find(language.slot_kinds, name, &SlotKind::name);
  // Points into the language's own vector, so the language must outlive it.
  return kind == language.slot_kinds.end() ? nullptr : &*kind;
}

}  // namespace kesp::fastpath

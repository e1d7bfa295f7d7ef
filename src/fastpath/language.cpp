#include "fastpath/language.h"

#include <algorithm>

namespace kesp::fastpath {

const SlotKind* FindKind(const Language& language, std::string_view name) {
  const auto kind = std::ranges::find(language.slot_kinds, name, &SlotKind::name);
  return kind == language.slot_kinds.end() ? nullptr : &*kind;
}

}  // namespace kesp::fastpath

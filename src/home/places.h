// Which part of the home a phrase such as "im Bad oben" means.
#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "home/request.h"

namespace kesp::home {

// Several rooms fit about equally well, or none at all.
struct Unclear {
  std::vector<const Room*> rooms;  // best first
  double score = 0;                // of the best
};
using Place = std::expected<Scope, Unclear>;

// Of rooms that fit alike, the one from which it was asked is meant, or else the only one on the same floor.
Place PlaceOf(const Request& request, std::string_view phrase);

// Asks which of the rooms is meant, or says that there is none.
End AskWhere(const Unclear& unclear);

// The scope with this id: of an area, of a floor, or of a room as AskWhere offers it.
std::optional<Scope> ScopeWithId(const Index& home, std::string_view id);

}  // namespace kesp::home

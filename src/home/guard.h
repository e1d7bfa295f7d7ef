// What only acts when it is called by its whole name.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "home/request.h"

namespace kesp::home {

// The ways in which somebody called a thing.
class Calling final {
 public:
  // `near` is where a thing may go by its short name, as in the room from which it was asked: a single room that was
  // named in full, or else it does not count.
  Calling(const Request& request, std::vector<std::string> said, std::optional<Scope> near = {});

  // Whether an order to the thing may be carried out without asking back. Half a name, or one that sounds alike, must
  // not open the house, run a script or unlock a heater.
  bool MayAct(const Thing& thing) const;

  // How well the best of them fits one of the thing's names.
  double ScoreOf(const Thing& thing) const;

  // Whether one of them is its whole name, its short one or an alias: an id may be a leftover of another name.
  bool IsNameOf(const Thing& thing) const { return Is(thing.label) || IsLongNameOf(thing); }

 private:
  bool Is(std::string_view name) const;
  bool IsLongNameOf(const Thing& thing) const;  // or an alias
  bool IsNear(const Thing& thing) const;
  bool IsGuarded(const Thing& thing) const;
  bool MayOpen(const Thing& thing) const;
  bool IsNamedLikeOpener(const Thing& thing) const;

  const Request& request_;
  const std::vector<std::string> said_;
  const std::optional<Scope> near_;
  std::vector<Name> names_;  // of the same
};

}  // namespace kesp::home

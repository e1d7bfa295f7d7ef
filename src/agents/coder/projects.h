// The agent's projects, found by their spoken names.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "agents/coder/provider.h"

namespace kesp::agents::coder {

// The name without what people say around it: "im Projekt Kasse." is "Kasse", "the shop project" is "shop".
std::string Trim(std::string_view spoken);

// What a spoken name means: one project, several candidates, or neither.
struct Meant {
  const Project* project = nullptr;          // one of the list's
  bool exact = false;                        // it has this name, and does not only sound or begin like it
  std::vector<std::string> candidates = {};  // three names at most
};

// It never changes, so any thread may use it at any time.
class Projects final {
 public:
  explicit Projects(std::vector<Project> list = {});

  const std::vector<Project>& list() const { return list_; }

  Meant Resolve(std::string_view spoken) const;

 private:
  // A name or an alias, as it is compared.
  struct Name {
    size_t project;  // its place in the list
    bool is_own;
    std::string folded;
    std::string sound;
  };

  Meant Exactly(std::string_view spoken) const;
  Meant Nearly(std::string_view spoken) const;
  Meant OneOf(const std::vector<size_t>& places, bool exact) const;

  const std::vector<Project> list_;
  std::vector<Name> names_;
};

}  // namespace kesp::agents::coder

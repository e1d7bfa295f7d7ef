#pragma once

#include <string>
#include <vector>

namespace kesp::messaging::matrix::e2ee {

// Whom a message goes to.
struct Audience {
  std::string room;
  std::vector<std::string> members;  // joined and invited ones, the user among them
  std::string bridge_bot;            // of a bridge's room, which reads for those who have no devices; else empty
};

}  // namespace kesp::messaging::matrix::e2ee

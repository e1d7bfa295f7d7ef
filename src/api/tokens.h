// Which device a token belongs to.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "api/devices.h"

namespace kesp::api {

// Knows the digests of the tokens alone. Never changes, so any number of threads may look.
class Tokens final {
 public:
  explicit Tokens(const Devices& devices);

  // Null for a token that nobody has. Takes as long for every token, so that the time tells nothing about it.
  const Device* Find(std::string_view token) const;

 private:
  struct Entry {
    std::string digest;
    Device device;
  };

  std::vector<Entry> entries_;
};

// Whether everybody may know this token, since it stands in an example.
bool IsExampleToken(std::string_view token);

}  // namespace kesp::api

// A home from a file, to try things out without a home system.
#pragma once

#include <map>
#include <string>

#include "home/settings.h"
#include "home/snapshot.h"

namespace kesp::home {

struct Fixture {
  Settings settings;
  Snapshot home;                            // as loaded: the settings are still to be applied
  std::map<std::string, std::string> fake;  // how entities behave that are "delayed" or have "no_effect", by id
};
const json::Table& JsonTable(const Fixture*);

// An error of opening the file comes as it is.
Result<Fixture> LoadFixture(const std::string& path);

}  // namespace kesp::home

// The Home Assistant file: where the server is, and what people correct and add to its home.
#pragma once

#include <cstdint>
#include <string>

#include "base/duration.h"
#include "base/error.h"
#include "base/json.h"
#include "home/settings.h"

namespace kesp::home::assistant {

struct Config {
  // Errors name the file; that of opening it comes as it is.
  static Result<Config> Load(const std::string& path);

  // The long-lived access token, read anew from its file.
  Result<std::string> Token() const;

  // How often the home is loaded anew.
  Duration RefreshEvery() const;

  std::string url;  // of the server
  std::string token_file;
  int64_t refresh_seconds = 0;  // 0 for the usual time
  Settings settings;            // on one level with the others
};
const json::Table& JsonTable(const Config*);

}  // namespace kesp::home::assistant

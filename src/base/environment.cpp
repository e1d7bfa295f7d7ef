/*
 * Reads settings from environment variables and secrets from a file or a variable, trimming white
 * space from all of them.
 */
#include "base/environment.h"

#include <cstdlib>

#include "base/file.h"
#include "base/text.h"

namespace kesp {

std::string Variable(const std::string& name) {
  const char* const value = std::getenv(name.c_str());
  // getenv gives null for an unset variable, from which no string may be made.
  return std::string(text::Trim(value != nullptr ? value : ""));
}

Result<std::string> Secret(const std::string& file, const std::string& variable) {
  if (!file.empty()) {
    const std::string content = TRY(file::Read(file::ExpandHome(file)));
    const std::string_view secret = text::Trim(content);
    // Checked after trimming, so a file with nothing but a line break is an error and not an empty
    // secret.
    if (secret.empty()) return Error(file + " is empty");
    return std::string(secret);
  }
  if (variable.empty()) return std::string();
  std::string secret = Variable(variable);
  // A variable that is set but blank ends here too.
  if (secret.empty()) return Error(Format("environment variable {} is not set", variable));
  return secret;
}

std::vector<std::string> Items(std::string_view list, std::string_view separator) {
  std::vector<std::string> items;
  for (const std::string_view part : text::Split(list, separator)) {
    if (const std::string_view item = text::Trim(part); !item.empty()) items.emplace_back(item);
  }
  return items;
}

}  // namespace kesp

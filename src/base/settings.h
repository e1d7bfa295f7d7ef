// Files in which people write settings, and what is wrong with them.
#pragma once

#include <initializer_list>
#include <string>
#include <string_view>
#include <vector>

#include "base/error.h"
#include "base/json.h"
#include "base/log.h"

namespace kesp::json {

// Like the one without `unread`, which gets the paths of the keys that no field stands for.
Result<> ReadRecord(const Table& table, void* record, std::string_view text, Rest rest,
                    std::vector<std::string>& unread);

}  // namespace kesp::json

namespace kesp {

// Logs what is wrong with the settings. Several applications may share them: the same is said once.
void WarnOfSettings(std::string_view message, std::initializer_list<log::Field> fields = {});

// The text of the file; "~/" stands for the home folder. The error leaves out the path: whoever asks for the file puts
// its name before whatever is wrong with it.
Result<std::string> ReadSettingsFile(const std::string& path);

// What people get wrong who write JSON by hand, and where in the text; empty when that is not it.
std::string FindSlip(std::string_view text);

// The type-erased form of the templates below.
Result<> ParseSettings(const json::Table& table, void* settings, std::string_view text, const std::string& file,
                       json::Rest rest);

// What is written in the text. Errors tell the place, also of the slips that people make when they write JSON. What
// stands there for nothing is a warning, which names the file.
template <json::Record T>
Result<T> ParseSettings(std::string_view text, const std::string& file, json::Rest rest = json::Rest::kRefused) {
  T settings;
  TRY(ParseSettings(JsonTable(&settings), &settings, text, file, rest));
  return settings;
}

template <json::Record T>
Result<T> ReadSettings(const std::string& path, json::Rest rest = json::Rest::kRefused) {
  const std::string text = TRY(ReadSettingsFile(path));
  return ParseSettings<T>(text, path, rest);
}

}  // namespace kesp

/*
 * Reads settings written by hand as JSON and explains what is wrong with them. The text is first
 * read into the record; only if that fails is it searched for a typical slip, whose message then
 * replaces the reader's. After a successful read, unknown keys, repeated keys and text behind the
 * end merely lead to warnings, which are logged once per process.
 */
#include "base/settings.h"

#include <cctype>
#include <mutex>
#include <set>
#include <system_error>
#include <vector>

#include "base/file.h"
#include "base/json_fields.h"
#include "base/text.h"

namespace kesp {

void WarnOfSettings(std::string_view message, std::initializer_list<log::Field> fields) {
  static std::mutex mutex;  // guards `known`
  // Never destroyed, so that warnings can still be given while the program exits.
  static auto& known = *new std::set<std::string>;
  // Message and fields together decide what is the same: one unknown key in two files gives two
  // warnings.
  std::string warning(message);
  for (const log::Field& field : fields) warning += Format("\n{}={}", field.key, field.value);
  {
    const std::lock_guard lock(mutex);
    if (!known.insert(std::move(warning)).second) return;
  }
  log::Warn(message, fields);
}

std::string FindSlip(std::string_view text) {
  // Letters and digits count too, as the ends of numbers and of true, false and null.
  const auto ends_value = [](char sign) {
    return std::string_view("}]\"").contains(sign) || std::isalnum(static_cast<unsigned char>(sign)) != 0;
  };
  const auto in_line = [](size_t line, std::string_view slip) {
    return Format("invalid JSON in line {}: {}", line, slip);
  };
  size_t line = 1;
  // A superfluous or missing comma is noticed only at the next sign, perhaps lines later, so the
  // line of the sign before it is kept for the message.
  char last = '\0';  // of what stands outside of texts and is no white space, with its line
  size_t last_line = 1;
  int depth = 0;  // of brackets
  for (size_t i = 0; i < text.size(); ++i) {
    const char sign = text[i];
    if (sign == '\n') ++line;
    if (std::isspace(static_cast<unsigned char>(sign)) != 0) continue;
    if (sign == '/' || sign == '#') return in_line(line, "there are no comments");
    // Looked for only right after a bracket, since after a comma a letter may begin true, false or
    // null in a list.
    const bool is_bare_key = last == '{' && std::isalpha(static_cast<unsigned char>(sign)) != 0;
    if (sign == '\'' || is_bare_key || static_cast<unsigned char>(sign) >= 0x80) {
      return in_line(line, "texts stand between \" and \"");
    }
    if (last == ',' && (sign == '}' || sign == ']')) return in_line(last_line, "the last comma is one too many");
    const bool begins_value = std::string_view("{[\"").contains(sign);
    // In {"a": 1 "b": 2} the quote before b follows the 1, so a comma is missing. Outside of
    // brackets no comma could stand.
    if (depth > 0 && ends_value(last) && begins_value) return in_line(last_line, "a comma is missing");
    if (sign == '{' || sign == '[') ++depth;
    if (sign == '}' || sign == ']') --depth;
    if (sign == '"') {
      // Skips the text, so that signs in it count for nothing; a backslash takes the next sign
      // with it, as in \". Afterwards `i` is at the closing quote.
      for (++i; i < text.size() && text[i] != '"'; ++i) {
        if (text[i] == '\\') ++i;
        if (i < text.size() && text[i] == '\n') return in_line(line, "a text does not end");
      }
    }
    last = sign;
    last_line = line;
  }
  return "";
}

Result<std::string> ReadSettingsFile(const std::string& path) {
  constexpr std::string_view kMark = "\xEF\xBB\xBF";  // with which some editors begin a file
  Result<std::string> text = file::Read(file::ExpandHome(path));
  if (text && text->starts_with(kMark)) text->erase(0, kMark.size());
  if (text) return text;
  const auto* const failure = text.error().As<file::Failure>();
  if (failure == nullptr) return text;
  // The system's message alone, without the path; the failure goes along for callers that look at
  // its code.
  return Error(std::generic_category().message(failure->code), *failure);
}

Result<> ParseSettings(const json::Table& table, void* settings, std::string_view text, const std::string& file,
                       json::Rest rest) {
  std::vector<std::string> unread;
  const Result<> read = json::ReadRecord(table, settings, text, rest, unread);
  if (!read) {
    const std::string slip = FindSlip(text);
    // Without a known slip, as with a value of the wrong type, the reader's own error stands.
    return slip.empty() ? read : Error(slip);
  }
  for (const std::string& key : unread) {
    WarnOfSettings("settings: unknown key; it counts for nothing", {{"key", key}, {"file", file}});
  }
  const Result<std::vector<std::string>> repeated = json::RepeatedKeys(text);
  if (!repeated) WarnOfSettings("settings: the text goes on behind its end; that counts for nothing", {{"file", file}});
  // If the search for repeated keys failed, the list is empty and the warning above is all.
  for (const std::string& key : repeated.value_or(std::vector<std::string>())) {
    WarnOfSettings("settings: a key stands twice; what it has last counts", {{"key", key}, {"file", file}});
  }
  return {};
}

}  // namespace kesp

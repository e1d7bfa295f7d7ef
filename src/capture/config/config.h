// The capture file: further words by which captures are said, and capture kinds of the user's own.
#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"

namespace kesp::capture::config {

// Keywords by language code. They are lower-case, with single blanks between their words.
using Words = std::map<std::string, std::vector<std::string>>;

// What follows the keyword of an own kind.
using Shape = std::string;
namespace shape {
inline constexpr char kContent[] = "content";       // all of it is the content
inline constexpr char kTitleBody[] = "title_body";  // the first sentence is the title, the others are the body
}  // namespace shape

struct Kind {
  // "capture.diary" for the id "diary"; for an alias what it stands for.
  std::string Capability() const;

  // Whether a capture has its whole text as the content, and no title.
  bool IsContent() const;

  std::string id;
  Words keywords;
  Shape shape;                                // empty for an alias
  bool due = false;                           // takes a due time
  std::string as;                             // the built-in capability that an alias stands for
  std::map<std::string, std::string> fields;  // what every capture of the kind carries
  std::map<std::string, std::string> spoken;  // the confirmation, by language code
};
const json::Table& JsonTable(const Kind*);

struct Config {
  // Reads and checks the file. Errors name the place in it.
  static Result<Config> Load(const std::string& path);
  static Result<Config> Parse(std::string_view text, const std::string& path = "");

  // What the own kinds add to the built-in capabilities, sorted.
  std::vector<std::string> Capabilities() const;

  // Every language that the file has words or confirmations for, sorted.
  std::vector<std::string> Languages() const;

  // All keywords of a language: those of the built-in capabilities, then those of the kinds.
  std::vector<std::string> AllKeywords(const std::string& language) const;

  std::map<std::string, Words> keywords;  // further ones of built-in capabilities
  std::vector<Kind> kinds;                // in the order of the file
};
const json::Table& JsonTable(const Config*);

}  // namespace kesp::capture::config

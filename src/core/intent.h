// What an utterance was understood to say.
#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"

namespace kesp::core {

// One understood command.
struct Intent {
  std::string capability;                    // an id of the catalogue, such as "todo.create"
  std::map<std::string, std::string> spans;  // slot name to the words of the utterance that fill it
  std::vector<std::string> features;
  bool verbatim = false;  // the content is taken word for word

  bool Has(std::string_view feature) const;
};
const json::Table& JsonTable(const Intent*);

// Who understood an utterance.
using Path = std::string;
namespace path {
inline constexpr char kFastPath[] = "fastpath";
inline constexpr char kTranslator[] = "translator";
inline constexpr char kSystem[] = "system";  // the pipeline itself: echo, courtesy, noise, fragment
inline constexpr char kNone[] = "none";
}  // namespace path

struct Understanding {
  std::vector<Intent> intents;  // in the order of the utterance
  Path path;
  bool out_of_scope = false;  // no command of the catalogue: a question, chat, or something nobody can do here
  std::string reply;          // offered by the translator for an utterance out of scope
  std::string model;          // that understood it; empty for rules
};
const json::Table& JsonTable(const Understanding*);

}  // namespace kesp::core

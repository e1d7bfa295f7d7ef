// The routing file: the targets that the user declares, and which captures go to which target.
#pragma once

#include <array>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "base/duration_text.h"
#include "base/json.h"
#include "capability/capability.h"
#include "core/request.h"

namespace kesp::capture::routing {

// The capabilities that can be routed, beside the user's own capture kinds.
inline constexpr std::array<std::string_view, 9> kRoutable = {
    "todo.create", "todo.complete", "query.todos",     "note.create", "idea.create",
    "list.add",    "query.list",    "reminder.create", "inbox",
};

// The capability whose legs, mirrors aside, also serve this one while it has no route of its own; empty for none.
std::string_view Follows(std::string_view capability);

// The values of one filter, any of which may match. A file may write a single one without the list.
struct Values : std::vector<std::string> {
  using vector::vector;
};
Result<> ReadJson(json::Reader& reader, Values& values);

// The requests that a leg is for: all its filters must match, and an empty one matches everything.
struct When {
  Values speaker;    // ids of the directory
  Values device;     // names, also of all devices whose names go on after a ":"
  Values connector;  // in any letter case
  Values language;   // in any letter case; "de" is also "de-AT"

  bool Match(const core::Request& request) const;
};
const json::Table& JsonTable(const When*);

// One leg of a route.
struct Route {
  std::string to;       // a target's name
  bool mirror = false;  // gets a copy of what another leg delivers
  std::optional<When> when;
};
const json::Table& JsonTable(const Route*);

struct WebhookSpec {
  std::string url;
  std::string token_file;  // at most one of the two is set
  std::string token_env;
  std::optional<DurationText> timeout;                   // the target's own without one
  std::optional<std::vector<capability::Trait>> traits;  // exactly these, when given
};
const json::Table& JsonTable(const WebhookSpec*);

struct MarkdownSpec {
  std::string dir;
  std::string path;  // templates; the target's own when empty
  std::string entry;
};
const json::Table& JsonTable(const MarkdownSpec*);

struct LinearSpec {
  std::string team;
  std::string key_file;  // exactly one of the two is set
  std::string key_env;
  std::optional<std::map<std::string, std::string>> users;  // ids there by names here; those of the program by default
  std::string url;                                          // the client's own when empty
};
const json::Table& JsonTable(const LinearSpec*);

struct TargetSpec {
  std::string name;
  std::variant<WebhookSpec, MarkdownSpec, LinearSpec> kind;
};

// The route of one capability.
struct Routed {
  std::string key;  // under which the file has it, perhaps a wildcard
  std::vector<Route> legs;
};

struct Config {
  // Reads and checks the file. Errors name the place in it.
  static Result<Config> Load(const std::string& path);
  static Result<Config> Parse(std::string_view text, const std::string& path = "");

  // The route of each routed capability, with wildcards such as "todo.*" resolved. `kinds` are the capabilities of the
  // user's own capture kinds. Fails when a key names nothing that can be routed.
  Result<std::map<std::string, Routed>> Expand(const std::vector<std::string>& kinds) const;

  std::vector<TargetSpec> targets;                   // sorted by name
  std::map<std::string, std::vector<Route>> routes;  // by capability or wildcard
};

}  // namespace kesp::capture::routing

// The devices that may use kesp, and the file that names them.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"
#include "core/request.h"

namespace kesp::api {

// Rights, each to a group of routes.
namespace scope {
inline constexpr char kInput[] = "input";
inline constexpr char kReadOwn[] = "read:own";
inline constexpr char kReadAll[] = "read:all";  // also what other devices own
inline constexpr char kNotebookWrite[] = "notebook:write";
inline constexpr char kSpeak[] = "speak";
inline constexpr char kRing[] = "ring";
inline constexpr char kAdmin[] = "admin";  // all of them
}  // namespace scope

struct Device {
  std::string name;  // of its requests and cards; what follows a ":" there is a device behind this one
  core::Mode mode;
  std::string speaker;  // who normally speaks into it
  std::string room;
  bool room_public = false;  // others share the room
  std::string connector;
  bool trust_origin = false;  // it may say for each request where that came from and who spoke
  std::string language;
  std::vector<std::string> features;
  std::optional<std::vector<std::string>> scopes;  // its rights; those of its connector when there is no list
  bool test_only = false;                          // it reaches the test instance alone

  // Whether it may use routes of this scope.
  bool Has(std::string_view right) const;

  // Whether what came from `source` is its own: from the device itself, or from one behind it.
  bool Owns(std::string_view source) const;

  // Whether it may read that.
  bool Sees(std::string_view source) const { return Has(scope::kReadAll) || Owns(source); }
};
const json::Table& JsonTable(const Device*);

// By the tokens with which they prove themselves.
using Devices = std::map<std::string, Device>;

// Reads and checks the devices file, which lies at `path`. Errors name the device or the line, and never show a token.
Result<Devices> ParseDevices(std::string_view file, const std::string& path = "");

std::string WriteDevices(const Devices& devices);

// A fresh token: 24 random bytes in 48 hexadecimal digits.
std::string NewToken();

}  // namespace kesp::api

// The vocabulary of everything that the assistant can be asked to do.
#pragma once

#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"

namespace kesp::capability {

// What a target can hold or do, such as "due" or "recurrence". Configuration may name further ones.
using Trait = std::string;

// What is at stake, as the pipeline sees it. The policy keeps a table of its own.
using Risk = std::string;
namespace risk {
inline constexpr char kInternal[] = "internal";  // a change that can be taken back
inline constexpr char kOutward[] = "outward";    // something leaves the system or tells other people
inline constexpr char kDestroy[] = "destroy";    // deletes without telling anyone
inline constexpr char kRead[] = "read";
inline constexpr char kSystem[] = "system";  // steers the dialogue
}  // namespace risk

struct Slot {
  std::string name;
  std::string type;  // "text", "person", "time", "list", "ordinal", "project", "device" or "number"
  bool required = false;
  std::string doc;                   // what goes into it
  std::vector<std::string> choices;  // its only values; when empty, it takes words of the utterance
};
const json::Table& JsonTable(const Slot*);

struct Capability {
  std::string id;   // such as "todo.create"
  std::string doc;  // shown to the translator
  std::vector<Slot> slots;
  Risk risk;
  std::vector<Trait> needs;  // what the target must offer
  std::string phase;         // of the rollout; "capture" for the user's own kinds
  std::vector<std::string> examples;
  bool fast_only = false;  // made by the fast path alone; the translator does not hear of it
};
const json::Table& JsonTable(const Capability*);

// The capabilities by id, in the order of their ids. Filled while the application is assembled, read by everybody
// after.
using Catalog = std::map<std::string, Capability, std::less<>>;

// The built-in catalogue.
Catalog DefaultCatalog();

// Whether the home carries this capability out.
bool IsDeviceCapability(std::string_view id);

// The capability whose stored actions a query reads, such as "todo.create" for "query.todos"; empty for none.
std::string_view QueriedCapability(std::string_view query);

}  // namespace kesp::capability

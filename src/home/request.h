// One request about the home on its way to the things that it means.
#pragma once

#include <expected>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "core/ports/device_resolver.h"
#include "home/index.h"
#include "home/settings.h"
#include "people/directory.h"

namespace kesp::home {

// How much better the best one must be than the second to be taken at once, and when it is not that well named itself.
// A little less than 0.1 and 0.15, which sums of such scores may miss.
inline constexpr double kClearGap = 0.099999999;
inline constexpr double kWideGap = 0.149999999;

inline constexpr double kWellNamed = 0.9;
inline constexpr double kNamed = 0.75;
inline constexpr size_t kChoices = 3;  // at most, in a question back

struct Request {
  const core::DeviceQuery& query;
  const Settings& settings;
  const people::Directory& people;
  const std::map<std::string, std::string, std::less<>>& aliases;  // as written in the settings, by Joined
  const Index& home;
  const Room* room;  // of the device that asks; null when unknown

  const Vocabulary& words() const { return home.words().vocabulary(); }

  // What was said for this, without white space around it; empty for nothing.
  std::string_view Span(std::string_view name) const;

  bool IsQuestion() const { return query.capability == "query.device_state"; }

  // The id that an alias of the settings has, and the alias as written; null for none.
  const std::string* AliasOf(std::string_view phrase) const;
  std::string_view IdOf(const std::string& alias) const { return settings.aliases.at(alias); }
};

// The part of the home that a request is about.
struct Scope {
  std::string name;  // as answers call it
  std::vector<const Room*> rooms;
  bool everywhere = false;
  bool guessed = false;  // so that the answer tells it
  double score = 1;      // how well the phrase fits

  bool Has(const Room* room) const;
  const Room* only() const { return rooms.size() == 1 && !everywhere ? rooms.front() : nullptr; }
};

Scope ScopeOf(const Room& room);

// What a request means, as far as it is known.
struct Found {
  std::vector<const Thing*> things;
  std::string label = {};  // how the answer calls a single one; empty for its own label
  std::optional<Scope> scope = {};
  bool generic = false;  // no thing was named: "Licht", "alles"
  bool plural = false;
  bool recent = false;
  bool device_room = false;  // the scope is the room from which it was asked
  core::Certainty certainty = core::certainty::kSure;
  json::Object data = {};  // how lights shall be
  std::string property = {};
  std::string expect = {};
  json::Array openings = {};
};

// What a step found, or the end of the search: a question back or an error.
template <class T>
using Step = std::expected<T, core::DeviceValue>;
using End = std::unexpected<core::DeviceValue>;

core::Params ParamsOf(const Found& found);

End Refuse(std::string_view error, const Found& found = {});
End AskFor(std::string_view slot, const Found& found);

// Asks which of these things is meant, also when it is a single one.
End AskWhich(std::span<const Thing* const> things, const Found& found);

// How these are called beside each other, in their order.
std::vector<std::string> Labels(std::span<const Thing* const> things);

}  // namespace kesp::home

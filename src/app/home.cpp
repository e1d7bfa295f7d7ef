/*
 * Prints what kesp makes of a home: its rooms, lamps, openings and what was left out. Home reads
 * the flags and gets a Fixture, either from a file or from a running Home Assistant, so the steps
 * after that are the same for both. It builds an Index from it, lets Chosen narrow the rooms, and
 * writes them as JSON through Report or as text through PrintRoom. What belongs to no room appears
 * only when no area was asked for.
 */
#include "wire/home.h"

#include <algorithm>
#include <cstdio>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "app/commands.h"
#include "app/print.h"
#include "base/environment.h"
#include "base/file.h"
#include "base/json_fields.h"
#include "base/text.h"
#include "home/assistant/client.h"
#include "home/assistant/config.h"
#include "home/fixture.h"
#include "home/index.h"

namespace kesp::app {
namespace {

using home::Exclusion;
using home::Index;
using home::Room;
using home::Thing;

constexpr std::chrono::seconds kLoadLimit(20);
constexpr size_t kListed = 3;  // of what was left out for one reason; more are counted

// Members in the order of their keys.
struct Report {
  // Unset when one area was asked for. For the whole home it is set, even if the list in it is
  // empty.
  std::optional<std::vector<Exclusion>> loose_excluded;
  std::optional<std::vector<std::string>> loose_lamps;
  std::vector<Room> rooms;
};
JSON_FIELDS(Report,
            Field("loose_excluded", &Report::loose_excluded, kOmitEmpty),
            Field("loose_lamps", &Report::loose_lamps, kOmitEmpty),
            Field("rooms", &Report::rooms))

std::string Lamp(const Index& index, const std::string& id) {
  // The id has to come from this same index, since what Find gives is dereferenced at once.
  const Thing& thing = *index.Find(id);
  return Format("{} ({}{})", id, thing.label, thing.entity->state == "unavailable" ? ", unavailable" : "");
}

void PrintExcluded(const std::vector<Exclusion>& excluded, bool all) {
  if (excluded.empty()) return;
  // The map sorts the groups by reason. It holds views and pointers into `excluded`, which
  // therefore must not change while it is in use.
  std::map<std::string_view, std::vector<const Exclusion*>> by_reason;
  for (const Exclusion& exclusion : excluded) by_reason[exclusion.reason].push_back(&exclusion);
  Print("  not lamps ({}):", excluded.size());
  for (const auto& [reason, group] : by_reason) {
    // Three entities with one reason are listed one by one; a fourth turns the group into a single
    // line, "4 × reason (e.g. the first one; -v lists all)".
    if (!all && group.size() > kListed) {
      Print("    {} × {} (e.g. {}; -v lists all)", group.size(), reason, group.front()->entity);
      continue;
    }
    for (const Exclusion* const each : group) Print("    {} ({}) – {}", each->entity, each->name, reason);
  }
}

void PrintOpenings(const Index& index, const std::vector<std::string>& openings) {
  if (openings.empty()) return;
  Print("  openings ({}):", openings.size());
  for (const std::string& id : openings) {
    const Thing& thing = *index.Find(id);
    // The kind stands in when the opening has no noun of its own. The ids passed in must belong to
    // things that have an opening, as it is read without a check.
    const std::string& what = thing.opening->noun.empty() ? thing.opening->kind : thing.opening->noun;
    Print("    {} ({}) – {}, now {}", id, thing.entity->name, what, thing.entity->state);
  }
}

void PrintRoom(const Index& index, const Room& room, bool all) {
  Print("{}  {}", room.id, text::Quote(room.name));
  Print("  floor:      {}", room.floor_name.empty() ? "unknown" : Format("{} ({})", room.floor_name, room.floor_from));
  Print("  say:        {}", text::Join(room.says, ", "));
  Print("  main light: {} – {}", room.main_light.empty() ? "none" : Lamp(index, room.main_light), room.main_from);
  Print("  lamps ({}):", room.lamps.size());
  for (const std::string& lamp : room.lamps) {
    const std::string& from = index.Find(lamp)->entity->area_from;
    Print("    {}{}", Lamp(index, lamp), from.empty() ? "" : Format("  [area from {}]", from));
  }
  PrintExcluded(room.excluded, all);
  PrintOpenings(index, room.openings);
  Print("");
}

// Things without an area sit in a Room of their own, index.loose(), so the helpers for ordinary
// rooms print them too. The number of lamps is shown even when it is 0, but the heading for
// openings is not.
void PrintRest(const Index& index, bool all) {
  const Room& loose = index.loose();
  Print("lamps without area (only \"überall\" / \"im ganzen Haus\" switches them): {}", loose.lamps.size());
  for (const std::string& lamp : loose.lamps) Print("    {}", Lamp(index, lamp));
  PrintExcluded(loose.excluded, all);
  if (!loose.openings.empty()) Print("openings without area (only questions about the whole home find them):");
  PrintOpenings(index, loose.openings);

  // A room with a single lamp is not counted, as there is nothing to choose between. Of three
  // rooms without a main light that have 0, 1 and 3 lamps, one counts.
  const auto unclear = std::ranges::count_if(
      index.rooms(), [](const Room& room) { return room.main_light.empty() && room.lamps.size() > 1; });
  Print(
      "\n{} rooms, {} with several lamps and no clear main light (\"Licht an\" switches all of them; set "
      "areas.<id>.main_light to change that)",
      index.rooms().size(), unclear);
}

// The home as the server of this file has it now.
Result<home::Fixture> FromHomeAssistant(const std::string& path) {
  if (path.empty()) return Error("no home: pass -config or -home (or set KESP_HOMEASSISTANT_CONFIG)");
  const std::string name = "homeassistant " + path;
  home::assistant::Config config = TRY(Wrap(name, home::assistant::Config::Load(path)));
  std::string token = TRY(Wrap(name, config.Token()));
  // The token is fetched while the config is still whole; from here on its url and later its
  // settings are moved out of it.
  home::assistant::Client client({.url = std::move(config.url), .token = std::move(token)});
  home::Snapshot home = TRY(client.Load(Context().Within(kLoadLimit)));
  return home::Fixture{.settings = std::move(config.settings), .home = std::move(home)};
}

// All rooms, or those that `area` is the id or a name of.
Result<std::vector<Room>> Chosen(const Index& index, std::string_view area) {
  // An id must match exactly, while the name and the core may differ in case. Several rooms can
  // match, and an empty area takes them all. The rooms are copied, so the caller may move them
  // into a report while the index stays intact.
  std::vector<Room> rooms;
  std::vector<std::string> ids;
  for (const Room& room : index.rooms()) {
    ids.push_back(room.id);
    const bool is_it = area.empty() || room.id == area || text::EqualIgnoringCase(room.name, area) ||
                       text::EqualIgnoringCase(room.core, area);
    if (is_it) rooms.push_back(room);
  }
  // The ids were gathered along the way so that this message can offer what would have worked.
  if (!area.empty() && rooms.empty()) {
    return Error(Format("no room {} (ids: {})", text::Quote(area), text::Join(ids, ", ")));
  }
  return rooms;
}

}  // namespace

Result<> Home(Arguments arguments) {
  if (arguments.empty() || arguments.front() != "index") {
    return Error(
        "usage: kesp home index [-config homeassistant.json | -home fixture.json] [-area id|name] [-json] [-v]");
  }
  // Read before the flags, so that the variable is the default and -config replaces it.
  std::string config = file::ExpandHome(Variable("KESP_HOMEASSISTANT_CONFIG"));
  std::string path;
  std::string area;
  bool json = false;
  bool all = false;
  const std::vector<Flag> flags = {
      {"config", &config, "homeassistant.json (default $KESP_HOMEASSISTANT_CONFIG)"},
      {"home", &path, "fake home fixture (e.g. testdata/home-rooms.json)"},
      {"area", &area, "only this room (id or name as spoken)"},
      {"json", &json, "print the index as JSON"},
      {"v", &all, "list every excluded entity (default: lamps-like ones and counts)"},
  };
  TRY(ReadFlags("home index", flags, arguments.subspan(1)));
  // With -home the config is not looked at, even if both are given.
  home::Fixture loaded = TRY(path.empty() ? FromHomeAssistant(config) : home::LoadFixture(path));
  const Index index(loaded.settings, wire::HomeWords(), std::move(loaded.home));

  std::vector<Room> rooms = TRY(Chosen(index, area));
  if (json) {
    Report report = {.rooms = std::move(rooms)};
    // For a single area both lists stay unset, so the report says nothing about the rest of the
    // home. -v plays no part in JSON, which holds the exclusions in full.
    if (area.empty()) {
      report.loose_excluded = index.loose().excluded;
      report.loose_lamps = index.loose().lamps;
    }
    std::puts(json::Write(report, json::Indent::kTwo).c_str());
    return {};
  }
  for (const Room& room : rooms) PrintRoom(index, room, all);
  if (area.empty()) PrintRest(index, all);
  return {};
}

}  // namespace kesp::app

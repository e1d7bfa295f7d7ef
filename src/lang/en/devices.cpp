#include "base/contains.h"
#include "home/vocabulary.h"
#include "lang/en/fast_path_parts.h"
#include "lang/en/home_words.h"
#include "lang/en/words.h"
#include "lang/requests/lights.h"

namespace kesp::lang::en {
namespace {

using fastpath::Joined;
using fastpath::Token;
using fastpath::Tokens;
using Patterns = std::vector<std::string>;

const home::Vocabulary& Home() {
  static const home::Vocabulary kHome = home::Merge(std::vector{HomeWords()});
  return kHome;
}

// Of a device, a room or a scene.
bool IsName(Tokens run) {
  // An alarm rings, although an "alarm system" is a device; "a little" tells how much.
  if (run.back().norm == "alarm" || run.back().norm == "little") return false;
  return !run.HasPunctuation() && !run.HasSentenceEnd() && !run.AnyIs(kDeviceFunction | kDeviceVerb) &&
         !run.front().word.Is(kDeviceDeterminer);
}

// "Turn it off" is about the device before; in a longer name "it" has no place.
bool IsTarget(Tokens run) { return IsName(run) || (run.size() == 1 && run.front().norm == "it"); }

// Without a verb before it the word must be one for a device. "The light's on" tells something.
bool IsDevice(Tokens run) {
  return IsName(run) && Home().IsDeviceNoun(run.back().norm) && !run.back().norm.ends_with("'s");
}

// "Make the living room light blue" is about the light of a room, and wants no light blue, which "Make the lamp light
// blue" does.
bool IsRoomLight(Tokens run) {
  if (run.size() < 2 || run.back().norm != "light" || !IsName(run)) return false;
  const std::string_view before = run[run.size() - 2].norm;
  return !Home().IsDeviceNoun(before) && !Contains(Home().pronouns, before) && !Contains(Home().all, before);
}

bool IsOpening(Tokens run) {
  if (run.HasPunctuation() || run.AnyIs(kDeviceVerb)) return false;
  for (const Token& token : run) {
    if (token.word.Is(kDeviceFunction) && !Home().IsAnything(token.raw)) return false;
  }
  return Home().IsAnything(run.back().raw) || Home().IsOpeningNoun(run.back().raw);
}

// What has doors and windows: "the house", "the garage"; "everything".
bool IsClosable(Tokens run) {
  const std::string_view word = run.back().norm;
  return (run.size() == 1 && word == "everything") || (IsName(run) && Home().IsPlaceWord(word));
}

bool IsBrightness(Tokens run) { return Home().PercentOf(run.Said()).has_value(); }
bool IsPercent(Tokens run) { return Home().HasPercent(run.Said()) && IsBrightness(run); }
bool IsColor(Tokens run) { return Home().ColorOf(run.Said()).has_value(); }

std::optional<fastpath::Refusal> NoLight(const fastpath::Taken& taken) { return requests::NoLight(taken, Home()); }

// The ways to name the device before saying what shall become of it.
Patterns Orders(const std::string& verb, const std::string& wish) {
  return {
      verb + " [<devdet>] {target} " + wish,
      "[<devdet>] {target1} " + wish,
      "[" + verb + "] [<devdet>] {target=<devalias>} " + wish,
  };
}

Patterns Switching(const std::string& state) {
  return Joined(Orders("<swverb>", "[<where>] [back] " + state + " [{again=again}] [<devnow>] [<please>]"),
                Orders("<swverb>", "[back] " + state + " [<where>] [<devnow>]"),
                Patterns{
                    "<swverb> " + state + " {target=all [the] (lights|lamps)}",
                    "<swverb> " + state + " [<devdet>] {target} [<where>] [<devnow>]",
                    "<swverb> " + state + " [<devdet>] {target=<devalias>} [<where>] [<devnow>]",
                });
}

}  // namespace

std::vector<std::pair<std::string_view, std::string>> DeviceRules() {
  return {
      {"devone", "the|my|our"},
      {"devdet", "<devone>|all the|all"},
      {"devloc", "in the|in my|in|on the"},
      {"devnow", "now|right now|quickly|too|as well"},
      {"swverb", "turn|switch|put|shut|flip"},
      {"setverb", "set|turn|make|dim|put|change|switch"},
      {"openst", "open|closed|shut|locked|unlocked|locked up"},
      {"devalias", "_no_alias_"},  // no word is like that; a home puts the names of its devices here
      {"where", "{where=<devloc> {area}}|{where={area=(downstairs|upstairs|everywhere|here|in here)}}"},
  };
}

std::vector<fastpath::Template> DeviceTemplates() {
  return {
      {.id = "light.here",
       .capability = "light.set",
       .group = fastpath::Group::kSystem,
       .patterns = {"[even] [(a bit|a little|a little bit|slightly|much|a lot)] "
                    "{change=(brighter|dimmer|darker)} [(in here|here)] [<please>]",
                    "[(set|turn|make|dim|put)] [{target=(it|that|them)}] [(up|down)] to {brightness1} [<please>]"}},
      {.id = "query.device",
       .patterns =
           {
               "(is|are) [<devone>] {target} [<where>] {state=(on|off)}",
               "(is|are) [<devone>] {target=<devalias>} [<where>] {state=(on|off)}",
               "(is|are) [<devone>] {target} [still] {state=(on|off)} [<where>]",
               "is [<devdet>] {target={closable}} {state=<openst>}",
               "how {property=(warm|hot|cold|humid)} is it [<where>]",
               "(what's|what is) the {property=(temperature|humidity)} [<where>]",
               "how many {property=degrees} is it [<where>]",
               "{which=which} {target1} (are|is) [still] {state=on} [<where>]",
               "{which=which} {target={opening}} (are|is) [still] [<where>] {state=<openst>} [<where>]",
               "{which=are} [there] [any] [still] {target={opening}} [still] [<where>] {state=<openst>} "
               "[<where>]",
               "is [there] [still] {target={opening}} [still] [<where>] {state=<openst>} [<where>]",
           }},
      {.id = "device.on", .patterns = Switching("on")},
      {.id = "device.off",
       .patterns = Joined(Switching("off"), Patterns{"(kill|cut) (the|all the) {target=(light|lights)} [<where>]"})},
      {.id = "light.brightness",
       .patterns = Joined(Orders("<setverb>", "[<where>] (to|at) {brightness} [percent]"),
                          Orders("<setverb>", "[<where>] {brightness1}")),
       .objection = NoLight},
      {.id = "light.change",
       .patterns =
           Joined(Orders("<setverb>", "[<where>] [(a bit|a little|slightly)] {change=(brighter|dimmer|darker)}"),
                  Patterns{
                      "{change=(dim|brighten)} [<devdet>] {target} [<where>]",
                      "turn {change=(up|down)} [<devdet>] {target} [<where>]",
                  }),
       .objection = NoLight},
      {.id = "light.color",
       .patterns = Joined(Patterns{"<setverb> [<devdet>] {target={roomlight}} [<where>] [to] {color}"},
                          Orders("<setverb>", "[<where>] [to] {color}")),
       .objection = NoLight},
      {.id = "scene.activate",
       .patterns =
           {
               "[(activate|start|enable|turn on|switch to)] [<devdet>] {mode={_mw} mode} [<please>]",
               "(activate|start) [<devdet>] {mode={mode1}} scene",
               "[(activate|start)] scene {mode={mode1}}",
           }},
  };
}

std::vector<fastpath::SlotKind> DeviceSlotKinds() {
  return {
      {.name = "target", .max = 4, .check = IsTarget},
      {.name = "target1", .max = 4, .check = IsDevice},
      {.name = "roomlight", .max = 4, .check = IsRoomLight},
      {.name = "area", .max = 4, .check = IsName},
      {.name = "brightness", .max = 2, .check = IsBrightness},
      {.name = "brightness1", .max = 2, .check = IsPercent},
      {.name = "color", .max = 3, .check = IsColor},
      {.name = "_mw", .max = 1, .check = IsName},
      {.name = "mode1", .max = 3, .check = IsName},
      {.name = "opening", .max = 4, .check = IsOpening},
      {.name = "closable", .max = 2, .check = IsClosable},
  };
}

// clang-format off
std::vector<fastpath::WordSet> DeviceWordSets() {
  return {
      {kDeviceFunction, {"to", "in", "on", "off", "at", "and", "or", "for", "with", "not", "don't", "please",
                         "brighter", "dimmer", "darker", "if", "what", "how", "is", "it", "up", "down", "of", "percent",
                         "everywhere", "except", "but", "from", "timer", "timers", "alarms", "here", "there", "bit",
                         "your", "some", "still", "half", "slightly", "brightness"}},
      {kDeviceVerb, Joined(fastpath::Words{"change"}, kCommandVerbs)},
      {kDeviceDeterminer, {"the", "my", "our", "a", "an"}},
  };
}
// clang-format on

}  // namespace kesp::lang::en

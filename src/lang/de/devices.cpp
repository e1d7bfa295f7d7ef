/*
 * Supplies the German grammar for spoken device commands and questions: lights, switches, scenes,
 * doors and windows. The four functions at the end return tables that lean on each other by name.
 * Templates hold patterns, in which `<name>` stands for a rule and `{name}` for a slot; each slot
 * kind has a check that accepts or refuses the words caught in it. The checks test flags given by
 * the word sets and ask one shared home vocabulary. A name changed in one table must therefore
 * change in the others too.
 */
#include "home/vocabulary.h"
#include "lang/de/fast_path_parts.h"
#include "lang/de/home_words.h"
#include "lang/de/words.h"
#include "lang/requests/lights.h"

namespace kesp::lang::de {
namespace {

using fastpath::Group;
using fastpath::Joined;
using fastpath::Token;
using fastpath::Tokens;

// Counted in bytes. Both endings have five, so six asks for at least one more in front:
// "kinomodus" (9) passes, "modus" (5) does not.
constexpr size_t kModeLength = 6;  // "Modus" and "Szene" alone are shorter

// Merged on the first call and kept until the program ends, so the reference stays valid and the
// checks can call this for each run of words without building it again.
const home::Vocabulary& Home() {
  static const home::Vocabulary kHome = home::Merge(std::vector{HomeWords()});
  return kHome;
}

// Says only what a target may not be, so unknown names pass. Determiners are refused anywhere
// because the patterns take them with `<devdet>` before the slot. A level word is refused only in
// front: "oben licht" fails here, "licht oben" does not. The run must not be empty, as `front()`
// is read.
bool IsTarget(Tokens run) {
  return !run.HasPunctuation() && !run.HasSentenceEnd() && !run.front().word.Is(kLevel) &&
         !run.AnyIs(kDeviceFunction | kDeviceVerb | kDeviceDeterminer);
}

// Without a verb before it the word must be one for a device.
bool IsDevice(Tokens run) {
  // Only alone; in a longer run "alles" gets no such pass and the last word decides.
  if (run.size() == 1 && run.front().norm == "alles") return true;
  return IsTarget(run) && Home().IsDeviceNoun(run.back().norm);
}

// Function words are refused, so the "im" of "im bad" has to be taken by `<devloc>` and only "bad"
// lands here. Level words are allowed, unlike at the start of a target, and a determiner is
// refused only as the first word.
bool IsArea(Tokens run) {
  return !run.HasPunctuation() && !run.AnyIs(kDeviceFunction | kDeviceVerb) && !run.front().word.Is(kDeviceDeterminer);
}

bool IsOpening(Tokens run) {
  if (run.HasPunctuation() || run.AnyIs(kDeviceVerb | kLevel)) return false;
  const Token& last = run.back();
  for (const Token& token : run) {
    // "ein" is in the function word set, yet may lead a noun. Addresses are compared to tell the
    // last word by its place, so the loop has to bind by reference: with copies a closing "ein"
    // would pass as an article too.
    const bool article = token.norm == "ein" && &token != &last;
    // A name the home knows wins over the function words, so a name containing one is still
    // accepted.
    if (token.word.Is(kDeviceFunction) && !article && !Home().IsAnything(token.raw)) return false;
  }
  // From the strictest to the loosest: the whole run as a name, its last word as a name, its last
  // word as a noun for an opening.
  return Home().IsAnything(run.Said()) || Home().IsAnything(last.raw) || Home().IsOpeningNoun(last.raw);
}

// What has doors and windows: "das Haus", "die Garage"; "alles".
bool IsClosable(Tokens run) {
  const std::string_view word = run.back().norm;
  return (run.size() == 1 && word == "alles") || (IsTarget(run) && Home().IsPlaceWord(word));
}

bool IsBrightness(Tokens run) { return Home().PercentOf(run.Said()).has_value(); }
// Narrower than `IsBrightness`, for patterns such as "{brightness1} [<please>]", where no "auf"
// announces a value.
bool IsPercent(Tokens run) { return Home().HasPercent(run.Said()) && IsBrightness(run); }
bool IsColor(Tokens run) { return Home().ColorOf(run.Said()).has_value(); }

// Looks at the first word only, which is enough because the slot takes one word at most.
bool IsMode(Tokens run) {
  const std::string_view word = run.front().norm;
  return word.size() >= kModeLength && (word.ends_with("modus") || word.ends_with("szene"));
}

// Gives the check the one-argument form that `.objection` takes, with this home's vocabulary
// filled in.
std::optional<fastpath::Refusal> NoLight(const fastpath::Taken& taken) { return requests::NoLight(taken, Home()); }

// The ways to say where the device is and what shall become of it: `wish` ends each of them.
std::vector<std::string> Orders(const std::string& verb, const std::string& wish) {
  const std::string end = "[<devadv>] " + wish;  // "Mach das Licht bitte aus"
  // With a verb required, the loose `{target}` will do; without one, `{target1}` must name a
  // device. An alias is certain enough for the verb to be optional. Two patterns let the place
  // follow the wish, as in "Mach das Licht aus im Bad".
  return {
      verb + " [<devadv>] [<devdet>] {target} [<devadv>] [<where>] " + end,
      "[<devdet>] {target1} [<where>] " + end,
      "[" + verb + "] [<devadv>] [<devdet>] {target=<devalias>} [<where>] " + end,
      verb + " [<devadv>] <where> [<devadv>] [<devdet>] {target} " + end,
      "<where> [<devdet>] {target1} " + end,
      verb + " [<devadv>] [<devdet>] {target} " + end + " <where>",
      "[<devdet>] {target1} " + end + " <where>",
      "{area} , [<devdet>] {target1} " + end,
  };
}

}  // namespace

// Words in `devdet` should match the `kDeviceDeterminer` set: one found only here could also be
// swallowed by `{target}`. `where` spells out "überall" and "irgendwo" because they are function
// words, which `IsArea` would refuse.
std::vector<std::pair<std::string_view, std::string>> DeviceRules() {
  return {
      {"devdet", "das|die|den|der|dem|mein|meine|meinen"},
      {"devloc", "im|in der|in dem|in|auf dem|auf der|am|bei|beim|unten im|oben im"},
      {"devon", "an|ein|einschalten|anschalten|anmachen|anknipsen"},
      {"devoff", "aus|ausschalten|ausmachen|ausknipsen"},
      {"swverb", "mach|mache|macht|schalt|schalte|schaltet|knips|knipse"},
      {"setverb", "mach|mache|macht|stell|stelle|stellt|setz|setze|dimm|dimme|schalt|schalte|schaltet|dreh|drehe"},
      {"devword", "mal|ma|bitte|jetzt|doch|auch|schnell|sofort|eben|mir|uns"},
      {"devadv", "<devword> [<devword>] [<devword>]"},
      {"devagain", "wieder|nochmal|noch mal|noch einmal|erneut"},
      {"devalias", "_no_alias_"},  // no word is like that; a home puts the names of its devices here
      {"openst",
       "offen|auf|zu|geschlossen|geöffnet|gekippt|abgeschlossen|zugeschlossen|aufgeschlossen|abgesperrt|"
       "zugesperrt|verschlossen|verriegelt|entriegelt"},
      {"where", "{where=<devloc> {area}}|{where={area=(überall|irgendwo|oben|unten|hier)}}"},
  };
}

// "Mach bitte das Licht im Bad aus" fits the first pattern of `Orders`: `<swverb>` takes "mach",
// `<devadv>` "bitte", `<devdet>` "das", `{target}` "licht", `<where>` "im bad" with "bad" as the
// area, and `<devoff>` "aus". The brightness, change and color templates built on `Orders` add
// `NoLight`, since their target slot alone does not prove that a light is meant; switching on and
// off goes without it.
std::vector<fastpath::Template> DeviceTemplates() {
  return {
      {.id = "scene.mode", .capability = "scene.activate", .group = Group::kSystem, .patterns = {"{mode}"}},
      {.id = "light.here",
       .capability = "light.set",
       .group = Group::kSystem,
       .patterns =
           {"[(mach|mache|stell|stelle|dreh|drehe)] [<devadv>] [hier] [noch] "
            "[(etwas|ein bisschen|bisschen|ein wenig|ein stück|viel)] {change=(heller|dunkler)} "
            "[(machen|stellen)] [<please>]",
            "[(mach|mache|stell|stelle|dimm|dimme|dreh|drehe)] [<devadv>] [{target=(es|ihn|sie)}] [<devadv>] auf "
            "{brightness1} [(dimmen|stellen)] [<please>]"}},
      {.id = "query.device",
       .patterns =
           {
               "(ist|sind) [noch] [<devdet>] {target} [<where>] [noch] "
               "{state=(an|aus|eingeschaltet|ausgeschaltet|ein)}",
               "(ist|sind) [<devdet>] {target=<devalias>} [<where>] {state=(an|aus|eingeschaltet|ausgeschaltet|ein)}",
               "(ist|sind) [noch] <where> [noch] [<devdet>] {target} {state=(an|aus|eingeschaltet|ausgeschaltet)}",
               "{state=(brennt|leuchtet)} [noch] [<devdet>] {target} [<where>]",
               "{state=(brennt|leuchtet)} [noch] <where> [noch] [<devdet>] {target}",
               "{which=(welche|welches)} {target1} (sind|ist|brennen|brennt) [noch] [<where>] [noch] "
               "{state=(an|eingeschaltet)}",
               "wie {property=(warm|kalt|feucht)} ist es [<where>]",
               "wie viel {property=grad} (sind es|hat es|ist es|haben wir) [<where>]",
               "(welche|was für eine) {property=temperatur} (hat es|ist es|ist|herrscht|haben wir) [<where>]",
               "wie (ist|hoch ist) die {property=(temperatur|luftfeuchtigkeit|luftfeuchte)} [<where>]",
               "{which=(welche|welcher|welches)} {target={opening}} (sind|ist|stehen|steht) [<where>] [noch] "
               "{state=<openst>}",
               "{which=was für} [(ein|eine)] {target={opening}} (sind|ist|stehen|steht) [<where>] [noch] "
               "{state=<openst>}",
               "{which=(sind|stehen)} [noch] {target={opening}} [<where>] [noch] {state=<openst>}",
               "{which=(sind|stehen)} <where> [noch] {target={opening}} {state=<openst>}",
               "(ist|steht) [noch] {target={opening}} [<where>] [noch] {state=<openst>}",
               "(ist|steht) <where> [noch] {target={opening}} {state=<openst>}",
               "ist [<devdet>] {target={closable}} {state=<openst>}",
           }},
      {.id = "device.on",
       .patterns =
           Joined(Orders("<swverb>", "[{again=<devagain>}] <devon> [<please>]"),
                  std::vector<std::string>{"(mach|mache) [<devadv>] {target=licht} [<where>] [<please>]",
                                           "(mach|mache) [<devadv>] <where> [<devadv>] {target=licht} [<please>]"})},
      {.id = "device.off", .patterns = Orders("<swverb>", "[{again=<devagain>}] [ganz] <devoff> [<please>]")},
      {.id = "light.brightness",
       .patterns = Joined(Orders("<setverb>", "auf {brightness} [(prozent|%)] [(dimmen|stellen|setzen)] [<please>]"),
                          Orders("<setverb>", "{brightness1} [<please>]")),
       .objection = NoLight},
      {.id = "light.change",
       .patterns = Joined(
           Orders("<setverb>", "[noch] [(etwas|ein bisschen|ein wenig)] {change=(heller|dunkler)} [<please>]"),
           std::vector<std::string>{"{change=(dimm|dimme)} [<devadv>] [<devdet>] {target} [<where>] [<please>]"}),
       .objection = NoLight},
      {.id = "light.color", .patterns = Orders("<setverb>", "[(auf|in)] {color} [<please>]"), .objection = NoLight},
      {.id = "scene.activate",
       .patterns =
           {
               "(aktivier|aktiviere|start|starte|schalt|schalte|mach|mache) [(den|die|das)] {mode} [(an|ein)] "
               "[<please>]",
               "{mode} (an|ein|aktivieren|starten|einschalten) [<please>]",
               "[(aktivier|aktiviere|start|starte)] [die] szene {mode={mode1}} [<please>]",
           }},
  };
}

// clang-format off
std::vector<fastpath::SlotKind> DeviceSlotKinds() {
  // `max` is the longest run in words. The checks read the first or last word unasked, so a run
  // needs at least one. `mode1` borrows `IsArea` because the word "szene" before it already says
  // what follows, so the name needs no special ending.
  return {
      {.name = "target", .max = 4, .check = IsTarget},
      {.name = "target1", .max = 4, .check = IsDevice},
      {.name = "area", .max = 4, .check = IsArea},
      {.name = "brightness", .max = 2, .check = IsBrightness},
      {.name = "brightness1", .max = 2, .check = IsPercent},
      {.name = "color", .max = 3, .check = IsColor},
      {.name = "mode", .max = 1, .check = IsMode},
      {.name = "mode1", .max = 3, .check = IsArea},
      {.name = "opening", .max = 4, .check = IsOpening},
      {.name = "closable", .max = 2, .check = IsClosable},
  };
}

// These flags are what stops a slot from growing into the rest of the order: with "heller" a
// function word, `{target}` in "Mach das Licht heller" cannot take "licht heller". "oben" and
// "unten" have a flag of their own, as they may be an area but may not open a target.
std::vector<fastpath::WordSet> DeviceWordSets() {
  return {
      {kDeviceFunction, {"auf", "im", "in", "mit", "und", "oder", "für", "an", "aus", "ein", "nicht", "kein", "keine",
                         "bitte", "mal", "heller", "dunkler", "dass", "ob", "wenn", "was", "wie", "noch", "auch",
                         "dann", "jetzt", "wieder", "nochmal", "einmal", "erneut", "doch", "überall", "irgendwo",
                         "außer", "bis", "kurz", "prozent", "wecker", "timer", "hier", "da", "dort", "drüben",
                         "etwas", "bisschen", "wenig", "helligkeit", "schnell", "sofort", "eben"}},
      {kDeviceVerb, Joined(fastpath::Words{"macht", "schaltet", "stellt", "knips", "knipse"}, kServiceVerbs,
                           kCommandVerbs)},
      {kDeviceDeterminer, {"das", "die", "den", "der", "dem", "mein", "meine", "meinen"}},
      {kLevel, {"oben", "unten"}},
  };
}
// clang-format on

}  // namespace kesp::lang::de

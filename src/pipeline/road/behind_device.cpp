// "Nein, aus", "Nein, im Bad", "Und die Stehlampe" behind an order to a device.
#include <algorithm>
#include <iterator>
#include <utility>

#include "base/expression.h"
#include "base/number_words.h"
#include "base/text.h"
#include "pipeline/road/behind.h"
#include "pipeline/words/slots.h"

namespace kesp::pipeline {
namespace {

using Intents = std::vector<core::Intent>;
using words::Said;

bool IsSwitch(std::string_view capability) {
  return capability == "device.off" || capability == "device.on" || capability == "light.set";
}

// The intent means the devices that `named` names.
void PointTo(const core::Intent& named, core::Intent& intent) {
  // Every slot is cleared before it is filled, even when `named` lacks it, so that an old room
  // does not stay beside a new lamp. Spans other than these three, such as a colour, are left
  // alone.
  for (const char* const slot : {"area", "target", "where"}) {
    intent.spans.erase(slot);
    if (const std::string said(Said(named, slot)); !said.empty()) intent.spans[slot] = said;
  }
}

// "Aus", "wieder an": the same devices.
Intents Turned(const Behind& behind) {
  static const Expression kOther(
      R"((?i)^(?:(?:jetzt|gleich|now)\s+)?(?:wieder\s+|back\s+)?(?:(?P<on>an|ein|on|anmachen|einschalten)|)"
      R"((?:aus|off|ausmachen|ausschalten))(?:\s+again)?[.!]*$)");
  const std::optional<Match> other = kOther.Find(behind.said);
  if (!other) return {};
  // The order is built anew and not copied, so that no brightness or colour of the earlier command
  // comes along. A match without the group `on` can only be one of the words for off.
  core::Intent order{.capability = other->Has("on") ? "device.on" : "device.off"};
  PointTo(behind.command, order);
  return {std::move(order)};
}

// "Blau", "50 Prozent": the same lights.
Intents Shining(const Behind& behind) {
  const std::string_view how = text::TrimEnd(behind.said, " .!");
  // "Blau" becomes "mach das Licht auf Blau", which the rules can read. The light in that sentence
  // is only a filler: PointTo then puts the devices of the earlier command in its place.
  Intents intents =
      behind.ByRules(Format("{} {}", behind.is_english() ? "set the light to" : "mach das Licht auf", how));
  if (intents.size() != 1 || intents[0].capability != "light.set") return {};
  PointTo(behind.command, intents[0]);
  return intents;
}

// "Und noch eins", "Mira auch", "Nein, links", "Und das Fenster": a socket 1, the lamp in Mira's room, another lamp on
// the left or the one at the window are not meant.
bool NamesNoDevice(const Behind& behind, std::string_view said) {
  static const Expression kSide(R"((?i)\b(?:links|rechts|left|right)$)");
  static const Expression kFurniture(
      R"((?i)^(?:(?:der|die|das|den|the)\s+)?(?:bett|couch|fenster|sofa|tisch|tür|bed|door|table|window)$)");
  if (NumberOf(text::Lower(said)) || kFurniture.In(said)) return true;
  const bool is_side = kSide.In(said) && !text::Trim(said).contains(' ');
  // A side alone is a device only when the earlier target ended in a side too: "rechts" is fine
  // behind "Lampe links", but not behind "Stehlampe". With more words, as in "Lampe links", it is
  // a name of its own.
  if (is_side && !kSide.In(Said(behind.command, "target"))) return true;
  // The look for a person needs a command, so an empty one is begun just for this. A name that
  // belongs to a known person is not taken for a lamp.
  return !behind.road.Person(behind.road.Begin(behind.ctx, {}), said, core::PersonPurpose::kMention).id.empty();
}

// The same order for another room or lamp; nothing where the home has no such one.
Intents Elsewhere(const Behind& behind, std::string_view said) {
  static const Expression kOne(
      R"((?i)^(?:das|die|den|der|the\s+one|that)\s+(?P<where>(?:im|in|am|an|auf|on|at|oben|unten)\b.*)$)");
  const std::optional<Match> one = kOne.Find(said);
  const std::string_view where = text::TrimEnd(one ? (*one)["where"] : said, " .!");
  static const Expression kPlace(
      R"((?i)^(?:im|in|am|auf|bei|beim|oben|unten|überall|at|on|upstairs|downstairs|everywhere)\b)");
  // A thing has its name in `where` already, so nothing goes in front of it. For a place the
  // earlier target is tried first and then the light: "Im Bad auch" looks for the same kind of
  // lamp there before it settles for the light.
  std::vector<std::string> things = {""};
  if (!kPlace.In(where)) {
    if (NamesNoDevice(behind, where)) return {};
  } else {
    things = {std::string(Said(behind.command, "target")), behind.is_english() ? "the light" : "das Licht"};
  }
  for (const std::string& what : things) {
    // Turning on is only a probe to learn which devices the words name, whatever the earlier order
    // was. Behind a light made blue, "Im Bad auch" is probed as "das Licht im Bad an"; what is
    // returned is the copied command, still blue, for the bathroom.
    const std::string order =
        behind.is_english() ? Format("turn on {} {}", what, where) : Format("{} {} an", what, where);
    const Intents found = behind.ByRules(order);
    if (found.size() != 1 || found[0].capability != "device.on") continue;
    const auto devices = behind.road.parts().DevicesOf(found[0], behind.request);
    // The home must know all that was named; with an error or a missing part, the next candidate
    // gets its turn.
    if (!devices || !devices->error.empty() || !devices->missing.empty()) continue;
    core::Intent again = behind.command;
    PointTo(found[0], again);
    return {std::move(again)};
  }
  return {};
}

// "Im Schlafzimmer und im Bad"
Intents InEachOf(const Behind& behind) {
  static const Expression kAnd(R"((?i)(?:\s*,\s*|\s+)(?:und|and)\s+)");
  // The whole is tried before it is split, as a name may itself hold an "und".
  if (Intents one = Elsewhere(behind, behind.said); !one.empty()) return one;
  const std::optional<Match> joint = kAnd.Find(behind.said);
  if (!joint) return {};
  const std::string_view said = behind.said;
  Intents all = Elsewhere(behind, said.substr(0, joint->start()));
  Intents other = Elsewhere(behind, said.substr(joint->start() + (*joint)[0].size()));
  // Both halves have to be found, or nothing is done: half of an order would look like all of it.
  // The split is at the first "und" only, so the second half may hold another one.
  if (all.empty() || other.empty()) return {};
  std::ranges::move(other, std::back_inserter(all));
  return all;
}

}  // namespace

std::vector<core::Intent> AboutDevice(const Behind& behind) {
  const core::Action& done = behind.done.back();
  // An order that was not carried out, or one of several, gives no sure base for "the same again".
  const bool is_one = behind.done.size() == 1 && done.status == core::status::kDone;
  if (!is_one || !IsSwitch(behind.command.capability) || behind.said.empty()) return {};
  if (Intents turned = Turned(behind); !turned.empty()) return turned;
  // "Im Garten" alone may answer somebody else, unless it says where the light was wanted.
  const bool is_bare = !behind.instead && text::Trim(behind.request.text, " .!") == behind.said;
  if (is_bare && !Said(behind.command, "area").empty()) return {};
  Intents intents = behind.ByRules(behind.said);
  // An empty list passes this test too and goes on to the guesses below. Any intent that is no
  // switch ends it, as the words then mean something else.
  if (!std::ranges::all_of(intents, IsSwitch, &core::Intent::capability)) return {};
  if (intents.empty() && behind.instead) intents = Shining(behind);
  const auto is_same = [&](const core::Intent& intent) { return intent.capability == behind.command.capability; };
  // Has to be settled before InEachOf fills the list, since an empty list here is what tells that
  // another place is meant. A new `light.set` behind a `light.set` may be the same lamp with
  // another value, so it does not count as elsewhere.
  const bool is_elsewhere =
      intents.empty() || (behind.command.capability != "light.set" && std::ranges::all_of(intents, is_same));
  if (intents.empty()) intents = InEachOf(behind);
  if (behind.instead && !intents.empty() && is_elsewhere && !done.params.Flag("already")) {
    // The undo goes in front; behind the new order it would take that one back. "Nein, im Bad"
    // behind the kitchen light gives the undo first and then the light in the bathroom.
    intents.insert(intents.begin(), core::Intent{.capability = kUndo});
  }
  return intents;
}

}  // namespace kesp::pipeline

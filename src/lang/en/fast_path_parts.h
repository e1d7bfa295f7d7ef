// The parts of English for the fast path, a source file each. FastPath puts them together.
#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "fastpath/language.h"

namespace kesp::lang::en {

// The word sets that slot checks ask for.
enum Set : fastpath::Traits {
  kNotName = 1 << 0,     // never part of a person's name
  kPossessive = 1 << 1,  // "my" in "my wife"
  kRelation = 1 << 2,    // a person behind a possessive
  kNameTitle = 1 << 3,   // a full stop behind it ends no sentence within a name
  kEventWord = 1 << 4,
  kNoEvent = 1 << 5,  // never part of an event that is named without an event word
  kOrdinal = 1 << 6,
  kTodo = 1 << 7,
  kNoTime = 1 << 8,

  kDeviceFunction = 1 << 9,  // never part of a device's or a room's name
  kDeviceVerb = 1 << 10,
  kDeviceDeterminer = 1 << 11,  // cannot begin one

  kEventThing = 1 << 12,  // of an event and no event itself: its "notes"
  kOccasion = 1 << 13,    // an appointment, though nobody calls it one
  kEventLink = 1 << 14,   // stands beside its name or its time
};

fastpath::Lexicon Lexicon();
std::vector<fastpath::Template> Templates();
std::vector<fastpath::SlotKind> SlotKinds();
std::vector<fastpath::WordSet> WordSets();
fastpath::CaptureForms CaptureForms();

// What is said to and about the devices of the home.
std::vector<std::pair<std::string_view, std::string>> DeviceRules();
std::vector<fastpath::Template> DeviceTemplates();
std::vector<fastpath::SlotKind> DeviceSlotKinds();
std::vector<fastpath::WordSet> DeviceWordSets();

}  // namespace kesp::lang::en

// The parts of German for the fast path, a source file each. FastPath puts them together.
#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "fastpath/language.h"

namespace kesp::lang::de {

// The word sets that slot checks ask for.
enum Set : fastpath::Traits {
  kNotName = 1 << 0,  // never part of a person's or an event's name
  kPossessive = 1 << 1,
  kEventWord = 1 << 2,
  kEventLink = 1 << 3,  // stands inside the name of an event without naming it
  kNoEvent = 1 << 4,    // names something else
  kWeekday = 1 << 5,
  kOrdinal = 1 << 6,
  kCaptureVerb = 1 << 7,
  kRecipientLead = 1 << 8,  // leads to a person, so no title begins with it

  kDeviceFunction = 1 << 9,  // never part of a device's or a room's name
  kDeviceVerb = 1 << 10,
  kDeviceDeterminer = 1 << 11,
  kLevel = 1 << 12,  // where something is, beside a room

  kOccasion = 1 << 13,  // an appointment, though nobody calls it one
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

}  // namespace kesp::lang::de

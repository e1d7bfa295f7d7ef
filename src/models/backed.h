// Holds what a model understood against the sentence. Only what the user said may fill a slot: that keeps out what a
// model invents, and what web pages and mails would like it to say.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "capability/capability.h"
#include "core/intent.h"

namespace kesp::models {

// What a message can be marked with.
inline constexpr std::string_view kFeatures[] = {
    "price",        "commitment",  "cancellation", "complaint",     "emotion",   "legal",
    "confidential", "appointment", "money",        "time_critical", "new_facts", "attachment",
};

struct Backed {
  core::Intent intent;               // with what the sentence backs
  std::vector<std::string> dropped;  // the slots that it does not, such as "todo.create.title"
};

// The intent is one of this capability. Words count as said in any letter case, with any kind of blanks, apostrophes
// and quotation marks, with numbers in digits or in words, and when long ones differ by a letter or two. They are given
// as the sentence has them. What stands under a neighbouring name moves to the slot that the capability has.
Backed Back(const core::Intent& intent, const capability::Capability& capability, std::string_view sentence);

}  // namespace kesp::models

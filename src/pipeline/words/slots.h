// What the slots of an intent hold, and what for.
#pragma once

#include <string_view>

#include "capability/capability.h"
#include "core/intent.h"
#include "core/ports/person_resolver.h"
#include "core/ports/time_resolver.h"

namespace kesp::pipeline::words {

// The words that fill a slot, without white space around them; empty for none.
std::string_view Said(const core::Intent& intent, std::string_view slot);

// The slot of a built-in capture that takes what was dictated, "title" or "content"; empty for any other capability.
std::string_view BuiltInCaptureSlot(std::string_view capability);

// The same for the user's own kinds of capture too.
std::string_view CaptureSlot(std::string_view capability, const capability::Catalog& catalog);

// What the time of a capability is for, and its person.
core::TimeKind TimeKindOf(std::string_view capability);
core::PersonPurpose PurposeOf(std::string_view capability);

}  // namespace kesp::pipeline::words

// What the capture file adds to an application: further words by which captures are said, and kinds of the user's own.
#pragma once

#include <string_view>

#include "capability/capability.h"
#include "capture/config/config.h"
#include "people/directory.h"
#include "wire/compiled.h"

namespace kesp::wire {

// Tells models of the words and of the kinds.
void Extend(capability::Catalog& catalog, const capture::config::Config& config);

// What one language learns. No keyword may be a name of the directory.
OwnWords WordsOf(const capture::config::Config& config, std::string_view language, const people::Directory& directory);

}  // namespace kesp::wire

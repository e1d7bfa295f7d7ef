// The devices that kesp has in encrypted chats, as their owner sees them at a terminal.
#pragma once

#include <string>

#include "app/flags.h"

namespace kesp::app {

// `command` is "status", "verify" or "reset". The running kesp carries it out or, when none answers, this process.
Result<> MatrixDevices(const std::string& command, Arguments arguments);

}  // namespace kesp::app

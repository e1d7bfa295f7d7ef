// The program's commands.
#pragma once

#include "app/flags.h"
#include "base/error.h"

namespace kesp::app {

// Runs the command that the first of `arguments` (the program's name not among them) asks for and gives the exit
// status: 0 when it went well, 1 after "error:" and what went wrong on standard error, 2 with the usage for an unknown
// command or with the command's flags for an unknown flag.
int Main(Arguments arguments);

// The commands, which take the arguments behind their word and write to standard output. Each has a source file of its
// own, and a line in the table of commands.cpp.
Result<> Devices(Arguments arguments);
Result<> Feedback(Arguments arguments);
Result<> Understand(Arguments arguments);

}  // namespace kesp::app

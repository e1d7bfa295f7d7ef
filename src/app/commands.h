// The program's commands.
#pragma once

#include <memory>

#include "app/flags.h"
#include "base/duration.h"
#include "base/error.h"
#include "base/tasks.h"

namespace kesp::wire {
struct Application;
}

namespace kesp::app {

// Runs the command that the first of `arguments` (the program's name not among them) asks for and gives the exit
// status: 0 when it went well, 1 after "error:" and what went wrong on standard error, 2 with the usage for an unknown
// command or with the command's flags for an unknown flag.
int Main(Arguments arguments);

// Ends the application of a command with this outcome, and gives that back. A thread that does not end in time is named
// in the log, and the process leaves from here as Main would: what was acknowledged is on the disk, and nothing may go
// that a thread uses.
Result<> End(std::unique_ptr<wire::Application> app, Result<> outcome, Duration patience = std::chrono::seconds(5));

// The same for tasks that a command has begun without an application.
Result<> End(Tasks& tasks, Result<> outcome, Duration patience = std::chrono::seconds(5));

// The commands, which take the arguments behind their word and write to standard output. Each has a source file of its
// own, and a line in the table of commands.cpp.
Result<> Devices(Arguments arguments);
Result<> Evaluate(Arguments arguments);
Result<> Feedback(Arguments arguments);
Result<> Home(Arguments arguments);
Result<> Matrix(Arguments arguments);
Result<> Serve(Arguments arguments);
Result<> TimeVoice(Arguments arguments);
Result<> Understand(Arguments arguments);

}  // namespace kesp::app

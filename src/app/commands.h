// The program's commands.
#pragma once

#include <span>
#include <string_view>

namespace kesp::app {

// Runs the command that the first of `arguments` (the program's name not among them) asks for and gives the exit
// status: 0 when it went well, 1 after "error:" and what went wrong on standard error, 2 with the usage for an unknown
// command.
int Main(std::span<const std::string_view> arguments);

}  // namespace kesp::app

// Other programs, for files that a stranger sent: they get a text and give one back, and may do little harm.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

#include "base/context.h"
#include "base/duration.h"
#include "base/error.h"

namespace kesp::process {

// The texts as a new program takes its arguments and settings; they outlive it.
std::vector<char*> Words(std::vector<std::string>& texts);

struct Limits {
  Duration time;       // after which the program is killed
  int64_t memory = 0;  // bytes that it may ask for
  size_t output = 0;   // bytes that it may write
};

// Runs a program without a shell and gives back what it wrote to its standard output. `command` holds its name, found
// as a shell finds it, and its arguments. It reads `input`, knows nothing of our environment and files, and what it
// complains about is lost. An error when it fails, exceeds a limit, or the context ends.
Result<std::string> Run(const Context& ctx, const std::vector<std::string>& command, const std::string& input,
                        const Limits& limits);

}  // namespace kesp::process

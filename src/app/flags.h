// The flags of the program's commands.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "base/duration.h"
#include "base/error.h"
#include "wire/options.h"

namespace kesp::app {

using Arguments = std::span<const std::string_view>;

// "-name value" or "-name=value", and "-name" alone for a switch; two hyphens do as well.
struct Flag {
  std::string_view name;
  // Holds the default; a list grows with each flag.
  std::variant<std::string*, bool*, std::vector<std::string>*, int64_t*, double*, Duration*> value;
  std::string_view help;
};

// The payload of an error that ends a command with a text about its flags and this exit status.
struct FlagsShown : Error::Detail {
  explicit FlagsShown(int exit_status) : status(exit_status) {}
  int status;
};

// Reads the flags wherever they stand among the arguments and gives the other words. Those may begin with a hyphen when
// no letter follows it, when they hold a blank (as a quoted sentence does), or behind "--". An unknown flag is an
// error, so that a mistyped one never becomes part of what was said.
Result<std::vector<std::string_view>> ReadFlags(std::string_view command, const std::vector<Flag>& flags,
                                                Arguments arguments);

// The flags that all commands with an application share.
std::vector<Flag> FileFlags(wire::Options& options);

}  // namespace kesp::app

#include "app/commands.h"

#include <cstdio>
#include <string>

#include "base/error.h"
#include "base/version.h"

namespace kesp::app {
namespace {

constexpr std::string_view kUsage =
    "usage:\n"
    "  kesp version    print the version and the source revision\n";

void Print(std::FILE* stream, std::string_view text) { std::fwrite(text.data(), 1, text.size(), stream); }

Result<> PrintUsage(std::span<const std::string_view>) {
  Print(stderr, kUsage);
  return {};
}

Result<> PrintVersion(std::span<const std::string_view>) {
  Print(stdout, Version() + " " + Revision() + "\n");
  return {};
}

struct Command {
  std::string_view word;
  Result<> (*run)(std::span<const std::string_view> arguments);  // those behind the word
};

constexpr Command kCommands[] = {
    {"-h", PrintUsage},        {"help", PrintUsage},       {"-help", PrintUsage},       {"--help", PrintUsage},
    {"version", PrintVersion}, {"-version", PrintVersion}, {"--version", PrintVersion},
};

}  // namespace

int Main(std::span<const std::string_view> arguments) {
  for (const Command& command : kCommands) {
    if (arguments.empty() || arguments.front() != command.word) continue;
    const Result<> outcome = command.run(arguments.subspan(1));
    if (outcome) return 0;
    Print(stderr, "error: " + outcome.error().text() + "\n");
    return 1;
  }
  Print(stderr, kUsage);
  return 2;
}

}  // namespace kesp::app

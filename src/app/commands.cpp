#include "app/commands.h"

#include <cstdio>
#include <string>
#include <string_view>

#include "api/devices.h"
#include "app/usage.h"
#include "base/version.h"

namespace kesp::app {
namespace {

Result<> Help(Arguments) {
  std::fputs(kUsage.data(), stderr);
  return {};
}

Result<> PrintVersion(Arguments) {
  std::puts((Version() + " " + Revision()).c_str());
  return {};
}

Result<> PrintToken(Arguments) {
  std::puts(api::NewToken().c_str());
  return {};
}

constexpr struct {
  std::string_view word;
  Result<> (*run)(Arguments arguments);
} kCommands[] = {
    {"-h", Help},
    {"help", Help},
    {"-help", Help},
    {"--help", Help},
    {"version", PrintVersion},
    {"-version", PrintVersion},
    {"--version", PrintVersion},
    {"token", PrintToken},
    {"devices", Devices},
    {"understand", Understand},
    {"feedback", Feedback},
};

// What is still to be written counts, too: to a full disk, a command has not done its work.
Result<> Finish(Result<> outcome) {
  const bool written = std::fflush(stdout) == 0 && std::ferror(stdout) == 0;
  if (outcome && !written) return Error("standard output cannot be written");
  return outcome;
}

}  // namespace

int Main(Arguments arguments) {
  for (const auto& [word, run] : kCommands) {
    if (arguments.empty() || arguments.front() != word) continue;
    const Result<> outcome = Finish(run(arguments.subspan(1)));
    if (outcome) return 0;
    const Error& error = outcome.error();
    const auto* flags = error.As<FlagsShown>();
    std::fprintf(stderr, "%s%s\n", flags != nullptr ? "" : "error: ", error.text().c_str());
    return flags != nullptr ? flags->status : 1;
  }
  std::fputs(kUsage.data(), stderr);
  return 2;
}

}  // namespace kesp::app

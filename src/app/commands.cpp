/*
 * Finds the command for the first argument in a table, runs it and turns its result into an exit
 * status. Commands report failure by returning an error, and one place prints it and checks that
 * standard output was really written. The two End functions close a command's background tasks
 * first; if one still runs after the patience is over, the process leaves at once instead of
 * returning.
 */
#include "app/commands.h"

#include <cstdio>
#include <cstdlib>
#include <string>
#include <string_view>
#include <vector>

#include "api/devices.h"
#include "app/usage.h"
#include "base/log.h"
#include "base/text.h"
#include "base/version.h"
#include "calls/contacts.h"
#include "calls/dialer.h"
#include "capability/plugins.h"
#include "wire/application.h"

namespace kesp::app {
namespace {

void ShowUsage() {
  // Needs a terminating zero behind the text, which a string_view alone does not promise.
  std::fputs(kUsage.data(), stderr);
  const std::vector<std::string> contacts = calls::ContactPlugin::Names();
  const std::vector<std::string> dialers = calls::DialerPlugin::Names();
  const std::vector<std::string> targets = capability::Plugin::Names();
  if (contacts.empty() && dialers.empty() && targets.empty()) return;
  std::fputs(Format("\nPlugins compiled in: contact sources {}, dialers {}, targets {}\n", text::List(contacts),
                    text::List(dialers), text::List(targets))
                 .c_str(),
             stderr);
}

Result<> Help(Arguments) {
  ShowUsage();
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

// Words are compared exactly, so "Version" is unknown. Each spelling of help and version needs a
// row of its own.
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
    {"serve", Serve},
    {"token", PrintToken},
    {"devices", Devices},
    {"understand", Understand},
    {"eval", Evaluate},
    {"home", Home},
    {"feedback", Feedback},
    {"voice-bench", TimeVoice},
    {"matrix", Matrix},
};

// Tells what went wrong and gives the exit status. What is still to be written counts, too: to a full disk, a command
// has not done its work.
int Finish(Result<> outcome) {
  // The flush brings out what is still buffered, and ferror remembers a write that failed earlier.
  const bool written = std::fflush(stdout) == 0 && std::ferror(stdout) == 0;
  // The command's own error goes first; a lost output is reported only where there is none.
  if (outcome && !written) outcome = Error("standard output cannot be written");
  if (outcome) return 0;
  // This kind of error brings its own exit status and is printed without "error: ".
  const auto* const flags = outcome.error().As<FlagsShown>();
  std::fprintf(stderr, "%s%s\n", flags != nullptr ? "" : "error: ", outcome.error().text().c_str());
  return flags != nullptr ? flags->status : 1;
}

// Where tasks still run, this is the end.
Result<> LeaveWithout(const std::vector<std::string>& running, Result<> outcome) {
  if (running.empty()) return outcome;
  for (const std::string& task : running) log::Warn("a task does not end; leaving without it", {{"task", task}});
  // Runs no destructors or exit handlers, which could take away what the stuck thread still uses.
  // Finish has flushed standard output before.
  std::_Exit(Finish(std::move(outcome)));
}

}  // namespace

int Main(Arguments arguments) {
  for (const auto& [word, run] : kCommands) {
    if (!arguments.empty() && arguments.front() == word) return Finish(run(arguments.subspan(1)));
  }
  ShowUsage();
  if (!arguments.empty()) std::fputs(Format("\nno such command: {}\n", arguments.front()).c_str(), stderr);
  return 2;
}

Result<> End(std::unique_ptr<wire::Application> app, Result<> outcome, Duration patience) {
  // The tasks end before the events are finished. The application is held by this function's
  // parameter, so it still exists when LeaveWithout ends the process.
  const std::vector<std::string> running = app->tasks.End(patience);
  if (app->events != nullptr) app->events->Finish();
  return LeaveWithout(running, std::move(outcome));
}

Result<> End(Tasks& tasks, Result<> outcome, Duration patience) {
  return LeaveWithout(tasks.End(patience), std::move(outcome));
}

}  // namespace kesp::app

/*
 * Runs small system programs through process::Run and checks the text or the error that comes
 * back. Scripts for sh bring about what a plain program would not, such as a death by signal or a
 * closed output.
 */
#include "base/process.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <thread>

namespace kesp::process {
namespace {

using std::chrono::milliseconds;
using std::chrono::seconds;

constexpr Limits kLimits = {.time = seconds(10), .memory = 1 << 30, .output = 1 << 20};

Result<std::string> RunShell(const std::string& script, const std::string& input = "", Limits limits = kLimits) {
  return process::Run({}, {"sh", "-c", script}, input, limits);
}

TEST(Process, TurnsOneTextIntoAnother) {
  // Stays below the output limit of 1 << 20 = 1,048,576 bytes.
  const std::string long_text(900'000, 'a');
  EXPECT_EQ(process::Run({}, {"tr", "a", "b"}, long_text, kLimits), std::string(900'000, 'b'));
  EXPECT_EQ(process::Run({}, {"echo", "$HOME; *"}, "unread", kLimits), "$HOME; *\n");
}

TEST(Process, KnowsNothingOfOurs) {
  ::setenv("KESP_PROCESS_TEST_SECRET", "hidden", 1);
  EXPECT_EQ(RunShell("echo secret: $KESP_PROCESS_TEST_SECRET; ls /proc/self/fd | wc -l; echo complaint >&2"),
            "secret:\n4\n");  // the fourth is the folder that ls reads
}

TEST(Process, FailsWhenTheProgramDoes) {
  EXPECT_FALSE(RunShell("echo half; exit 3"));
  EXPECT_FALSE(RunShell("kill -9 $$"));
  // Here prlimit itself starts, and its failure to become the program shows as a nonzero status.
  EXPECT_FALSE(process::Run({}, {"no-such-program"}, "", kLimits));
}

TEST(Process, KeepsToItsLimits) {
  // The second case closes its output and lives on, which must not pass for its end. In the last,
  // tail has to hold 100,000,000 bytes without a line break, more than its 40 MiB.
  const struct {
    std::string script;
    Limits limits;
  } kCases[] = {
      {"while :; do :; done", {.time = milliseconds(200), .memory = 1 << 30, .output = 1 << 20}},
      {"exec >&-; sleep 60", {.time = milliseconds(200), .memory = 1 << 30, .output = 1 << 20}},
      {"yes", {.time = seconds(30), .memory = 1 << 30, .output = 1 << 20}},
      {"head -c 100000000 /dev/zero | tail", {.time = seconds(30), .memory = 40 << 20, .output = 1 << 20}},
  };
  for (const auto& [script, limits] : kCases) {
    const Monotonic::time_point start = Monotonic::now();
    EXPECT_FALSE(RunShell(script, "", limits)) << script;
    // Less than the 30 seconds of the last two cases, so those must have ended by their output or
    // memory limit, not by time.
    EXPECT_LT(Monotonic::now() - start, seconds(15)) << script;
  }
}

TEST(Process, EndsWithItsCall) {
  // Declared before the thread, which joins when it goes and so never outlives what it refers to.
  Cancellation call{{}};
  std::jthread caller([&call] {
    std::this_thread::sleep_for(milliseconds(100));
    call.Cancel();
  });
  const Result<std::string> written = process::Run(call.context(), {"sleep", "60"}, "", kLimits);
  ASSERT_FALSE(written);
  EXPECT_TRUE(written.error().Is<Cancelled>()) << written.error().text();
}

}  // namespace
}  // namespace kesp::process

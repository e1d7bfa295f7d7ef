#include "app/commands.h"

#include <gtest/gtest.h>

#include <vector>

namespace kesp::app {
namespace {

struct Outcome {
  int status;
  std::string out;
  std::string err;
};

Outcome Call(std::vector<std::string_view> arguments) {
  testing::internal::CaptureStdout();
  testing::internal::CaptureStderr();
  const int status = Main(arguments);
  std::fflush(nullptr);
  return {status, testing::internal::GetCapturedStdout(), testing::internal::GetCapturedStderr()};
}

TEST(Commands, HelpIsNoMistakeButAnUnknownWordIs) {
  const std::vector<std::pair<std::vector<std::string_view>, int>> cases = {
      {{}, 2}, {{"Version"}, 2}, {{"-x"}, 2}, {{""}, 2}, {{"-h"}, 0}, {{"--help"}, 0}, {{"help", "version"}, 0},
  };
  for (const auto& [arguments, status] : cases) {
    const Outcome outcome = Call(arguments);
    EXPECT_EQ(outcome.status, status) << (arguments.empty() ? "no word" : arguments.front());
    EXPECT_TRUE(outcome.err.starts_with("usage:\n"));
    EXPECT_EQ(outcome.out, "");
  }
}

TEST(Commands, VersionGoesToStandardOutput) {
  const Outcome outcome = Call({"version", "ignored"});
  EXPECT_EQ(outcome.status, 0);
  EXPECT_TRUE(outcome.out.starts_with("0.1.0-dev ")) << outcome.out;
  EXPECT_TRUE(outcome.out.ends_with("\n"));
  EXPECT_EQ(outcome.err, "");
}

}  // namespace
}  // namespace kesp::app

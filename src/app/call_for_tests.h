// The program's commands, called as a shell does.
#pragma once

#include <gtest/gtest.h>

#include <cstdio>
#include <string>
#include <string_view>
#include <vector>

#include "app/commands.h"

namespace kesp::app {

// What a command leaves behind for a test to compare.
struct Outcome {
  int status;
  std::string out;
  std::string err;
};

// Runs Main inside the test's own process. Calls must not overlap, since each stream can have only
// one capture at a time.
inline Outcome Call(std::vector<std::string_view> arguments) {
  testing::internal::CaptureStdout();
  testing::internal::CaptureStderr();
  const int status = Main(arguments);
  std::fflush(nullptr);
  return {status, testing::internal::GetCapturedStdout(), testing::internal::GetCapturedStderr()};
}

}  // namespace kesp::app

/*
 * Logs into a pipe that nobody reads, which would end the process if SIGPIPE had its default
 * effect.
 */
#include "base/log.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <array>

#include "base/file.h"

namespace kesp::log {
namespace {

TEST(Log, OutlivesItsReader) {
  std::array<int, 2> ends = {};
  ASSERT_EQ(pipe2(ends.data(), O_CLOEXEC), 0);
  const file::Handle usual(dup(STDERR_FILENO));
  dup2(ends[1], STDERR_FILENO);
  close(ends[1]);
  // With no read end left, the write fails.
  close(ends[0]);
  Info("nobody reads this");
  dup2(usual.get(), STDERR_FILENO);
}

}  // namespace
}  // namespace kesp::log

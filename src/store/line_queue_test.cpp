/*
 * Checks LineQueue from outside: many writers at once must find their lines in the file in the
 * order of adding, and a failed append must reach each one whose line was in the batch.
 */
#include "store/line_queue.h"

#include <gtest/gtest.h>

#include <vector>

#include "base/tasks.h"
#include "base/temp_folder_for_tests.h"
#include "base/text.h"

namespace kesp::store {
namespace {

TEST(LineQueue, WritesTheLinesOfManyInTheirOrder) {
  constexpr int kLines = 50;  // of each
  const TempFolder temp;
  LineQueue queue(Lines(file::FolderLock::Take(temp.path()).value(), "lines"));
  std::mutex mutex;
  std::vector<std::string> added;
  Tasks writers;
  for (int writer = 0; writer < 8; ++writer) {
    writers.Go("writer", [&, writer](const Context&) {
      for (int i = 0; i < kLines; ++i) {
        // Held over both the note and Add, so that `added` has the order of the file; let go
        // before Write, so that others can join a batch.
        std::unique_lock lock(mutex);
        added.push_back(Format("{} {}", writer, i));
        const LineQueue::Place place = queue.Add(added.back());
        lock.unlock();
        EXPECT_TRUE(queue.Write(place));
      }
    });
  }
  writers.Join();
  std::vector<std::string> lines;
  EXPECT_TRUE(queue.Settled().Load([&](std::string_view line) { lines.emplace_back(line); }));
  EXPECT_EQ(lines, added);
}

TEST(LineQueue, TellsEachWhoseLineWasNotWritten) {
  const TempFolder temp;
  const file::FolderLock folder = file::FolderLock::Take(temp.path()).value();
  ASSERT_TRUE(file::MakeFolder(folder.Path("lines")));  // no file can be there
  LineQueue queue(Lines(folder, "lines"));
  const LineQueue::Place first = queue.Add("first");
  const LineQueue::Place second = queue.Add("second");
  // Tries the batch of both lines; the next call returns the kept result without another append.
  EXPECT_FALSE(queue.Write(second));
  EXPECT_FALSE(queue.Write(first));
}

}  // namespace
}  // namespace kesp::store

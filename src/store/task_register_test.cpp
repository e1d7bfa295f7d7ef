/*
 * Checks the task register both in memory alone and with its file. Tests of the file load a
 * register from a temporary folder, change it, and then read the raw lines or load a second
 * register to see what a restart would find. Others let several threads compete for the same
 * tasks, or make writing fail and check what memory still holds.
 */
#include "store/task_register.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <atomic>
#include <filesystem>
#include <thread>

#include "base/log.h"
#include "base/tasks.h"
#include "base/temp_folder_for_tests.h"

namespace kesp::store {
namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;

const Time kNoon(1'800'000'000);

core::Task Make(std::string id, std::string speaker, core::TaskStatus status, const Time& updated) {
  core::Task task;
  task.id = std::move(id);
  // Has to come before the next line, which moves `speaker` away.
  task.conversation = "chat of " + speaker;
  task.speaker = std::move(speaker);
  task.status = std::move(status);
  task.updated = updated;
  return task;
}

// The ids of tasks, a letter each.
std::string Ids(const std::vector<core::Task>& tasks) {
  std::string ids;
  for (const core::Task& task : tasks) ids += task.id;
  return ids;
}

// Each Load builds a new register from the same file, while Lines shows every line in it, earlier
// states included.
class TaskRegisterTest : public testing::Test {
 protected:
  std::unique_ptr<TaskRegister> Load() const { return TaskRegister::Load(lock_).value(); }

  std::vector<std::string> Lines() const {
    std::vector<std::string> lines;
    EXPECT_TRUE(ReadLines(path_, [&lines](std::string_view line) { lines.emplace_back(line); }));
    return lines;
  }

  const TempFolder folder_;
  const file::FolderLock lock_ = file::FolderLock::Take(folder_.path()).value();
  const std::string path_ = folder_.Path("tasks.jsonl");
};

TEST(TaskRegister, ListsNewestFirst) {
  TaskRegister tasks;
  for (const core::Task& task : {
           Make("b", "ada", "running", kNoon + 1h),
           Make("a", "ada", "done", kNoon + 1h),
           Make("c", "ada", "waiting", kNoon),
           Make("d", "bob", "running", kNoon + 2h),
           Make("e", "bob", "lost", kNoon + 3h),
       }) {
    ASSERT_TRUE(tasks.Save(task));
  }
  // "b" and "a" changed at the same time, so "b" would lead, but "a" is done and not open at all.
  // A lost task is not open either, which is why "e" is missing from the next list.
  EXPECT_EQ(Ids(tasks.Open("ada")), "bc");
  EXPECT_EQ(Ids(tasks.Open("")), "dbc");
  EXPECT_EQ(Ids(tasks.Open("nobody")), "");
  EXPECT_EQ(Ids(tasks.Recent("ada", 20)), "bac");
  EXPECT_EQ(Ids(tasks.Recent("", 2)), "ed");
  EXPECT_EQ(Ids(tasks.Recent("", 0)), "");
  EXPECT_EQ(Ids(tasks.Recent("", -1)), "");
  EXPECT_EQ(tasks.ByConversation("chat of ada").value().id, "b");
  // A conversation has to match in full.
  EXPECT_FALSE(tasks.ByConversation("chat"));
  EXPECT_EQ(tasks.Get("e").value().status, "lost");
  EXPECT_FALSE(tasks.Get("f"));
}

TEST_F(TaskRegisterTest, OutlivesTheProgram) {
  // This register is gone before the next one loads. The file then holds two lines for "a", of
  // which the later counts.
  ASSERT_TRUE(Load()->Save(Make("a", "ada", "running", kNoon)));
  ASSERT_TRUE(Load()->Save(Make("a", "ada", "done", kNoon + 1h)));
  const auto tasks = Load();
  EXPECT_EQ(Ids(tasks->Recent("", 9)), "a");
  EXPECT_EQ(tasks->Get("a").value().status, "done");
}

TEST_F(TaskRegisterTest, OfManyAnswersAtOnceOneFindsTheTaskOpen) {
  const std::string ids = "abcdefghijklmnopqrst";
  const auto tasks = Load();
  for (const char id : ids) ASSERT_TRUE(tasks->Save(Make({id}, "ada", "running", kNoon)));
  std::atomic<size_t> settled = 0;
  Tasks agents;
  for (const std::string status : {"done", "failed", "silent", "cancelled"}) {
    agents.Go("agent", [&, status](const Context&) {
      for (const char id : ids) {
        // Looking and settling happen within one Update, so of the four agents just one finds each
        // task open. The yield would let the others in between if the lock were not held.
        const auto changed = tasks->Update(std::string(1, id), [&status](core::Task& task) {
          if (!core::IsOpen(task)) return false;
          std::this_thread::yield();
          task.status = status;
          return true;
        });
        if (changed) ++settled;
      }
    });
  }
  agents.Join();
  EXPECT_EQ(settled, ids.size());
  // Twenty lines come from the saves and twenty from the changes that won; the other sixty were
  // refused.
  EXPECT_EQ(Lines().size(), 2 * ids.size()) << "a refused change is not written";
  EXPECT_EQ(Ids(Load()->Open("")), "");
  EXPECT_FALSE(tasks->Update("unknown", [](core::Task&) { return true; }));
}

TEST_F(TaskRegisterTest, RewritesAFileOfMostlyOldStates) {
  // Four lines stand before the repeated ones of "a", two of them no tasks. Three tasks allow 2 *
  // 3 + 64 = 70 lines, so a file of 70 stays as it is and one of 71 shrinks to a line per task.
  for (const auto& [count, left] : {std::pair{70, 70}, std::pair{71, 3}}) {
    std::string content = "no task\n{\"id\":\"\"}\n" + json::Write(Make("c", "ada", "done", kNoon)) + '\n' +
                          json::Write(Make("b", "ada", "done", kNoon)) + '\n';
    for (int line = 4; line < count; ++line) content += json::Write(Make("a", "ada", "done", kNoon + 1h)) + '\n';
    ASSERT_TRUE(file::Replace(path_, content));
    EXPECT_EQ(Ids(Load()->Recent("", 9)), "acb");
    EXPECT_EQ(Lines().size(), static_cast<size_t>(left));
  }
  std::string ids;
  for (const std::string& line : Lines()) ids += json::Read<core::Task>(line).value().id;
  EXPECT_EQ(ids, "bca") << "oldest first";
}

TEST_F(TaskRegisterTest, OpensOnAFullDisk) {
  std::string content;
  for (int line = 0; line < 100; ++line) content += json::Write(Make("a", "ada", "done", kNoon)) + '\n';
  ASSERT_TRUE(file::Replace(path_, content));
  log::Capture log;
  // A hundred lines for one task are more than 2 + 64, so Load tries a rewrite, which this limit
  // makes fail. The task must load all the same, and the file keeps its lines.
  const FileSizeLimit limit(0);
  EXPECT_EQ(Ids(Load()->Recent("", 9)), "a");
  EXPECT_EQ(log.Take().at(0).message, "tasks: earlier states stay in the file");
  EXPECT_EQ(Lines().size(), 100u);
}

TEST_F(TaskRegisterTest, PruneRemovesWhatIsFinishedAndOld) {
  const auto kept_in_file = Load();
  TaskRegister in_memory;
  for (TaskRegister* tasks : {kept_in_file.get(), &in_memory}) {
    const Time year_ago = kNoon - 8760h;
    for (const core::Task& task : {
             Make("a", "ada", "done", kNoon - 1s),
             Make("b", "ada", "failed", kNoon - 1s),
             Make("c", "ada", "silent", kNoon - 1s),
             Make("d", "ada", "cancelled", kNoon - 1s),
             Make("e", "ada", "done", kNoon),
             Make("f", "ada", "running", year_ago),
             Make("g", "ada", "waiting", year_ago),
             Make("h", "ada", "lost", year_ago),
         }) {
      ASSERT_TRUE(tasks->Save(task));
    }
    EXPECT_EQ(tasks->Prune(Time()).value(), 0u);
    EXPECT_EQ(tasks->Prune(kNoon).value(), 4u);
    // "e" changed exactly at the limit and stays, as only earlier ones go. "f", "g" and "h" are
    // far older but do not count as finished, not even the lost one.
    EXPECT_EQ(Ids(tasks->Recent("", 9)), "ehgf");
  }
  EXPECT_EQ(Ids(Load()->Recent("", 9)), "ehgf");
}

TEST_F(TaskRegisterTest, KeepsInMemoryWhatCannotBeWritten) {
  const auto tasks = Load();
  // A folder in the file's place makes both the save and the rewrite by Prune fail.
  std::filesystem::create_directory(path_);
  log::Capture log;
  const Result<> saved = tasks->Save(Make("a", "ada", "done", kNoon));
  ASSERT_FALSE(saved);
  EXPECT_THAT(log.Take(), ElementsAre(log::Record{log::Level::kError,
                                                  "tasks: save failed; task kept in memory only",
                                                  {{"task", "a"}, {"status", "done"}, {"err", saved.error()}}}));
  EXPECT_FALSE(tasks->Prune(kNoon + 1h));
  // "a" is finished and old enough to go, but Prune erases nothing from memory once the rewrite
  // has failed.
  EXPECT_EQ(Ids(tasks->Recent("", 9)), "a");
}

}  // namespace
}  // namespace kesp::store

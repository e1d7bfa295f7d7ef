// The tasks that outside agents work on, kept as a log of their states: a line for each save, the last one of an id
// counting.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>

#include "core/ports/task_register.h"
#include "store/line_queue.h"

namespace kesp::store {

class TaskRegister final : public core::TaskRegister {
 public:
  // Keeps everything in memory alone.
  TaskRegister() = default;

  // Keeps the tasks in the folder's file "tasks.jsonl" too, and begins with those in it. The file is rewritten when
  // most of it is old states.
  static Result<std::unique_ptr<TaskRegister>> Load(const file::FolderLock& folder);

  std::optional<core::Task> Get(std::string_view id) const override;
  std::optional<core::Task> ByConversation(std::string_view conversation) const override;
  std::vector<core::Task> Open(std::string_view speaker) const override;
  std::vector<core::Task> Recent(std::string_view speaker, int count) const override;
  Result<> Save(core::Task task) override;
  std::optional<core::Task> Update(std::string_view id, const std::function<bool(core::Task&)>& change) override;

  // Removes the finished tasks last changed before `before` and gives back how many that were; none after an error.
  Result<size_t> Prune(const Time& before);

 private:
  using Rule = std::function<bool(const core::Task&)>;

  // Those that the rule picks, newest first, valid while the caller holds the lock.
  std::vector<const core::Task*> Newest(const Rule& rule) const;

  // Keeps the task in memory and on the disk. `lock` holds `mutex_`, and is let go before the disk is waited for.
  Result<> Store(core::Task task, std::unique_lock<std::mutex> lock);

  std::optional<LineQueue> file_;

  mutable std::mutex mutex_;  // guards what stands below, and in which order it comes into the file
  std::map<std::string, core::Task, std::less<>> tasks_;
};

}  // namespace kesp::store

/*
 * Holds tasks in a map by id and, when made by Load, adds a line to a file for each save. Save and
 * Update both end in Store, which changes the map and queues the line under one lock, so the lines
 * stand in the order of the changes and the last one of an id is current. The lists share Newest,
 * which scans and sorts the map at each call.
 */
#include "store/task_register.h"

#include <algorithm>
#include <ranges>
#include <span>
#include <tuple>
#include <utility>

#include "base/log.h"

namespace kesp::store {
namespace {

bool IsOf(const core::Task& task, std::string_view speaker) { return speaker.empty() || task.speaker == speaker; }

std::vector<core::Task> Copies(std::span<const core::Task* const> tasks) {
  std::vector<core::Task> copies;
  copies.reserve(tasks.size());
  for (const core::Task* task : tasks) copies.push_back(*task);
  return copies;
}

}  // namespace

Result<std::unique_ptr<TaskRegister>> TaskRegister::Load(const file::FolderLock& folder) {
  auto loaded = std::make_unique<TaskRegister>();
  loaded->file_.emplace(Lines(folder, "tasks.jsonl"));
  auto& tasks = loaded->tasks_;
  size_t lines = 0;
  TRY(loaded->file_->Settled().Load([&](std::string_view line) {
    ++lines;
    Result<core::Task> task = json::Read<core::Task>(line);
    if (task && !task->id.empty()) tasks[task->id] = *std::move(task);
  }));
  // Three tasks may take up 2 * 3 + 64 = 70 lines; a 71st causes a rewrite. No task is older than
  // an unset time, so Prune drops only earlier states and unreadable lines here. If it fails, the
  // tasks just read are still good to use.
  if (lines > 2 * tasks.size() + 64) {
    const Result<size_t> pruned = loaded->Prune(Time());
    if (!pruned) log::Warn("tasks: earlier states stay in the file", {{"err", pruned.error()}});
  }
  return loaded;
}

std::optional<core::Task> TaskRegister::Get(std::string_view id) const {
  const std::unique_lock lock(mutex_);
  const auto found = tasks_.find(id);
  return found != tasks_.end() ? std::optional(found->second) : std::nullopt;
}

std::optional<core::Task> TaskRegister::ByConversation(std::string_view conversation) const {
  const std::unique_lock lock(mutex_);
  const auto found = Newest([&](const core::Task& task) { return task.conversation == conversation; });
  return found.empty() ? std::nullopt : std::optional(*found.front());
}

std::vector<core::Task> TaskRegister::Open(std::string_view speaker) const {
  const std::unique_lock lock(mutex_);
  return Copies(Newest([&](const core::Task& task) { return core::IsOpen(task) && IsOf(task, speaker); }));
}

std::vector<core::Task> TaskRegister::Recent(std::string_view speaker, int count) const {
  const std::unique_lock lock(mutex_);
  auto found = Newest([&](const core::Task& task) { return IsOf(task, speaker); });
  found.resize(std::min(found.size(), static_cast<size_t>(std::max(count, 0))));
  return Copies(found);
}

Result<> TaskRegister::Save(core::Task task) { return Store(std::move(task), std::unique_lock(mutex_)); }

std::optional<core::Task> TaskRegister::Update(std::string_view id, const std::function<bool(core::Task&)>& change) {
  std::unique_lock lock(mutex_);
  const auto found = tasks_.find(id);
  if (found == tasks_.end()) return std::nullopt;
  // `change` gets a copy, so whatever it did before refusing is dropped. It runs under the lock
  // and must not call the register.
  core::Task changed = found->second;
  if (!change(changed)) return std::nullopt;
  const Result<> stored = Store(changed, std::move(lock));  // a failure is logged there
  return changed;
}

Result<> TaskRegister::Store(core::Task task, std::unique_lock<std::mutex> lock) {
  tasks_[task.id] = task;
  if (!file_) return {};
  const LineQueue::Place place = file_->Add(json::Write(task));
  // The line has its place in the order by now, so others can use the register while this thread
  // waits for the disk.
  lock.unlock();
  Result<> saved = file_->Write(place);
  if (!saved) {
    log::Error("tasks: save failed; task kept in memory only",
               {{"task", task.id}, {"status", task.status}, {"err", saved.error()}});
  }
  return saved;
}

Result<size_t> TaskRegister::Prune(const Time& before) {
  const auto is_old = [&before](const core::Task& task) { return core::IsFinished(task) && task.updated < before; };
  const std::unique_lock lock(mutex_);
  if (file_) {
    const auto kept = Newest([&](const core::Task& task) { return !is_old(task); });
    const auto content = [](const core::Task* task) -> const core::Task& { return *task; };
    // Comes before the erasing: on an error TRY returns here and memory keeps every task. The
    // reversal puts the oldest first.
    TRY(file_->Settled().Rewrite(kept | std::views::reverse | std::views::transform(content)));
  }
  return std::erase_if(tasks_, [&](const auto& entry) { return is_old(entry.second); });
}

std::vector<const core::Task*> TaskRegister::Newest(const Rule& rule) const {
  std::vector<const core::Task*> tasks;
  for (const auto& [id, task] : tasks_) {
    if (rule(task)) tasks.push_back(&task);
  }
  // The swapped operands sort downwards; of two tasks changed at the same time, the greater id
  // comes first.
  std::ranges::sort(tasks, [](const core::Task* a, const core::Task* b) {
    return std::tie(b->updated, b->id) < std::tie(a->updated, a->id);
  });
  return tasks;
}

}  // namespace kesp::store

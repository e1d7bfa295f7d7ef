/*
 * Runs named work on threads of its own and cancels and joins them as a group. Go lists a task,
 * its thread sets `ended` under the mutex when the work is done, and Join and End wait for these
 * flags. Loop is a task of Go that repeats its work.
 */
#include "base/tasks.h"

#include <algorithm>
#include <thread>
#include <utility>

#include "base/guard.h"

namespace kesp {

struct Tasks::Task {
  std::string name;
  bool ended = false;  // guarded by the group's mutex
  std::jthread thread;
};

Tasks::Tasks(const Context& parent) : cancellation_(parent) {}

Tasks::~Tasks() {
  Cancel();
  Join();
}

void Tasks::Cancel() {
  {
    // Go reads the flag under the same mutex, so no task can join the list once the destructor
    // waits.
    const std::unique_lock lock(mutex_);
    ending_ = true;
  }
  cancellation_.Cancel();
}

void Tasks::Go(std::string name, Work work) {
  const std::unique_lock lock(mutex_);
  if (ending_) return;
  // Keeps the list of a long-lived group short. Erasing joins the thread, which cannot block on
  // the mutex held here, as it has set `ended` and let go of it.
  std::erase_if(tasks_, [](const Task& task) { return task.ended; });
  // If the system refuses the thread, the exception leaves `tasks_` as it was. The splice moves
  // the node without copying it, so the thread's reference to `task` stays valid.
  std::list<Task> started(1);
  Task& task = started.front();
  task.name = std::move(name);
  task.thread = std::jthread([this, &task, work = std::move(work)]() mutable {
    (void)Do(task.name, [&] { work(context()); });
    work = {};  // what the work kept alive goes before anybody who waits for the task goes on
    const std::unique_lock end(mutex_);
    task.ended = true;
    changed_.notify_all();
  });
  tasks_.splice(tasks_.end(), started);
}

void Tasks::Loop(std::string name, Work work, Pause pause) {
  Go(name, [name, work = std::move(work), pause = std::move(pause)](const Context& ctx) {
    using namespace std::chrono_literals;
    for (Duration delay = 1s; !Do(name, [&] { work(ctx); }); delay = std::min<Duration>(2 * delay, 60s)) {
      // A pause that fails, as Sleep does when cancelled, ends the loop.
      if (!pause(ctx, delay)) return;
    }
  });
}

void Tasks::Join(const Context& ctx) {
  std::unique_lock lock(mutex_);
  const Result<> ended = Wait(ctx, lock, changed_, [this] { return std::ranges::all_of(tasks_, &Task::ended); });
  if (ended) tasks_.clear();  // joins threads that have nothing left to do
}

std::vector<std::string> Tasks::End(Duration patience) {
  Cancel();
  std::unique_lock lock(mutex_);
  changed_.wait_for(lock, patience, [this] { return std::ranges::all_of(tasks_, &Task::ended); });
  std::vector<std::string> running;
  // The tasks stay in the list, so End can be called again and the destructor still joins them.
  for (const Task& task : tasks_) {
    if (!task.ended) running.push_back(task.name);
  }
  return running;
}

}  // namespace kesp

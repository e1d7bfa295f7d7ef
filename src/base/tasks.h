// Every thread has an owner: a group of tasks that ends and joins them before it goes itself.
#pragma once

#include <condition_variable>
#include <functional>
#include <list>
#include <mutex>
#include <string>
#include <vector>

#include "base/context.h"

namespace kesp {

// Tasks of one call, or of the whole application: work that outlives its request runs in the application's group,
// with ctx.Detached(group) as its context. All operations may run at once from any thread.
class Tasks final {
 public:
  using Work = Procedure<const Context&>;
  using Pause = std::function<Result<>(const Context&, Duration)>;

  // The tasks' context ends with `parent`, and with the group at the latest.
  explicit Tasks(const Context& parent = {});

  // Cancels the tasks and waits for them.
  ~Tasks();

  Tasks(const Tasks&) = delete;
  Tasks& operator=(const Tasks&) = delete;

  // Runs `work` once on a thread of its own, under the guard. A group that is ending starts nothing more. An exception
  // says that the system has no thread left.
  void Go(std::string name, Work work);

  // Runs `work` on a thread of its own until it returns normally. After an exception it starts again: 1 s later, then
  // 2, 4 … up to 60 s, which never goes back to 1. `work` watches the context itself; `pause` waits between runs.
  void Loop(std::string name, Work work, Pause pause = Sleep);

  // Waits until every task has returned, without cancelling them, or until `ctx` ends.
  void Join(const Context& ctx = {});

  // Cancels the tasks, waits for them no longer than that, and names those that still run: nothing may go that they
  // use.
  std::vector<std::string> End(Duration patience);

  const Context& context() const { return cancellation_.context(); }

 private:
  struct Task;

  void Cancel();

  Cancellation cancellation_;
  std::mutex mutex_;  // guards what stands below
  std::condition_variable_any changed_;
  bool ending_ = false;
  std::list<Task> tasks_;
};

}  // namespace kesp

// The tasks that outside agents work on.
#pragma once

#include <functional>
#include <optional>
#include <string_view>
#include <vector>

#include "base/error.h"
#include "core/task.h"

namespace kesp::core {

// Each operation is atomic; all may run at once. An empty speaker stands for everybody.
class TaskRegister {
 public:
  virtual ~TaskRegister() = default;

  virtual std::optional<Task> Get(std::string_view id) const = 0;

  // The newest task of this conversation.
  virtual std::optional<Task> ByConversation(std::string_view conversation) const = 0;

  // The speaker's running and waiting tasks, newest first.
  virtual std::vector<Task> Open(std::string_view speaker) const = 0;

  // At most `count` of the speaker's tasks, newest first.
  virtual std::vector<Task> Recent(std::string_view speaker, int count) const = 0;

  // Stores a new or changed task. After an error it is kept in memory only.
  virtual Result<> Save(Task task) = 0;

  // Reads, changes and stores a task in one step. `change` sees the task as it stands now, and says no when its status
  // takes no such change: then nothing is stored. Gives back the changed task, also when it is kept in memory only.
  // `change` must not call back.
  virtual std::optional<Task> Update(std::string_view id, const std::function<bool(Task&)>& change) = 0;
};

}  // namespace kesp::core

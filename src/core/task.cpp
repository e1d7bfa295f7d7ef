/*
 * Sorts a task's status into open or finished, and gives the task its JSON form. The two groups
 * share no status.
 */
#include "core/task.h"

#include "base/json_fields.h"

namespace kesp::core {

// Compares the text of the status exactly, so an empty one is not open.
bool IsOpen(const Task& task) { return task.status == task_status::kRunning || task.status == task_status::kWaiting; }

// Lists the closing statuses instead of negating IsOpen, so that an unfamiliar status does not
// pass for an end. A new status must be added here or in IsOpen, or neither will accept it.
bool IsFinished(const Task& task) {
  return task.status == task_status::kDone || task.status == task_status::kFailed ||
         task.status == task_status::kSilent || task.status == task_status::kCancelled;
}

// An `action` of 0 is left out, and 0 is also the member's default.
JSON_FIELDS(Task,
            Field("id", &Task::id),
            Field("name", &Task::name),
            Field("agent", &Task::agent),
            Field("conversation", &Task::conversation),
            Field("speaker", &Task::speaker),
            Field("device", &Task::device),
            Field("request", &Task::request),
            Field("status", &Task::status),
            Field("last_message", &Task::last_message, kOmitEmpty),
            Field("created", &Task::created),
            Field("updated", &Task::updated),
            Field("kind", &Task::kind, kOmitEmpty),
            Field("deadline", &Task::deadline),
            Field("asked", &Task::asked, kOmitEmpty),
            Field("from", &Task::from, kOmitEmpty),
            Field("request_id", &Task::request_id, kOmitEmpty),
            Field("action", &Task::action, kOmitEmpty),
            Field("person", &Task::person, kOmitEmpty),
            Field("channel", &Task::channel, kOmitEmpty))

}  // namespace kesp::core

/*
 * Moves tasks through their states and sets the times by which their agents must be heard. Begin,
 * Resume and the news of a working agent start a fresh run with a new deadline; Miss ends a run
 * that has gone quiet, in two steps. Each change to a stored task is a function handed to the
 * register's Update, and one that returns false leaves the task as it was.
 */
#include "pipeline/agents/ledger.h"

#include <utility>

namespace kesp::pipeline {
namespace {

namespace task_status = core::task_status;

// A waiting task takes a second question only if its words differ. A silent one may still report
// anything.
bool IsNews(const core::Task& task, const core::TaskStatus& status, std::string_view message) {
  if (task.status == task_status::kWaiting && status == task.status) return message != task.last_message;
  if (task.status == task_status::kFailed) return status == task_status::kDone;
  return core::IsOpen(task) || task.status == task_status::kSilent;
}

}  // namespace

void Ledger::Run(core::Task& task) const {
  task.status = task_status::kRunning;
  // A new run may be asked about once more.
  task.asked = false;
  task.updated = now_();
  task.deadline = task.updated + (task.kind == "message" ? limits_.message : limits_.work);
}

// `change` must judge the task it is given, not the one found here, which may be out of date by
// then.
std::optional<core::Task> Ledger::Change(std::string_view conversation,
                                         const std::function<bool(core::Task&)>& change) const {
  const std::optional<core::Task> task = Find(conversation);
  return task ? tasks_.Update(task->id, change) : std::nullopt;
}

void Ledger::Begin(core::Task task) const {
  Run(task);
  task.created = task.updated;
  const Result<> saved = tasks_.Save(std::move(task));  // a failure is logged there
}

void Ledger::Resume(std::string_view conversation) const {
  Change(conversation, [this](core::Task& task) {
    Run(task);
    return true;
  });
}

void Ledger::Leave(std::string_view conversation) const {
  Change(conversation, [this](core::Task& task) {
    if (!core::IsOpen(task)) return false;
    task.status = task_status::kDone;
    task.updated = now_();
    return true;
  });
}

std::optional<core::Task> Ledger::Hear(std::string_view conversation, const core::TaskStatus& status,
                                       std::string_view message) const {
  return Change(conversation, [&](core::Task& task) {
    if (!IsNews(task, status, message)) return false;
    // So an agent that keeps saying WORKING gets the full time again, not just the grace.
    if (status == task_status::kRunning) Run(task);
    task.status = status;
    task.updated = now_();
    task.last_message = message;
    return true;
  });
}

void Ledger::Doubt(std::string_view conversation, std::string_view message) const {
  Change(conversation, [&](core::Task& task) {
    if (!core::IsOpen(task)) return false;
    // Still running, but due at once: the next Miss has it asked, or silent if it was asked
    // before.
    task.updated = task.deadline = now_();
    task.last_message = message;
    return true;
  });
}

std::optional<core::Task> Ledger::Miss(std::string_view conversation, bool can_ask) const {
  const Time now = now_();
  return Change(conversation, [&](core::Task& task) {
    // A waiting task is not overdue, however long the user takes.
    if (task.status != task_status::kRunning || !task.deadline.IsSet() || now < task.deadline) return false;
    if (task.asked || !can_ask) {
      task.status = task_status::kSilent;
    } else {
      task.asked = true;
      task.deadline = now + limits_.grace;
    }
    task.updated = now;
    return true;
  });
}

}  // namespace kesp::pipeline

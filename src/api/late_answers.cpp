/*
 * Keeps waiting answers in memory and mirrors the whole list to a file after a change. Add and
 * Take alter the list under its mutex, let go of it, and then call Save.
 */
#include "api/late_answers.h"

#include <algorithm>
#include <chrono>
#include <iterator>
#include <utility>

#include "base/json_fields.h"
#include "base/log.h"

namespace kesp::api {
namespace {

constexpr size_t kMost = 1000;
constexpr Duration kKept = std::chrono::hours(24);

}  // namespace

Result<> LateAnswers::Open(const file::FolderLock& folder) {
  file_.emplace(folder, "late.jsonl");
  return file_->Load([this](std::string_view line) {
    // A line that cannot be read is passed over, and the rest still loads.
    if (Result<LateAnswer> answer = json::Read<LateAnswer>(line)) answers_.push_back(*std::move(answer));
  });
}

void LateAnswers::Add(LateAnswer answer) {
  {
    const std::lock_guard lock(mutex_);
    // Age is measured against the new answer, not the clock, so old ones go only when another is
    // added.
    std::erase_if(answers_, [&](const LateAnswer& old) { return answer.at - old.at >= kKept; });
    answers_.push_back(std::move(answer));
    if (answers_.size() > kMost) answers_.erase(answers_.begin());
  }
  Save();
}

std::vector<LateAnswer> LateAnswers::Take(std::string_view device) {
  if (device.empty()) return {};
  const std::string behind = std::string(device) + ":";
  std::unique_lock lock(mutex_);
  // Those that stay come first; being stable, it keeps both parts in their order.
  const auto taken = std::ranges::stable_partition(answers_, [&](const LateAnswer& answer) {
    return answer.device != device && !answer.device.starts_with(behind);
  });
  std::vector<LateAnswer> answers(std::move_iterator(taken.begin()), std::move_iterator(taken.end()));
  answers_.erase(taken.begin(), taken.end());
  lock.unlock();
  if (!answers.empty()) Save();
  return answers;
}

void LateAnswers::Save() {
  if (!file_) return;
  const std::lock_guard saving(saving_);
  // Copied only once `saving_` is held: otherwise an older copy could be written over a newer one.
  std::unique_lock lock(mutex_);
  const std::vector<LateAnswer> answers = answers_;
  lock.unlock();
  const Result<> saved = file_->Rewrite(answers);
  if (!saved) log::Error("late answers are kept in memory only", {{"err", saved.error()}});
}

JSON_FIELDS(LateAnswer,
            Field("at", &LateAnswer::at),
            Field("device", &LateAnswer::device),
            Field("speaker", &LateAnswer::speaker),
            Field("origin", &LateAnswer::origin),
            Field("text", &LateAnswer::text))

}  // namespace kesp::api

#include "api/late_answers.h"

#include <algorithm>
#include <chrono>
#include <iterator>
#include <utility>

#include "base/json_fields.h"

namespace kesp::api {
namespace {

constexpr size_t kMost = 1000;
constexpr Duration kKept = std::chrono::hours(24);

}  // namespace

void LateAnswers::Add(LateAnswer answer) {
  const std::lock_guard lock(mutex_);
  std::erase_if(answers_, [&](const LateAnswer& old) { return answer.at - old.at >= kKept; });
  answers_.push_back(std::move(answer));
  if (answers_.size() > kMost) answers_.erase(answers_.begin());
}

std::vector<LateAnswer> LateAnswers::Take(std::string_view device) {
  if (device.empty()) return {};
  const std::string behind = std::string(device) + ":";
  const std::lock_guard lock(mutex_);
  const auto taken = std::ranges::stable_partition(answers_, [&](const LateAnswer& answer) {
    return answer.device != device && !answer.device.starts_with(behind);
  });
  std::vector<LateAnswer> answers(std::move_iterator(taken.begin()), std::move_iterator(taken.end()));
  answers_.erase(taken.begin(), taken.end());
  return answers;
}

JSON_FIELDS(LateAnswer,
            Field("at", &LateAnswer::at),
            Field("device", &LateAnswer::device),
            Field("speaker", &LateAnswer::speaker),
            Field("origin", &LateAnswer::origin),
            Field("text", &LateAnswer::text))

}  // namespace kesp::api

// Tells people when the provider of a model wants something of them: its credit is used up, or the key is refused.
#pragma once

#include <map>
#include <mutex>
#include <span>
#include <string>

#include "base/time.h"
#include "core/card.h"
#include "core/request.h"
#include "pipeline/road/domain.h"

namespace kesp::pipeline {

// All operations may run at once from any thread.
class Notices final {
 public:
  // Lets the card begin with a sentence about the first failure that its replies name, once an hour for each kind, and
  // only where those who look after kesp may hear it.
  void Add(const Parts& parts, const core::Request& request, std::span<const Reply> replies, core::Card& card);

 private:
  std::mutex mutex_;                  // guards `told_`
  std::map<std::string, Time> told_;  // when last, by the kind of failure
};

}  // namespace kesp::pipeline

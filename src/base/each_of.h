// The same call for each of several things, some of them at the same time.
#pragma once

#include <algorithm>
#include <atomic>
#include <functional>
#include <optional>
#include <vector>

#include "base/context.h"
#include "base/guard.h"
#include "base/tasks.h"

namespace kesp {

// Calls `work` once with each place below `count`, at most `at_once` at the same time, and gives what came of it in the
// order of the places. All calls have returned when this does.
template <class T>
std::vector<Result<T>> EachOf(const Context& ctx, size_t count, size_t at_once,
                              const std::function<Result<T>(const Context&, size_t)>& work) {
  std::vector<std::optional<Result<T>>> outcomes(count);
  std::atomic<size_t> next = 0;
  const auto work_on = [&](const Context& life) {
    for (size_t place = next++; place < count; place = next++) {
      outcomes[place] = Do("one of several", [&] { return work(life, place); });
    }
  };

  Tasks tasks(ctx);
  for (size_t i = 1; i < std::min(count, at_once); ++i) tasks.Go("one of several", work_on);
  work_on(tasks.context());  // this thread is one of them
  tasks.Join();

  std::vector<Result<T>> results;
  for (std::optional<Result<T>>& outcome : outcomes) results.push_back(*std::move(outcome));
  return results;
}

}  // namespace kesp

// Several services that can do the same: the next one steps in when the first is slow or fails.
#pragma once

#include <expected>
#include <functional>
#include <optional>
#include <vector>

#include "base/context.h"
#include "base/guard.h"
#include "base/queue.h"
#include "base/tasks.h"

namespace kesp {

struct Pace {
  Duration limit{};  // of each attempt; only the caller's when zero
  Duration hedge{};  // after which the next one starts beside those that run; only after a failure when zero
};

// The value of the first attempt that succeeds, or all errors in the attempts' order. `attempt` is called with its
// place, each at most once and some at the same time. The losers are cancelled, and have returned when this does.
// Nothing more starts once the context has ended.
template <class T>
std::expected<T, std::vector<Error>> FirstOf(const Context& ctx, size_t count, Pace pace,
                                             const std::function<Result<T>(const Context&, size_t)>& attempt) {
  struct Report {
    size_t place;
    Result<T> outcome;
  };
  Queue<Report> reports(count);
  std::vector<std::optional<Error>> errors(count);
  size_t started = 0;
  size_t running = 0;
  Tasks tasks(ctx);
  const auto start = [&] {
    tasks.Go("attempt", [&attempt, reports, pace, place = started](const Context& life) mutable {
      const Context limited = pace.limit > Duration{} ? life.Within(pace.limit) : life;
      reports.TryPush({place, Do("attempt", [&] { return attempt(limited, place); })});
    });
    ++started;
    ++running;
  };

  if (count > 0) start();
  while (running > 0) {
    const bool may_hedge = pace.hedge > Duration{} && started < count && ctx.Alive();
    Result<Report> report = reports.Pop(may_hedge ? Context().Within(pace.hedge) : Context());
    if (report) {
      if (report->outcome) return *std::move(report->outcome);
      errors[report->place] = std::move(report->outcome).error();
      --running;
    }
    if (started < count && ctx.Alive()) start();
  }

  std::vector<Error> all;
  for (std::optional<Error>& error : errors) {
    if (error) all.push_back(*std::move(error));
  }
  return std::unexpected(std::move(all));
}

}  // namespace kesp

// A calendar for tests that does as it is told.
#pragma once

#include <functional>
#include <string>
#include <utility>
#include <vector>

#include "calendar/source.h"

namespace kesp::calendar {

// Hands each List call to the function it was made with, passing the context but not the window,
// so events outside the window come back too. Nothing is locked: the function must bear
// overlapping calls.
class TestSource final : public Source {
 public:
  using Events = std::vector<core::Event>;
  using Answer = std::function<Result<Events>(const Context&)>;

  TestSource(std::string name, Answer answer) : name_(std::move(name)), answer_(std::move(answer)) {}

  std::string Name() const override { return name_; }
  Result<Events> List(const Context& ctx, const core::Window&) override { return answer_(ctx); }

 private:
  const std::string name_;
  const Answer answer_;
};

}  // namespace kesp::calendar

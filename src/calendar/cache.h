// A calendar whose answers are kept for a moment: several questions in a row look at the same days.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

#include "calendar/source.h"

namespace kesp::calendar {

class Cached final : public Source {
 public:
  // What was listed no longer than `keep` ago is given again. A failure is not kept.
  Cached(std::shared_ptr<Source> source, Duration keep) : source_(std::move(source)), keep_(keep) {}

  std::string Name() const override { return source_->Name(); }
  Result<std::vector<core::Event>> List(const Context& ctx, const core::Window& window) override;
  void Forget() override;

 private:
  using Key = std::pair<int64_t, int64_t>;  // the window's ends, to the second

  struct Listing {
    Monotonic::time_point until;
    std::vector<core::Event> events;
  };

  const std::shared_ptr<Source> source_;
  const Duration keep_;

  std::mutex mutex_;       // guards what stands below; nobody holds it while the source is asked
  int64_t forgotten_ = 0;  // how often
  std::map<Key, Listing> listings_;
};

}  // namespace kesp::calendar

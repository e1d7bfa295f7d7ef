// A second application beside the real one, for trying things out: it keeps what it is told in a folder of its own, and
// reaches nothing real.
#pragma once

#include <memory>
#include <mutex>
#include <string>

#include "api/devices.h"
#include "base/duration.h"
#include "base/http/handler.h"
#include "base/tasks.h"
#include "wire/options.h"

namespace kesp::wire {

// All operations may run at once from any thread.
class TestInstance final {
 public:
  // `options` are those of the real application, which holds its folder already. Serves nobody before the first Reset.
  TestInstance(Options options, const api::Devices& devices);

  TestInstance(const TestInstance&) = delete;
  TestInstance& operator=(const TestInstance&) = delete;

  // Begins anew with an application that knows nothing. The old one goes, with its folder, once it has answered the
  // requests under way; after an error it stays. Where there is none yet, it is tried again every minute.
  Result<> Reset();

  // Answers one request. What was changed is forgotten after half an hour without further changes.
  void Serve(const Context& ctx, http::Incoming& request, http::Reply& reply);

 private:
  struct Instance;

  void Watch(const Context& ctx);

  const std::string place_;  // of their folders
  const Options options_;
  const api::Devices devices_;

  std::mutex building_;  // one at a time; taken before `mutex_`

  std::mutex mutex_;  // guards what stands below, up to the blank line
  std::shared_ptr<Instance> instance_;
  bool changed_ = false;
  Monotonic::time_point last_change_;

  Tasks tasks_;
};

}  // namespace kesp::wire

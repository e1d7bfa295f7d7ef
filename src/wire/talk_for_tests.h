// Somebody who talks to an application, and hears its answers.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <utility>

#include "base/hash.h"
#include "wire/application.h"

namespace kesp::wire {

class Talk final {
 public:
  explicit Talk(Options options = ForTests({})) : app_(Build(std::move(options)).value()) {}

  Application& app() { return *app_; }

  std::string Say(std::string_view text, std::string_view language = "de") {
    core::Request said = request;
    said.id = NewId();
    said.text = text;
    said.language = language;
    return app_->pipeline.Handle({}, said).spoken;
  }

  // What all that is said has in common.
  core::Request request = {.device = "kitchen", .speaker = "alex", .mode = core::mode::kInteractive};

 private:
  const std::unique_ptr<Application> app_;
};

}  // namespace kesp::wire

// The home as a target of the pipeline.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/once.h"
#include "capability/target.h"
#include "home/act.h"
#include "home/device.h"

namespace kesp::home {

// Carries out orders to devices and answers questions about their states, which fail when the home does not know one
// of the devices. A failed order is never queued: nobody wants the light to go on an hour later.
class Target final : public capability::Target, public capability::DeviceExecutor, public capability::Reader {
 public:
  // The device and the settings must outlive the target.
  Target(std::string name, Device& device, const Checking& checking)
      : name_(std::move(name)), device_(device), checking_(checking) {}

  // The id is the key.
  Result<std::string> Execute(const Context& ctx, std::string_view key, const core::Action& action) override;
  std::string Name() const override { return name_; }
  std::vector<capability::Trait> Traits() const override { return {"device"}; }
  bool IsRetryable() const override { return false; }

  Result<capability::DeviceOutcome> ExecuteDevice(const Context& ctx, std::string_view key,
                                                  const core::Action& action) override;
  Result<json::Object> Read(const Context& ctx, const core::Action& action) override;

 private:
  const std::string name_;
  Device& device_;
  const Checking checking_;
  Once<capability::DeviceOutcome> outcomes_{512};  // of orders, so that one that comes again is not carried out twice
};

// Answers like the target that it wraps, but only plans its orders.
class DryRun final : public capability::Target, public capability::Reader {
 public:
  explicit DryRun(std::shared_ptr<home::Target> target) : target_(std::move(target)) {}

  // The id ends in the number of calls that would have been made.
  Result<std::string> Execute(const Context& ctx, std::string_view key, const core::Action& action) override;
  std::string Name() const override { return target_->Name(); }
  std::vector<capability::Trait> Traits() const override { return target_->Traits(); }
  bool IsDryRun() const override { return true; }
  bool IsRetryable() const override { return false; }

  Result<json::Object> Read(const Context& ctx, const core::Action& action) override {
    return target_->Read(ctx, action);
  }

 private:
  const std::shared_ptr<home::Target> target_;
};

}  // namespace kesp::home

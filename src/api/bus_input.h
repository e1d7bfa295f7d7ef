// Devices that speak over NATS in place of HTTP: each has a subject of its own, and is answered with its card.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "api/components.h"
#include "api/devices.h"
#include "api/request_ids.h"
#include "base/context.h"
#include "base/tasks.h"
#include "bus/nats.h"

namespace kesp::api {

// The devices that the "nats" part of the devices file names. They have no tokens: whoever may publish on
// "kesp.input.<name>" speaks as the device.
Result<std::vector<Device>> ParseBusDevices(std::string_view file);

class BusInput final {
 public:
  // Serves the devices from now on. All that it is given outlives it.
  static Result<std::unique_ptr<BusInput>> Open(bus::Nats& nats, const std::vector<Device>& devices,
                                                const Components& components, RequestIds& ids);

  // As Stop, without waiting.
  ~BusInput();

  BusInput(const BusInput&) = delete;
  BusInput& operator=(const BusInput&) = delete;

  // Takes no further requests, and waits for the answers to those that came before until the context ends.
  void Stop(const Context& ctx);

 private:
  BusInput(bus::Nats& nats, const Components& components, RequestIds& ids)
      : nats_(nats), components_(components), ids_(ids), open_(Context()) {}

  void Serve(const Context& ctx, const Device& device, const bus::Message& message);
  Result<core::Card> Handle(const Context& ctx, const Device& device, std::string_view said);

  bus::Nats& nats_;
  const Components components_;
  RequestIds& ids_;
  std::vector<std::string> subjects_;
  Cancellation open_;  // until Stop
  Tasks tasks_;        // one for each device, which is served in the order in which it speaks
};

}  // namespace kesp::api

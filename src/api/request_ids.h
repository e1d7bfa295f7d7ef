// The ids that devices give their requests. Each is one device's: whoever comes with another's gets one of their own.
#pragma once

#include <condition_variable>
#include <map>
#include <mutex>
#include <string>
#include <string_view>

#include "api/devices.h"
#include "base/context.h"
#include "store/cards.h"
#include "store/retry.h"

namespace kesp::api {

// All operations may run at once from any thread.
class RequestIds final {
 public:
  // An id under way. It is free again when this goes, which is after its card was stored or its recording queued.
  class Claim final {
   public:
    Claim(Claim&& other) noexcept;
    ~Claim();

    const std::string& id() const { return id_; }

   private:
    friend class RequestIds;
    Claim(RequestIds* ids, std::string id) : ids_(ids), id_(std::move(id)) {}

    RequestIds* ids_;  // null once moved from
    std::string id_;
  };

  // `retry` may be null.
  RequestIds(const store::Cards& cards, const store::RetryQueue* retry) : cards_(cards), retry_(retry) {}

  // The id for a request to which this device gave `wanted`: that very id, unless it is another device's. An empty one
  // gives a fresh id. While the device's earlier request of this id is under way, it is waited for: then its card is
  // there, or its recording is queued. Fails when `ctx` ends first.
  Result<Claim> Take(const Context& ctx, std::string_view wanted, const Device& device);

 private:
  bool IsOthers(const std::string& id, const Device& device) const;  // `mutex_` is held

  const store::Cards& cards_;
  const store::RetryQueue* const retry_;

  std::mutex mutex_;  // guards what stands below
  std::condition_variable_any changed_;
  std::map<std::string, std::string, std::less<>> under_way_;  // the devices' names by the ids
};

}  // namespace kesp::api

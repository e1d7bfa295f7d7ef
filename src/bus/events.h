// What kesp tells the rest of the house over NATS: events, and work for whoever takes it.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "base/context.h"
#include "base/json.h"
#include "base/queue.h"
#include "base/tasks.h"
#include "bus/nats.h"

namespace kesp::bus {

// All operations may run at once from any thread.
class Events final {
 public:
  // The streams, in which NATS keeps what is published for those who come later.
  struct Streams {
    bool on = true;
    bool existing = false;  // they are used as they are, and none is made
    int64_t replicas = 1;
  };

  // Makes the streams, or sets them to their template. `nats` outlives this.
  static Result<std::unique_ptr<Events>> Open(const Context& ctx, Nats& nats, const Streams& streams);

  // As Finish.
  ~Events();

  Events(const Events&) = delete;
  Events& operator=(const Events&) = delete;

  // Never waits: while NATS is away up to 4000 events do, and leave in their order when it is back. An event is stored
  // once, however often it is published with the same id within ten minutes.
  void Publish(std::string subject, std::string id, std::string payload);

  // Waits until NATS has the work. What it has not taken by then nobody gets later.
  Result<> HandOut(const Context& ctx, std::string subject, std::string id, const json::Value& work);

  // Lets the events that wait leave, for 5 s at most. Nothing is published after it.
  void Finish();

  // For the health report.
  json::Object Health() const;

 private:
  struct Event {
    std::string subject;
    std::string id;
    std::string payload;  // JSON
  };

  Events(Nats& nats, const Streams& streams);

  Result<> Prepare(const Context& ctx) const;
  std::vector<Result<>> Send(const Context& ctx, const std::vector<Event>& events) const;
  void Run(const Context& ctx);

  // Sends the events until NATS has answered all of them. Gives back those that it has not when the context ends.
  std::vector<Event> Deliver(const Context& ctx, std::vector<Event> events) const;

  Nats& nats_;
  const Streams streams_;
  Queue<Event> waiting_;
  Cancellation open_;  // until Finish
  Tasks tasks_;
};

}  // namespace kesp::bus

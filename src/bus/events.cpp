/*
 * Carries events to NATS through a queue in memory, so that whoever publishes need not wait for
 * the server. Publish fills the queue; the task that Open starts takes batches from it in Run, and
 * Deliver repeats each batch until its events are taken or refused or the task is stopped. HandOut
 * bypasses the queue and returns the outcome to its caller. With JetStream on, Send makes requests
 * and checks the answers of the streams; without it, it publishes plainly. Finish lets the task
 * empty the queue for a limited time.
 */
#include "bus/events.h"

#include <chrono>
#include <string_view>
#include <utility>

#include "base/log.h"
#include "base/text.h"

namespace kesp::bus {
namespace {

using namespace std::chrono_literals;

// Beyond this many, Publish drops the new event.
constexpr size_t kWaiting = 4000;
// The largest batch that goes out before its answers are looked at.
constexpr size_t kAtOnce = 100;
constexpr Duration kPatience = 5s;  // with one answer of a stream, and with all that is left at the end
constexpr Duration kPause = 200ms;  // before another attempt

constexpr int64_t kNoStream = 10059;  // the server's code for one that does not exist

constexpr std::string_view kStreams[] = {"KESP_EVENTS", "KESP_COMMANDS"};

// Durations are in nanoseconds, as JetStream expects. Within the duplicate window a stream ignores
// a message whose Nats-Msg-Id it has already stored, which lets Deliver repeat an event after a
// lost answer.
json::Object Template(std::string_view name, int64_t replicas) {
  json::Object stream = {
      {"name", name}, {"storage", "file"}, {"duplicate_window", Duration(10min).count()}, {"num_replicas", replicas}};
  if (name == "KESP_EVENTS") {
    stream.Set("subjects", json::Array{"kesp.event.>"});
    stream.Set("retention", "limits");
    stream.Set("max_age", Duration(90 * 24h).count());
  } else {
    stream.Set("subjects", json::Array{"kesp.command.>"});
    stream.Set("retention", "workqueue");  // what somebody has taken is gone
  }
  return stream;
}

// The payload of an error that the streams themselves answered with.
struct Objection : Error::Detail {
  explicit Objection(int64_t number) : code(number) {}
  int64_t code;
};

// Reads what a stream has answered.
Result<> Check(const Result<Message>& answer) {
  // A failed request keeps its own kind of error, which MayPass recognises. A refusal arrives in a
  // successful answer, inside its JSON.
  if (!answer) return answer.error();
  const json::Value said = TRY(json::Parse(answer->data));
  const json::Value& error = said["error"];
  if (error.IsNull()) return {};
  const int64_t* const code = error["err_code"].Int();
  return Error(error["description"].TextOrEmpty(), Objection(code != nullptr ? *code : 0));
}

// Whether it may go well another time.
bool MayPass(const Error& error) {
  // A passed deadline leaves open whether the event was stored; sending it again relies on its id.
  // An Objection is not listed, so a refusal is final.
  return error.Is<NobodyListens>() || error.Is<NotConnected>() || error.Is<DeadlinePassed>() || error.Is<Cancelled>();
}

Result<> Prepare(Nats& nats, const Context& ctx, std::string_view name, const Events::Streams& streams) {
  const auto ask = [&](std::string_view what, std::string data) {
    const std::string subject = Format("$JS.API.STREAM.{}.{}", what, name);
    // Each request has its own limit, so an update followed by a creation may take twice
    // kPatience.
    return Check(nats.Request(ctx.Within(kPatience), {.subject = subject, .data = std::move(data)}));
  };
  const auto is_missing = [](const Result<>& answer) {
    const auto* const objection = answer ? nullptr : answer.error().As<Objection>();
    return objection != nullptr && objection->code == kNoStream;
  };
  const std::string wanted = streams.existing ? "" : json::Write(Template(name, streams.replicas));
  // Updating first brings a stream that is already there to the current settings; creation follows
  // only when it is missing. Streams managed by others are merely looked up.
  Result<> answer = ask(streams.existing ? "INFO" : "UPDATE", wanted);
  if (is_missing(answer)) {
    if (streams.existing) {
      return Error(Format("nats: stream {} does not exist; create it or let kesp create the streams", name));
    }
    answer = ask("CREATE", wanted);
  }
  // With JetStream enabled the server itself answers these subjects, so nobody listening means
  // that it is off.
  if (!answer && answer.error().Is<NobodyListens>()) {
    constexpr char kHelp[] =
        "JetStream is not enabled on the server; start it with nats-server -js, or set KESP_NATS_JETSTREAM=0";
    answer = Error::Because(kHelp, {answer.error()});
  }
  return Wrap(Format("nats: stream {}", name), std::move(answer));
}

}  // namespace

Result<std::unique_ptr<Events>> Events::Open(const Context& ctx, Nats& nats, const Streams& streams) {
  std::unique_ptr<Events> events(new Events(nats, streams));
  // The streams are prepared before the task starts, so no event is sent to a stream that Open has
  // not checked.
  TRY(events->Prepare(ctx));
  // The task uses a bare pointer, so it must end before the object does; the destructor calls
  // Finish for that.
  events->tasks_.Go("events", [events = events.get()](const Context& life) { events->Run(life); });
  return events;
}

Events::Events(Nats& nats, const Streams& streams)
    : nats_(nats), streams_(streams), waiting_(kWaiting), open_(Context()) {}

Events::~Events() { Finish(); }

void Events::Publish(std::string subject, std::string id, std::string payload) {
  // Subject and id are copied because the warning below still needs them; only the payload is
  // moved.
  if (waiting_.TryPush({subject, id, std::move(payload)})) return;
  log::Warn("an event is lost: too many wait for nats", {{"subject", subject}, {"id", id}});
}

Result<> Events::HandOut(const Context& ctx, std::string subject, std::string id, const json::Value& work) {
  // Send returns one outcome for each event, so there is exactly one here. It is not repeated:
  // trying again is up to the caller.
  return std::move(Send(ctx, {{std::move(subject), std::move(id), json::Write(work)}}).front());
}

void Events::Finish() {
  // The order matters: cancelling open_ tells Run to wait for no more events, Join gives it time
  // to send the rest, and End stops it if it is still busy. Ending first would cut off the
  // delivery.
  open_.Cancel();
  tasks_.Join(Context().Within(kPatience));
  tasks_.End({});
}

json::Object Events::Health() const {
  json::Object health = nats_.Health();
  health.Set("jetstream", streams_.on);
  if (streams_.on) health.Set("streams", streams_.existing ? "existing" : "created");
  return health;
}

Result<> Events::Prepare(const Context& ctx) const {
  if (!streams_.on) return {};
  // The qualified name is needed because this method hides the function of the same name.
  for (const std::string_view name : kStreams) TRY(bus::Prepare(nats_, ctx, name, streams_));
  return {};
}

// Outcomes stand in the order of the events, and Deliver matches them by place. One deadline
// covers the whole batch.
std::vector<Result<>> Events::Send(const Context& ctx, const std::vector<Event>& events) const {
  const Context limited = ctx.Within(kPatience);
  std::vector<Message> messages;
  for (const auto& [subject, id, payload] : events) {
    // Copies, because Deliver keeps the events for another attempt.
    messages.push_back({.subject = subject, .data = payload, .headers = {{"Nats-Msg-Id", id}}});
  }
  std::vector<Result<>> outcomes;
  if (streams_.on) {
    for (const Result<Message>& answer : nats_.RequestAll(limited, std::move(messages))) {
      outcomes.push_back(Check(answer));
    }
  } else {
    // Success means only that the client took the message, as no stream confirms it.
    for (const Message& message : messages) outcomes.push_back(nats_.Publish(limited, message));
  }
  return outcomes;
}

void Events::Run(const Context& ctx) {
  size_t lost = 0;
  while (Result<Event> event = waiting_.Pop(open_.context())) {
    std::vector<Event> events;
    // A deadline of zero takes only what is already there, so a single event goes out without
    // waiting for company. With 250 waiting, the batches hold 100, 100 and 50.
    for (; event; event = waiting_.Pop(Context().Within({}))) {
      events.push_back(*std::move(event));
      if (events.size() == kAtOnce) break;
    }
    // Once `ctx` has ended, Deliver returns a batch unsent, and it counts as lost.
    lost += Deliver(ctx, std::move(events)).size();
  }
  if (lost > 0) log::Warn("events are lost: nats did not take them in time", {{"count", lost}});
}

// Returns what was still undelivered when `ctx` ended. Refused events are logged and dropped, so
// they are not in the result. Only failed events are repeated: if 3 of 100 time out, the next
// round sends those 3, which may then arrive after later ones.
std::vector<Events::Event> Events::Deliver(const Context& ctx, std::vector<Event> events) const {
  while (ctx.Alive()) {
    const std::vector<Result<>> outcomes = Send(ctx, events);
    std::vector<Event> left;
    bool is_heard = true;
    for (size_t place = 0; place < events.size(); ++place) {
      if (outcomes[place]) continue;
      const Error& error = outcomes[place].error();
      if (MayPass(error)) {
        is_heard &= !error.Is<NobodyListens>();
        left.push_back(std::move(events[place]));
      } else {
        log::Warn("nats refuses an event",
                  {{"subject", events[place].subject}, {"id", events[place].id}, {"err", error}});
      }
    }
    events = std::move(left);
    if (events.empty()) break;
    // The result can be ignored: if the streams are still missing, the next round fails the same
    // way and comes back here.
    if (!is_heard) (void)Prepare(ctx);  // the server has lost its streams
    // The pause keeps failing rounds from following each other at full speed, and waiting for the
    // connection saves attempts during an outage.
    if (Sleep(ctx, kPause)) (void)nats_.Connected(ctx);
  }
  return events;
}

}  // namespace kesp::bus

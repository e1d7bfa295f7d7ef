/*
 * Turns the "nats" part of the devices file into devices and answers what they say over NATS.
 * Opening subscribes to one subject for each device and starts one task that reads its queue. Each
 * message is parsed, gets its id claimed, goes through the pipeline as a request, and the card or
 * error is published to the message's reply subject. Stopping ends the waiting for messages, but
 * not the request that a task is working on.
 */
#include "api/bus_input.h"

#include <chrono>
#include <utility>

#include "api/text.h"
#include "base/guard.h"
#include "base/json_fields.h"
#include "base/log.h"
#include "base/text.h"

namespace kesp::api {
namespace {

constexpr std::string_view kConnector = "nats";
constexpr char kGroup[] = "kesp";  // of several programs that serve a device, one gets each request
constexpr Duration kPatience = std::chrono::seconds(5);  // with a connection that is needed for an answer

struct File {
  std::map<std::string, Device> nats;
};
JSON_FIELDS(File, Field("nats", &File::nats))

// What a device behind NATS says of its origin counts only where it says more than a name.
core::Request MakeRequest(const Device& device, Utterance said, const Time& now) {
  // The connector's prefix and its colon are cut off for the origin: "nats:kitchen" loses 4 + 1
  // characters and leaves "kitchen".
  core::Request request = {
      .id = std::move(said.id),
      .text = std::move(said.text),
      .device = device.name,
      .speaker = device.speaker,
      .mode = device.mode,
      .recorded_at = WhenRecorded(said.recorded_at, now),
      .origin = {.connector = device.connector,
                 .name = device.name.substr(kConnector.size() + 1),
                 .features = device.features},
  };
  if (!device.trust_origin) return request;
  if (!said.speaker.empty()) request.speaker = std::move(said.speaker);
  // One of the three is enough. An origin that holds only a name changes nothing, and the request
  // keeps the one made from the device's entry.
  if (said.origin && !(said.origin->device_id + said.origin->area + said.origin->session).empty()) {
    request.origin = *std::move(said.origin);
    // The sent origin replaces the whole of the device's, features too, but the connector is put
    // back: a device cannot claim to come by another way.
    request.origin.connector = device.connector;
    request.room = request.origin.area;
  }
  return request;
}

// The JSON that the device gets: its card, or why there is none.
std::string ReplyOf(const Result<core::Card>& card) {
  if (card) return json::Write(*card);
  // Only a refusal is worded for the device. Any other error may tell of our insides and goes out
  // as "internal error".
  const bool is_refused = card.error().Is<Refusal>();
  return json::Write(json::Object{{"error", is_refused ? card.error().text() : "internal error"}});
}

}  // namespace

Result<std::vector<Device>> ParseBusDevices(std::string_view file) {
  File read = TRY(json::Read<File>(file));
  std::vector<Device> devices;
  for (auto& [name, device] : read.nats) {
    const std::string_view mode = device.mode;
    // An empty mode passes here and becomes one-way below.
    if (!mode.empty() && mode != core::mode::kOneWay && mode != core::mode::kInteractive) {
      return Error(Format("nats device {} has mode {}; use \"one-way\" or \"interactive\"", text::Quote(name),
                          text::Quote(mode)));
    }
    // The name becomes part of a subject, where "*" and ">" are wildcards and a blank would end
    // the subject in the protocol of NATS.
    if (name.find_first_of(" *>") != std::string::npos) {
      return Error(Format("nats device {}: use a name without blanks, \"*\" and \">\"", text::Quote(name)));
    }
    // Overwrites whatever name the entry itself gives: the key in the file counts.
    device.name = Format("{}:{}", kConnector, name);
    device.connector = kConnector;
    if (device.mode.empty()) device.mode = core::mode::kOneWay;
    devices.push_back(std::move(device));
  }
  return devices;
}

Result<std::unique_ptr<BusInput>> BusInput::Open(bus::Nats& nats, const std::vector<Device>& devices,
                                                 const Components& components, RequestIds& ids) {
  // From here on a failed subscription returns early, and the destructor then takes back those
  // made before it.
  std::unique_ptr<BusInput> input(new BusInput(nats, components, ids));
  for (const Device& device : devices) {
    // The names must carry the prefix that ParseBusDevices gives them: "nats:kitchen" listens on
    // "kesp.input.kitchen".
    const std::string subject = "kesp.input." + device.name.substr(kConnector.size() + 1);
    Queue<bus::Message> queue = TRY(Wrap("nats: input subscriptions", nats.Subscribe(subject, kGroup)));
    input->subjects_.push_back(subject);
    // The device is copied, as the caller's list may be gone while the task runs. The wait for a
    // message hangs on open_, the work on the task's own context, so that cancelling open_ does
    // not break off an answer.
    input->tasks_.Go("nats input", [input = input.get(), device, queue](const Context& ctx) mutable {
      while (const Result<bus::Message> message = queue.Pop(input->open_.context())) {
        input->Serve(ctx, device, *message);
      }
    });
  }
  return input;
}

BusInput::~BusInput() { Stop(Context().Within({})); }

void BusInput::Stop(const Context& ctx) {
  // Subscriptions go first, or messages would still arrive in queues that no task reads. The
  // exchange leaves the list empty, so the destructor has nothing to unsubscribe after a Stop.
  nats_.Unsubscribe(std::exchange(subjects_, {}));
  open_.Cancel();
  tasks_.Join(ctx);
}

void BusInput::Serve(const Context& ctx, const Device& device, const bus::Message& message) {
  const Result<core::Card> card = Do("nats input " + device.name, [&] { return Handle(ctx, device, message.data); });
  // A message without a reply subject is worked on all the same; only its answer has nowhere to
  // go.
  if (message.reply.empty()) return;
  // The time starts after the pipeline's work, and waiting for the connection and publishing share
  // it. Whether the wait succeeded need not be checked, as publishing reports its own failure.
  const Context limited = ctx.Within(kPatience);
  (void)nats_.Connected(limited);
  const Result<> sent = nats_.Publish(limited, {.subject = message.reply, .data = ReplyOf(card)});
  if (!sent) log::Warn("a device on nats was not answered", {{"device", device.name}, {"err", sent.error()}});
}

Result<core::Card> BusInput::Handle(const Context& ctx, const Device& device, std::string_view said) {
  Result<Utterance> utterance = json::Read<Utterance>(said);
  // Trimmed before the check, so that a text of blanks is refused like an empty one.
  if (utterance) utterance->text = text::Trim(utterance->text);
  if (!utterance || utterance->text.empty()) return Refuse(400, "invalid request");
  // The claim lives until the pipeline has returned. Its id is the one to go on with: a device
  // that sends none still gets one on its card.
  const RequestIds::Claim claim = TRY(ids_.Take(ctx, utterance->id, device));
  utterance->id = claim.id();
  return components_.pipeline.Handle(ctx, MakeRequest(device, *std::move(utterance), components_.now()));
}

}  // namespace kesp::api

/*
 * Measures the way of a sentence over NATS, from the device's request to the card that comes back,
 * with a server, a house and the input all in this process.
 */
#include <ranges>

#include "api/bus_input.h"
#include "base/measure_for_tests.h"
#include "bus/server_for_tests.h"
#include "pipeline/road/house_for_tests.h"

namespace kesp::api {
namespace {

// A sentence that was answered before: all of a request over NATS but the pipeline's work.
void RepeatedSentenceOverNats(benchmark::State& state) {
  const bus::ServerForTests server;
  const auto nats = bus::Nats::Connect({.url = server.Url()}).value();
  // The device has its own connection, as it would in a house.
  const auto device = bus::Nats::Connect({.url = server.Url()}).value();
  pipeline::House house;
  RequestIds ids(house.cards(), nullptr);
  const auto input = BusInput::Open(*nats, ParseBusDevices(R"({"nats": {"kitchen": {}}})").value(),
                                    {.pipeline = house.pipeline(), .cards = house.cards(), .tasks = house.tasks()}, ids)
                         .value();
  // The id and text stay the same, so that every round after the first repeats a request.
  const bus::Message request = {.subject = "kesp.input.kitchen",
                                .data = R"({"id": "note", "text": "Notiz: Milch holen"})"};
  MeasureEach(state, std::views::iota(0, 1000), [&](int) {
    const Result<bus::Message> card = device->Request({}, request);
    // A refusal also arrives as a message, so the content must show that it is a card.
    if (!card || !card->data.contains("request_id")) state.SkipWithError("not answered");
  });
}
BENCHMARK(RepeatedSentenceOverNats);

}  // namespace
}  // namespace kesp::api

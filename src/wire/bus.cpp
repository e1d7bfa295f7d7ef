// The bus, over which the rest of the house hears of what happens.
#include <memory>
#include <string>
#include <utility>

#include "wire/application.h"
#include "wire/components.h"

namespace kesp::wire {

// Without an address there is no connection, and the publish and hand_out services stay as they
// were. With one, a failed connection is an error that ends the build.
Result<> AddBus(Application& app) {
  const Options& options = app.options;
  if (options.nats_url.empty()) return {};
  bus::Login login = {.url = options.nats_url,
                      .creds = options.nats_creds,
                      .user = options.nats_user,
                      .password_file = options.nats_password_file,
                      .tls_cert = options.nats_tls_cert,
                      .tls_key = options.nats_tls_key,
                      .tls_ca = options.nats_tls_ca};
  // Set only when given, so that the default of bus::Login isn't overwritten with an empty text.
  if (!options.nats_inbox_prefix.empty()) login.inbox_prefix = options.nats_inbox_prefix;
  std::unique_ptr<bus::Nats> nats = TRY(Wrap("bus of KESP_NATS_URL", bus::Nats::Connect(std::move(login))));
  std::unique_ptr<bus::Events> events = TRY(bus::Events::Open(
      {}, *nats,
      {.on = options.nats_jetstream, .existing = options.nats_existing_streams, .replicas = options.nats_replicas}));
  // Handed over once both exist, so a failure above leaves neither in app. The events were opened
  // on *nats; moving the pointer doesn't move that object.
  app.nats = std::move(nats);
  app.events = std::move(events);

  core::Services& services = app.pipeline.parts().services;
  // Refers to the object that app.events owns, not to the local pointer, which is empty by now.
  // Callers learn nothing of the outcome here, whereas hand_out returns it.
  services.publish = [&events = *app.events](std::string subject, std::string id, std::string event) {
    events.Publish(std::move(subject), std::move(id), std::move(event));
  };
  services.hand_out = [&events = *app.events](const Context& ctx, std::string subject, std::string id,
                                              const json::Value& work) {
    return events.HandOut(ctx, std::move(subject), std::move(id), work);
  };
  return {};
}

}  // namespace kesp::wire

/*
 * Runs the kesp server from its flags to its shutdown. Serve reads flags and environment, loads
 * the devices file, settles the addresses, blocks the stop signals and only then builds the
 * application, which ServeDevices puts behind HTTP, optional HTTPS and optional NATS. A request
 * passes the limiter, then the router, then either the test instance or the API. The main thread
 * meanwhile sleeps in StopSignals::Wait, and after a signal it gives the requests under way a
 * limited time to finish. Errors before that point travel back as a Result and end the command.
 */
#include <signal.h>

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "api/api.h"
#include "api/bus_input.h"
#include "api/limiter.h"
#include "api/tokens.h"
#include "app/commands.h"
#include "base/environment.h"
#include "base/file.h"
#include "base/http/own_certificate.h"
#include "base/http/router.h"
#include "base/http/server.h"
#include "base/log.h"
#include "base/settings.h"
#include "base/text.h"
#include "wire/application.h"
#include "wire/devices.h"
#include "wire/home.h"
#include "wire/test_instance.h"

namespace kesp::app {
namespace {

// Without a host it means every address of the machine, which is why GuardExampleTokens passes it
// through Loopback first.
constexpr char kUsualAddress[] = ":8740";
constexpr Duration kPatience = std::chrono::seconds(15);  // with requests under way when the server is to stop

// Where kesp serves, and whom.
struct Settings {
  std::string address;  // kUsualAddress when empty
  // Empty means no HTTPS: ListenTls then returns at once.
  std::string tls_address;
  // The first choice of CertificateFolder, before the data folder and the user's config folders.
  std::string tls_folder;
  std::string devices = "config/devices.example.json";
  // The environment gives the default when Settings is made; -trusted-proxy, read later, replaces
  // it.
  std::string proxies = Variable("KESP_TRUSTED_PROXY");
  bool example_tokens = false;
};

// The signals by which the process is told to stop. Made before the first thread, since each thread takes over which
// signals are kept from it. They are kept for good: once kesp is stopping, a further one changes nothing.
class StopSignals final {
 public:
  // Blocked signals stay pending instead of ending the process, so a SIGTERM that comes while the
  // application is still being built is not lost: the first Wait takes it and the server stops
  // right away.
  StopSignals() {
    sigemptyset(&signals_);
    for (const int signal : {SIGINT, SIGTERM}) sigaddset(&signals_, signal);
    pthread_sigmask(SIG_BLOCK, &signals_, nullptr);
  }

  // Sleeps until one of the blocked signals is pending and takes it. sigwait gives an error number
  // instead of setting errno, and the loop tries again on one. Which signal came makes no
  // difference.
  void Wait() const {
    int signal = 0;
    while (sigwait(&signals_, &signal) != 0) continue;
  }

 private:
  sigset_t signals_;
};

// An address without a host is every address of this machine; this gives the one that only the machine itself reaches.
std::string Loopback(const std::string& address) {
  const std::optional<http::Place> place = http::ParsePlace(address);
  const bool is_open = place && (place->host.empty() || place->host == "0.0.0.0" || place->host == "::");
  return is_open ? "127.0.0.1:" + place->port : address;
}

// Everybody knows the tokens of the examples: whoever has them may use kesp from this machine alone.
Result<> GuardExampleTokens(const api::Devices& devices, Settings& settings) {
  // Does nothing for a devices file without example tokens. Otherwise it refuses to serve unless
  // -insecure-example-tokens is given, and with the flag it may narrow both addresses in
  // `settings`, which is why it takes them by reference.
  std::vector<std::string> names;
  for (const auto& [token, device] : devices) {
    if (api::IsExampleToken(token)) names.push_back(device.name);
  }
  if (names.empty()) return {};
  // The message should read the same each time, whatever the order of the tokens, which are random
  // for devices people make themselves.
  std::ranges::sort(names);
  if (!settings.example_tokens) {
    return Error(
        Format("{} uses the public example tokens of {}; anyone can act as these devices.\n"
               "Create your own devices file (kesp devices new > devices.json) or new tokens (kesp token),\n"
               "or pass -insecure-example-tokens for local development",
               settings.devices, text::Join(names, ", ")));
  }
  // Only an address nobody chose is narrowed here. One given with -addr stands, even if others can
  // reach it.
  if (settings.address.empty()) settings.address = Loopback(kUsualAddress);
  const std::optional<http::Place> place = http::ParsePlace(settings.address);
  if (place && http::IsThisMachine(place->host)) settings.tls_address = Loopback(settings.tls_address);
  log::Warn("INSECURE: serving with the public example tokens; never use them outside local development",
            {{"devices", text::Join(names, ",")}, {"addr", settings.address}});
  return {};
}

// The first folder that is set wins: the flag, "tls" in the data folder, then the user's config
// folder by XDG_CONFIG_HOME or by HOME. With none of them HTTPS fails, rather than putting a key
// in some arbitrary place.
Result<std::string> CertificateFolder(const std::string& chosen, const std::string& data_folder) {
  if (!chosen.empty()) return chosen;
  if (!data_folder.empty()) return data_folder + "/tls";
  if (const std::string own = Variable("XDG_CONFIG_HOME"); !own.empty()) return own + "/kesp/tls";
  if (const std::string home = Variable("HOME"); !home.empty()) return home + "/.config/kesp/tls";
  return Error("tls: no -tls-dir, KESP_DATA_DIR or user config directory");
}

// Whoever sets kesp up would search for why it keeps things from some devices.
void TellOfSpeakers(const api::Devices& devices, const people::Directory& people) {
  for (const auto& [token, device] : devices) {
    const std::string& speaker = device.speaker;
    // A speaker who is named but unknown is probably a typing error, hence a warning. No speaker
    // at all can be intended, hence only information, and none for devices with trust_origin or
    // room_public.
    if (!speaker.empty() && people.Get(speaker) == nullptr) {
      log::Warn("the device's speaker is not in the directory", {{"device", device.name}, {"speaker", speaker}});
    } else if (speaker.empty() && !device.trust_origin && !device.room_public) {
      log::Info("the device has no speaker: no mails, messages and calls there", {{"device", device.name}});
    }
  }
}

// Takes an address, which an earlier kesp often has still, and gives its port.
Result<uint16_t> Listen(http::Server& server, const std::string& address,
                        const std::optional<http::Certificate>& certificate = {}) {
  Result<uint16_t> port = server.Listen(address, certificate);
  // Only the system's "address in use" gets the hint about a running kesp. Other failures, and
  // success, go back unchanged.
  const auto* failure = port ? nullptr : port.error().As<file::Failure>();
  if (failure == nullptr || failure->code != EADDRINUSE) return port;
  return Error::Because(port.error().text() + "; is kesp running already? Another port is chosen with -addr",
                        {port.error()});
}

// The address with the port that was really taken, where it left that open.
std::string Taken(std::string_view address, uint16_t port) {
  return Format("{}:{}", address.substr(0, address.rfind(':')), port);
}

// Adds HTTPS to the same server, so both addresses share one handler and one limiter.
Result<> ListenTls(http::Server& server, const Settings& settings, const std::string& data_folder) {
  if (settings.tls_address.empty()) return {};
  const std::string folder = TRY(CertificateFolder(settings.tls_folder, data_folder));
  const http::Certificate certificate = TRY(Wrap("tls", http::OwnCertificate(folder, "kesp")));
  const uint16_t port = TRY(Wrap("https", Listen(server, settings.tls_address, certificate)));
  log::Info("https (self-signed) listening", {{"addr", Taken(settings.tls_address, port)}, {"cert_dir", folder}});
  return {};
}

// Serves until a signal says stop.
Result<> ServeDevices(wire::Application& app, const api::Devices& devices, const std::vector<api::Device>& on_bus,
                      std::vector<http::Network> proxies, const Settings& settings, const StopSignals& stop) {
  // The handlers below hold references to `api`, `test`, `router` and `limiter`. Locals end in
  // reverse order, so the server, declared after them, is gone before anything it calls; keep that
  // order when adding to it.
  api::Api api(devices, wire::ComponentsOf(app));
  // A copy, since the application's own options are still read further down. The test instance
  // shares the home and the networks of the application instead of making its own.
  wire::Options beside = app.options;
  beside.home = app.home;
  beside.networks = app.networks;
  wire::TestInstance test(std::move(beside), devices);
  // Alarms ring on a full disk, too.
  if (const Result<> begun = test.Reset(); !begun) log::Error("test mode not available", {{"err", begun.error()}});
  http::Router router;
  // The limiter sits in front of the router, so requests to the test mode are limited like all
  // others.
  router.Mount("/test", [&test](const Context& ctx, http::Incoming& request, http::Reply& reply) {
    test.Serve(ctx, request, reply);
  });
  router.Add(
      "/", [&api](const Context& ctx, http::Incoming& request, http::Reply& reply) { api.Serve(ctx, request, reply); });
  api::Limiter limiter(router, {.proxies = std::move(proxies)});
  http::Server server([&limiter](const Context& ctx, http::Incoming& request, http::Reply& reply) {
    limiter.Serve(ctx, request, reply);
  });

  // Both addresses are taken before wire::Start. If either fails, the command returns with no
  // alarm started that nobody could hear.
  TRY(ListenTls(server, settings, app.options.data_dir));
  const uint16_t port = TRY(Listen(server, settings.address));
  wire::Start(app);  // not before devices can hear what rings: it counts as told
  if (app.home != nullptr) log::Info("home assistant", {{"answers", app.home->cache.Get() != nullptr}});
  if (app.stores.journal->Delivers("reminder.create")) {
    log::Info("reminders scheduled", {{"ntfy", app.phone != nullptr}, {"late_channel", app.options.remind_late}});
  }
  // Stays null without NATS, which the shutdown below checks.
  std::unique_ptr<api::BusInput> input;
  if (app.nats != nullptr) {
    std::unique_ptr<api::BusInput> opened =
        TRY(api::BusInput::Open(*app.nats, on_bus, wire::ComponentsOf(app), api.ids()));
    input = std::move(opened);
    log::Info("nats connected", {{"input_devices", on_bus.size()}});
  }
  // Comes last, when every way in is open. ServerForTests waits for this text and reads the
  // address from `addr`, so the message and its first field have to stay as they are.
  log::Info("kesp listening", {{"addr", Taken(settings.address, port)},
                               {"translator", app.providers.Find("llm") != nullptr},
                               {"stt", app.providers.recognizer != nullptr},
                               {"devices", devices.size()}});
  stop.Wait();
  log::Info("shutting down: finishing in-flight requests", {{"timeout", kPatience}});
  // The one limit goes to the HTTP server first and then to the bus input.
  const Context limit = Context().Within(kPatience);
  // Requests that outlast the limit are worth a warning, but the stop was asked for, so the
  // command still succeeds.
  const Result<> stopped = server.Stop(limit);
  if (!stopped) log::Warn("shutdown", {{"err", stopped.error()}});
  if (input != nullptr) input->Stop(limit);
  return {};
}

}  // namespace

Result<> Serve(Arguments arguments) {
  wire::Options options = wire::FromEnvironment();
  Settings settings;
  // Each flag points at the variable it fills; what is not given keeps the default already there.
  // `settings` and `options` therefore have to stay in place until ReadFlags is done, and
  // `options` is moved away only after that.
  std::vector<Flag> flags = {
      {"addr", &settings.address, "listen address (default \":8740\")"},
      {"devices", &settings.devices, "device tokens (JSON)"},
      {"tls-addr", &settings.tls_address, "also serve HTTPS here with a self-signed certificate (e.g. :8743)"},
      {"tls-dir", &settings.tls_folder,
       "directory for the self-signed certificate (default: $KESP_DATA_DIR/tls, else the user config dir)"},
      {"insecure-example-tokens", &settings.example_tokens,
       "accept the public example tokens (local development only; binds to 127.0.0.1 unless -addr is given)"},
      {"trusted-proxy", &settings.proxies,
       "comma list of reverse-proxy IPs/CIDRs whose X-Forwarded-For is believed (rate limiting)"},
  };
  for (Flag& flag : FileFlags(options)) flags.push_back(std::move(flag));
  const std::vector<std::string_view> words = TRY(ReadFlags("serve", flags, arguments));
  if (!words.empty()) return Error("serve takes no words: " + text::Quote(words.front()));

  const std::string name = "devices " + settings.devices;
  const Result<std::string> text = Wrap(name, ReadSettingsFile(settings.devices));
  // A missing file is the usual first stumble, so it alone gets the hint about -devices. Other
  // errors, such as a file that may not be read, pass through the TRY below.
  if (!text && file::IsMissing(text.error())) return Error(text.error().text() + "; name yours with -devices");
  const std::string file = TRY(text);
  const api::Devices devices = TRY(Wrap(name, api::ParseDevices(file, settings.devices)));
  const std::vector<api::Device> on_bus = TRY(Wrap(name, api::ParseBusDevices(file)));
  // Has to come before the usual address is filled in. The other way round, ":8740" would look
  // like somebody's choice, and the example tokens would be served on every address.
  TRY(GuardExampleTokens(devices, settings));
  if (settings.address.empty()) settings.address = kUsualAddress;
  std::vector<http::Network> proxies = TRY(api::ParseProxies(settings.proxies));

  // Before Build, which may start threads: a thread started earlier would not have the signals
  // blocked, and one delivered there would end the process without a shutdown.
  const StopSignals stop;
  std::unique_ptr<wire::Application> app = TRY(wire::Build(std::move(options)));
  TellOfSpeakers(devices, app->directory);
  if (!app->stores.folder) log::Warn("nothing is kept: KESP_DATA_DIR names no folder");
  // By the time this returns, the server and all that referred to the application are gone, so the
  // application can be handed to End, together with the outcome.
  Result<> outcome = ServeDevices(*app, devices, on_bus, std::move(proxies), settings, stop);
  return End(std::move(app), std::move(outcome));
}

}  // namespace kesp::app

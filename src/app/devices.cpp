/*
 * Builds a single device entry from flags, gives it a new token and prints the resulting devices
 * file to standard output.
 */
#include "api/devices.h"

#include <cstdio>

#include "app/commands.h"
#include "base/environment.h"

namespace kesp::app {

Result<> Devices(Arguments arguments) {
  // The test for empty comes first because front() must not be called on an empty span.
  if (arguments.empty() || arguments.front() != "new") {
    return Error(
        "usage: kesp devices new [-name browser] [-connector browser] [-mode interactive] [-speaker id] "
        "[-language de] [-features speak,listen,display] [-scopes …] [-trust-origin] [-test-only]");
  }
  api::Device device = {.name = "browser", .mode = core::mode::kInteractive, .connector = "browser"};
  std::string features;
  std::string scopes;
  const std::vector<Flag> flags = {
      {"name", &device.name, "device name"},
      {"connector", &device.connector, "rest, browser, homeassistant, phone"},
      {"mode", &device.mode, "one-way or interactive"},
      {"speaker", &device.speaker, "fixed speaker (directory id)"},
      {"language", &device.language, "default language (de, en)"},
      {"features", &features, "comma list (default for browser: speak,listen,display)"},
      {"scopes", &scopes, "comma list of scopes (default: by connector, see docs/configuration.md)"},
      {"trust-origin", &device.trust_origin,
       "connector may pass device, area and speaker per request (Home Assistant)"},
      {"test-only", &device.test_only, "token only works in the test mode under /test/"},
  };
  TRY(ReadFlags("devices new", flags, arguments.subspan(1)));
  // Has to wait for ReadFlags, since -connector may have replaced "browser": with "-connector
  // rest" and no -features, the text stays empty.
  if (features.empty() && device.connector == "browser") features = "speak,listen,display";
  device.features = Items(features);
  // Set only when given, so that without -scopes the device keeps what it started with.
  if (!scopes.empty()) device.scopes = Items(scopes);

  const std::string file = api::WriteDevices({{api::NewToken(), device}});
  // Reads the text back before it is printed: values that the parser refuses end the command with
  // its error and leave standard output empty.
  TRY(api::ParseDevices(file));
  std::puts(file.c_str());
  return {};
}

}  // namespace kesp::app

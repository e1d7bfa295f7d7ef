// A NATS server of a test's own, which also breaks, hangs and changes its mind.
#pragma once

#include <csignal>
#include <cstdlib>
#include <string>
#include <string_view>

#include "base/process_for_tests.h"
#include "base/text.h"

namespace kesp::bus {

class ServerForTests final {
 public:
  // `settings` are lines of the server's configuration, such as its users.
  explicit ServerForTests(std::string_view settings = "") {
    Set(settings);
    Start();
    constexpr std::string_view kPlace = "Listening for client connections on ";
    const std::string log = process_.Log();
    const size_t place = log.find(kPlace) + kPlace.size();
    address_ = log.substr(place, log.find('\n', place) - place);
    Set(settings);
  }

  // Of a user such as "kesp:secret@".
  std::string Url(std::string_view login = "") const { return Format("nats://{}{}", login, address_); }

  // Of the next start, which is at the same address.
  void Set(std::string_view settings) {
    file::Replace(settings_,
                  Format("listen: \"{}\"\njetstream {{ store_dir: \"{}\" }}\n{}\n", address_, folder_.path(), settings))
        .value();
  }

  void Start() {
    if (!process_.Start("Server is ready")) std::abort();
  }
  void Kill() { process_.End(SIGKILL); }

  void Hang() const { process_.Hang(); }
  void GoOn() const { process_.Signal(SIGCONT); }

 private:
  const TempFolder folder_;
  const std::string settings_ = folder_.Path("settings");
  std::string address_ = "127.0.0.1:-1";  // any port
  ProcessForTests process_{"build/nats-server", {"-c", settings_}};
};

}  // namespace kesp::bus

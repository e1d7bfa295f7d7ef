// Where machines are found: hosts with their ports, IP addresses, and networks of these.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "base/error.h"

namespace kesp::http {

// "host:port" taken apart, as in ":8740" and "[::1]:8740". Neither is checked.
struct Place {
  std::string host;  // without brackets; may be empty
  std::string port;
};
std::optional<Place> ParsePlace(std::string_view address);

// An IP address in the form in which it is always written the same; IPv4 also where it came as IPv6. Empty for what is
// none.
std::string NormalIp(std::string_view address);

// Whether a host, a name or an IP address, is this machine itself.
bool IsThisMachine(std::string_view host);

// The IP addresses that begin with the same bits.
class Network final {
 public:
  // Reads "192.168.0.0/16", or an address that stands alone.
  static Result<Network> Parse(std::string_view text);

  // False for what is no IP address.
  bool Contains(std::string_view address) const;

 private:
  Network(std::string bytes, size_t bits) : bytes_(std::move(bytes)), bits_(bits) {}

  std::string bytes_;  // 4 or 16
  size_t bits_;
};

// Who may be found at an IP address, the nearest first.
enum class Reach { kThisMachine, kHouse, kWorld };
Reach ReachOf(std::string_view ip);

}  // namespace kesp::http

#include "base/http/address.h"

#include <arpa/inet.h>

#include <algorithm>
#include <array>
#include <utility>
#include <vector>

#include "base/number.h"
#include "base/text.h"

namespace kesp::http {
namespace {

constexpr std::string_view kMapped("\0\0\0\0\0\0\0\0\0\0\xFF\xFF", 12);  // begins an IPv4 address in IPv6

// The 4 or 16 bytes of an address; empty for what is none.
std::string Bytes(std::string_view address) {
  const std::string text(address);
  std::string bytes(16, '\0');
  if (text.contains('\0')) return "";
  if (inet_pton(AF_INET6, text.c_str(), bytes.data()) == 1) {
    return bytes.starts_with(kMapped) ? bytes.substr(kMapped.size()) : bytes;
  }
  bytes.resize(4);
  return inet_pton(AF_INET, text.c_str(), bytes.data()) == 1 ? bytes : "";
}

std::string_view WithoutBrackets(std::string_view host) {
  return host.starts_with('[') && host.ends_with(']') ? host.substr(1, host.size() - 2) : host;
}

}  // namespace

std::optional<Place> ParsePlace(std::string_view address) {
  const size_t colon = address.rfind(':');
  if (colon == std::string_view::npos) return std::nullopt;
  return Place{std::string(WithoutBrackets(address.substr(0, colon))), std::string(address.substr(colon + 1))};
}

std::string NormalIp(std::string_view address) {
  const std::string bytes = Bytes(address);
  if (bytes.empty()) return "";
  std::array<char, INET6_ADDRSTRLEN> text = {};
  return inet_ntop(bytes.size() == 4 ? AF_INET : AF_INET6, bytes.data(), text.data(), text.size());
}

bool IsThisMachine(std::string_view host) {
  const std::string ip = NormalIp(WithoutBrackets(host));
  return text::EqualIgnoringCase(host, "localhost") || ip.starts_with("127.") || ip == "::1";
}

Result<Network> Network::Parse(std::string_view text) {
  const Error unreadable("not an IP address or CIDR range");
  const size_t slash = std::min(text.find('/'), text.size());
  std::string bytes = Bytes(text.substr(0, slash));
  if (bytes.empty()) return unreadable;
  size_t bits = 8 * bytes.size();
  if (slash < text.size()) {
    const std::optional<size_t> said = ParseNumber<size_t>(text.substr(slash + 1));
    if (!said || *said > bits) return unreadable;
    bits = *said;
  }
  return Network(std::move(bytes), bits);
}

bool Network::Contains(std::string_view address) const {
  const std::string other = Bytes(address);
  if (other.size() != bytes_.size()) return false;
  const size_t whole = bits_ / 8;
  if (other.compare(0, whole, bytes_, 0, whole) != 0) return false;
  return bits_ % 8 == 0 || ((other[whole] ^ bytes_[whole]) & 0xFF) >> (8 - bits_ % 8) == 0;
}

Reach ReachOf(std::string_view ip) {
  static const std::vector<Network> house = [] {
    std::vector<Network> networks;
    for (const char* const network : {"0.0.0.0/8", "10.0.0.0/8", "100.64.0.0/10", "169.254.0.0/16", "172.16.0.0/12",
                                      "192.168.0.0/16", "::", "fc00::/7", "fe80::/10"}) {
      networks.push_back(Network::Parse(network).value());
    }
    return networks;
  }();
  if (IsThisMachine(ip)) return Reach::kThisMachine;
  const bool is_near = std::ranges::any_of(house, [ip](const Network& network) { return network.Contains(ip); });
  return is_near ? Reach::kHouse : Reach::kWorld;
}

}  // namespace kesp::http

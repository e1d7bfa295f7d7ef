#include "base/http/address.h"

#include <gtest/gtest.h>

#include "base/http/client.h"

namespace kesp::http {
namespace {

TEST(Network, ContainsItsAddresses) {
  const struct {
    std::string_view network;
    std::string_view address;
    bool inside;
  } cases[] = {
      {"10.0.0.1", "10.0.0.1", true},
      {"10.0.0.1", "10.0.0.2", false},
      {"10.0.0.1", "::ffff:10.0.0.1", true},
      {"::ffff:10.0.0.1", "10.0.0.1", true},
      {"10.0.0.0/8", "10.255.0.1", true},
      {"10.0.0.0/8", "11.0.0.0", false},
      {"192.168.7.9/20", "192.168.15.255", true},
      {"192.168.7.9/20", "192.168.16.0", false},
      {"0.0.0.0/0", "203.0.113.7", true},
      {"0.0.0.0/0", "::1", false},
      {"::/0", "203.0.113.7", false},
      {"fd00::/7", "fc00::1", true},
      {"fd00::/8", "fc00::1", false},
      {"2001:db8::1", "2001:DB8:0::1", true},
      {"0.0.0.0/0", "", false},
      {"0.0.0.0/0", "unknown", false},
      {"0.0.0.0/0", "10.0.0.1:80", false},
  };
  for (const auto& [network, address, inside] : cases) {
    EXPECT_EQ(Network::Parse(network).value().Contains(address), inside) << network << " " << address;
  }
  for (const char* text : {"", "/", "/8", "proxy.example", "10.0.0", "10.0.0.1/", "10.0.0.0/33", "10.0.0.0/-1",
                           "10.0.0.0/8/8", "10.0.0.0/+8", "::/129", "[::1]", " 10.0.0.1"}) {
    EXPECT_FALSE(Network::Parse(text)) << text;
  }
}

TEST(Address, IsWrittenOneWay) {
  EXPECT_EQ(NormalIp("2001:0DB8::0:1"), "2001:db8::1");
  EXPECT_EQ(NormalIp("::ffff:10.0.0.1"), "10.0.0.1");
  EXPECT_EQ(NormalIp(std::string_view("10.0.0.1\0", 9)), "");
}

TEST(Address, TellsTheHouseFromTheWorld) {
  for (const char* ip : {"127.0.0.1", "127.9.9.9", "::1"}) EXPECT_EQ(ReachOf(ip), Reach::kThisMachine) << ip;
  for (const char* ip : {"10.1.2.3", "172.31.0.1", "192.168.0.1", "169.254.1.1", "100.64.0.1", "fd12::1", "fe80::1"}) {
    EXPECT_EQ(ReachOf(ip), Reach::kHouse) << ip;
  }
  for (const char* ip : {"172.32.0.1", "192.169.0.1", "203.0.113.7", "2001:db8::1"}) {
    EXPECT_EQ(ReachOf(ip), Reach::kWorld) << ip;
  }
}

TEST(Address, KeepsSecretsOnThisMachineOrOverTls) {
  for (const char* url : {"https://example.org", "http://localhost", "http://LocalHost:8123/api", "http://127.0.0.1:1",
                          "http://127.1.2.3/", "http://[::1]:8123", "http://[0:0::1]", "http://user@localhost/"}) {
    EXPECT_TRUE(KeepsSecrets(url)) << url;
  }
  for (const char* url :
       {"http://example.org", "http://localhost@evil.example", "http://localhost:80@evil.example",
        "http://localhost.evil.example", "http://127.0.0.1.evil.example", "http://127.evil.example",
        "http://192.168.0.1", "http://[::2]", "http://evil.example/@localhost", "http://evil.example#@localhost",
        "http://evil.example?@localhost", "http://localhost\\@evil.example", "ftp://localhost", "localhost", ""}) {
    EXPECT_FALSE(KeepsSecrets(url)) << url;
  }
}

}  // namespace
}  // namespace kesp::http

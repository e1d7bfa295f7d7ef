/*
 * Checks in two tables how ids and names give phone numbers and how bridge events give networks.
 * No homeserver is needed: the events are built by hand, and the second test brings its own
 * configuration with patterns for two networks.
 */
#include "messaging/matrix/bridges.h"

#include <gtest/gtest.h>

namespace kesp::messaging::matrix {
namespace {

TEST(MatrixBridges, FindPhoneNumbers) {
  // What starts with "@" goes to PhoneOfUser, the rest to PhoneOfName. "12345" is one digit short
  // of the six that an id needs, "85012" one character short for a name, and letters as in
  // "Praxis" rule a name out.
  constexpr struct {
    std::string_view network;
    std::string_view shown;
    std::string_view number;
  } kCases[] = {
      {"whatsapp", "@whatsapp_+491701234567:x.org", "+491701234567"},
      {"sms", "@sms_491701234567:x.org", "+491701234567"},
      {"whatsapp", "@whatsapp_lid-491701234567:x.org", ""},
      {"whatsapp", "@whatsapp_12345:x.org", ""},
      {"telegram", "@telegram_491701234567:x.org", ""},
      {"signal", " +49 (170) 123-4567 ", "+491701234567"},
      {"sms", "0049 170 1234567", "491701234567"},
      {"sms", "85012", ""},
      {"sms", "Praxis 0170 1234", ""},
      {"matrix", "+49 170 1234567", ""},
  };
  for (const auto& [network, shown, number] : kCases) {
    const bool is_user = shown.starts_with('@');
    EXPECT_EQ(is_user ? PhoneOfUser(network, shown) : PhoneOfName(network, shown), number) << network << shown;
  }
}

// With people's own patterns, a bridge is on the network whose users are called as it is.
TEST(MatrixBridges, KnowTheirNetworks) {
  const Bridges bridges({.bridges = {.ghosts = {{{"discord", "^@discord_"}, {"sms", "^@(gmessages|sms)_"}}}}});
  // "irc" stays without a network although the state key below names telegram: that key counts
  // only when the protocol is empty, as in the last case.
  constexpr std::pair<std::string_view, std::string_view> kCases[] = {
      {"whatsapp", "whatsapp"}, {"gmessages", "sms"}, {"discord", "discord"}, {"irc", ""}, {"", "telegram"},
  };
  for (const auto& [protocol, network] : kCases) {
    const json::Object content = {{"protocol", json::Object{{"id", protocol}}}};
    const Event event = {.type = "m.bridge", .state_key = "org.example://telegram/7", .content = content};
    EXPECT_EQ(bridges.Read(event).value().network, network) << protocol;
  }
  EXPECT_FALSE(bridges.Read({.type = "m.bridge", .state_key = "org.example://telegram/7", .content = json::Object()}));
}

}  // namespace
}  // namespace kesp::messaging::matrix

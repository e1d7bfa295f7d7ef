/*
 * Checks that the tokens of the example configuration are recognised as such, and which names a
 * device owns.
 */
#include "api/tokens.h"

#include <gtest/gtest.h>

#include "base/file.h"

namespace kesp::api {
namespace {

// Whoever copies the example must not end up with a server that obeys everybody.
TEST(Tokens, OfTheExampleAreKnownAsSuch) {
  const Result<std::string> file = file::Read("config/devices.example.json");
  ASSERT_TRUE(file);
  const Result<Devices> devices = ParseDevices(*file);
  ASSERT_TRUE(devices) << devices.error().text();
  for (const auto& [token, device] : *devices) EXPECT_TRUE(IsExampleToken(token)) << device.name;
  // Upper and lower case make no difference, nor does what stands around the marker.
  EXPECT_TRUE(IsExampleToken("my-own-CHANGE-Me-token"));
  EXPECT_FALSE(IsExampleToken(NewToken()));
}

TEST(Devices, OwnWhatComesFromBehindThem) {
  const Device kitchen = {.name = "kitchen"};
  EXPECT_TRUE(kitchen.Owns("kitchen"));
  EXPECT_TRUE(kitchen.Owns("kitchen:satellite"));
  // A common beginning is not enough: after the device's name must come the end or a colon.
  EXPECT_FALSE(kitchen.Owns("kitchenette"));
  EXPECT_FALSE(kitchen.Owns("kit"));
  // A device without a name owns nothing, not even the empty name.
  EXPECT_FALSE(Device().Owns(""));
}

}  // namespace
}  // namespace kesp::api

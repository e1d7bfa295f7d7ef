/*
 * Checks how the devices file is read and written: what the reader tolerates, that written text
 * reads back to the same device, and how each fault is worded. The first two tests look into
 * parsed devices through one shared token, and the last walks a table of faulty files, comparing
 * the exact text of each error and searching it for the token.
 */
#include "api/devices.h"

#include <gmock/gmock.h>

namespace kesp::api {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

// Sixteen characters, the fewest that a token may have: the same token without its last letter is
// refused as too short in the table below.
constexpr char kToken[] = "0123456789abcdef";

TEST(Devices, AreReadLeniently) {
  // The capital in "Devices", the unknown "colour" and the name "watch" given twice are no faults.
  // The section "nats" stands beside the devices and adds none, so two are counted.
  const Result<Devices> devices = ParseDevices(R"({
    "nats": {"desk": {"mode": "interactive"}},
    "Devices": {
      "0123456789abcdef": {"name": "watch", "mode": "one-way", "speaker": "mira", "colour": "red"},
      "fedcba9876543210": {"name": "watch", "mode": "interactive", "scopes": [], "features": ["speak"]}}})");
  ASSERT_TRUE(devices) << devices.error().text();
  ASSERT_EQ(devices->size(), 2u);
  EXPECT_EQ(devices->at(kToken).speaker, "mira");
  EXPECT_FALSE(devices->at(kToken).scopes);  // its connector's, while an empty list allows nothing
  EXPECT_TRUE(devices->at("fedcba9876543210").scopes);
}

TEST(Devices, AreWrittenAsTheyAreRead) {
  const Device device = {.name = "browser", .mode = "interactive", .features = {"speak"}, .scopes = {{"input"}}};
  const std::string file = WriteDevices({{kToken, device}});
  // Pins the layout as well: two spaces for each level, so the token stands behind four and its
  // first field, the name, behind six.
  EXPECT_THAT(file, HasSubstr("\n    \"0123456789abcdef\": {\n      \"name\": \"browser\""));
  const Result<Devices> devices = ParseDevices(file);
  ASSERT_TRUE(devices) << devices.error().text();
  EXPECT_THAT(devices->at(kToken).features, ElementsAre("speak"));
  EXPECT_THAT(*devices->at(kToken).scopes, ElementsAre("input"));
}

// People mend these files by what the errors say, and the errors end up in logs.
TEST(Devices, FaultsNameTheDeviceAndNeverItsToken) {
  const std::pair<std::string_view, std::string_view> cases[] = {
      {R"({"devices": {}})", "no device token configured"},
      {R"({"devices": []})", "expected an object, found an array"},
      {"{\"devices\": {\n\"0123456789abcdef\": {\"name\": \"a\"\n\"mode\": \"one-way\"}}}",
       "invalid JSON in line 2: a comma is missing"},
      {"{\"devices\": {\n\"0123456789abcdef\": {\"name\": \"a\"}\n\"fedcba9876543210\": {}}}",
       "invalid JSON in line 2: a comma is missing"},
      {R"({"devices": {"0123456789abcdef": {"name": "a", "mode": 7}}})",
       R"(device "a": mode: expected a string, found a number)"},
      {R"({"devices": {"0123456789abcdef": "a"}})", "device \"(unnamed)\": expected an object, found a string"},
      {R"({"devices": {"0123456789abcde": {"name": "a"}}})",
       R"(the token of device "a" is shorter than 16 characters (generate one with `kesp token`))"},
      {R"({"devices": {"0123456789abcdef ": {"name": "a"}}})",
       R"(the token of device "a" has leading or trailing spaces)"},
      {R"({"devices": {"0123456789abcdef": {"name": "a", "mode": "one-way", "scopes": ["admin"]},
                       "0123456789abcdef": {"name": "b", "mode": "one-way"}}})",
       R"(the token of device "b" belongs to another device, too)"},
      {R"({"devices": {"0123456789abcdef": {}}})", R"(a device has no "name")"},
      {R"({"devices": {"0123456789abcdef": {"name": "a:b"}}})",
       R"(device name "a:b" must not contain ":" (reserved for sub-devices))"},
      {R"({"devices": {"0123456789abcdef": {"name": "nats"}}})",
       R"(device name "nats" is reserved for the devices on NATS)"},
      {R"({"devices": {"0123456789abcdef": {"name": "b", "mode": "One-way"},
                       "fedcba9876543210": {"name": "a", "mode": "both"}}})",
       R"(device "a" has mode "both"; use "one-way" or "interactive")"},
      {R"({"devices": {"0123456789abcdef": {"name": "a", "mode": "one-way", "scopes": ["input", "Admin"]}}})",
       R"(device "a" has the unknown scope "Admin" )"
       "(known: input, read:own, read:all, notebook:write, speak, ring, admin)"},
  };
  for (const auto& [file, fault] : cases) {
    const Result<Devices> devices = ParseDevices(file);
    ASSERT_FALSE(devices) << file;
    EXPECT_EQ(devices.error().text(), fault);
    // Ten digits are searched for, not the whole token, so that a shortened one is noticed, too,
    // as is the token of only 15 characters.
    devices.error().Each([](const Error& error) { EXPECT_THAT(error.text(), Not(HasSubstr("0123456789"))); });
  }
}

}  // namespace
}  // namespace kesp::api

#include "pipeline/verify/devices.h"

#include "pipeline/verify/household_for_tests.h"

namespace kesp::pipeline::verify {
namespace {

TEST(Devices, AreSwitchedNowOrNever) {
  constexpr std::string_view kOn = "device.on | target das Licht";
  const auto kept = [](std::string_view why) { return Format("inbox inbox: V65: device order {}", why); };
  ExpectVerified(true, {{"Mach jetzt das Licht an", {kOn}, {std::string(kOn)}},
                        {"Mach das Licht an, ich kann nicht schlafen", {kOn}, {std::string(kOn)}},
                        {"Mach das Licht in zehn Minuten an", {kOn}, {kept("for later")}},
                        {"Mach um acht das Licht an", {kOn}, {kept("for later")}},
                        {"Mach das Licht im Bad nicht an",
                         {"device.on | area Bad | target das Licht"},
                         {"inbox inbox: V12: not to be done"}},
                        {"Wenn es dunkel wird, mach das Licht an", {kOn}, {kept("under a condition")}}});
}

}  // namespace
}  // namespace kesp::pipeline::verify

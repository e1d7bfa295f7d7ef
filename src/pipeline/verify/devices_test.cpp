/*
 * Checks that orders to devices pass when they are meant for now, and go to the inbox when they
 * name a later time or a condition. Rows with V12 show that a negated order is held back by
 * another check.
 */
#include "pipeline/verify/devices.h"

#include "pipeline/verify/household_for_tests.h"

namespace kesp::pipeline::verify {
namespace {

TEST(Devices, AreSwitchedNowOrNever) {
  constexpr std::string_view kOn = "device.on | target das Licht";
  // The text must match the reason that DeviceChecks passes to Demote.
  const auto kept = [](std::string_view why) { return Format("inbox inbox: V65: device order {}", why); };
  // "bis auf 30" is no exception, since a number follows. A condition counts for each order unless
  // its words stand in another intent: "wenn ich komme" holds back both light and music, while
  // "wenn er da ist" is part of the note's content and leaves the light order alone.
  ExpectVerified(true, {{"Mach jetzt das Licht an", {kOn}, {std::string(kOn)}},
                        {"Mach das Licht an, ich kann nicht schlafen", {kOn}, {std::string(kOn)}},
                        {"Mach das Licht in zehn Minuten an", {kOn}, {kept("for later")}},
                        {"Mach um acht das Licht an", {kOn}, {kept("for later")}},
                        {"Mach das Licht im Bad nicht an",
                         {"device.on | area Bad | target das Licht"},
                         {"inbox inbox: V12: not to be done"}},
                        {"Mach das Licht nicht heller",
                         {"light.set | change heller | target das Licht"},
                         {"inbox inbox: V12: not to be done"}},
                        {"Wenn es dunkel wird, mach das Licht an", {kOn}, {kept("under a condition")}},
                        {"Mach alle Lichter aus, außer in der Küche",
                         {"device.off | area Küche | target alle Lichter"},
                         {kept("under a condition")}},
                        {"Dimm das Licht bis auf 30 Prozent",
                         {"light.set | brightness 30 Prozent | target das Licht"},
                         {"light.set | brightness 30 Prozent | target das Licht"}},
                        {"Mach das Licht an und die Musik aus, wenn ich komme",
                         {kOn, "device.off | target die Musik"},
                         {kept("under a condition"), kept("under a condition")}},
                        {"Mach das Licht an und notier, dass Max anruft, wenn er da ist",
                         {kOn, "note.create | content Max anruft, wenn er da ist"},
                         {std::string(kOn), "note.create | content Max anruft, wenn er da ist"}}});
}

}  // namespace
}  // namespace kesp::pipeline::verify

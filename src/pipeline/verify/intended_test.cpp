/*
 * Checks sentences together with the intents a model took from them: each case gives the sentence,
 * the intents before verification and those expected after it. German sentences go with true,
 * English ones with false. A forbidden, asked or merely noted call or device command is expected
 * to vanish, and a message or calendar change to stay, marked unsure with the same code.
 */
#include "pipeline/verify/intended.h"

#include "pipeline/verify/household_for_tests.h"

namespace kesp::pipeline::verify {
namespace {

TEST(Intended, WhatIsForbiddenIsNotDone) {
  // Expected where the only intent is dropped: the sentence still leaves an inbox entry that gives
  // the reason.
  const std::string left = "inbox inbox: V12: not to be done";
  ExpectVerified(true, {{"Ruf Anna nicht an", {"call.start | person Anna"}, {left}},
                        {"Mach das Licht bitte nicht aus", {"device.off | target das Licht"}, {left}},
                        {"Sag Anna nichts von der Party",
                         {"message.send | person Anna | text nichts von der Party"},
                         {"message.send | person Anna | text nichts von der Party | +unsure:V12"}},
                        {"Lösch den Termin mit Anna nicht",
                         {"event.delete | event den Termin mit Anna"},
                         {"event.delete | event den Termin mit Anna | +unsure:V12"}}});
  ExpectVerified(false, {{"Don't call Anna", {"call.start | person Anna"}, {left}},
                         {"Don't tell Anna about the party",
                          {"message.send | person Anna | text about the party"},
                          {"message.send | person Anna | text about the party | +unsure:V12"}}});
}

TEST(Intended, WhatIsAskedAboutIsNotDone) {
  // The form of a question is not enough: "Hast du … zugemacht?" asks about something past, while
  // "Machst du bitte …?" is a request and must pass unchanged.
  ExpectVerified(
      true, {{"Hast du die Haustür zugemacht?",
              {"device.off | target die Haustür"},
              {"inbox inbox: V11: asked as a question"}},
             {"Machst du bitte das Licht aus?", {"device.off | target das Licht"}, {"device.off | target das Licht"}}});
  ExpectVerified(false, {{"Did you tell Anna I'm late?",
                          {"message.send | person Anna | text I'm late"},
                          {"message.send | person Anna | text I'm late | +unsure:V11"}}});
}

TEST(Intended, WhatIsNotedDownIsNotDoneNow) {
  // In the reminder case the light belongs to the title, so only device.off goes. The reminder
  // remains, and no inbox entry is expected.
  ExpectVerified(
      true,
      {{"Ich muss noch Oma schreiben",
        {"message.send | person Oma | text schreiben"},
        {"message.send | person Oma | text schreiben | +unsure:V03"}},
       {"Erinnere mich um acht daran, das Licht auszumachen",
        {"reminder.create | time um acht | title das Licht auszumachen", "device.off | target das Licht"},
        {"reminder.create | time um acht | title das Licht auszumachen"}},
       {"Ich muss den Termin mit Anna absagen",
        {"event.cancel | event den Termin mit Anna"},
        {"event.cancel | event den Termin mit Anna | +unsure:V03"}},
       {"Notiz: Licht im Bad geht nicht aus", {"device.off | target Licht"}, {"inbox inbox: V03: noted for later"}}});
  ExpectVerified(
      false,
      {{"I have to close the garage", {"device.off | target the garage"}, {"inbox inbox: V03: noted for later"}},
       {"I have to leave, close the garage", {"device.off | target the garage"}, {"device.off | target the garage"}},
       {"Remind me to cancel the meeting with Bob",
        {"event.cancel | event the meeting with Bob"},
        {"event.cancel | event the meeting with Bob | +unsure:V03"}}});
}

}  // namespace
}  // namespace kesp::pipeline::verify

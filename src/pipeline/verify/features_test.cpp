/*
 * Checks which features a text gets, with Features called directly so that no other check adds its
 * own. Each expected string is the full set, so a feature too many fails too.
 */
#include "pipeline/verify/features.h"

#include "pipeline/verify/household_for_tests.h"

namespace kesp::pipeline::verify {
namespace {

// The features of a message with this text, which was asked for with this verb.
std::function<std::string(std::string_view)> FeaturesOf(bool german, std::string_view verb) {
  return [german, verb](std::string_view text) {
    const Household household(german);
    // Kept in a variable because the background refers to it for as long as the scene is used.
    const core::Request request = household.Request(text);
    core::Trace trace;
    core::Intent message = core::Read(Format("message.send | text {}", text));
    // The scene holds a copy of the message. The marks go to the one out here, which is read
    // below.
    Scene scene({.intents = {message}}, household.BackgroundOf(request), trace);
    Features(scene, message, verb);
    return text::Join(message.features, " ");
  };
}

TEST(Features, TellWhatAMessageIsAbout) {
  core::Expect(FeaturesOf(true, "schreib"),
               {{"", {"Ich komme später", "der neue Vertrag", "Max ist krank, ich hole ihn ab", "Passt das?"}},
                {"price", {"Das kostet 20 Euro"}},
                {"commitment", {"Das passt"}},
                {"appointment", {"Morgen um 9", "Machen wir ein Treffen?"}},
                {"new_facts", {"was Nettes", "das", "wie viel 3 mal 4 ist"}},
                {"wording_unsure", {"ich hole ihn ab"}}});
  // The verb decides: after "schreib" above, "der neue Vertrag" gets no feature.
  core::Expect(FeaturesOf(true, "schick"), {{"attachment", {"den neuen Vertrag"}}, {"", {"ich suche den Vertrag"}}});
  core::Expect(FeaturesOf(true, "frag"), {{"", {"wie viel Milch wir noch haben"}}});
  core::Expect(FeaturesOf(false, "text"),
               {{"new_facts", {"about it", "something nice"}}, {"legal", {"my lawyer calls you"}}});
}

}  // namespace
}  // namespace kesp::pipeline::verify

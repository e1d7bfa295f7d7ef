/*
 * Guards against checks that do harm: everyday sentences come with the right intents, and
 * verification has to give these back and add no action. Expected and actual intents are both
 * reduced by Meant before they are compared.
 */
#include "pipeline/verify/verify.h"

#include "pipeline/verify/household_for_tests.h"

namespace kesp::pipeline::verify {
namespace {

// The intent without what the checks add to each message: how it is worded, and what it is about.
std::string Meant(core::Intent intent) {
  for (const char* const slot : {"clause", "emoji", "identity", "reported"}) intent.spans.erase(slot);
  // Doubts are kept, so a right intent that gets marked as unsure fails the test.
  std::erase_if(intent.features, [](const std::string& feature) { return !feature.starts_with("unsure:"); });
  return core::Told(intent);
}

std::vector<std::string> Meant(const std::vector<core::Intent>& intents) {
  std::vector<std::string> meant;
  for (const core::Intent& intent : intents) meant.push_back(Meant(intent));
  return meant;
}

TEST(Verify, WhatWasUnderstoodRightlyStays) {
  for (const bool german : {true, false}) {
    const Household household(german);
    for (const auto& [utterance, intents] : EverydaySentences(german)) {
      const Verified verified = household.Verify(utterance, intents);
      EXPECT_EQ(Meant(verified.understanding.intents), Meant(intents)) << utterance;
      // Actions are held apart from the intents, so the comparison above would not notice one.
      for (const core::Action& action : verified.actions) ADD_FAILURE() << utterance << ": " << action.reason;
    }
  }
}

}  // namespace
}  // namespace kesp::pipeline::verify

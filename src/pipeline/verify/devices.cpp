#include "pipeline/verify/devices.h"

#include <algorithm>
#include <chrono>

#include "base/expression.h"
#include "capability/capability.h"

namespace kesp::pipeline::verify {
namespace {

// "Ist es okay, wenn du das Licht ausmachst?" is no condition.
const Expression kCondition(R"((?i)\b(?:wenn|sobald|falls|if|when|once|unless)\s+(?:du|you)\b|)"
                            R"((?P<is>\b(?:wenn|sobald|falls|if|when|once|unless)\b))");

// Where the order stands, as far as its own words tell.
Span ClauseOf(Scene& scene, const Intent& order) {
  for (const char* const slot : {"target", "area", "mode"}) {
    const std::vector<Span>& places = scene.Places(Said(order, slot));
    if (!places.empty()) return scene.ClauseOf(places.front().start);
  }
  return {0, scene.utterance.text.size()};
}

// Whether the words name a time that is still to come, and which is no part of another command.
bool IsLater(const Scene& scene, const Intent& order, std::string_view clause) {
  const Time& now = scene.background.request.recorded_at;
  const auto time = scene.background.times.Extract(clause, now, core::TimeKind::kReminder);
  if (!time || !time->value.start || *time->value.start - now < std::chrono::minutes(1)) return false;
  return std::ranges::none_of(scene.intents, [&](const Intent& other) {
    return &other != &order &&
           std::ranges::any_of(other.spans, [&](const auto& span) { return span.second.contains(time->phrase); });
  });
}

}  // namespace

bool ForNow(Scene& scene, Intent& intent) {
  if (!capability::IsDeviceCapability(intent.capability) || intent.capability.starts_with("query.")) return true;
  const auto condition = kCondition.Find(scene.utterance.text);
  if (condition && condition->Has("is") && scene.given.size() == 1) {
    return scene.Demote(intent, "V65", "device order under a condition");
  }
  const std::string_view clause = ClauseOf(scene, intent).In(scene.utterance.text);
  if (scene.corrections.empty() && IsLater(scene, intent, clause)) {
    return scene.Demote(intent, "V65", "device order for later");
  }
  return true;
}

}  // namespace kesp::pipeline::verify

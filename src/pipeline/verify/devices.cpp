#include "pipeline/verify/devices.h"

#include <algorithm>
#include <chrono>

#include "base/expression.h"
#include "capability/capability.h"

namespace kesp::pipeline::verify {
namespace {

// "Wenn es dunkel wird", "außer in der Küche". But "Ist es okay, wenn du das Licht ausmachst?" is no condition, and no
// device is excepted by "bis auf 30 Prozent" and "aber nicht so hell".
const Expression kCondition(
    R"((?i)\b(?:wenn|sobald|falls|bevor|nachdem|solange|if|when|once|unless|before|after|until|)"
    R"(as\s+(?:soon|long)\s+as|in\s+case|)"
    R"(au(?:ß|ss)er|bis\s+auf|aber\s+nicht|except|apart\s+from|but\s+not|)"
    R"((?:all|everything|everywhere)\s+but)\s+)"
    R"((?:(?:du|you|so|\d+)\b|(?P<what>[^\s,.!?]+(?:\s+[^\s,.!?]+)?)))");

// Where the order stands, as far as its own words tell.
Span ClauseOf(Scene& scene, const Intent& order) {
  for (const char* const slot : {"target", "area", "mode"}) {
    const std::vector<Span>& places = scene.Places(Said(order, slot));
    if (!places.empty()) return scene.ClauseOf(places.front().start);
  }
  return {0, scene.utterance.text.size()};
}

bool IsOfAnother(const Scene& scene, const Intent& order, std::string_view words) {
  return std::ranges::any_of(scene.intents, [&](const Intent& other) {
    return &other != &order &&
           std::ranges::any_of(other.spans, [&](const auto& span) { return span.second.contains(words); });
  });
}

bool IsConditional(const Scene& scene, const Intent& order) {
  return std::ranges::any_of(kCondition.FindAll(scene.utterance.text), [&](const Match& condition) {
    return condition.Has("what") && !IsOfAnother(scene, order, condition["what"]);
  });
}

// Whether the words name a time that is still to come.
bool IsLater(const Scene& scene, const Intent& order, std::string_view clause) {
  const Time& now = scene.background.request.recorded_at;
  const auto time = scene.background.times.Extract(clause, now, core::TimeKind::kReminder);
  const bool is_later = time && time->value.start && *time->value.start - now >= std::chrono::minutes(1);
  return is_later && !IsOfAnother(scene, order, time->phrase);
}

}  // namespace

bool DeviceChecks(Scene& scene, Intent& intent) {
  if (!capability::IsDeviceCapability(intent.capability) || intent.capability.starts_with("query.")) return true;
  if (IsConditional(scene, intent)) return scene.Demote(intent, "V65", "device order under a condition");
  const std::string_view clause = ClauseOf(scene, intent).In(scene.utterance.text);
  if (scene.corrections.empty() && IsLater(scene, intent, clause)) {
    return scene.Demote(intent, "V65", "device order for later");
  }
  return true;
}

}  // namespace kesp::pipeline::verify

/*
 * Maps capability names to the slot that takes dictated text and to the purpose of their time and
 * person, and reads the words of a slot from an intent. The lookups keep no state and have an
 * answer for every name: an empty view or a default purpose for those they do not list.
 */
#include "pipeline/words/slots.h"

#include <algorithm>
#include <iterator>
#include <ranges>
#include <string>
#include <utility>

#include "base/contains.h"
#include "base/text.h"

namespace kesp::pipeline::words {
namespace {

constexpr std::pair<std::string_view, std::string_view> kCaptures[] = {
    {"idea.create", "content"},   {"list.add", "title"},    {"note.create", "content"},
    {"reminder.create", "title"}, {"todo.create", "title"},
};

}  // namespace

// A slot that is absent and one that holds only white space both come back empty, so callers
// cannot tell them apart.
std::string_view Said(const core::Intent& intent, std::string_view slot) {
  const auto span = intent.spans.find(std::string(slot));
  return span == intent.spans.end() ? "" : text::Trim(span->second);
}

std::string_view BuiltInCaptureSlot(std::string_view capability) {
  const auto* const capture =
      std::ranges::find(kCaptures, capability, &std::pair<std::string_view, std::string_view>::first);
  return capture == std::end(kCaptures) ? "" : capture->second;
}

// Names with the prefix "capture." are looked up in the catalog alone, and one it lacks gives an
// empty view. If the kind has a slot "content", that wins over "title".
std::string_view CaptureSlot(std::string_view capability, const capability::Catalog& catalog) {
  if (!capability.starts_with("capture.")) return BuiltInCaptureSlot(capability);
  const auto kind = catalog.find(capability);
  if (kind == catalog.end()) return "";
  const bool content = Contains(kind->second.slots | std::views::transform(&capability::Slot::name), "content");
  return content ? "content" : "title";
}

core::TimeKind TimeKindOf(std::string_view capability) {
  if (capability == "event.create" || capability == "event.move") return core::TimeKind::kAppointment;
  if (capability == "clock.alarm" || capability == "clock.change") return core::TimeKind::kAlarm;
  return capability == "reminder.create" ? core::TimeKind::kReminder : core::TimeKind::kDeadline;
}

core::PersonPurpose PurposeOf(std::string_view capability) {
  constexpr std::string_view kAssigned[] = {"query.todos", "reminder.create", "todo.create"};
  if (capability == "message.send" || capability == "call.start") return core::PersonPurpose::kMessage;
  return Contains(kAssigned, capability) ? core::PersonPurpose::kAssign : core::PersonPurpose::kMention;
}

}  // namespace kesp::pipeline::words

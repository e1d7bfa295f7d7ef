/*
 * Finds expectations that prove too little because they name no content. A table gives
 * capabilities the groups of parameters that count; an expectation of success must have one name
 * from each group, and the groups it lacks become a note, with the notes of a case joined into one
 * line. Capabilities without a row demand nothing, except those that start with "capture.", which
 * share a rule of their own.
 */
#include "eval/content.h"

#include <algorithm>
#include <iterator>
#include <vector>

#include "base/contains.h"
#include "base/text.h"

namespace kesp::eval {
namespace {

// The parameters that count, of those joined by "|" at least one.
constexpr struct {
  std::string_view capability;
  std::string_view params;
} kContent[] = {
    {"todo.create", "title person"},
    {"reminder.create", "title time|start|due"},
    {"event.create", "title start|due"},
    {"idea.create", "content"},
    {"note.create", "content"},
    {"message.send", "person text"},
    {"agent.delegate", "text"},
    {"list.add", "title list"},
    {"todo.complete", "title"},
    {"event.cancel", "event"},
    {"event.delete", "event"},
    {"event.move", "event time|start|due"},
    {"query.event_search", "event|query"},
    {"query.free_time", "from|when"},
    {"query.list", "list"},
    {"query.calendar", "from|when"},
    {"device.on", "devices"},
    {"device.off", "devices"},
    {"light.set", "devices"},
    {"scene.activate", "devices"},
    {"feedback", "text"},
    {"system.select", "index"},
    {"call.start", "person|name"},
    {"agent.reply", "text"},
    {"message.react", "emoji"},
    {"message.link", "chat"},
    {"message.default", "person identity|network"},
    {"mail.compose", "to text"},
    {"mail.reply", "to text"},
    {"mail.forward", "to"},
    {"mail.search", "query"},
    {"mail.ask", "found"},
    {"coder.request", "project text"},
    {"coder.notify", "event"},
    {"share.self", "channel"},
};

std::string_view ContentOf(std::string_view capability) {
  if (capability.starts_with("capture.")) return "content|title";
  // The rows have no named type, so it is taken from the array; decltype of an element is a const
  // reference, which must be stripped before a member can be named.
  const auto found = std::ranges::find(kContent, capability, &std::remove_cvref_t<decltype(kContent[0])>::capability);
  return found == std::end(kContent) ? "" : found->params;
}

std::vector<std::string> MissingIn(const Expected& expected) {
  constexpr std::string_view kSuccess[] = {core::status::kDone, core::status::kDraft, core::status::kScheduled,
                                           core::status::kHandedOver};
  std::vector<std::string> missing;
  // Any other status asks for no content, so the list stays empty whatever the parameters.
  if (!Contains(kSuccess, expected.status)) return missing;
  for (const std::string_view group : text::Words(ContentOf(expected.capability))) {
    const auto is_said = [&expected](std::string_view name) { return expected.params.Find(name) != nullptr; };
    // Only the presence of a name counts, not its value. For event.create with a title alone, the
    // group "title" is met and "start|due" is missing, which reads "event.create without
    // start|due".
    if (!std::ranges::any_of(text::Split(group, "|"), is_said)) missing.emplace_back(group);
  }
  return missing;
}

}  // namespace

bool HasContent(std::string_view capability) { return !ContentOf(capability).empty(); }

std::string MissingContent(const Case& test) {
  std::vector<std::string> notes;
  for (const Expected& expected : test.expect) {
    const std::vector<std::string> missing = MissingIn(expected);
    if (!missing.empty()) notes.push_back(Format("{} without {}", expected.capability, text::Join(missing, "/")));
  }
  return text::Join(notes, "; ");
}

}  // namespace kesp::eval

/*
 * Joins the wordings of a language with a table of what the shared forms of speech mean. Meanings
 * holds one template without patterns for each shared id, with its capability, group, time
 * handling and objection; WithMeanings looks up the id of each wording and fills the patterns into
 * a copy of that entry. The result keeps the order of the wordings, so the language decides which
 * form comes before another, and the order of the table has no say in it. The objections named in
 * the table rely on certain slots, which the patterns of the language must supply.
 */
#include "fastpath/meanings.h"

#include <algorithm>
#include <utility>

#include "fastpath/objections.h"

namespace kesp::fastpath {
namespace {

using core::TimeKind;

// What follows a form that ends in ".open" is asked for.
// clang-format off
const std::vector<Template>& Meanings() {
  // Built on the first call and kept, so it is ready even when another static object is being
  // initialized with it. Ids must be unique, since the search stops at the first. An entry with
  // OldTask, NoTask, AskedReminder or NoNewEvent needs a time_slot, and each pattern a language
  // writes for it must capture that slot; patterns for OldNote must capture "content". These
  // objections use the capture without looking whether it is there.
  static const std::vector<Template> kMeanings = {
      {.id = "sys.stop", .capability = "system.stop", .group = Group::kSystem},
      {.id = "sys.cancel", .capability = "system.cancel", .group = Group::kSystem},
      {.id = "sys.repeat", .capability = "system.repeat", .group = Group::kSystem},
      {.id = "sys.help", .capability = "system.help", .group = Group::kSystem},
      {.id = "sys.undo", .capability = "system.undo", .group = Group::kSystem},
      {.id = "sys.next", .capability = "system.next", .group = Group::kSystem, .needs_context = true},
      {.id = "sys.select", .capability = "system.select", .group = Group::kSystem, .needs_context = true},
      {.id = "query.list", .capability = "query.list", .group = Group::kQuery},
      {.id = "query.todos", .capability = "query.todos", .group = Group::kQuery},
      {.id = "agent.status", .capability = "agent.status", .group = Group::kQuery},
      {.id = "query.calendar.customer", .capability = "query.calendar", .group = Group::kQuery,
       .features = {"customer"}},
      {.id = "query.calendar.next", .capability = "query.calendar", .group = Group::kQuery, .features = {"next"}},
      {.id = "query.calendar", .capability = "query.calendar", .group = Group::kQuery,
       .time_capture = TimeCapture::kTimeOrNothing},
      {.id = "query.free_time", .capability = "query.free_time", .group = Group::kQuery,
       .time_capture = TimeCapture::kTime},
      {.id = "query.event_search", .capability = "query.event_search", .group = Group::kQuery},
      {.id = "list.add", .capability = "list.add"},
      {.id = "list.add.short", .capability = "list.add", .objection = NoItem},
      {.id = "event.cancel", .capability = "event.cancel"},
      {.id = "event.move.by", .capability = "event.move"},
      {.id = "event.move", .capability = "event.move", .time_capture = TimeCapture::kTimeOrHour},
      {.id = "agent.delegate", .capability = "agent.delegate"},
      {.id = "call.start", .capability = "call.start"},
      {.id = "message.open", .capability = "message.send"},
      {.id = "message.reply", .capability = "message.send", .features = {"reply"}, .verbatim = true,
       .objection = UnclearRecipient},
      {.id = "message.reply.ordinal", .capability = "message.send", .features = {"reply"}, .verbatim = true,
       .objection = UnclearText},
      {.id = "message.channel", .capability = "message.send", .verbatim = true, .objection = UnclearRecipient},
      {.id = "message.channel.about", .capability = "message.send"},
      {.id = "message.override", .capability = "message.send", .features = {"override_direct"}, .verbatim = true,
       .objection = UnclearRecipient},
      {.id = "message.clause", .capability = "message.send"},
      {.id = "message.verbatim", .capability = "message.send", .verbatim = true, .objection = UnclearRecipient},
      {.id = "todo.for.delegate", .capability = "todo.create", .time_slot = "tt"},
      {.id = "todo.for", .capability = "todo.create", .capture = true, .time_slot = "tt", .objection = OldTask},
      {.id = "todo.for.modal", .capability = "todo.create", .time_slot = "tt", .objection = NoTask},
      {.id = "reminder.self", .capability = "reminder.create", .time_slot = "rt",
       .time_kind = TimeKind::kReminder, .time_decides = true, .objection = AskedReminder},
      {.id = "reminder.other", .capability = "reminder.create", .time_slot = "rt",
       .time_kind = TimeKind::kReminder, .time_decides = true, .objection = AskedReminder},
      {.id = "todo.self", .capability = "todo.create", .capture = true, .time_slot = "tt", .objection = OldTask},
      {.id = "todo.complete", .capability = "todo.complete"},
      {.id = "todo.open", .capability = "todo.create"},
      {.id = "reminder.open", .capability = "reminder.create", .time_kind = TimeKind::kReminder,
       .time_capture = TimeCapture::kTimeOrHour},
      {.id = "idea.open", .capability = "idea.create"},
      {.id = "note.open", .capability = "note.create"},
      {.id = "idea.create", .capability = "idea.create", .capture = true, .objection = OldNote},
      {.id = "note.create", .capability = "note.create", .capture = true, .objection = OldNote},
      {.id = "event.create", .capability = "event.create", .time_slot = "tt", .time_kind = TimeKind::kAppointment,
       .time_capture = TimeCapture::kTime, .objection = NoNewEvent},
      {.id = "query.device", .capability = "query.device_state", .group = Group::kQuery, .objection = TimedSwitching},
      {.id = "device.on", .capability = "device.on", .objection = TimedSwitching},
      {.id = "device.off", .capability = "device.off", .objection = TimedSwitching},
      {.id = "light.brightness", .capability = "light.set"},
      {.id = "light.change", .capability = "light.set"},
      {.id = "light.color", .capability = "light.set"},
      {.id = "scene.activate", .capability = "scene.activate"},
  };
  return kMeanings;
}
// clang-format on

}  // namespace

// For a shared id just three things of the wording count: the id, the patterns and the objection.
// A capability, group or feature written beside them is lost, because the entry of the table takes
// the place of the whole template. A wording {"list.add.short", patterns} thus comes back with the
// capability "list.add" and the objection NoItem.
std::vector<Template> WithMeanings(std::vector<Template> wordings) {
  for (Template& wording : wordings) {
    // Meanings returns the same vector each time, which is what makes the iterator comparable with
    // the end() of the next call.
    const auto meaning = std::ranges::find(Meanings(), wording.id, &Template::id);
    // An id that the table does not have is no error here. The template keeps all its own fields,
    // so it must bring at least its capability itself.
    if (meaning == Meanings().end()) continue;
    // A copy, as the entry is shared by all languages and must stay without patterns for the next
    // call.
    Template whole = *meaning;
    whole.patterns = std::move(wording.patterns);
    // The objection of the language replaces the shared one; they are not run one after the other.
    // A language that wants both has to call the shared one from its own.
    if (wording.objection != nullptr) whole.objection = wording.objection;
    // Comes last, because it overwrites the patterns and the objection that the steps above still
    // read from the wording.
    wording = std::move(whole);
  }
  return wordings;
}

}  // namespace kesp::fastpath

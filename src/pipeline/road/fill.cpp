// What was said becomes the parameters of an action.
#include <algorithm>
#include <utility>

#include "base/contains.h"
#include "pipeline/road/domain.h"
#include "pipeline/road/recent.h"
#include "pipeline/road/times.h"
#include "pipeline/words/doubt.h"
#include "pipeline/words/slots.h"

namespace kesp::pipeline {
namespace {

using capability::Capability;
using capability::Slot;
using core::certainty::kSure;

const Slot* Find(const Capability& capability, std::string_view name) {
  const auto slot = std::ranges::find(capability.slots, name, &Slot::name);
  return slot == capability.slots.end() ? nullptr : &*slot;
}

// The kind of capture that was named, of those that the user has defined; null for none.
const Kind* KindOf(const core::Intent& intent, const Parts& parts) {
  for (const auto& [id, kind] : parts.kinds) {
    // Kinds for a "capture." capability apply by that capability alone; others need the feature
    // "kind:" with their id in the intent. The first that fits wins.
    const bool is_named = kind.capability.starts_with("capture.") || intent.Has("kind:" + id);
    if (is_named && kind.capability == intent.capability) return &kind;
  }
  return nullptr;
}

// What the user has set for every capture of a kind.
void FillKind(Command& command, const Kind& kind) {
  // Overwrites what was said for the same slot, so the settings of the kind win.
  for (const auto& [slot, value] : kind.spans) command.intent.spans[slot] = value;
  command.action.params.Set("kind", kind.id);
  json::Object fields;
  for (const auto& [field, value] : kind.fields) fields.Set(field, value);
  if (!fields.empty()) command.action.params.Set("fields", std::move(fields));
}

// Whoever speaks, known or not: then it is nobody's in particular.
core::PersonValue Speaker(const core::Request& request) {
  return {.id = request.speaker, .person_class = "self", .certainty = kSure, .stage = "default"};
}

void FillTexts(Command& command, const Capability& capability) {
  constexpr std::string_view kTypes[] = {"list", "number", "ordinal", "text"};
  for (const Slot& slot : capability.slots) {
    std::string said = command.Said(slot.name);
    // Reported for a required slot of whatever type, so a person or time that was not said is
    // noted here as well, although only the four types above are copied as plain text.
    if (slot.required && said.empty()) command.missing.push_back(slot.name);
    if (!said.empty() && Contains(kTypes, slot.type)) command.action.params.Set(slot.name, std::move(said));
  }
}

}  // namespace

void SetPerson(Command& command, core::PersonValue person) {
  core::Action& action = command.action;
  action.params.Set("person", person.id);
  // Anything less than sure is written down as an assumption, with the labels of the other
  // candidates. The id may be empty here, when nobody was found.
  if (person.certainty != kSure) {
    core::Assumption& assumption = action.assumptions.emplace_back();
    assumption = {.slot = "person", .chosen = person.id, .rule = person.stage, .certainty = person.certainty};
    for (const core::Choice& choice : person.candidates) assumption.alternatives.push_back(choice.label);
  }
  // Can only lower the certainty of the action: a sure person does not make up for an earlier
  // doubt.
  action.certainty = core::Worst(action.certainty, person.certainty);
  command.person = std::move(person);
}

void Road::Fill(Command& command) const {
  const Capability* capability = Known(command.intent.capability);
  // For a capability that is not known the command stays as it is, without parameters and without
  // missing slots.
  if (capability == nullptr) return;
  const core::Request& request = command.request();
  core::Params& params = command.action.params;
  if (!request.origin.connector.empty()) params.Set("origin", json::ToValue(request.origin));

  // Comes before the slots are read, because a kind puts its own spans into the intent and those
  // are then filled like spoken words.
  if (const Kind* kind = KindOf(command.intent, parts_)) FillKind(command, *kind);
  if (const Slot* slot = Find(*capability, "time")) FillTime(command, slot->required);
  if (const Slot* slot = Find(*capability, "person")) {
    if (const std::string name = command.Said("person"); !name.empty()) {
      core::PersonValue person = Person(command, name, words::PurposeOf(capability->id));
      // Nobody means neither an id nor candidates to choose from. If the name stood for the
      // speaker and the slot is optional, the speaker is put in even without a known id. For an
      // event an unknown name counts as sure, so SetPerson records no assumption.
      const bool is_nobody = person.id.empty() && person.candidates.empty();
      if (is_nobody && person.stage == "self" && !slot->required) person = Speaker(request);
      if (is_nobody && capability->id == "event.create") person.certainty = kSure;  // it may be with anybody
      SetPerson(command, std::move(person));
    } else if (!slot->required) {
      SetPerson(command, Speaker(request));
    }
  }
  // Runs after time and person but before the title is reworded, since it may write the title from
  // what was said and would otherwise put the raw words back.
  FillTexts(command, *capability);
  if (capability->id == "reminder.create" || capability->id == "todo.create") {
    if (const std::string title = params.Text("title"); !title.empty()) {
      params.Set("title", command.language.speech->Task(title));
    }
  }
  // Taken over only for capabilities that have a capture slot in the catalog; elsewhere a body
  // that was said is left out of the parameters.
  if (std::string body = command.Said("body");
      !body.empty() && !words::CaptureSlot(capability->id, parts_.catalog).empty()) {
    params.Set("body", std::move(body));
  }
  if (std::string agent = command.Said("via_agent"); !agent.empty()) params.Set("via_agent", std::move(agent));
  // Last, because it judges the finished action against the intent and starts from the certainty
  // that the steps above have left.
  command.action.certainty = words::VerifiedCertainty(command.intent, command.action, command.action.certainty);
}

core::PersonValue Road::Person(const Command& command, std::string_view name, core::PersonPurpose purpose) const {
  const core::Request& request = command.request();
  // People from the recent session go along, so that the resolver can weigh them beside the name
  // and the speaker.
  return parts_.people.Resolve(name, purpose, request.speaker, RecentPeople(parts_, request, command.session()));
}

}  // namespace kesp::pipeline

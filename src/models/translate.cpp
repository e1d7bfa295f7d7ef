/*
 * Turns what somebody said into intents by asking a model and reading its JSON. The constructor
 * builds the schema of the answer and a system message per language from the house; Translate adds
 * a user message for the inquiry and hands all of it to the role. Understood then checks the
 * answer against the catalog once more, since a schema may not bind the model. Capabilities marked
 * fast_only are neither offered nor accepted.
 */
#include "models/translate.h"

#include <algorithm>
#include <iterator>
#include <utility>
#include <vector>

#include "base/language.h"
#include "base/text.h"
#include "models/backed.h"
#include "models/reading.h"
#include "models/reply.h"
#include "models/schema.h"

namespace kesp::models {
namespace {

using capability::Capability;
using capability::Catalog;

json::Value SpansSchema(const Capability& capability) {
  json::Object spans;
  for (const capability::Slot& slot : OfferedSlots(capability)) {
    json::Object span = {{"type", json::Array{"string", "null"}}};
    if (!slot.choices.empty()) {
      json::Array choices(slot.choices.begin(), slot.choices.end());
      // Adds a null to the choices: without it the enum would forbid the null that the type allows
      // for a slot left open.
      choices.emplace_back();
      span.Set("enum", std::move(choices));
    }
    spans.Set(slot.name, std::move(span));
  }
  return schema::ObjectOf(std::move(spans));
}

// Capabilities with the same slots share a schema, so that each can be filled with its own slots alone.
json::Value IntentSchemas(const Catalog& catalog) {
  std::vector<std::pair<json::Object, std::vector<std::string>>> groups;  // members, and the ids that have them
  for (const auto& [id, capability] : catalog) {
    if (capability.fast_only) continue;
    json::Object members = {{"spans", SpansSchema(capability)}};
    if (id == "message.send") {
      members.Set("features", schema::ListOf(schema::OneOf({std::begin(kFeatures), std::end(kFeatures)})));
    }
    // Compared before "capability" is added, as the ids are what differs. Two ids with equal
    // members end in one schema whose capability may be either; "message.send" has features
    // besides and joins no group without them.
    auto group = std::ranges::find(groups, members, [](const auto& known) { return known.first; });
    if (group == groups.end()) group = groups.insert(group, {std::move(members), {}});
    group->second.push_back(id);
  }

  json::Array schemas;
  for (auto& [members, ids] : groups) {
    members.Set("capability", schema::OneOf(std::move(ids)));
    schemas.push_back(schema::ObjectOf(std::move(members)));
  }
  return schemas;
}

Form FormOf(const Catalog& catalog) {
  return {.name = "understanding",
          .schema = schema::ObjectOf({
              {"out_of_scope", schema::Of("boolean")},
              {"reply", json::Object{{"type", json::Array{"string", "null"}}}},
              {"intents", schema::ListOf(json::Object{{"anyOf", IntentSchemas(catalog)}})},
          })};
}

// What a model may choose from, one line for each capability. People and lists get a line only
// when the house has some.
std::string SystemMessage(const Prompts& prompts, const House& house) {
  std::string message = std::string(prompts.translator) + "\n\nCapabilities (slots):\n";
  for (const auto& [id, capability] : house.catalog) {
    if (!capability.fast_only) message += Format("- {}({}): {}\n", id, SlotsLine(capability), capability.doc);
  }
  if (!house.people.empty()) message += Format("{}: {}\n", prompts.people, text::Join(house.people, ", "));
  if (!house.lists.empty()) message += Format("{}: {}\n", prompts.lists, text::Join(house.lists, ", "));
  return message;
}

std::string UserMessage(const Prompts& prompts, const core::Inquiry& inquiry, const Zone& zone) {
  std::string message = Format("{}: {}\n", prompts.now, Moment(inquiry.request, zone, prompts, ", "));
  if (!inquiry.recent.empty()) {
    const std::vector<std::string> recent(inquiry.recent.begin(), inquiry.recent.end());
    message += Format("{}: {}\n", prompts.recent, text::Join(recent, " | "));
  }
  return message + Format("\n{}:\n\"\"\"\n{}\n\"\"\"", prompts.sentence, inquiry.request.text);
}

// The intents as a model wrote them. Where no schema binds it, a single one may stand without its list.
json::Array IntentsIn(const json::Value& answer) {
  // An object that names no capability should hold the list; one that does is itself the intent.
  // So {"intents": [a, b]} gives two, {"capability": "calc"} gives one, and a bare list is taken
  // as it is.
  const json::Value& intents = answer.Object() && !answer["capability"].Text() ? answer["intents"] : answer;
  if (intents.List() != nullptr) return *intents.List();
  return intents.Object() != nullptr ? json::Array{intents} : json::Array();
}

core::Intent IntentOf(const json::Value& answered) {
  core::Intent intent{.capability = TextOf(answered["capability"]),
                      .verbatim = answered["verbatim"] == json::Value(true)};
  const json::Value& spans = answered["spans"].Object() ? answered["spans"] : answered;  // or one level too high
  for (const auto& [slot, value] : spans.ObjectOrEmpty()) intent.spans[slot] = TextOf(value);
  for (const json::Value& feature : answered["features"].ListOrEmpty()) intent.features.push_back(TextOf(feature));
  return intent;
}

// "Zwei Timer auf 5 Minuten" are two; anything else is wanted once.
bool IsRepeated(const core::Intent& intent, const std::vector<core::Intent>& before) {
  // Understood passes intents that went through Back, so two that differ only in what it changed
  // count as one.
  return intent.capability != "clock.timer" && std::ranges::any_of(before, [&](const core::Intent& other) {
           return other.capability == intent.capability && other.spans == intent.spans;
         });
}

Result<core::Understanding> Understood(const Said& said, const core::Request& request, const Catalog& catalog) {
  const json::Value answer = TRY(ReadJson(said));
  core::Understanding understood{.path = core::path::kTranslator, .model = said.model};
  for (const json::Value& answered : IntentsIn(answer)) {
    const core::Intent intent = IntentOf(answered);
    const auto capability = catalog.find(intent.capability);
    // An unknown id is passed over without an error, and the rest of the answer still counts.
    if (capability == catalog.end() || capability->second.fast_only) continue;
    core::Intent backed = Back(intent, capability->second, request.text).intent;
    const bool is_empty = backed.capability == "calc" && backed.spans.empty();
    if (!is_empty && !IsRepeated(backed, understood.intents)) understood.intents.push_back(std::move(backed));
  }
  // Follows from what is left, not from the model's word: if it claims out_of_scope but one intent
  // holds, the request is in scope; if all of them fall away, it is out.
  understood.out_of_scope = understood.intents.empty();
  // A reply is taken only when the model itself saw nothing to do, not when its intents merely
  // fell away.
  if (understood.out_of_scope && answer["out_of_scope"] == json::Value(true)) {
    understood.reply = Judged(TextOf(answer["reply"]), request.text).text;
  }
  return understood;
}

}  // namespace

// The messages and the form are made once, so that a call only has to write the user's message;
// later changes of the house do not reach them.
Translator::Translator(const Role& role, const House& house)
    : role_(role),
      catalog_(house.catalog),
      zone_(house.zone),
      form_(FormOf(house.catalog)),
      german_(SystemMessage(kGerman, house)),
      english_(SystemMessage(kEnglish, house)) {}

Result<core::Understanding> Translator::Translate(const Context& ctx, const core::Inquiry& inquiry) const {
  const core::Request& request = inquiry.request;
  const Prompt prompt = {
      .purpose = "translator",
      .messages = {{"system", IsEnglish(request.language) ? english_ : german_},
                   {"user", UserMessage(PromptsIn(request.language), inquiry, zone_)}},
      .form = form_,
  };
  // The function refers to the inquiry's request and must not outlive this call.
  return role_.Ask<core::Understanding>(ctx, prompt,
                                        [&](const Said& said) { return Understood(said, request, catalog_); });
}

}  // namespace kesp::models

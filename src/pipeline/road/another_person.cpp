#include "pipeline/road/another_person.h"

#include <string>
#include <string_view>
#include <utility>

#include "base/contains.h"
#include "base/expression.h"
#include "pipeline/words/slots.h"

namespace kesp::pipeline {
namespace {

// Whom the utterance asks for: "Anna" of "Und die von Anna?" Without a "von" it must be somebody who is known.
std::string Named(const Road& road, const Context& ctx, std::string_view utterance) {
  static const Expression kAndThem(
      R"(^\s*(?i:und|and)\s+(?i:(?:was\s+ist\s+mit|die|the\s+ones?|those|what\s+about)\s+)?)"
      R"((?P<from>(?i:(?:von|vom|from)\s+))?(?P<name>(?i:(?:der|dem|the)\s+)?)"
      R"(\p{Lu}[\p{L}.'’-]*(?:\s+\p{Lu}[\p{L}.'’-]*)?)\s*[?.!]*$)");
  const std::optional<Match> match = kAndThem.Find(utterance);
  if (!match) return "";
  const std::string name((*match)["name"]);
  const bool is_known =
      match->Has("from") || !road.Person(road.Begin(ctx, {}), name, core::PersonPurpose::kMention).id.empty();
  return is_known ? name : "";
}

}  // namespace

std::optional<core::Understanding> AnotherPerson(const Road& road, const Context& ctx) {
  constexpr std::string_view kAbout[] = {"mail.search", "query.mail", "query.messages"};
  const Parts& parts = road.parts();
  const core::Request& request = *ctx.Get<core::Request>();
  const std::string name = Named(road, ctx, request.text);
  if (name.empty()) return std::nullopt;

  const store::Cards::CardPtr last = parts.cards.Card(ctx.Get<core::Session>()->last_card);
  if (last == nullptr || !last->trace || !last->trace->understood) return std::nullopt;
  const bool is_recent = request.recorded_at - last->recorded_at <= parts.windows.dialog;
  const std::vector<core::Intent>& understood = last->trace->understood->intents;
  if (!is_recent || last->speaker != request.speaker || understood.size() != 1) return std::nullopt;

  core::Intent intent = understood.front();
  if (!Contains(kAbout, intent.capability)) return std::nullopt;
  const std::string slot = intent.capability == "mail.search" ? "from" : "person";
  if (!words::Said(intent, slot).empty()) {
    intent.spans[slot] = name;
    intent.spans.erase("ordinal");
  } else {  // one of those that were told of
    const bool is_chat = intent.capability == "query.messages";
    intent = {.capability = is_chat ? "query.messages" : "query.mail",
              .spans = {{"person", name}, {"scope", "latest"}}};
    if (!is_chat) intent.features = {"full", "pick"};
  }
  return core::Understanding{.intents = {std::move(intent)}, .path = core::path::kFastPath};
}

}  // namespace kesp::pipeline

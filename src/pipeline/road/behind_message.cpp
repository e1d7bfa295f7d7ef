// What is wanted once more: the last question's messages or mails of somebody else, one of them, or the last message
// for another recipient.
#include <algorithm>
#include <string>
#include <string_view>
#include <utility>

#include "base/contains.h"
#include "base/expression.h"
#include "base/text.h"
#include "pipeline/road/behind.h"
#include "pipeline/road/each_recipient.h"
#include "pipeline/road/rewording.h"
#include "pipeline/words/slots.h"

namespace kesp::pipeline {
namespace {

// Whether a message to somebody of this name is read back before it leaves. The directory need not know them.
bool IsReadBack(const Road& road, const Context& ctx, const std::string& name) {
  const Command message = road.Begin(ctx, {.capability = "message.send", .spans = {{"person", name}}});
  return std::ranges::any_of(road.domains(), [&](const auto& domain) { return domain->ReadsBack(message); });
}

// Whom the utterance asks for: "Anna" of "Und die von Anna?" Without a "von" it must be somebody who is known.
std::string Named(const Road& road, const Context& ctx, std::string_view utterance) {
  static const Expression kAndThem(
      R"(^\s*(?:(?i:und|and)\s+(?i:(?:was\s+ist\s+mit|die|the\s+ones?|those|what\s+about)\s+)?|)"
      R"((?P<bare>(?i:die|the\s+ones?))\s+))"
      R"((?P<from>(?i:(?:von|vom|from)\s+))?(?P<name>(?i:(?:der|dem|the)\s+)?)"
      R"(\p{Lu}[\p{L}.'’-]*(?:\s+\p{Lu}[\p{L}.'’-]*)?)\s*[?.!]*$)");
  const std::optional<Match> match = kAndThem.Find(utterance);
  if (!match || (match->Has("bare") && !match->Has("from"))) return "";
  const std::string name((*match)["name"]);
  const bool is_known = match->Has("from") || IsReadBack(road, ctx, name) ||
                        !road.Person(road.Begin(ctx, {}), name, core::PersonPurpose::kMention).id.empty();
  return is_known ? name : "";
}

// "Die zweite", "And the last one, please": one of a list. Empty for any other utterance.
std::string PlaceIn(std::string_view utterance) {
  static const Expression kOne(
      R"((?i)^\s*(?:(?:und|and|nein|no|dann|then|bitte|please)[\s,]+)*(?:die|the)\s+)"
      R"((?P<place>erste|zweite|dritte|vierte|fünfte|sechste|siebte|achte|neunte|zehnte|letzte|vorletzte|nächste|)"
      R"(first|second|third|fourth|fifth|sixth|seventh|eighth|ninth|tenth|last|next))"
      R"((?:\s+one)?(?:[\s,]+(?:bitte|please))?[\s.!?]*$)");
  const std::optional<Match> match = kOne.Find(utterance);
  return match ? text::Lower((*match)["place"]) : "";
}

// "Und Helga auch": the same for her.
std::vector<core::Intent> MessageAlsoTo(const Behind& behind, const core::Action& sent) {
  const std::string name = AlsoTo(behind.request.text);
  const std::string text = sent.params.Text(sent.params.Has("dictated") ? "dictated" : "text");
  if (name.empty() || text.empty() || !IsReadBack(behind.road, behind.ctx, name)) return {};
  return {{.capability = "message.send", .spans = {{"person", name}, {"text", text}}}};
}

// "Nein, um neun", though the message has left: it is written anew, to the same chat.
std::vector<core::Intent> MessageAnew(const Behind& behind, const core::Action& sent) {
  const std::string person = sent.params.Text("person");
  if (sent.status != core::status::kDone || !FindsFault(behind.request.text)) return {};
  if (!IsReadBack(behind.road, behind.ctx, person)) return {};
  Command message = behind.road.Begin(behind.ctx, {.capability = sent.capability});
  message.action = sent;
  const std::optional<std::string> text = Reworded(message, behind.request.text);
  if (!text) return {};
  core::Intent anew = {.capability = sent.capability, .spans = {{"person", person}, {"text", *text}}};
  for (const char* const way : {"channel", "endpoint"}) {
    if (std::string used = sent.params.Text(way); !used.empty()) anew.spans[way] = std::move(used);
  }
  return {std::move(anew)};
}

}  // namespace

std::vector<core::Intent> AboutMessage(const Behind& behind) {
  constexpr std::string_view kAbout[] = {"mail.search", "query.mail", "query.messages"};
  if (behind.last.actions.size() != 1) return {};
  const core::Action& done = behind.last.actions.front();
  const std::string& about = done.capability;
  if (about == "message.send") {
    if (std::vector<core::Intent> also = MessageAlsoTo(behind, done); !also.empty()) return also;
    return MessageAnew(behind, done);
  }
  if (!Contains(kAbout, about)) return {};
  const bool is_chat = about == "query.messages";
  if (const std::string place = PlaceIn(behind.request.text); !place.empty()) {
    if (is_chat) return {{.capability = about, .spans = {{"ordinal", place}}}};
    return {{.capability = "query.mail", .spans = {{"ordinal", place}}, .features = {"full", "bare"}}};
  }

  const std::string name = Named(behind.road, behind.ctx, behind.request.text);
  if (name.empty() || !Contains(kAbout, behind.command.capability)) return {};
  const std::string slot = behind.command.capability == "mail.search" ? "from" : "person";
  if (!words::Said(behind.command, slot).empty()) {
    core::Intent again = behind.command;
    again.spans[slot] = name;
    again.spans.erase("ordinal");
    return {std::move(again)};
  }
  // One of those that were told of.
  core::Intent one = {.capability = is_chat ? "query.messages" : "query.mail",
                      .spans = {{"person", name}, {"scope", "latest"}}};
  if (!is_chat) one.features = {"full", "pick"};
  return {std::move(one)};
}

}  // namespace kesp::pipeline

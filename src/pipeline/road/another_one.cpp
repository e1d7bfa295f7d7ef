#include "pipeline/road/another_one.h"

#include <algorithm>
#include <string>
#include <string_view>
#include <utility>

#include "base/contains.h"
#include "base/expression.h"
#include "base/text.h"
#include "pipeline/road/rewording.h"
#include "pipeline/words/slots.h"

namespace kesp::pipeline {
namespace {

// Whether somebody can be written to by this name, whom the directory need not know.
bool IsReachable(const Road& road, const Context& ctx, const std::string& name) {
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
  const bool is_known = match->Has("from") || IsReachable(road, ctx, name) ||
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

core::Understanding Understood(core::Intent intent) {
  return {.intents = {std::move(intent)}, .path = core::path::kFastPath};
}

std::optional<core::Understanding> MessageAlsoTo(const Road& road, const Context& ctx, const core::Action& sent) {
  const std::string name = AlsoTo(ctx.Get<core::Request>()->text);
  const std::string text = sent.params.Text(sent.params.Has("dictated") ? "dictated" : "text");
  if (name.empty() || text.empty() || !IsReachable(road, ctx, name)) return std::nullopt;
  return Understood({.capability = "message.send", .spans = {{"person", name}, {"text", text}}});
}

// "Nein, um neun", though the message has left: it is written anew.
std::optional<core::Understanding> MessageAnew(const Road& road, const Context& ctx, const core::Action& sent) {
  const std::string& said = ctx.Get<core::Request>()->text;
  if (sent.status != core::status::kDone || !FindsFault(said)) return std::nullopt;
  Command message = road.Begin(ctx, {.capability = sent.capability});
  message.action = sent;
  const std::optional<std::string> text = Reworded(message, said);
  if (!text) return std::nullopt;
  return Understood(
      {.capability = sent.capability, .spans = {{"person", sent.params.Text("person")}, {"text", *text}}});
}

}  // namespace

std::string AlsoTo(std::string_view utterance) {
  static const Expression kAlso(
      R"((?i:^\s*(?:(?P<same>und|and)\s+)?))"
      R"((?i:(?:(?:ja|yes|ok|okay|und|and|bitte|please|schreibe?|schicke?|schick['’]?s|sage?|send|tell|text|)"
      R"(das|es|it|that)[\s,]+)*)"
      R"((?P<same>(?:(?:das|es|it|that)\s+)?(?:auch|also|dasselbe|das\s+gleiche|das\s+selbe|the\s+same(?:\s+thing)?)\s+)?)"
      R"((?:(?:an|to|der|dem)\s+)*)(?P<name>\p{Lu}[\p{L}.'’-]*(?:\s+\p{Lu}[\p{L}.'’-]*)?))"
      R"((?i:(?P<same>\s+(?:auch|too|as\s+well))?[\s.!?]*$))");
  const std::optional<Match> match = kAlso.Find(utterance);
  return match && !(*match)["same"].empty() ? std::string((*match)["name"]) : "";
}

std::string OnlyTo(std::string_view utterance) {
  static const Expression kOnly(
      R"((?i:^\s*(?:(?:nein|nee|no|doch|lieber|bitte|please)[\s,]+)*(?:nur|bloß|only|just)\s+(?:an\s+|to\s+)?)"
      R"((?:der|dem|the)?\s*)(?P<name>\p{Lu}[\p{L}.'’-]*(?:\s+\p{Lu}[\p{L}.'’-]*)?)[\s.!]*$)");
  const std::optional<Match> match = kOnly.Find(utterance);
  return match ? std::string((*match)["name"]) : "";
}

std::optional<core::Understanding> AnotherOne(const Road& road, const Context& ctx) {
  constexpr std::string_view kAbout[] = {"mail.search", "query.mail", "query.messages"};
  const Parts& parts = road.parts();
  const core::Request& request = *ctx.Get<core::Request>();
  const std::string place = PlaceIn(request.text);
  const std::string name = place.empty() ? Named(road, ctx, request.text) : "";
  const bool is_message = !AlsoTo(request.text).empty() || FindsFault(request.text);
  if (name.empty() && place.empty() && !is_message) return std::nullopt;

  const store::Cards::CardPtr last = parts.cards.Card(ctx.Get<core::Session>()->last_card);
  const bool is_recent = last != nullptr && request.recorded_at - last->recorded_at <= parts.windows.dialog;
  if (!is_recent || last->speaker != request.speaker || last->actions.size() != 1) return std::nullopt;
  const std::string& about = last->actions.front().capability;
  if (about == "message.send") {
    if (auto also = MessageAlsoTo(road, ctx, last->actions.front())) return also;
    return MessageAnew(road, ctx, last->actions.front());
  }
  if (!Contains(kAbout, about) || (name.empty() && place.empty())) return std::nullopt;
  const bool is_chat = about == "query.messages";
  if (!place.empty() && is_chat) return Understood({.capability = about, .spans = {{"ordinal", place}}});
  if (!place.empty()) {
    return Understood({.capability = "query.mail", .spans = {{"ordinal", place}}, .features = {"full", "bare"}});
  }

  if (!last->trace || !last->trace->understood || last->trace->understood->intents.size() != 1) return std::nullopt;
  core::Intent intent = last->trace->understood->intents.front();
  if (!Contains(kAbout, intent.capability)) return std::nullopt;
  const std::string slot = intent.capability == "mail.search" ? "from" : "person";
  if (!words::Said(intent, slot).empty()) {
    intent.spans[slot] = name;
    intent.spans.erase("ordinal");
    return Understood(std::move(intent));
  }
  // One of those that were told of.
  core::Intent one = {.capability = is_chat ? "query.messages" : "query.mail",
                      .spans = {{"person", name}, {"scope", "latest"}}};
  if (!is_chat) one.features = {"full", "pick"};
  return Understood(std::move(one));
}

}  // namespace kesp::pipeline

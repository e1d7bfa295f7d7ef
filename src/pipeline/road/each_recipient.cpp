/*
 * Splits a message for several people into single ones, each shown and sent before the next comes
 * up. Handle keeps the first name as "person", puts the rest into the span kOthers and sends the
 * command down the road again. CarryOut sends that message and gives the rest back to the road as
 * a new intent, so the list gets shorter by a name each time. Between the two steps the remaining
 * names live in the intent alone; the domain itself keeps no changing state.
 */
#include "pipeline/road/each_recipient.h"

#include <algorithm>
#include <memory>
#include <utility>

#include "base/contains.h"
#include "base/expression.h"
#include "base/text.h"
#include "pipeline/road/finish.h"

namespace kesp::pipeline {
namespace {

constexpr std::string_view kJoint = " und ";

// "Mira" and "Helga" of "Mira und Helga".
std::vector<std::string> EachOf(std::string_view names) {
  // A comma and a following "und" count as one joint, so "Mira, Helga und Jonas" gives three
  // names. Text without a joint comes back whole as the one element, and a trailing comma leaves
  // an empty last element, which IsKnown turns down.
  static const Expression kBetween(R"((?i)\s*,\s*(?:(?:und|and)\s+)?|\s+(?:und|and|&)\s+(?:an\s+|to\s+)?)");
  std::vector<std::string> each;
  size_t start = 0;
  for (const Match& joint : kBetween.FindAll(names)) {
    each.emplace_back(names.substr(start, joint.start() - start));
    start = joint.start() + joint[0].size();
  }
  each.emplace_back(names.substr(start));
  return each;
}

// Asked for whatever the settings say: each message then leaves with a yes of its own, whose card tells of it.
core::Intent ShownFirst(core::Intent message) {
  constexpr char kShowFirst[] = "show_first";
  if (!message.Has(kShowFirst)) message.features.emplace_back(kShowFirst);
  return message;
}

}  // namespace

std::string AlsoTo(std::string_view utterance) {
  static const Expression kAlso(
      R"((?i:^\s*(?:(?P<same>und|and)\s+)?(?:(?:ja|yes|ok|okay|und|and|aber|but|bitte|please|)"
      R"(schreibe?|schicke?|schick['’]?s|sage?|send|tell|text|das|es|it|that)[\s,]+)*)"
      R"((?P<same>(?:(?:das|es|it|that)\s+)?(?:auch|also|dasselbe|das\s+gleiche|das\s+selbe|the\s+same(?:\s+thing)?)\s+)?)"
      R"((?:(?:an|to|der|dem)\s+)*)(?P<name>\p{Lu}[\p{L}.'’-]*(?:\s+\p{Lu}[\p{L}.'’-]*)?))"
      R"((?i:(?P<same>\s+(?:auch|too|as\s+well))?[\s.!?]*$))");
  // A name alone does not do: "An Mira" matches with nothing in "same" and gives an empty string,
  // "Auch an Mira" gives "Mira".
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

std::optional<Reply> EachRecipient::Handle(Command command) const {
  const std::vector<std::string> names = NamesIn(command);
  if (names.empty()) return std::nullopt;
  if (!command.interactive()) return End(command, core::status::kInbox, "several recipients need a dialog");
  Command first = command;
  // "Mira, Helga und Jonas" becomes person "Mira" and others "Helga und Jonas". NamesIn finds
  // nothing to split in a single name, so this domain steps aside if the command comes round to it
  // again.
  first.intent.spans["person"] = names.front();
  first.intent.spans[kOthers] = text::Join({names.begin() + 1, names.end()}, kJoint);
  first.intent = ShownFirst(std::move(first.intent));
  Reply reply = road_.Handle(first);
  const bool is_kept =
      reply.action.status == core::status::kDraft && !reply.question;  // and nobody asks for the others
  return is_kept ? End(command, core::status::kInbox, "several recipients, and messages stay drafts") : reply;
}

std::optional<Reply> EachRecipient::CarryOut(Command command) const {
  core::Intent& intent = command.intent;
  if (command.Said(kOthers).empty()) return std::nullopt;
  std::vector<std::string> others = EachOf(command.Said(kOthers));
  const std::string recipient = command.action.params.Text("person");
  std::erase_if(others, [&](const std::string& name) {  // "Nein, an Helga", who is the next one
    return !recipient.empty() && road_.Person(command, name, core::PersonPurpose::kMessage).id == recipient;
  });
  // Taken out before sending: should the message reach this method again by way of the road, it
  // counts as one without others.
  intent.spans.erase(kOthers);
  Reply sent = Send(command);
  if (sent.question || others.empty()) return sent;

  // The remaining names are joined in a form that EachOf can split, so Handle treats them like a
  // fresh list: "Helga und Jonas" asks about Helga and keeps Jonas for later.
  core::Intent next = {
      .capability = intent.capability, .spans = {{"person", text::Join(others, kJoint)}}, .features = intent.features};
  for (const char* const slot : {"account", "channel", "clause", "emoji", "identity", "reported", "subject", "text"}) {
    if (std::string said = command.Said(slot); !said.empty()) next.spans[slot] = std::move(said);
  }
  Reply asked = road_.Handle(command.ctx, ShownFirst(std::move(next)), command.place + 1);
  const core::Request& request = command.request();
  // Worded before the next question moves in. With a question and an empty say, Spoken would give
  // the question alone, and the user would not hear that the first message has gone.
  sent.say = Spoken(road_.parts(), request, sent);
  if (asked.question) {
    sent.question = std::move(asked.question);
  } else {
    sent.say += " " + Spoken(road_.parts(), request, asked);
  }
  return sent;
}

// By whoever would do so without this domain.
Reply EachRecipient::Send(const Command& message) const {
  for (const std::unique_ptr<Domain>& domain : road_.domains()) {
    // Without leaving itself out, this domain would call its own CarryOut again.
    if (domain.get() == this || !Contains(domain->Capabilities(), capability_)) continue;
    if (std::optional<Reply> reply = domain->CarryOut(message)) return *std::move(reply);
  }
  const Result<Reply> reply = road_.Try(message);
  return reply ? *reply : Fail(message, reply.error());
}

bool EachRecipient::ReadsBack(const Command& message) const {
  if (message.intent.capability != capability_) return false;
  const std::vector<std::string> names = NamesIn(message);
  return !names.empty() &&
         std::ranges::all_of(names, [&](const std::string& name) { return OthersReadBack(message, name); });
}

std::vector<std::string> EachRecipient::NamesIn(const Command& message) const {
  const std::string said = message.Said("person");
  std::vector<std::string> names = EachOf(said);
  const auto is_known = [&](const std::string& name) { return IsKnown(message, name); };
  // The whole text is looked up too, so that a contact whose own name holds an "und" is not split.
  // One unknown name among several also means no split.
  const bool are_several = names.size() > 1 && !is_known(said) && std::ranges::all_of(names, is_known);
  return are_several ? names : std::vector<std::string>();
}

bool EachRecipient::IsKnown(const Command& message, std::string_view name) const {
  if (text::Trim(name).empty()) return false;
  const core::PersonValue person = road_.Person(message, name, core::PersonPurpose::kMessage);
  const bool is_sure = !person.id.empty() && person.certainty == core::certainty::kSure;
  return is_sure || OthersReadBack(message, name);
}

bool EachRecipient::OthersReadBack(Command message, std::string_view name) const {
  message.intent.spans["person"] = name;
  return std::ranges::any_of(road_.domains(), [&](const std::unique_ptr<Domain>& domain) {
    // ReadsBack of this domain calls this method, so asking itself would not end.
    return domain.get() != this && domain->ReadsBack(message);
  });
}

}  // namespace kesp::pipeline

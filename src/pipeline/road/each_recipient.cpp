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

}  // namespace

std::optional<Reply> EachRecipient::Handle(Command command) const {
  const std::vector<std::string> names = NamesIn(command);
  if (names.empty()) return std::nullopt;
  if (!command.interactive()) return End(command, core::status::kInbox, "several recipients need a dialog");
  command.intent.spans["person"] = names.front();
  command.intent.spans[kOthers] = text::Join({names.begin() + 1, names.end()}, kJoint);
  return road_.Handle(command);
}

std::optional<Reply> EachRecipient::CarryOut(Command command) const {
  core::Intent& intent = command.intent;
  const std::string others = command.Said(kOthers);
  if (others.empty()) return std::nullopt;
  intent.spans.erase(kOthers);
  Reply sent = Send(command);
  if (sent.question) return sent;  // it has not gone yet

  core::Intent next = {.capability = intent.capability, .spans = {{"person", others}}, .features = intent.features};
  for (const char* const slot : {"account", "channel", "clause", "emoji", "identity", "reported", "subject", "text"}) {
    if (std::string said = command.Said(slot); !said.empty()) next.spans[slot] = std::move(said);
  }
  Reply asked = road_.Handle(command.ctx, std::move(next), command.place + 1);
  const core::Request& request = command.request();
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
    if (domain.get() == this || !Contains(domain->Capabilities(), capability_)) continue;
    if (std::optional<Reply> reply = domain->CarryOut(message)) return *std::move(reply);
  }
  const Result<Reply> reply = road_.Try(message);
  return reply ? *reply : Fail(message, reply.error());
}

bool EachRecipient::ReadsBack(const Command& message) const {
  return message.intent.capability == capability_ && !NamesIn(message).empty();
}

std::vector<std::string> EachRecipient::NamesIn(const Command& message) const {
  static const Expression kBetween(R"((?i)\s*,\s*(?:(?:und|and)\s+)?|\s+(?:und|and|&)\s+(?:an\s+|to\s+)?)");
  const std::string said = message.Said("person");
  const std::vector<Match> joints = kBetween.FindAll(said);
  if (joints.empty() || IsKnown(message, said)) return {};
  std::vector<std::string> names;
  size_t start = 0;
  for (const Match& joint : joints) {
    names.push_back(said.substr(start, joint.start() - start));
    start = joint.start() + joint[0].size();
  }
  names.push_back(said.substr(start));
  const bool are_known = std::ranges::all_of(names, [&](const std::string& name) { return IsKnown(message, name); });
  return are_known ? names : std::vector<std::string>();
}

bool EachRecipient::IsKnown(Command message, std::string_view name) const {
  if (text::Trim(name).empty()) return false;
  const core::PersonValue person = road_.Person(message, name, core::PersonPurpose::kMessage);
  if (!person.id.empty() && person.certainty == core::certainty::kSure) return true;
  message.intent.spans["person"] = name;
  return std::ranges::any_of(road_.domains(), [&](const std::unique_ptr<Domain>& domain) {
    return domain.get() != this && domain->ReadsBack(message);
  });
}

}  // namespace kesp::pipeline

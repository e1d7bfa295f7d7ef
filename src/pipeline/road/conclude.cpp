// What may be done, and what follows from that.
#include <algorithm>

#include "base/contains.h"
#include "base/text.h"
#include "pipeline/road/domain.h"

namespace kesp::pipeline {
namespace {

using core::Verdict;

bool MayDo(const core::Decision& decision) {
  return decision.verdict == Verdict::kExecute || decision.verdict == Verdict::kExecuteMarked;
}

// What an agent was asked for and kesp does itself waits for a yes.
void AskForAgent(core::Decision& decision, bool interactive) {
  // Asks, inbox and rejected verdicts stay as they are, so this only makes a permission stricter.
  // A draft goes on, since its level may still change.
  if (!MayDo(decision) && decision.verdict != Verdict::kDraft) return;
  decision.verdict = Verdict::kDraft;
  decision.rules.emplace_back("A1");
  std::string_view why;
  if (!interactive) {
    // Overrides even a "J", because Conclude adds a question only to drafts of level "J".
    decision.level = "E";
    why = "asked of an agent on a one-way device: draft";
  } else if (decision.level != "J" && decision.level != "E") {
    decision.level = "J";
    why = "asked of an agent: read back, only after a yes";
  }
  // An interactive command already at "J" or "E" leaves `why` empty: it gets the rule, but its
  // reason stays the same.
  if (!why.empty()) decision.reason += Format("{}{}", decision.reason.empty() ? "" : "; ", why);
}

bool IsDoubtful(const core::Action& action, std::string_view slot) {
  return std::ranges::any_of(action.assumptions, [slot](const core::Assumption& assumption) {
    return assumption.slot == slot && core::Rank(assumption.certainty) >= core::Rank(core::certainty::kAmbiguous);
  });
}

// What the user must say before the command can go on; a yes when no slot is open.
core::Question Next(const Command& command, const capability::Capability* capability) {
  if (capability == nullptr) return {};
  for (const capability::Slot& slot : capability->slots) {
    const bool is_doubtful = IsDoubtful(command.action, slot.name);
    // Slots are tried in the capability's own order and the first open one wins, so each question
    // is about one slot.
    if (!is_doubtful && !Contains(command.missing, slot.name)) continue;
    core::Question question{.slot = slot.name};
    // A person who is missing rather than doubtful gets no choices; the Listener then fills the
    // slot from free words instead of picking a candidate.
    if (is_doubtful && slot.name == "person" && command.person) question.choices = command.person->candidates;
    return question;
  }
  // The empty slot is what makes the Listener treat the answer as a yes or no.
  return {};
}

}  // namespace

void AskFirst(core::Decision& decision) {
  // Drafts, inbox and rejected verdicts are not raised to a question.
  if (MayDo(decision)) decision.verdict = Verdict::kAsk;
}

core::Decision Road::Decide(const Command& command) const {
  const core::Params& params = command.action.params;
  core::Decision decision = parts_.policy.Decide({
      .request = command.request(),
      .capability = Known(command.intent.capability),
      .intent = command.intent,
      .certainty = command.action.certainty,
      .missing = command.missing,
      .recipient = command.person ? &*command.person : nullptr,
      .text = params.Text(command.intent.capability == "message.react" ? "emoji" : "text"),
  });
  // Whoever only asks may always do so, but must say what, and about whom.
  if (MayDo(decision) && (!command.missing.empty() || IsDoubtful(command.action, "person"))) {
    AskFirst(decision);
    decision.reason = "not clear what is asked for";
  }
  // Comes after the check for open slots: a delegated command with a missing slot has gone from
  // execute to ask by now and stays there, while a complete one becomes a draft.
  if (command.intent.Has("delegated")) AskForAgent(decision, command.interactive());
  return decision;
}

Reply Road::Conclude(const Command& command, const core::Decision& decision) const {
  // The copy carries level, reason and rules into whatever ends the command; the caller's command
  // stays unchanged.
  Command decided = command;
  core::Action& action = decided.action;
  action.message_level = decision.level;
  action.reason = decision.reason;
  action.rules.insert(action.rules.end(), decision.rules.begin(), decision.rules.end());
  switch (decision.verdict) {
    case Verdict::kExecute:
    case Verdict::kExecuteMarked: return CarryOut(decided);
    case Verdict::kAsk: {
      core::Question question = Next(decided, Known(decided.intent.capability));
      question.text = decision.question;
      return Ask(decided, std::move(question));
    }
    case Verdict::kDraft: {
      Reply reply = End(decided, core::status::kDraft);
      if (decided.interactive() && decision.level == "J") {
        // Only the question is taken from Ask; the action stays the one End gave.
        reply.question = Ask(decided, {.unasked = core::status::kDraft}).question;
      }
      Note(decided, reply.action);
      return reply;
    }
    case Verdict::kInbox: return End(decided, core::status::kInbox);
    // Leaves the switch for the rejecting end below, which also takes a verdict that matches no
    // case.
    case Verdict::kReject: break;
  }
  return End(decided, core::status::kRejected);
}

}  // namespace kesp::pipeline

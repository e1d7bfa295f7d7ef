// How a domain takes part in the pipeline: it takes the commands of its capabilities, and leaves to the general road
// what all commands have in common.
//
//   std::optional<Reply> Calendar::Handle(Command command) const {  // "Verschieb den Termin mit Anna auf morgen"
//     const Result<std::vector<core::Event>> events = Fitting(command);
//     if (!events) return Fail(command, events.error());
//     if (events->empty()) return End(command, core::status::kRejected, "no event fits");
//     if (events->size() > 1) return Ask(command, {.slot = "event_id", .choices = Labels(*events)});
//     …
//     core::Decision decision = road_.Decide(command);
//     if (!events->front().attendees.empty()) AskFirst(decision);
//     return road_.Conclude(command, decision);
//   }
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/context.h"
#include "core/action.h"
#include "core/card.h"
#include "core/intent.h"
#include "core/ports/decider.h"
#include "core/ports/person_resolver.h"
#include "core/ports/time_resolver.h"
#include "core/question.h"
#include "core/request.h"
#include "core/session.h"
#include "pipeline/road/parts.h"

namespace kesp::pipeline {

// Whether private things may be told and done: it is known who speaks, and no public room hears it.
inline bool IsPrivate(const core::Request& request) { return !request.speaker.empty() && !request.room_public; }

// An understood intent on its way, and the action that comes of it. Copies may be changed and kept.
struct Command {
  Context ctx;  // holds the request and its session as it began
  const Language& language;
  core::Intent intent;
  int place = 0;  // of the action in its card
  core::Action action;
  std::optional<core::PersonValue> person;  // whom it is about or for
  std::vector<std::string> missing = {};    // required slots that nothing fills

  const core::Request& request() const { return *ctx.Get<core::Request>(); }
  const core::Session& session() const { return *ctx.Get<core::Session>(); }
  bool interactive() const { return request().mode == core::mode::kInteractive; }

  bool is_private() const { return IsPrivate(request()); }

  // The words that fill a slot, without white space around them; empty for none.
  std::string Said(std::string_view slot) const;

  // For what may happen once: the same for a repeat of the request.
  std::string Key() const;
};

struct Reply {
  core::Action action;
  std::string say = {};  // in place of the language's words
  std::optional<core::Question> question = {};
};

// The ways in which a command ends. What it has found so far stays in its action, and its reason without a new one.
// `failure` is the kind of failure that the language has words for, such as "no_room".
Reply End(const Command& command, core::Status status, std::string_view reason = "", std::string_view failure = "");
Reply Fail(const Command& command, const Error& error);

// Asks back, in the language's words where the question has none. Where nobody can be asked, the action ends as the
// question says.
Reply Ask(const Command& command, core::Question question);

// Reads a list out from the action's "offset" on, and goes on after a yes when `items`, all that it has, are more than
// are spoken at once. The list's own words ask for that.
Reply ReadOut(const Command& command, size_t items);

// The action takes place then. A time that is not sure lowers its certainty.
void SetTime(core::Action& action, const core::TimeValue& time);

// The command is about this person, or for them. One who is not sure lowers its certainty.
void SetPerson(Command& command, core::PersonValue person);

// What may be done is done only after a yes: others are told of it, or much is lost.
void AskFirst(core::Decision& decision);

// What a message says that was dictated in reported speech becomes direct speech, as its recipient is spoken to.
void SpeakDirectly(Command& message);

// One domain. All operations may run for many requests at once.
class Domain {
 public:
  virtual ~Domain() = default;

  virtual std::vector<std::string_view> Capabilities() const = 0;

  // Decides what becomes of a command. What it leaves goes to the next domain, and at last to the general road.
  virtual std::optional<Reply> Handle(Command command) const = 0;

  // Carries out what was decided, or got a yes. What it leaves goes to the capability's target.
  virtual std::optional<Reply> CarryOut(Command) const { return std::nullopt; }

  // Takes back what it has carried out, for a "system.undo", and tells how things are then. What it leaves is taken
  // back by the capability's target.
  virtual std::optional<Reply> Undo(const Command& /*undo*/, const core::Action& /*done*/) const {
    return std::nullopt;
  }

  // A command that waits for an answer, as it is meant after one that only its domain understands: "Lieber per Signal",
  // "Nein, auf dem Handy". `said` begins behind the no.
  virtual std::optional<core::Intent> PutRight(const Command& /*waiting*/, std::string_view /*said*/) const {
    return std::nullopt;
  }

  // Whether it reads this message back before it leaves.
  virtual bool ReadsBack(const Command&) const { return false; }

  // Notes in the next session what was heard, once the card is finished. All sessions wait for it.
  virtual void Finished(const Context&, const core::Card&, core::Session&) const {}
};

// The general road. All operations but Add may run for many requests at once.
class Road final {
 public:
  explicit Road(const Parts& parts) : parts_(parts) {}

  Road(const Road&) = delete;
  Road& operator=(const Road&) = delete;

  const Parts& parts() const { return parts_; }

  // Domains are asked in the order in which they were added, before the first request.
  void Add(std::unique_ptr<Domain> domain);
  const std::vector<std::unique_ptr<Domain>>& domains() const { return domains_; }

  // Whether a domain takes the commands of this capability.
  bool Serves(std::string_view capability) const;

  // From the start, whatever its action says: the domains, then Fill, Decide and Conclude. A domain may hand in a
  // command with another intent: a message that is really a mail.
  Reply Handle(const Command& command) const;

  // The same for an intent of a card. What breaks on the way ends in the inbox.
  Reply Handle(const Context& ctx, core::Intent intent, int place) const;

  // What was decided, or got a yes: the domains, then the capability's target. What was done is noted for whoever asks
  // for recent people and actions.
  Reply CarryOut(const Command& command) const;

  // What the capability's target makes of it. Fails when the target does, and can then be tried again.
  Result<Reply> Try(const Command& command) const;

  // The command of an intent. `ctx` holds the request and the session.
  Command Begin(const Context& ctx, core::Intent intent, int place = 0) const;

  // Spans become parameters, time and person are resolved.
  void Fill(Command& command) const;

  core::Decision Decide(const Command& command) const;

  // Carries out, asks, files or refuses, as decided. It asks for the first slot that is missing or in doubt, and when
  // there is none for a yes.
  Reply Conclude(const Command& command, const core::Decision& decision) const;

  core::PersonValue Person(const Command& command, std::string_view name, core::PersonPurpose purpose) const;

  // Waits for `work` as long as `patience`; what comes later is settled when it comes, and the reply is "handed_over"
  // until then. Devices that take no late answers wait to the end.
  Reply Later(const Command& command, Duration patience, const std::function<Reply(Command)>& work) const;

  // A result that comes after its card: it joins the card, is published, and the device is told. An action without a
  // capability leaves the card alone; of one without a certainty, a mere receipt, only status, reason and target id
  // join it. Nobody but an agent can still ask, and only where no question of kesp's own is open.
  void Settle(const Command& command, const Reply& reply) const;

  // Between these two calls a request has no card yet, and what is settled for it waits for the second one.
  void Hold(const std::string& request_id) const;
  void Release(const std::string& request_id) const;

 private:
  const capability::Capability* Known(std::string_view capability) const;  // null for what the catalogue lacks
  Reply ByTarget(const Command& command) const;
  void Note(const Command& command, const core::Action& action) const;

  const Parts& parts_;
  std::vector<std::unique_ptr<Domain>> domains_;

  mutable std::mutex mutex_;  // guards what stands below
  mutable std::map<std::string, std::vector<std::pair<Command, Reply>>>
      early_;  // by the requests that have no card yet
};

}  // namespace kesp::pipeline

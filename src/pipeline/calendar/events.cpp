/*
 * Carries out one spoken command about calendar events: finds the event it means, checks what the
 * calendar allows, and answers, asks back or passes the change on. Events::Handle looks up the
 * capability in kOperations and runs the method found there on a Handler made for this one
 * command. The methods gather what they learn in the parameters of the command's action, which the
 * reply is made from. A path ends early through End, Ask or Fail; creating and changing otherwise
 * go through Handler::Conclude, which adds the rules for confirmation to the road's decision.
 */
#include "pipeline/calendar/events.h"

#include <algorithm>
#include <chrono>
#include <memory>
#include <string>
#include <utility>

#include "base/contains.h"
#include "base/text.h"
#include "pipeline/calendar/guests.h"
#include "pipeline/calendar/new_event.h"
#include "pipeline/calendar/search.h"
#include "pipeline/road/filling.h"

namespace kesp::pipeline {
namespace {

using capability::CalendarCaps;
using core::status::kDone;
using core::status::kInbox;
using core::status::kRejected;

// Where nothing else is bound to a question about events, whoever tells what is on can answer it.
std::shared_ptr<capability::Target> TargetOf(const capability::Registry& targets, std::string_view capability) {
  // The fallback holds for questions only. A change with no target of its own gets null, which
  // leaves both `events_` and `caps_` unset, so that Change refuses it.
  std::shared_ptr<capability::Target> target = targets.For(capability);
  return target == nullptr && capability.starts_with("query.") ? targets.For("query.calendar") : target;
}

// One command, and what becomes of it.
class Handler final {
 public:
  Handler(const Road& road, const EventRules& rules, Command command)
      : road_(road),
        rules_(rules),
        command_(std::move(command)),
        target_(TargetOf(road.parts().targets, command_.intent.capability)),
        events_(dynamic_cast<capability::EventQuerier*>(target_.get())) {
    // A target that is no writer leaves `caps_` empty, which is not the same as a calendar that
    // allows nothing: Create goes on without caps, Change stops.
    if (const auto* const writer = dynamic_cast<capability::CalendarWriter*>(target_.get())) caps_ = writer->Caps();
    params().Set("now", Rfc3339(command_.request().recorded_at));  // questions tell times as seen from then
  }

  // Refusals come before questions, so that nobody is asked for details of an event that cannot be
  // created. A target without caps may still take the event, but not invitations, which need a
  // calendar that is known to notify.
  Reply Create() {
    if (caps_ && !caps_->create) return Refuse("the calendar cannot create events", "read_only");
    const bool invites = !command_.Said("invite").empty();
    if (invites && (!caps_ || !caps_->notify)) {
      return Refuse("this calendar cannot send invitations", "no_invite", "CAL7");
    }
    road_.Fill(command_);
    ReadTitle(command_);
    if (std::optional<core::Question> question = AskHalfOfDay(command_)) return Ask(command_, *std::move(question));
    // A reply from Invite means that one of the guests is not settled, and ends the attempt here.
    // Otherwise the ids of all guests are in the parameters by now.
    if (invites) {
      if (std::optional<Reply> reply = Invite(command_, road_)) return *std::move(reply);
    }
    return Conclude(invites ? "CAL7" : "", "an invitation reaches others");
  }

  Reply TellFree() {
    if (events_ == nullptr) return Refuse("no calendar connected that can answer this", "no_calendar");
    const Time now = command_.request().recorded_at.In(command_.language.zone);
    const std::string said = command_.Said("time");
    std::optional<core::Window> window = command_.language.times->WindowOf(said, now);
    // The words that were not understood leave the command before it is kept with the question, so
    // that they do not stand in the slot that the answer is to fill.
    if (!window) {
      command_.action.reason = "time not understood";
      command_.action.certainty = core::certainty::kNotUnderstood;
      command_.intent.spans.erase("time");
      return Ask(command_, {.slot = "time"});
    }
    // Asked at noon about today, the window shrinks to noon until midnight, and a breakfast from 8
    // to 9 no longer counts. Windows that lie wholly ahead or wholly behind stay as they are.
    if (window->from < now && now < window->to) window->from = now;  // what is over keeps nobody busy
    if (window->clock) params().Set("at", Rfc3339(window->from.WholeSeconds()));
    params().Set("when", said);
    const Result<std::vector<core::Event>> events = List(command_, *events_, *window);
    // A failed listing has to end here: taken for an empty one, it would tell the speaker that the
    // time is free.
    if (!events) return Fail(command_, events.error());
    SetEvents(*events);
    params().Set("free", events->empty());
    return End(command_, kDone);
  }

  // Several fitting events are no problem here, unlike in Change: all the likeliest are told, in
  // order of time. None at all is an answer too, with "found" at 0.
  Reply TellWhen() {
    if (events_ == nullptr) return Refuse("no calendar connected that can answer this", "no_calendar");
    Result<std::vector<Match>> matches = Search(command_, *events_, rules_.search_days);
    if (!matches) return Fail(command_, matches.error());
    std::vector<core::Event> events;
    for (Match& match : Likeliest(*std::move(matches))) events.push_back(std::move(match.event));
    std::ranges::stable_sort(events, {}, &core::Event::start);
    SetEvents(events);
    params().Set("found", events.size());
    return End(command_, kDone);
  }

  // Moves, cancels or deletes an event.
  Reply Change() {
    // The rights are checked before the search, so a calendar that cannot be changed is not
    // searched in vain. Cancelling and deleting share the right to remove.
    if (!caps_) return Refuse("no calendar connected that can change events", "no_calendar");
    if (!(Is("event.move") ? caps_->update : caps_->remove)) {
      return Refuse("the calendar cannot change events", "read_only");
    }
    if (events_ == nullptr) return Refuse("no calendar connected that can answer this", "no_calendar");
    Result<std::vector<Match>> matches = Search(command_, *events_, rules_.search_days);
    if (!matches) return Fail(command_, matches.error());
    // Just one event may be left for the change to go on. With none or several it ends in NotFound
    // or AskWhich, and nothing is changed on a guess.
    const std::vector<Match> meant = Likeliest(*std::move(matches));
    if (meant.empty()) return NotFound();
    if (meant.size() > 1) return AskWhich(meant);

    const core::Event& event = meant.front().event;
    // Resolved before the two refusals below, so that their answers can name the event and its
    // organizer.
    Resolve(event);
    if (event.id.empty()) return Refuse("this event cannot be changed here", "read_only");
    if (event.read_only) return Refuse("this event cannot be changed here", "event_read_only");
    // Attendees hear of a move or a cancellation if the calendar can tell them; a plain deletion
    // stays silent.
    params().Set("notify", !event.attendees.empty() && caps_->notify && !Is("event.delete"));
    road_.Fill(command_);
    if (!Is("event.move")) return Conclude();
    // NewTime takes the first word of what was said and so needs a text that is not empty. Without
    // a time the command goes on as it is, and the speaker is asked "Wann?".
    if (!command_.Said("time").empty()) MoveTo(NewTime(event));
    return Conclude(DoubtOfMove(meant.front()), "moving this event needs a confirmation");
  }

 private:
  core::Params& params() { return command_.action.params; }
  bool Is(std::string_view capability) const { return command_.intent.capability == capability; }

  // Ends in the inbox, with `why` for the answer and the rule in front of the reason: "CAL4: the
  // calendar cannot create events".
  Reply Refuse(std::string_view reason, const char* why, const char* rule = "CAL4") {
    params().Set("why", why);
    command_.action.rules.emplace_back(rule);
    return End(command_, kInbox, Format("{}: {}", rule, reason));
  }

  Reply NotFound() {
    params().Set("found", 0);
    params().Set("why", "not_found");
    command_.action.rules.emplace_back("CAL5");
    // In a dialogue the command is over with the answer; without one it is kept in the inbox.
    return End(command_, command_.interactive() ? kRejected : kInbox, "no event fits");
  }

  // Each choice pairs a label to be spoken with the event's identity, the same value that Resolve
  // keeps in the slot "event_id".
  Reply AskWhich(const std::vector<Match>& matches) {
    core::Question question{.slot = "event_id"};
    for (const Match& match : matches) {
      question.choices.push_back(
          {command_.language.speech->EventLabel(match.event, command_.request().recorded_at), IdentityOf(match.event)});
    }
    params().Set("found", matches.size());
    params().Set("why", "several");
    command_.action.rules.emplace_back("CAL6");
    command_.action.certainty = core::certainty::kAmbiguous;
    command_.action.reason = Format("{} events fit", matches.size());
    return Ask(command_, std::move(question));
  }

  void SetEvents(const std::vector<core::Event>& events) {
    json::Array list;
    for (const core::Event& event : events) list.push_back(json::ToValue(event));
    params().Set("events", std::move(list));
  }

  // From here on this event is meant, also behind a question for its new time.
  void Resolve(const core::Event& event) {
    command_.intent.spans["event_id"] = IdentityOf(event);
    // The action gets the bare id together with its calendar, while the slot above holds what
    // IdentityOf gives. The keys set under a condition below are absent, not empty, where the
    // event has no such value.
    params().Set("event_id", event.id);
    params().Set("event_calendar", event.calendar);
    params().Set("resolved", event.title);
    params().Set("resolved_start", Rfc3339(event.start));
    if (event.end.IsSet()) params().Set("resolved_end", Rfc3339(event.end));
    if (event.all_day) params().Set("resolved_all_day", true);
    const std::vector<std::string>& attendees = event.attendees;
    if (!attendees.empty()) params().Set("attendees", json::Array(attendees.begin(), attendees.end()));
    if (!event.organizer.empty()) params().Set("organizer", event.organizer);
  }

  // "Eine Stunde später" counts from the event, all else is a time. "To 9" does not end then.
  core::TimeValue NewTime(const core::Event& event) const {
    constexpr std::string_view kTo[] = {"auf", "to"};
    std::string_view said = command_.intent.spans.at("time");
    const std::string_view lead = text::Words(said).front();
    // Drops only a leading "auf" or "to": "auf Donnerstag" becomes "Donnerstag". `said` stays a
    // view into the command's span, so the span must not change while it is in use.
    if (Contains(kTo, text::Lower(lead))) said = text::Trim(said.substr(said.find(lead) + lead.size()));
    const std::optional<Duration> later = LaterBy(command_, said);
    // All-day events shift by whole days only. A week is 168 hours and leaves no rest by 24, so it
    // is added; an hour leaves a rest of 1, and the words are read as a time instead.
    if (!later || (event.all_day && *later % std::chrono::hours(24) != Duration())) {
      return command_.language.times->Moved(said, event, command_.request().recorded_at);
    }
    // Adds to the reading of the clock, not to the time elapsed: an event at 9 that moves by a
    // week is at 9 again, even if the clocks change in between. All-day events keep their own
    // zone.
    const auto moved = [&](const Time& time) {
      const Time own = event.all_day ? time : time.In(command_.language.zone);
      return Time::At(own.Reading() + std::chrono::floor<std::chrono::seconds>(*later).count(), own.zone());
    };
    // An end that lies before the start counts as the start, so that the moved event does not end
    // before it begins.
    core::TimeValue time = {.type = event.all_day ? "allday" : "point",
                            .start = moved(event.start),
                            .end = moved(std::max(event.end, event.start)),
                            .certainty = core::certainty::kSure};
    // Nothing is moved into the past without asking: on 11 March, "ten days earlier" for an event
    // on 19 March gives 9 March and leads back to the question. An all-day event has passed only
    // once its end has, so one that is still going on is accepted.
    const bool has_passed = (event.all_day ? *time.end : *time.start) <= command_.request().recorded_at;
    if (has_passed) time.certainty = core::certainty::kAmbiguous;
    return time;
  }

  void MoveTo(core::TimeValue time) {
    const std::optional<Duration> length = LengthOf(command_, command_.Said("duration"));
    const bool is_all_day = time.type == "allday";
    // A length that was said replaces the old end: a start at 10:00 and half an hour give 10:30.
    // All-day times ignore it.
    if (length && time.start && !is_all_day) time.end = *time.start + *length;
    if (is_all_day) params().Set("all_day", true);
    SetTime(command_.action, time);
  }

  // The rule by which the move needs a yes; empty for none.
  std::string_view DoubtOfMove(const Match& match) const {
    // The first reason that applies wins: other people, then a loose match, then the setting. A
    // score of exactly 0.9 still counts as sure.
    constexpr double kSure = 0.9;
    if (!match.event.attendees.empty()) return "CAL1";
    if (match.score < kSure) return "CAL2";
    return rules_.confirms_all_moves ? "CAL3" : "";
  }

  // With a `rule`, what may be done is done only after a yes.
  Reply Conclude(std::string_view rule = "", std::string_view reason = "") {
    // The verdict before and after AskFirst tells whether the rule made a difference. If not, the
    // decision keeps its own rules and reason, and `rule` is not recorded.
    core::Decision decision = road_.Decide(command_);
    const core::Verdict verdict = decision.verdict;
    if (!rule.empty()) AskFirst(decision);
    const bool needs_yes = decision.verdict != verdict;
    if (needs_yes) {
      decision.rules.emplace_back(rule);
      decision.reason = Format("{}: {}", rule, reason);
    }
    const bool removes = Is("event.cancel") || Is("event.delete");
    // Nobody can say yes outside a dialogue, so the answer has to tell why nothing happened.
    // Removals get this note whatever the verdict is.
    if ((needs_yes || removes) && !command_.interactive()) params().Set("why", "needs_yes");
    return road_.Conclude(command_, decision);
  }

  const Road& road_;
  const EventRules& rules_;
  // Declared before `target_` and `events_`, since the constructor finds the target by this
  // command's capability and `events_` by the target. Another order would read members that are
  // not yet made.
  Command command_;
  // Keeps the target alive for as long as `events_` points to it.
  const std::shared_ptr<capability::Target> target_;
  capability::EventQuerier* const events_;  // null when the target tells of none
  std::optional<CalendarCaps> caps_;        // none for a target that is no calendar
};

// Both Capabilities and Handle read this table, so a new row is announced and handled at once.
// Change serves three capabilities and tells them apart by Is.
constexpr struct {
  std::string_view capability;
  Reply (Handler::*handle)();
} kOperations[] = {
    {"event.cancel", &Handler::Change},         {"event.create", &Handler::Create},
    {"event.delete", &Handler::Change},         {"event.move", &Handler::Change},
    {"query.event_search", &Handler::TellWhen}, {"query.free_time", &Handler::TellFree},
};

}  // namespace

std::vector<std::string_view> Events::Capabilities() const {
  std::vector<std::string_view> capabilities;
  for (const auto& row : kOperations) capabilities.push_back(row.capability);
  return capabilities;
}

// Expects one of the capabilities listed by Capabilities, as the row found is used as it is.
std::optional<Reply> Events::Handle(Command command) const {
  const std::string& capability = command.intent.capability;
  const auto* const operation =
      std::ranges::find(kOperations, capability, [](const auto& row) { return row.capability; });
  // A new event and a question for free time refer to no event in the calendar; the other
  // capabilities must say which one they mean.
  const bool needs_event = capability != "event.create" && capability != "query.free_time";
  if (needs_event && command.Said("event").empty()) return std::nullopt;  // asked for as all that is missing
  // The command is moved last: `capability` refers into it, and the row had to be found before.
  return (Handler(road_, rules_, std::move(command)).*operation->handle)();
}

}  // namespace kesp::pipeline

/*
 * Turns spoken orders about a coding agent into answers, questions and work for its service.
 * Coding::Handle first sends on what is meant for another road, such as a message to a person, and
 * gives the rest to a Handler, which takes one view of the service, settles the project and then
 * reads back a request, tells a status or sets a watch. The Handler submits nothing: it leaves
 * project and text in the action's params, and CarryOut submits them from there. Without a
 * service, requests go out as agent.delegate, while PutRight and CarryOut decline.
 */
#include "pipeline/coding/coding.h"

#include <algorithm>
#include <chrono>
#include <ranges>
#include <utility>

#include "agents/coder/projects.h"
#include "agents/coder/sessions.h"
#include "base/contains.h"
#include "base/language.h"
#include "base/text.h"
#include "capability/target.h"
#include "pipeline/road/finish.h"
#include "pipeline/road/outward.h"
#include "pipeline/road/unserved.h"

namespace kesp::pipeline {
namespace {

namespace coder = agents::coder;
using core::status::kClarify;
using core::status::kDone;
using core::status::kError;
using core::status::kInbox;
using core::status::kRejected;

constexpr char kRequest[] = "coder.request";
constexpr char kNotify[] = "coder.notify";
constexpr char kAgent[] = "coder";  // by which other agents' work is told from ours

json::Value Told(const coder::Session& session, const Time& now) {
  const auto minutes = std::chrono::duration_cast<std::chrono::minutes>(now - session.since).count();
  // Whole minutes, cut off: 90 seconds tell 1. A session that starts after `now` tells 0 instead
  // of a negative number.
  json::Object told = {
      {"project", session.project}, {"state", session.state}, {"minutes", std::max<int64_t>(0, minutes)}};
  if (!session.summary.empty()) told.Set("summary", session.summary);
  return told;
}

json::Array AllTold(const std::vector<coder::Session>& sessions, const Time& now) {
  json::Array told;
  for (const coder::Session& session : sessions) told.push_back(Told(session, now));
  return told;
}

// Some projects to name to whoever names none that there is, first those with work.
json::Array SomeProjects(const coder::View& view) {
  constexpr size_t kMost = 3;
  std::vector<std::string> names;
  const auto add = [&names](const std::string& name) {
    const bool is_new =
        std::ranges::none_of(names, [&name](const std::string& known) { return text::EqualIgnoringCase(known, name); });
    // A project with a session comes up again in the project list, perhaps in other case, and must
    // not take a second place. With work in "Shop" and the list "Kasse", "shop", "Blog", "App",
    // the names are "Shop", "Kasse" and "Blog".
    if (is_new && names.size() < kMost) names.push_back(name);
  };
  for (const coder::Session& session : coder::ByProject(view.sessions)) add(session.project);
  for (const coder::Project& project : view.projects.list()) add(project.name);
  return {names.begin(), names.end()};
}

// One command, and what becomes of it.
class Handler final {
 public:
  Handler(const Road& road, coder::Service& service, Command command)
      : road_(road), service_(service), command_(std::move(command)) {}

  Reply Handle() {
    const std::string spoken = coder::Trim(command_.Said("project"));
    if (!spoken.empty()) params().Set("project_spoken", spoken);
    // CarryOut takes the work from the params and not from what was said, so it has to be stored
    // here.
    if (const std::string text = command_.Said("text"); Is(kRequest) && !text.empty()) params().Set("text", text);
    params().Set("coder", service_.AgentName());
    // Comes before Look, so that an order from a public room ends without the service being asked
    // for anything.
    if (!command_.is_private()) {
      return End(command_, kRejected, "coding agents only for the owner, not from a public room", "private");
    }
    const Result<std::shared_ptr<const coder::View>> seen = service_.Look(command_.ctx);
    if (!seen) {
      // A request from a device that cannot ask goes to the inbox, so that the words are not lost.
      // Status and watch have nothing worth keeping and end as an error, as does a request whose
      // speaker is there to hear it.
      if (Is(kRequest) && !command_.interactive()) return Kept("V63: coding agent not reachable");
      command_.action.rules.emplace_back("V63");
      return End(command_, kError, "V63: " + seen.error().text(), coder::failure::kUnreachable);
    }
    // Held as long as the Handler lives, because project_ points into it. Project, sessions and
    // the time `at` all come from this one view, so the parts of an answer agree with each other.
    view_ = *seen;

    coder::Meant meant = view_->projects.Resolve(command_.Said("project"));
    if (!meant.candidates.empty()) return AskWhich(meant.candidates);
    project_ = meant.project;
    if (project_ != nullptr) {
      params().Set("project", project_->name);
      if (!meant.exact) Assume();
    } else if (Is(kRequest) || !spoken.empty()) {
      params().Set("known", SomeProjects(*view_));
    }
    if (Is(kRequest)) return ReadBack();
    // A status or watch for a name that nobody knows ends here; otherwise it would go on as if no
    // project had been said. A request does not come this far, since ReadBack asks for the
    // project.
    if (project_ == nullptr && !spoken.empty()) {
      return End(command_, kDone, "unknown project", coder::failure::kUnknownProject);
    }
    return Is(kNotify) ? Watch() : TellStatus();
  }

 private:
  core::Params& params() { return command_.action.params; }
  bool Is(std::string_view capability) const { return command_.intent.capability == capability; }

  // For the user to look at: nobody can be asked, and nothing is handed over without a yes.
  Reply Kept(std::string reason) const {
    // Keeps the whole request as it was said, not the parts that were understood, and replaces the
    // action instead of changing command_.
    return {.action = {.capability = "inbox",
                       .params = {{"text", command_.request().text}},
                       .status = kInbox,
                       .certainty = command_.action.certainty,
                       .reason = std::move(reason)}};
  }

  // In the words of the agent's other answers.
  Reply AskBack(core::Question question, std::string_view reason) {
    command_.action.reason = reason;
    // The wording is made from the command as it stands now, so whatever the question is to
    // mention has to be in the params before this call.
    question.text = Spoken(road_.parts(), command_.request(), End(command_, kClarify));
    return Ask(command_, std::move(question));
  }

  // An inexact match is used all the same, but marked: the lower certainty and the assumption go
  // along with the action into the read-back.
  void Assume() {
    core::Action& action = command_.action;
    action.certainty = core::certainty::kMinor;
    action.assumptions.push_back(
        {.slot = "project", .chosen = project_->name, .rule = "sound-alike", .certainty = core::certainty::kMinor});
  }

  Reply AskWhich(const std::vector<std::string>& names) {
    if (!command_.interactive()) return Kept("project ambiguous: " + text::Join(names, ", "));
    params().Set("candidates", json::Array(names.begin(), names.end()));
    core::Question question{.slot = "project"};
    for (const std::string& name : names) question.choices.push_back({name, name});
    return AskBack(std::move(question), "project ambiguous");
  }

  Reply ReadBack() {
    command_.action.rules.emplace_back("V61");
    // One gap at a time, the project first: if both are missing, the text is asked for only once
    // the project is known. The empty string stands for no gap.
    const char* const missing = project_ == nullptr ? "project" : command_.Said("text").empty() ? "text" : "";
    if (*missing != '\0') {
      if (!command_.interactive()) return Kept(Format("V61: {} missing for the coding agent", missing));
      params().Set("missing", missing);
      // A project that was said but not found would otherwise still fill the slot that the answer
      // is to fill. What was heard stays in the params as project_spoken.
      command_.intent.spans.erase(missing);
      return AskBack({.slot = missing}, Format("V61: {} missing", missing));
    }
    params().Set("mode", project_->request);
    // Checked before the read-back, so that nobody says yes to work that the project does not
    // take.
    if (project_->request.empty()) {
      return End(command_, kRejected, "the project takes no requests", coder::failure::kNoRequests);
    }
    if (!command_.interactive()) {
      Reply kept = Kept("V61: a request for the coding agent needs a yes; one-way device");
      kept.action.params.Set("project", project_->name);
      return kept;
    }
    command_.action.message_level = "J";
    // The question names no slot, since nothing is left to fill in: it waits only for the yes
    // after which CarryOut submits the work.
    return AskBack({}, "V61: read back, only after a yes");
  }

  // In a project each session, else the most urgent one of each.
  Reply TellStatus() {
    const std::string said = command_.Said("what");
    const std::string what = said.empty() ? "all" : said;
    std::vector<coder::Session> sessions = project_ != nullptr ? InProject() : coder::ByProject(view_->sessions);
    // Only the overview is narrowed to sessions that need somebody. With a project named, its
    // sessions are all told, and the param `what` still carries what was asked.
    if (project_ == nullptr && what == "waiting") {
      std::erase_if(sessions,
                    [](const auto& session) { return coder::EventOf(session.state) != coder::event::kNeeds; });
    }
    params().Set("what", what);
    params().Set("count", sessions.size());
    params().Set("sessions", AllTold(sessions, view_->at));
    command_.action.rules.emplace_back("V62");
    return End(command_, kDone);
  }

  // Keeps the order that coder::Sorted gives, on which There relies when it takes the first
  // session that fits.
  std::vector<coder::Session> InProject() const {
    std::vector<coder::Session> sessions = coder::Sorted(view_->sessions);
    std::erase_if(sessions,
                  [this](const auto& session) { return !text::EqualIgnoringCase(session.project, project_->name); });
    return sessions;
  }

  Reply Watch() {
    const bool needs = command_.Said("event") == coder::event::kNeeds;
    // Whatever is said other than kNeeds, or nothing at all, waits for the work to be done.
    const coder::Event event = needs ? coder::event::kNeeds : coder::event::kDone;
    params().Set("event", event);
    // What has already happened is told at once, and no watch is added for it. This comes before
    // the test for a channel, because such an answer needs no late notice.
    if (const std::optional<coder::Session> there = There(event)) {
      params().Set("already", true);
      params().Set("sessions", AllTold({*there}, view_->at));
      return End(command_, kDone);
    }
    if (!road_.parts().services.tell) return End(command_, kRejected, "no channel for late notices", "no_notify");
    // If neither the order nor the last answer names a project, this stays empty, and the watch is
    // added without one.
    const std::string project = project_ != nullptr ? project_->name : LastProject();
    if (!project.empty()) params().Set("project", project);
    // The callback may run long after this Handler is gone. It therefore copies the request and
    // the agent's name and must not capture `this`; the road is held by reference and has to
    // outlive the watch.
    service_.Add({.project = project,
                  .event = event,
                  .created = view_->at,
                  .fire = [&road = road_, request = command_.request(),
                           agent = service_.AgentName()](const coder::Session& session) {
                    road.parts().services.tell(request, SpokenNews(road, request, agent, session));
                  }});
    params().Set("watch", true);
    return End(command_, kDone);
  }

  // The session of the named project that has come to this already. Nothing is done while another one works there.
  std::optional<coder::Session> There(const coder::Event& event) const {
    if (project_ == nullptr) return std::nullopt;
    const std::vector<coder::Session> sessions = InProject();
    // With one session done and another still working in the same project, "done" has not come
    // yet. A session that needs somebody counts at once, whatever the others do.
    const bool works = Contains(sessions | std::views::transform(&coder::Session::state), coder::state::kWorking);
    if (works && event == coder::event::kDone) return std::nullopt;
    const auto there =
        std::ranges::find(sessions, event, [](const auto& session) { return coder::EventOf(session.state); });
    return there == sessions.end() ? std::nullopt : std::optional(*there);
  }

  // Of which the device has just spoken: "Sag Bescheid, wenn er fertig ist".
  std::string LastProject() const {
    const store::Cards::CardPtr card = road_.parts().cards.Card(command_.session().last_card);
    // An answer made of several actions points to no single project, so it gives none. Neither
    // does a status of all projects, whose params have no `project`.
    if (card == nullptr || card->actions.size() != 1) return "";
    const core::Action& action = card->actions.front();
    const bool is_done = action.capability.starts_with("coder.") && action.status == kDone;
    return is_done ? action.params.Text("project") : "";
  }

  const Road& road_;
  coder::Service& service_;
  Command command_;
  std::shared_ptr<const coder::View> view_;
  const coder::Project* project_ = nullptr;  // one of the view's
};

// The kind of a failed hand-over, as the speech knows it. Whoever got no answer cannot say that nothing was taken.
std::string WhyNotTaken(const Error& error) {
  constexpr std::string_view kKnown[] = {coder::failure::kNoRequests, coder::failure::kUnknownProject,
                                         coder::failure::kUnreachable};
  const std::string kind = capability::FailureKind(error);
  // The speech gets only the kinds in the list. Any other failure, a timeout for example, becomes
  // "unanswered", which leaves open whether the work has arrived.
  return Contains(kKnown, kind) ? kind : "unanswered";
}

// What somebody else is told is no work for a coder: "Tell Claude to text Anna that I'm late".
std::optional<core::Intent> MessageIn(const Road& road, const Command& work) {
  const std::string text = work.Said("text");
  // Cheap tests first: only a request without a project, and with a message verb in its text, is
  // read a second time as an order to the outside.
  const bool may_tell = work.intent.capability == kRequest && work.Said("project").empty() &&
                        (*work.language.words)["verify:message_verb"].In(text);
  if (!may_tell) return std::nullopt;
  std::optional<core::Intent> act = OutwardAct(road, work.ctx, {.spans = {{"agent", kAgent}, {"text", text}}});
  if (!act || act->capability != "message.send") return std::nullopt;
  const Command message = road.Begin(work.ctx, *act, work.place);
  const core::PersonValue person = road.Person(message, message.Said("person"), core::PersonPurpose::kMessage);
  // The person has to be certain. A name that merely resembles somebody leaves the order with the
  // coder, where it is read back before anything happens.
  return person.certainty == core::certainty::kSure ? act : std::nullopt;
}

}  // namespace

std::vector<std::string_view> Coding::Capabilities() const {
  return {"agent.delegate", kNotify, kRequest, "coder.status"};
}

std::optional<Reply> Coding::Handle(Command command) const {
  const std::string work = command.Said("text");
  // Starts afresh with another intent, in the same context and at the same place, so the new order
  // passes through the whole road like one that was spoken.
  const auto instead = [&](core::Intent intent) {
    return road_.Handle(road_.Begin(command.ctx, std::move(intent), command.place));
  };
  if (command.intent.capability == "agent.delegate") {
    // Declining without a service also keeps two rewrites from chasing each other: further down, a
    // coder.request without a service becomes an agent.delegate, which would be turned back into a
    // coder.request here.
    if (service_ == nullptr || AgentOf(command.intent) != kAgent) return std::nullopt;
    return instead({.capability = kRequest, .spans = {{"text", work}}});
  }
  if (std::optional<core::Intent> message = MessageIn(road_, command)) return instead(*std::move(message));
  if (service_ != nullptr) return Handler(road_, *service_, std::move(command)).Handle();
  if (command.intent.capability != kRequest) return Unserved(command);
  const std::string project = coder::Trim(command.Said("project"));
  // This order is given no span for a project, so the name goes in front of the text: "Shop" and
  // "fix the tests" become "Shop: fix the tests".
  return instead({.capability = "agent.delegate",
                  .spans = {{"agent", kAgent}, {"text", project.empty() ? work : Format("{}: {}", project, work)}}});
}

std::optional<core::Intent> Coding::PutRight(const Command& waiting, std::string_view said) const {
  // Only the name of a project counts as a correction; other words are left to whoever else can
  // read them. The intent is copied with just its project replaced, so the text of the waiting
  // request survives.
  if (service_ == nullptr || waiting.intent.capability != kRequest || !service_->IsProject(said)) return std::nullopt;
  core::Intent intent = waiting.intent;
  intent.spans["project"] = said;
  return intent;
}

std::optional<Reply> Coding::CarryOut(Command command) const {
  if (service_ == nullptr || command.action.capability != kRequest) return std::nullopt;
  core::Params& params = command.action.params;
  const core::Request& request = command.request();
  // Project and text are the ones the Handler stored: the project under its own name, which may
  // differ from what was heard.
  const Result<coder::Receipt> receipt =
      service_->Submit(command.ctx, {.id = command.Key(),
                                     .project = params.Text("project"),
                                     .text = params.Text("text"),
                                     .speaker = request.speaker,
                                     .language = IsEnglish(request.language) ? "en" : "de"});
  if (!receipt) {
    command.action.rules.emplace_back("V63");
    return End(command, kError, "V63: " + receipt.error().text(), WhyNotTaken(receipt.error()));
  }
  params.Set("kind", receipt->kind);
  if (!receipt->ref.empty()) params.Set("ref", receipt->ref);
  return End(command, kDone);
}

std::string SpokenNews(const Road& road, const core::Request& request, const std::string& agent,
                       const coder::Session& session) {
  const bool needs = coder::EventOf(session.state) == coder::event::kNeeds;
  // Made by hand, since no command is running when a watch fires. The session is told as of its
  // own `since`, so its minutes are 0: the news is that it has just come to this.
  const core::Action news = {.capability = kNotify,
                             .params = {{"fired", true},
                                        {"coder", agent},
                                        {"event", needs ? coder::event::kNeeds : coder::event::kDone},
                                        {"sessions", AllTold({session}, session.since)}},
                             .status = kDone};
  return Spoken(road.parts(), request, {.action = news});
}

}  // namespace kesp::pipeline

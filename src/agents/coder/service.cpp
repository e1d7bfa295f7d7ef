/*
 * Keeps the last view of the agent's projects and sessions, and tells those who wait when a
 * session changes. Run repeats Poll, which looks at the bridge through Look, lets Due pick the
 * notices and then calls them. IsProject answers from the stored view and only asks the watcher
 * for a newer one. One mutex guards the view, the watches and the known states; it is held neither
 * while the bridge is asked nor while news is told.
 */
#include "agents/coder/service.h"

#include <algorithm>
#include <utility>

#include "base/contains.h"
#include "base/expression.h"
#include "base/guard.h"
#include "base/number.h"
#include "base/text.h"

namespace kesp::agents::coder {
namespace {

constexpr std::chrono::seconds kFresh(60);
constexpr std::chrono::hours kLongestWatch(12);

// The time must be later than the watch, not equal: a session that had already finished when
// somebody began to wait does not count.
bool Ends(const Watch& watch, const Session& session) {
  const bool is_meant = watch.project.empty() || text::EqualIgnoringCase(watch.project, session.project);
  return is_meant && EventOf(session.state) == watch.event && session.since > watch.created;
}

}  // namespace

Result<QuietHours> QuietHours::Parse(std::string_view text) {
  static const Expression kSpan(R"(^\s*([01]?\d|2[0-3]):([0-5]\d)\s*-\s*([01]?\d|2[0-3]):([0-5]\d)\s*$)");
  if (text::Trim(text).empty()) return QuietHours();
  const auto span = kSpan.Find(text);
  if (!span) return Error(Format("quiet_hours {}: want HH:MM-HH:MM", text::Quote(text)));
  // Groups 1 and 3 are hours, each followed by its minutes, and the expression lets only digits
  // through, so the numbers can be read unchecked. "22:00-07:00" becomes 1320 and 420.
  const auto minute = [&](size_t hour) {
    return *ParseNumber<int>((*span)[hour]) * 60 + *ParseNumber<int>((*span)[hour + 1]);
  };
  return QuietHours{minute(1), minute(3)};
}

bool QuietHours::Holds(const Time& time) const {
  const CivilSecond reading = time.Reading();
  const int minute = reading.hour() * 60 + reading.minute();
  // The end is not part of the span. With 1320 to 420, 23:30 is minute 1410 and held by the second
  // form; equal ends take the first form, which then holds nothing.
  return from <= to ? from <= minute && minute < to : minute >= from || minute < to;
}

Service::Service(Options options) : options_(std::move(options)) {}

std::string Service::AgentName() const {
  const std::string_view name = text::Trim(options_.name);
  return name.empty() ? "Claude" : std::string(name);
}

Result<std::shared_ptr<const View>> Service::Look(const Context& ctx) {
  Snapshot snapshot = TRY(options_.provider->Look(ctx.Within(options_.timeout)));
  // The aliases must be in place before Projects is built below, since it prepares all names for
  // comparison in its constructor.
  for (Project& project : snapshot.projects) {
    const auto more = options_.aliases.find(text::Lower(project.name));
    if (more == options_.aliases.end()) continue;
    project.aliases.insert(project.aliases.end(), more->second.begin(), more->second.end());
  }
  for (Session& session : snapshot.sessions) {
    session.summary = Sanitize(session.summary);
    // A working session has no event, so a state nobody knows here cannot set off a watch.
    if (!IsKnown(session.state)) session.state = state::kWorking;
  }
  const Time at = snapshot.at.IsSet() ? snapshot.at : options_.now();
  const auto view =
      std::make_shared<const View>(at, std::move(snapshot.sessions), Projects(std::move(snapshot.projects)));
  // Only the exchange needs the lock. A failed look has returned before, and leaves the last view
  // in place.
  const std::lock_guard lock(mutex_);
  seen_ = view;
  looked_ = Monotonic::now();
  return view;
}

bool Service::IsProject(std::string_view spoken) {
  std::shared_ptr<const View> seen;
  {
    const std::lock_guard lock(mutex_);
    seen = seen_;
    if (Monotonic::now() - looked_ > kFresh) {
      // Setting the time now keeps further calls from waking the watcher again for the next 60
      // seconds, even if its look fails.
      looked_ = Monotonic::now();
      is_old_ = true;
      sleeper_.Wake();
    }
  }
  return seen->projects.Resolve(spoken).project != nullptr;
}

Result<Receipt> Service::Submit(const Context& ctx, const Request& request) {
  return options_.provider->Submit(ctx.Within(2 * options_.timeout), request);
}

void Service::Add(Watch watch) {
  const std::lock_guard lock(mutex_);
  watches_.push_back(std::move(watch));
}

void Service::Poll(const Context& ctx) {
  {
    const std::lock_guard lock(mutex_);
    // The exchange must stand first: behind another condition it could be skipped, and the flag
    // would stay set.
    if (!std::exchange(is_old_, false) && watches_.empty() && !options_.proactive) return;
  }
  const Result<std::shared_ptr<const View>> view = Look(ctx);
  if (!view) return;
  for (const Notice& notice : Due(**view)) const Result<> told = Do("coder notice", notice);
}

void Service::Run(const Context& ctx) {
  do {
    Poll(ctx);
  } while (sleeper_.Until(ctx, SystemNow() + options_.poll));
}

// They are told without the lock: they may take long, or come back with another watch.
std::vector<Service::Notice> Service::Due(const View& view) {
  const std::lock_guard lock(mutex_);
  std::vector<Notice> notices;
  // A watch leaves the list before its notice runs, so it cannot fire twice. The notice therefore
  // holds copies of the function and the session.
  std::erase_if(watches_, [&](const Watch& watch) {
    const auto session =
        std::ranges::find_if(view.sessions, [&watch](const Session& each) { return Ends(watch, each); });
    if (session == view.sessions.end()) return options_.now() - watch.created >= kLongestWatch;
    notices.push_back([fire = watch.fire, session = *session] { fire(session); });
    return true;
  });
  if (options_.proactive) AddChanges(view, notices);
  return notices;
}

// With the mutex held.
void Service::AddChanges(const View& view, std::vector<Notice>& notices) {
  const bool is_quiet = options_.quiet.Holds(options_.now().In(options_.zone));
  std::set<std::string> states;
  for (const Session& session : view.sessions) {
    const std::string now = Format("{}/{}/{}", session.project, session.id, session.state);
    states.insert(now);
    // The first look has nothing to compare with and only records the states.
    const bool is_new = states_ && !states_->contains(now);
    if (is_new && !is_quiet && Contains(options_.states, session.state)) {
      notices.push_back([this, session] { options_.proactive(session); });
    }
  }
  // This also happens in quiet hours, so what came up at night is not told in the morning. A state
  // that was left and comes back counts as new.
  states_ = std::move(states);
}

}  // namespace kesp::agents::coder

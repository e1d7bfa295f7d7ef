/*
 * Plays a coding agent whose projects and sessions come from a JSON file. Load checks the file and
 * turns it into fixed plans, from which each Look builds a snapshot with times counted back from
 * now. Submit keeps accepted requests in a list, and their places there give the issue numbers.
 * Only that list is guarded by the mutex; the error has to be set before others use the object.
 */
#include "agents/coder/fixture.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "base/duration_text.h"
#include "base/file.h"
#include "base/json_fields.h"
#include "base/text.h"
#include "capability/target.h"

namespace kesp::agents::coder {
namespace {

struct FileSession {
  std::string project;
  State state;
  // Optional so that a missing value can be told from zero; Check demands it.
  std::optional<DurationText> ago;
  std::optional<DurationText> active;
  std::string summary;
};
const json::Table& JsonTable(const FileSession*);
JSON_FIELDS(FileSession, kNoOtherKeys,
            Field("project", &FileSession::project),
            Field("state", &FileSession::state),
            Field("ago", &FileSession::ago),
            Field("active", &FileSession::active),
            Field("summary", &FileSession::summary))

struct File {
  std::vector<ListedProject> projects;
  std::vector<FileSession> sessions;
};
const json::Table& JsonTable(const File*);
JSON_FIELDS(File, kNoOtherKeys, Field("projects", &File::projects), Field("sessions", &File::sessions))

Result<> Check(const File& file) {
  // Must pass before Load reads the sessions, which takes `ago` without looking whether it is
  // there.
  for (const FileSession& session : file.sessions) {
    if (!IsKnown(session.state)) return Error("unknown state " + text::Quote(session.state));
    if (!session.ago) return Error(Format("a session of {} lacks \"ago\"", text::Quote(session.project)));
  }
  return {};
}

}  // namespace

Fixture::Fixture(std::vector<Project> projects, std::vector<Planned> sessions, Now now)
    : projects_(std::move(projects)), sessions_(std::move(sessions)), now_(std::move(now)) {}

Result<std::unique_ptr<Fixture>> Fixture::Load(const std::string& path, Now now) {
  const std::string content = TRY(file::Read(path));
  const std::string where = "coder fixture " + path;
  const File file = TRY(Wrap(where, json::Read<File>(content)));
  TRY(Wrap(where, Check(file)));
  std::vector<Project> projects;
  for (const ListedProject& listed : file.projects) projects.push_back(listed.project);
  std::vector<Planned> sessions;
  // Numbered from "s1" in file order. Without "active", the last activity falls together with the
  // change of state.
  for (const auto& [project, state, ago, active, summary] : file.sessions) {
    const std::string id = Format("s{}", sessions.size() + 1);
    sessions.push_back(
        {{.project = project, .id = id, .state = state, .summary = summary}, *ago, active.value_or(*ago)});
  }
  // The constructor is private, so std::make_unique could not call it.
  return std::unique_ptr<Fixture>(new Fixture(std::move(projects), std::move(sessions), std::move(now)));
}

Result<Snapshot> Fixture::Look(const Context&) {
  if (error_) return *error_;
  // The clock is read once, so all ages in a snapshot fit together. A session with an "ago" of
  // five minutes is five minutes old at every look.
  Snapshot snapshot{.at = now_(), .projects = projects_};
  for (const auto& [planned, ago, active] : sessions_) {
    Session& session = snapshot.sessions.emplace_back(planned);
    session.since = snapshot.at - ago;
    session.last_activity = snapshot.at - active;
  }
  return snapshot;
}

Result<Receipt> Fixture::Submit(const Context&, const Request& request) {
  constexpr size_t kFirstIssue = 101;
  if (error_) return *error_;
  // Found in any case of letters; the receipt then has the project's own spelling. The projects
  // are const, so no lock is needed yet.
  const auto project = std::ranges::find_if(
      projects_, [&](const Project& each) { return text::EqualIgnoringCase(each.name, request.project); });
  if (project == projects_.end()) {
    return Error("unknown project: " + request.project, capability::Failure(failure::kUnknownProject));
  }
  if (project->request.empty()) {
    return Error("no requests accepted for this project: " + request.project,
                 capability::Failure(failure::kNoRequests));
  }
  const std::lock_guard lock(mutex_);
  auto taken = std::ranges::find(taken_, request.id, &Request::id);
  // A known id is not taken again and gets its old place: r1, r2, r1 give ABC-101, ABC-102 and
  // ABC-101. Requests without an id are new each time. The iterator from insert replaces the old
  // one, which growth of the vector may have made invalid.
  if (taken == taken_.end() || request.id.empty()) taken = taken_.insert(taken_.end(), request);
  // Only issues get a reference, but other requests take up places too, so issue numbers can have
  // gaps.
  Receipt receipt{.kind = project->request, .project = project->name};
  if (receipt.kind == "issue")
    receipt.ref = Format("ABC-{}", kFirstIssue + static_cast<size_t>(taken - taken_.begin()));
  return receipt;
}

std::vector<Request> Fixture::Taken() const {
  // Held while the list is copied, so the caller gets a state that later requests do not change.
  const std::lock_guard lock(mutex_);
  return taken_;
}

}  // namespace kesp::agents::coder
